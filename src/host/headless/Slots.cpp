/*
 * Reads the index of a virtual operation out of the bytes of a pointer to it, and prints one row
 * for each operation listed. PrintSlots walks a fixed list, SLOT pairs the index with the names as
 * written, and SlotOf does the arithmetic. No object is made and no operation is called, so the
 * rows need no plug-in. The list is kept by hand: a new operation shows up only once it has a line
 * here.
 */
#include "host/headless/Slots.h"

#include <cstddef>
#include <cstring>

#include "host/interface/e3_API.h"
#include "host/interface/e3_varObject.h"

namespace headless {

namespace {

// A pointer to a virtual operation holds its distance from the start of the table, plus one.
template <class Operation>
int SlotOf(Operation operation) {
  // In the Itanium C++ ABI such a pointer is two words: the place in the table, then an adjustment
  // to the object's address, which the index does not need.
  std::ptrdiff_t words[2];
  // Stops the build where pointers to members have another size, rather than printing wrong
  // numbers.
  static_assert(sizeof operation == sizeof words);
  std::memcpy(words, &operation, sizeof words);
  // The distance is in bytes. With 8-byte pointers, entry 5 is held as 41, and (41 - 1) / 8 gives
  // 5 again.
  return static_cast<int>((words[0] - 1) / std::ptrdiff_t{sizeof(void*)});
}

}  // namespace

// Relies on a stream named `out` in the function that uses it.
#define SLOT(object, operation) \
  std::fprintf(out, "%3d  %s::%s\n", SlotOf(&object::operation), #object, #operation)

void PrintSlots(std::FILE* out) {
  // e3_API.h numbers these seven 2, 3, 10, 11, 37, 52 and 141, so gaps between rows are expected.
  SLOT(e3_API, GetLanguage);
  SLOT(e3_API, GetLocalizedString);
  SLOT(e3_API, RegisterImporter);
  SLOT(e3_API, RegisterIcon);
  SLOT(e3_API, CreatePicture);
  SLOT(e3_API, CreateStream);
  SLOT(e3_API, GetLoadingContext);

  SLOT(e3_EXTENSION, Release);
  SLOT(e3_EXTENSION, SetParam);
  SLOT(e3_EXTENSION, GetParam);

  // Operations that share a name are left out: they stand between the others in the header's order.
  SLOT(e3_REFTARGET, OnNotify);
  SLOT(e3_REFSOURCE, AddRefTarget);
  SLOT(e3_REFSOURCE, RemoveRefTarget);
  SLOT(e3_REFSOURCE, Notify);
  SLOT(e3_varObject, size);
  SLOT(e3_varObject, erase_at);
  SLOT(e3_varObject, merge_to);
  SLOT(e3_varObject, clear);
  SLOT(e3_varObject, Clone);
  SLOT(e3_varObject, compare_contents);
  SLOT(e3_varArray, At);
  SLOT(e3_varArray, clear);
  SLOT(e3_varArray, size);
  SLOT(e3_varArray, resize);
  SLOT(e3_varArray, append);
  SLOT(e3_varArray, Clone);
  SLOT(e3_varArray, compare_contents);
  SLOT(e3_varArray, erase);
  // The virtual destructor takes entries 3 and 4, so At comes out as 5.
  SLOT(e3_COLLECTION, At);
  SLOT(e3_COLLECTION, GetByNameW);

  SLOT(e3_STREAM, Seek);
  SLOT(e3_STREAM, Tell);
  SLOT(e3_STREAM, Write);
  SLOT(e3_STREAM, Read);
  SLOT(e3_PICTURE, Decode);

  SLOT(e3_GENERIC, GetType);
  SLOT(e3_GENERIC, SetName);
  SLOT(e3_GENERIC, GetName);
  SLOT(e3_GENERIC, SetDisplayName);
  SLOT(e3_GENERIC, GetDisplayName);
  SLOT(e3_GENERIC, Refresh);

  SLOT(e3_SCENE, GetBoundingBox);
  SLOT(e3_SCENE, CreateNode);
  SLOT(e3_SCENE, RemoveNode);
  SLOT(e3_SCENE, RestoreTemplate);
  SLOT(e3_SCENE, NewTemplate);
  SLOT(e3_SCENE, LinkTemplate);
  SLOT(e3_SCENE, DeleteTemplate);
  SLOT(e3_SCENE, CreateObject);
  SLOT(e3_SCENE, CreateMaterial);
  SLOT(e3_SCENE, AfterWalk);
  SLOT(e3_SCENE, BeforeWalk);
  SLOT(e3_SCENE, ReportError);
  SLOT(e3_SCENE, GetTemplateNodes);

  SLOT(e3_NODE, SetAnchor);
  SLOT(e3_NODE, SetMatrix);
  SLOT(e3_NODE, GetMatrix);
  SLOT(e3_NODE, GetWorldMatrix);
  SLOT(e3_NODE, AddChild);
  SLOT(e3_NODE, GetParent);
  SLOT(e3_NODE, RemoveChild);
  SLOT(e3_NODE, SetObject);
  SLOT(e3_NODE, GetObject);
  SLOT(e3_NODE, RecordState);

  SLOT(e3_MESH, Clone);
  SLOT(e3_MESH, SetMaterial);
  SLOT(e3_MESH, AllocateLines);
  SLOT(e3_MESH, AllocateLineColors);
  SLOT(e3_MESH, AllocateVertices);
  SLOT(e3_MESH, AllocateTextureCoordinates);
  SLOT(e3_MESH, AllocateNormals);
  SLOT(e3_MESH, AllocateColors);
  SLOT(e3_MESH, AllocateFaceArray);
  SLOT(e3_MESH, EnableFaceTextures);
  SLOT(e3_MESH, EnableFaceNormals);
  SLOT(e3_MESH, EnableFaceColors);
  SLOT(e3_MESH, AllocateFaceMaterials);
  SLOT(e3_MESH, UpdateBox);
  SLOT(e3_MESH, Update);
  SLOT(e3_MESH, AllocateAlphas);
  SLOT(e3_MESH, Prepare);

  SLOT(e3_SPRITE, SetText);
  SLOT(e3_SPRITE, NewVertex);
  SLOT(e3_SPRITE, NewLine);

  SLOT(e3_CAMERA, SetPosition);
  SLOT(e3_CAMERA, SetTarget);
  SLOT(e3_CAMERA, SetUpPoint);
  SLOT(e3_CAMERA, SetFieldOfView);
  SLOT(e3_CAMERA, SetNearFar);
  SLOT(e3_CAMERA, SetOrthographic);
  SLOT(e3_CAMERA, AddSection);
}

}  // namespace headless
