#pragma once

#include "tessellation/delaunay/DlMeshState.h"

class QvPoolOfPoints;

/// Forces the boundary of a face into its mesh: each segment becomes a chain of edges with
/// subsegments, which no later flip may remove.
///
/// A segment takes the edges that lie on it, and free edges that bar its way are flipped out of
/// it.  So it gets no points that the face beyond it does not have.  Only where no flip is left, as
/// at a seam, it is halved, again and again, with new vertices in the middle.  Those lie on the
/// segment's straight line in space, not on the surface, and are added to the pool.
///
/// A subsegment's mark says which way its segment ran.  With mark 1, the triangle on its side 0
/// lies on the right of the segment, with mark 2 on the left; mark 3 stands for a piece that was
/// inserted twice.
///
/// Throws a QvDelaunayException, and leaves the mesh broken, where the segments are too tangled.

/// The vertices by their numbers.  Answers -1 when one of them is 0; equal ones need no segment.
/// In closed directions a segment takes the shorter way, or the one nearest to `step`.
enum_QvStatus stInsertSegmentByNumbers(DlMeshState& mesh, unsigned int first, unsigned int second,
                                       QvPoolOfPoints& pool, const QvgVector2d* step = nullptr);

/// Sets boundaryTangled where the segments at a vertex do not run to it and from it in turn, as
/// those of loops do.  Uses up the marks of the vertices.
void stCheckSegmentAlternation(DlMeshState& mesh);
