#pragma once

#include <Geom2d_Curve.hxx>
#include <Geom_Curve.hxx>
#include <Geom_Surface.hxx>
#include <TopoDS_Face.hxx>
#include <functional>
#include <gp_Pnt2d.hxx>

#include "tests/support/PrcGeometry.h"

/// Curves and surfaces of OpenCASCADE as records, each of its own kind where files have that:
///
///     const PrcExact::Ptr arc = PrcOfShape::CurveOf(new Geom_Circle(gp::XOY(), 5), 0, 1);
namespace PrcOfShape {

PrcPoint PointOf(const gp_XYZ& p);

PrcExact::Ptr CurveOf(Handle(Geom_Curve) curve, double first, double last);
/// The same with more of the curve on both sides.
PrcExact::Ptr LongerCurveOf(const Handle(Geom_Curve) & curve, double first, double last);

/// What a face needs of its surface, at most once round.
struct Bounds {
  double u1, u2, v1, v2;
};
/// The surface goes on beyond the face by this part of it, where it can.
Bounds BoundsOf(const TopoDS_Face& face, double marginPart = 0.001);

/// The surface itself, without what trims it.
Handle(Geom_Surface) Basis(Handle(Geom_Surface) surface);
PrcExact::Ptr SurfaceOf(const Handle(Geom_Surface) & surface, const Bounds& bounds,
                        double startOfU = 0);

/// A surface as its file holds it.
struct StoredSurface {
  PrcExact::Ptr record;
  /// Where a place of the kernel's surface lies on it.
  std::function<gp_Pnt2d(const gp_Pnt2d&)> place;
  bool isPlain = false;    // of the same kind as the kernel's
  bool keepsLines = true;  // `place` turns splines into splines of the same knots
  bool isTurned = false;   // its normals point the other way
  bool isBall = false;     // a rolling ball's, whose contacts have v = 0 and 1
};

/// A curve in the parameter plane of the kernel's surface, in that of the stored one.  It may begin
/// faster, and end slower, where it has a single span.
PrcExact::Ptr UVCurveOf(const Handle(Geom2d_Curve) & curve, double first, double last,
                        const StoredSurface& surface, double startSpeed = 1);

}  // namespace PrcOfShape
