/// Exact bodies made in memory, for tests of topology and of the tessellator.
#pragma once

#include <array>
#include <vector>

#include "brep/QvBrepData.h"

/// A body of one shell whose faces have four corners each: indexes into `points`, anticlockwise as
/// seen from outside.  Faces that name the same two corners share an edge.
///
///     const QvPtr<QvBrepData> sheet = MakeBody({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}},
///                                              {{0, 1, 2, 3}});
///
/// Each face is a surface over (0, 0) to (1, 1) that runs straight between its corners, flat where
/// they lie in a plane.  All curves are there, in space and in the parameter plane, vertices have
/// the tolerance 1e-6, and every sense is known.
QvPtr<QvBrepData> MakeBody(const std::vector<QvgVector3d>& points,
                           const std::vector<std::array<int, 4>>& faces);

/// A closed box: 8 vertices, 12 edges, 6 faces.
QvPtr<QvBrepData> MakeBox(const QvgVector3d& min = {0, 0, 0}, const QvgVector3d& max = {3, 2, 1});

/// `count` faces in a row, each 1 long and 1 wide.  With `backwards` the last one is listed first.
QvPtr<QvBrepData> MakeStrip(int count, bool backwards = false);
