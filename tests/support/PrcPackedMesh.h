#pragma once

#include "tessellation/compressed/XKTessNeighbors.h"
#include "tests/support/PrcCompressedTriangles.h"

/// Writes a mesh that XKTessNeighbors, PrcNormalData and PrcTextureData pack.  Unlike
/// PrcCompression, which has formulas of its own, it takes any triangles.
///
///     XKTessNeighbors mesh;
///     ASSERT_EQ(kStatusOk, mesh.Create(PlainMesh(PrcBox(1, 2, 3))));
///     const std::vector<unsigned char> bytes = PrcPackedMesh().Pack(mesh).Body();
struct PrcPackedMesh {
  double quantum = 0.001;
  double textureQuantum = 0.001;  // 0 for plain values
  int normalBits = 8;

  /// Moves the vertices to where readers find them.
  PrcCompressedTriangles Pack(XKTessNeighbors& mesh);

  // The mesh's triangles by their number, in the order of the file.
  std::vector<int> triangles;
};
