// A plug-in of a few lines that uses what the host offers, and makes the mistakes that the host
// must survive and tell about.  What the host prints for it stands in ../demonstration.json.
#include <cstring>

#include "host/interface/e3_API.h"

// The same source gives the plug-ins that the host must refuse.
#ifndef ANSWER
#define ANSWER kRegistered
#endif
#ifndef ENTRY
#define ENTRY E3DLLFunc
#endif

namespace {

template <class T>
void Set(e3_EXTENSION* object, int id, const T& value, e3_VALUETYPE type) {
  object->SetParam(id, e3_Address(&value), type);
}

plain::MATRIX3D Translation(double x, double y, double z) {
  plain::MATRIX3D matrix;
  matrix.m[3][0] = x;
  matrix.m[3][1] = y;
  matrix.m[3][2] = z;
  return matrix;
}

e3_MESH* MakeCube(e3_SCENE* scene, e3_MATERIAL* material) {
  auto* cube = static_cast<e3_MESH*>(scene->CreateObject("e3_mesh"));
  cube->AllocateVertices(4);
  for (int i = 0; i < 4; ++i) cube->vertices[i] = {float(i & 1), float(i >> 1), 0};
  cube->AllocateVertices(8);   // the first four stay
  for (int i = 4; i < 8; ++i) cube->vertices[i] = {float(i & 1), float(i >> 1 & 1), 1};

  constexpr int kSides[6][4] = {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4},
                                {1, 3, 7, 5}, {3, 2, 6, 7}, {2, 0, 4, 6}};
  cube->AllocateFaces(12);
  for (int i = 0; i < 6; ++i) {
    const auto& side = kSides[i];
    cube->faces[2 * i].SetPoints(side[0], side[1], side[2]);
    cube->faces[2 * i + 1].SetPoints(side[0], side[2], side[3]);
  }
  cube->AllocateFaceMaterials();
  cube->faceMaterials[11] = material;
  cube->SetMaterial(scene->materials.items[0]);
  cube->Refresh(0);
  return cube;
}

// The file that the host was given is the picture.
e3_MATERIAL* MakePaintedMaterial(e3_STREAM* file, e3_SCENE* scene, e3_API* api) {
  e3_MATERIAL* material = scene->CreateMaterial(0);
  material->SetName(L"gl\u00e4nzend \"1\"");
  Set(material, kParamDiffuse, plain::POINT3D{0.1f, 0.5f, 1}, kValueHost);
  Set(material, kParamAlpha, 0.2f, kValueFloat);

  e3_STREAM* copy = api->CreateStream(nullptr, 0, kStreamInMemory);
  char piece[64];
  while (const e3_WORD size = file->Read(sizeof piece, piece, 1)) copy->Write(piece, size);
  copy->Seek(0, kSeekStart);
  e3_PICTURE* picture = api->CreatePicture();
  if (picture->Decode(copy, kPictureOther, api->GetLoadingContext(0, 0))) {
    material->SetParam(MapParameter(0, kMapPicture), e3_Address(picture), kValueHost);
  }
  picture->Release();
  copy->Release();

  // One column of two pixels; the lower one comes first, blue first, and rows end at 4 bytes.
  struct {
    int header[10] = {40, 1, 2, 1 | 24 << 16};
    unsigned char rows[8] = {30, 20, 10, 0, 3, 2, 1, 0};
  } bitmap;
  Set(material, MapParameter(2, kMapBitmap), bitmap, kValueHost);
  return material;
}

void FillScene(e3_STREAM* file, e3_SCENE* scene, e3_API* api) {
  Set(scene, kParamUnits, 0.001f, kValueHost);
  scene->SetParam(kParamTessellations, 3, kValueInt);
  e3_MESH* cube = MakeCube(scene, MakePaintedMaterial(file, scene, api));

  // Turned and mirrored (x and y change places), twice as large, and moved.
  e3_NODE* frame = scene->CreateNode(0, 0, nullptr);
  frame->SetName(L"frame");
  plain::MATRIX3D matrix = Translation(10, 20, 30);
  matrix.m[0][0] = matrix.m[1][1] = 0;
  matrix.m[0][1] = matrix.m[1][0] = matrix.m[2][2] = 2;
  frame->SetMatrix(matrix);

  e3_NODE* node = scene->CreateNode(0, 0, nullptr);
  node->SetName(L"cube");
  frame->AddChild(node);
  node->SetMatrix(Translation(1, 0, 0));
  node->SetObject(cube);
  Set(node, kParamExtendedStyle, 0x20700000u, kValueHost);

  // The same cube far away and hidden, with another below.
  e3_NODE* hidden = scene->CreateNode(0, 0, nullptr);
  hidden->SetMatrix(Translation(1000, 0, 0));
  hidden->Show(false);
  e3_NODE* below = scene->CreateNode(0, 0, nullptr);
  hidden->AddChild(below);
  below->SetObject(cube);
  cube->Release();

  // A view that hides the frame and moves the cube; the default template undoes it.
  for (e3_NODE* each : scene->nodes) each->RecordState(nullptr, true);
  unsigned char view = 255;
  frame->Show(false);
  node->SetMatrix(Translation(0, 0, 5));
  for (e3_NODE* each : scene->nodes) each->RecordState(&view, true);
  e3_NODE* camera = scene->CreateNode(0, 0, "e3_camera");
  camera->SetName(L"front");
  auto* lens = static_cast<e3_CAMERA*>(camera->GetObject(kClassCamera));
  lens->SetPosition({0, 0, 9});
  lens->SetTarget({0, 0, 0});
  lens->SetZoomFactor(0.5f);
  scene->LinkTemplate(view, camera);
  scene->RestoreTemplate(0);
  scene->DeleteTemplate(nullptr);
}

void MakeMistakes(e3_SCENE* scene) {
  e3_GENERIC* forgotten = scene->CreateObject("e3_sprite");
  forgotten->GetParam(999, 0, kValueInt);
  scene->CreateObject("e3_teapot");
  auto* mesh = static_cast<e3_MESH*>(scene->CreateObject("e3_mesh"));
  mesh->AllocateVertices(-5);
  mesh->AllocateFaces(2000000000);
  mesh->Release();
}

const char* Import(int type, e3_STREAM* file, e3_SCENE* scene, e3_API* api) {
  if (type != kImportFile) return "demonstration";
  FillScene(file, scene, api);
  MakeMistakes(scene);
  return nullptr;
}

}  // namespace

extern "C" int ENTRY(unsigned int message, void* argument, e3_WORD) {
  if (message == kMessageVersion) std::memcpy(argument, L"1.0", sizeof L"1.0");
  if (message != kMessageRegister) return 0;
  e3_IMPORTER importer;
  importer.extension = L"png";
  importer.description = L"Demonstration";
  importer.signature = "#signature {0x89}";
  importer.import = Import;
  static_cast<e3_API*>(argument)->RegisterImporter(importer);
  return ANSWER;
}
