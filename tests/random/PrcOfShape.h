#pragma once

#include <TopoDS_Shape.hxx>

#include "tests/support/PrcGeometry.h"

/// Turns the solids of an OpenCASCADE shape into exact bodies, in the ways of the files that people
/// have:
///
///     PrcExact::FileOf({PrcOfShape::Body(BRepPrimAPI_MakeTorus(10, 3).Shape(),
///     PrcOfShape::kSeams, 0.001)});
namespace PrcOfShape {

enum Way {
  kSeams,  // closed surfaces are cut open along an edge, and all edges have UV curves
  kRings,  // without such edges: a loop may run once round its surface
  kBare,   // likewise, and without UV curves
  kCompact,
};

/// One body with a piece for each solid.  Throws what a std::exception or a Standard_Failure is
/// when the shape lacks something, or the compact form lacks its kinds of faces and edges.
PrcExact::Ptr Body(const TopoDS_Shape& shape, Way way, double tolerance);

}  // namespace PrcOfShape
