#pragma once

#include <vector>

#include "tessellation/delaunay/DlMeshState.h"

/// Finds the place of points in a finished mesh, and adds vertices and subsegments to it.
///
///     DlOrientedTriangle t = stLocateStart(mesh, uv);
///     if (stLocatePoint(mesh, uv, t) == DlLocation::kOnVertex) ... mesh.Origin(t) ...
enum class DlLocation {
  kInside = 0,    // of the triangle
  kOnEdge = 1,    // of the triangle, seen along that edge
  kOnVertex = 2,  // the triangle's origin
  kOutside = 3,   // the triangle is seen along the edge where the way left the mesh
};

/// A triangle from which to look for a point: the hint, else the one where the last search ended.
DlOrientedTriangle stLocateStart(DlMeshState& mesh, const QvgVector2d& uv,
                                 const DlOrientedTriangle* hint = nullptr);

/// Walks from the middle of the triangle straight to the point.
DlLocation stLocatePoint(DlMeshState& mesh, const QvgVector2d& uv, DlOrientedTriangle& t);

/// The same to a point outside the mesh; counts how many segments the way crosses, without those
/// that run both ways.  An infected triangle counts as outside.  With a tolerance of 0 or more the
/// count becomes -1 where the way crosses an edge that is shorter in space.
DlLocation stCountCrossings(DlMeshState& mesh, const QvgVector2d& uv, DlOrientedTriangle& t,
                            double tolerance, int& count);

enum class DlInsertion {
  kInserted = 0,  // the triangle's origin is the new vertex
  kOnSubseg = 2,  // it lies on that edge's subsegment; nothing changed
  kOnVertex = 3,  // the triangle's origin stands there already; nothing changed
};

/// Adds a vertex that DlMeshState::AddVertex has made, and flips edges until the mesh is Delaunay
/// again; subsegments stay.  The search starts at the triangle.  With a subsegment given, the
/// vertex lies on the triangle's edge, whatever rounding says, and the subsegment there is split;
/// it is none on a free edge.
DlInsertion stInsertVertex(DlMeshState& mesh, unsigned int vertex, DlOrientedTriangle& t,
                           const DlOrientedSubseg* split = nullptr);

/// The same without a search and without flips, for a mesh that is not Delaunay: into the triangle,
/// or on its edge.  In the end the triangle is one of those about the vertex, seen along the edge
/// opposite to it.
void stSplitTriangle(DlMeshState& mesh, unsigned int vertex, DlOrientedTriangle t);
void stSplitEdge(DlMeshState& mesh, unsigned int vertex, DlOrientedTriangle& t,
                 const DlOrientedSubseg* split);

/// Puts a subsegment on the triangle's edge, or gives the one there mark 3.  A new one has side 0
/// at the triangle; its mark is 2 where the segment runs along the edge, and 1 where it runs
/// against it.
void stInsertSubseg(DlMeshState& mesh, DlOrientedTriangle t, bool runsAlong);

/// Whether the triangles that FlipEdge would make can name their corners: they have one period for
/// that.
bool stHasPeriodsToFlip(const DlMeshState& mesh, DlOrientedTriangle t);

/// Flips free edges until the mesh is Delaunay again where the triangles of these numbers were
/// changed.  Uses up the list.
void stRestoreDelaunay(DlMeshState& mesh, std::vector<unsigned int>& changed);
