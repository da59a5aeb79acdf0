#include "host/headless/Mesh.h"

#include <malloc.h>

#include <cstdlib>
#include <cstring>

#include "host/headless/Complain.h"
#include "host/headless/Matrix.h"

namespace headless {

namespace {

// Fifty times the triangles of a large assembly.  More than that is a count gone wrong, and the
// system would grant the memory all the same, as long as nobody touches it.
constexpr int kMostItems = 500000000;

// Sets the length of one array.  Everything in a mesh is empty when its bytes are zero.  An array
// that grows gets a sixteenth more than it asks for, so that one that grows in many small steps
// is not copied each time.
template <class T>
bool Resize(T*& array, int from, int to) {
  if (to == 0) {
    std::free(array);
    array = nullptr;
    return true;
  }
  const std::size_t size = sizeof(T) * to;
  if (!array) {
    array = static_cast<T*>(std::calloc(to, sizeof(T)));
    return array != nullptr;
  }
  if (size > malloc_usable_size(array)) {
    void* moved = std::realloc(static_cast<void*>(array), size + size / 16);
    if (!moved) return false;
    array = static_cast<T*>(moved);
  }
  if (to > from) std::memset(static_cast<void*>(array + from), 0, sizeof(T) * (to - from));
  return true;
}

// Sets the length of an array and of those beside it, as far as they exist.
template <class T, class... Beside>
bool ResizeAll(const char* what, int& count, int wanted, T*& array, Beside*&... beside) {
  if (wanted < 0 || wanted > kMostItems) {
    Complain("e3_mesh refuses an array of %d %s", wanted, what);
    return false;
  }
  if (!Resize(array, count, wanted) || !((!beside || Resize(beside, count, wanted)) && ...)) {
    Complain("e3_mesh has no memory for %d %s", wanted, what);
    return false;
  }
  count = wanted;
  return true;
}

template <class T>
bool Enable(T*& array, int count) {
  return array || Resize(array, 0, count);
}

template <class T>
void Copy(T*& to, const T* from, int count) {
  if (from && Resize(to, 0, count)) std::memcpy(static_cast<void*>(to), from, sizeof(T) * count);
}

}  // namespace

Mesh::~Mesh() {
  for (void* array : {static_cast<void*>(vertices), static_cast<void*>(normals),
                      static_cast<void*>(colors), static_cast<void*>(alphas),
                      static_cast<void*>(textureCoordinates), static_cast<void*>(faces),
                      static_cast<void*>(faceNormals), static_cast<void*>(faceColors),
                      static_cast<void*>(faceTextures), static_cast<void*>(faceMaterials),
                      static_cast<void*>(lines), static_cast<void*>(lineColors)}) {
    std::free(array);
  }
}

e3_MESH* Mesh::Clone(int what) {
  if (what != 4) {
    Complain("e3_mesh refuses Clone(%d)", what);
    return nullptr;
  }
  auto* clone = new Mesh;
  clone->name = name;
  clone->displayName = displayName;
  clone->parameters.values = parameters.values;
  clone->style = style;
  clone->material = material;
  clone->outline = outline;

  Copy(clone->vertices, vertices, clone->vertexCount = vertexCount);
  Copy(clone->normals, normals, clone->normalCount = normalCount);
  Copy(clone->colors, colors, clone->colorCount = colorCount);
  Copy(clone->alphas, alphas, colorCount);
  Copy(clone->textureCoordinates, textureCoordinates,
       clone->textureCoordinateCount = textureCoordinateCount);
  Copy(clone->faces, faces, clone->faceCount = faceCount);
  Copy(clone->faceNormals, faceNormals, faceCount);
  Copy(clone->faceColors, faceColors, faceCount);
  Copy(clone->faceTextures, faceTextures, faceCount);
  Copy(clone->faceMaterials, faceMaterials, faceCount);
  Copy(clone->lines, lines, clone->lineCount = lineCount);
  Copy(clone->lineColors, lineColors, lineCount);
  return clone;
}

bool Mesh::AllocateLines(int count) {
  return ResizeAll("lines", lineCount, count, lines, lineColors);
}
bool Mesh::AllocateVertices(int count) {
  return ResizeAll("vertices", vertexCount, count, vertices);
}
bool Mesh::AllocateTextureCoordinates(int count) {
  return ResizeAll("texture coordinates", textureCoordinateCount, count, textureCoordinates);
}
bool Mesh::AllocateNormals(int count) { return ResizeAll("normals", normalCount, count, normals); }
bool Mesh::AllocateColors(int count) {
  return ResizeAll("colours", colorCount, count, colors, alphas);
}
bool Mesh::AllocateFaceArray(int count, int) {
  return ResizeAll("faces", faceCount, count, faces, faceNormals, faceColors, faceTextures,
                   faceMaterials);
}

bool Mesh::AllocateLineColors() { return Enable(lineColors, lineCount); }
bool Mesh::AllocateAlphas() { return Enable(alphas, colorCount); }
bool Mesh::EnableFaceTextures() { return Enable(faceTextures, faceCount); }
bool Mesh::EnableFaceNormals() { return Enable(faceNormals, faceCount); }
bool Mesh::EnableFaceColors() { return Enable(faceColors, faceCount); }
bool Mesh::AllocateFaceMaterials() { return Enable(faceMaterials, faceCount); }

void Mesh::UpdateBox() {
  if (style & kStyleBoxGiven) return;
  box = {};
  for (int i = 0; i < vertexCount; ++i) Extend(box, vertices[i]);
}

int Mesh::Refresh(int) {
  UpdateBox();
  return 1;
}

}  // namespace headless
