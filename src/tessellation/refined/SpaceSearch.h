#pragma once

#include "tessellation/delaunay/DlInsertion.h"

// Finds places in the mesh of a face by their points in space.  Beside a pole the parameter plane
// is a poor guide to them: what are neighbours in space may lie half the plane apart.
//
// Points nearer than `length` are one.  So a pole or a tip is one corner, for which the mesh may
// have any number of vertices, and triangles between two of these are passed.

/// Walks from the triangle to the one below the point; it answers as stLocatePoint.  A point
/// outside the face lies on the nearest edge of its outline, and one over a ridge on that edge.
/// kOutside only tells that the way did not end.
///
///     DlOrientedTriangle t = near;
///     if (stLocatePoint3d(mesh, point, length, t) == DlLocation::kOnVertex) ... mesh.Origin(t) ...
DlLocation stLocatePoint3d(DlMeshState& mesh, const QvgVector3d& point, double length,
                           DlOrientedTriangle& t);

/// Turns the triangle about its origin until its edge leads to the target.  Where no edge does, the
/// answer is false, and the triangle is the one that points most nearly there.  An edge of the
/// outline may only be seen from the other end: then the origin is the target.
bool stFindEdgeToVertex3d(const DlMeshState& mesh, unsigned int target, double length,
                          DlOrientedTriangle& t);
