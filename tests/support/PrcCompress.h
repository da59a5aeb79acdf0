#pragma once

#include "tests/support/PrcCompressedTriangles.h"
#include "tests/support/PrcShape.h"

/// Where readers of this form expect the next vertex.  A file has the steps from there, along three
/// axes.
struct PrcExpectedPoint {
  PrcPoint place = {};
  std::array<PrcPoint, 3> axes = {{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};

  /// Behind the side from n to o of a triangle; n has the lower number.
  static PrcExpectedPoint Behind(const PrcPoint& n, const PrcPoint& o, const PrcPoint& opposite);
  /// Adds the steps to a point.  Answers where readers find it.
  PrcPoint AddSteps(const PrcPoint& point, double quantum, std::vector<int>& steps) const;
};

/// Turns a mesh into its highly compressed form.  No edge may have more than two triangles.
///
///     PrcCompression compression;
///     compression.quantum = 0.01;
///     const std::vector<unsigned char> bytes = compression.Compress(PrcBox(1, 2, 3)).Body();
///
/// A whole file with a ring of 1,000,000 triangles, no two alike:
///
///     PrcModel model;
///     PrcPart& part = model.AddPart("ring");
///     part.AddMesh(PrcCompression().Compress(PrcTorus(100, 30, 2000, 250, 0.1)));
///     model.AddOccurrence("ring", part);
///     const std::vector<unsigned char> file = model.Write();
struct PrcCompression {
  double quantum = 0.001;
  double textureQuantum = 0.001;  // 0 for plain values
  unsigned normalBits = 8;
  bool goesOn = true;  // from triangle to triangle; otherwise each is stored by itself

  PrcCompressedTriangles Compress(const PrcShape& mesh);

  // The mesh's points and triangles by their number, in the order of the file.
  std::vector<unsigned> points;
  std::vector<unsigned> triangles;
};
