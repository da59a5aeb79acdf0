#pragma once

#include "tessellation/delaunay/DlMeshState.h"

/// Triangulates the vertices of the mesh, so that no vertex lies inside the circle of a triangle.
/// Of vertices on the same point the first stays, the others are freed.  Answers -1 for fewer than
/// three vertices, or two points; vertices on one line give no triangles, which is a success.
///
/// On a closed domain the mesh is always valid, and nearly always Delaunay.
///
/// The triangles depend on the vertices alone, so every run gives the same ones in the same order.
enum_QvStatus stDelaunay(DlMeshState& mesh);

// Internal.  On a domain that is closed both ways, joins the two open ends of a mesh that is
// already closed along v.  They are given by a bounding triangle at the seam in v each.
void stGlueSecondSeam(DlMeshState& mesh, DlOrientedTriangle p, DlOrientedTriangle q);
