#pragma once

/// Cuts a polygon with holes into triangles between its own vertices.
///
/// The first contour is the outer one and runs counterclockwise, the holes run clockwise; `counts`
/// tells how many vertices each has.  Vertices and triangles are numbered from 1, and vertices[0]
/// is not read.  `triangles` needs room for n - 2 of them and two for each hole: as many as a sound
/// polygon of n vertices has, each turned counterclockwise.
///
/// Gives their number.  A polygon that crosses itself may come out with fewer, or with none, as
/// does one of fewer than 3 vertices or more than kMaxVertices.  The same polygon always has the
/// same triangles.
class zk3_char_tesselator {
 public:
  static constexpr int kMaxVertices = 7999;

  static int triangulate_polygon(int ncontours, const int* counts, const double (*vertices)[2],
                                 int (*triangles)[3]);
};
