#pragma once

#include <array>
#include <vector>

#include "tests/support/PrcTessellation.h"

/// A mesh in memory, its triangles turned outwards.
struct PrcShape {
  std::vector<PrcPoint> points;
  std::vector<std::array<unsigned, 3>> triangles;
  std::vector<unsigned> faces;    // for each triangle
  std::vector<PrcPoint> normals;  // three for each triangle
  std::vector<bool> flatFaces;    // those that have one normal

  // These may be left out.
  std::vector<unsigned> styles;                       // for each face, from 1 in the file's order
  std::vector<std::array<unsigned char, 4>> colors;   // three for each triangle, with alpha
  std::vector<std::array<double, 2>> textures;        // likewise

  unsigned AddPoint(double x, double y, double z);
  void AddTriangle(unsigned face, const std::array<unsigned, 3>& corners,
                   const std::array<PrcPoint, 3>& cornerNormals);

  /// The mesh in the plain form.
  PrcTriangles Plain() const;
};

/// Six flat faces with sharp edges.
PrcShape PrcBox(double x, double y, double z);
/// The side, and two flat faces whose triangles all meet in the centre.
PrcShape PrcCylinder(double radius, double height, unsigned segments);
/// One smooth face, closed both ways.  Bumps of the given height make all triangles different.
PrcShape PrcTorus(double major, double minor, unsigned around, unsigned across, double bumps = 0);
/// One smooth face; all its triangles at a pole share one point.
PrcShape PrcBall(double radius, unsigned around, unsigned across);
/// Facets that all meet in one vertex, with a normal for each: an umbrella.
PrcShape PrcUmbrella(double radius, double height, unsigned facets);
