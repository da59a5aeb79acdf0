/// The host's mesh: keeps its arrays flat, without slack when they are sized once.
#pragma once

#include <vector>

#include "host/headless/Object.h"
#include "host/interface/e3_MESH.h"

namespace headless {

class Mesh final : public Object<e3_MESH, kClassMesh> {
 public:
  Mesh() = default;
  ~Mesh() override;

  e3_MESH* Clone(int what) override;
  void SetMaterial(e3_MATERIAL* given) override { material = given; }

  bool AllocateLines(int count) override;
  bool AllocateLineColors() override;
  bool AllocateVertices(int count) override;
  bool AllocateTextureCoordinates(int count) override;
  bool AllocateNormals(int count) override;
  bool AllocateColors(int count) override;
  bool AllocateFaceArray(int count, int) override;
  bool EnableFaceTextures() override;
  bool EnableFaceNormals() override;
  bool EnableFaceColors() override;
  bool AllocateFaceMaterials() override;
  bool AllocateAlphas() override;

  void UpdateBox() override;
  void Update(int code) override { updates.push_back(code); }
  void Prepare(int, int) override {}
  int Refresh(int) override;

  std::vector<int> updates;   // the codes that were sent, in order
};

}  // namespace headless
