/*
 * Turns the geometry of Open CASCADE shapes into the PrcExact records from which the tests write
 * PRC files. BoundsOf() finds the UV rectangle that a face needs, and SurfaceOf() describes the
 * face's surface, freed from trimming by Basis(), within that rectangle. CurveOf() and
 * LongerCurveOf() do the same for edges in space, and UVCurveOf() for their curves on the surface
 * as it is stored. Lines, conics and simple surfaces keep their exact kind and get a placement;
 * what has no such kind becomes a spline. Parameters must stay the same throughout, or edges and
 * UV curves would no longer run together.
 */
#include "tests/random/PrcOfGeometry.h"

#include <BRep_Tool.hxx>
#include <Geom2dAPI_Interpolate.hxx>
#include <Geom2dConvert.hxx>
#include <Geom2d_BSplineCurve.hxx>
#include <Geom2d_TrimmedCurve.hxx>
#include <GeomConvert.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_Circle.hxx>
#include <Geom_Conic.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_Ellipse.hxx>
#include <Geom_Line.hxx>
#include <Geom_OffsetSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <Geom_SurfaceOfRevolution.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <Geom_TrimmedCurve.hxx>
#include <TColgp_HArray1OfPnt2d.hxx>
#include <TColStd_HArray1OfReal.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Edge.hxx>
#include <algorithm>
#include <cmath>
#include <stdexcept>

namespace PrcOfShape {

using PrcExact::Ptr;

PrcPoint PointOf(const gp_XYZ& p) { return {p.X(), p.Y(), p.Z()}; }

// Changes the given record and returns the same one, replacing any placement that it had. The z
// axis isn't stored: it follows from x and y, and the flag 0x04 turns it round.
static Ptr Placed(Ptr record, const gp_Pnt& origin, const gp_Dir& x, const gp_Dir& y,
                  bool isMirror) {
  record->placement.emplace();
  record->placement->behaviour = 0x03 | (isMirror ? 0x04 : 0);
  record->placement->origin = PointOf(origin.XYZ());
  record->placement->xAxis = PointOf(x.XYZ());
  record->placement->yAxis = PointOf(y.XYZ());
  return record;
}
// A gp_Ax2 is right-handed by definition, so it never needs the mirror.
static Ptr Placed(Ptr record, const gp_Ax2& place) {
  return Placed(record, place.Location(), place.XDirection(), place.YDirection(),
                /*isMirror=*/false);
}
// Some frames are left-handed: their z axis points the other way.
static Ptr Placed(Ptr record, const gp_Ax3& place) {
  return Placed(record, place.Location(), place.XDirection(), place.YDirection(), !place.Direct());
}

template <class Knots>
static std::vector<double> Listed(const Knots& knots) {
  // Callers pass the knot sequence, in which each knot stands as often as it counts. A cubic of
  // four poles gives 0, 0, 0, 0, 1, 1, 1, 1: as many as poles + degree + 1.
  return {knots.begin(), knots.end()};
}

// ---- Curves ------------------------------------------------------------------------------------

// A closed spline may have fewer poles than knots tell of.
static Ptr SplineOf(const Handle(Geom_BSplineCurve) & spline) {
  // This changes the spline that was passed in, so a periodic one must be a copy or freshly
  // converted, not the curve of a shape.
  if (spline->IsPeriodic()) spline->SetNotPeriodic();
  std::vector<PrcPoint> points;
  std::vector<double> weights;
  for (int i = 1; i <= spline->NbPoles(); ++i) {
    points.push_back(PointOf(spline->Pole(i).XYZ()));
    // For a spline without weights the list stays empty, which tells the record that it isn't
    // rational.
    if (spline->IsRational()) weights.push_back(spline->Weight(i));
  }
  return PrcExact::Spline(spline->Degree(), points, Listed(spline->KnotSequence()), weights);
}

Ptr CurveOf(Handle(Geom_Curve) curve, double first, double last) {
  // Trimming may be nested. The parameters of a trimmed curve are those of its basis, so first and
  // last stay valid.
  while (const auto trimmed = Handle(Geom_TrimmedCurve)::DownCast(curve)) {
    curve = trimmed->BasisCurve();
  }
  const PrcExact::Range range{first, last};
  if (const auto line = Handle(Geom_Line)::DownCast(curve)) {
    // The line runs along the x axis of its placement. Any direction across it will do for y, so
    // gp_Ax2 is left to choose one.
    const gp_Pnt origin = line->Position().Location();
    const gp_Dir along = line->Position().Direction();
    return Placed(PrcExact::Line(range), origin, along, gp_Ax2(origin, along).XDirection(),
                  /*isMirror=*/false);
  }
  if (const auto circle = Handle(Geom_Circle)::DownCast(curve)) {
    return Placed(PrcExact::Circle(circle->Radius(), range), circle->Position());
  }
  if (const auto ellipse = Handle(Geom_Ellipse)::DownCast(curve)) {
    return Placed(PrcExact::Ellipse(ellipse->MajorRadius(), ellipse->MinorRadius(), range),
                  ellipse->Position());
  }
  // The spline is cut to first and last here, so its knots give the range and none is passed on.
  return SplineOf(GeomConvert::CurveToBSplineCurve(new Geom_TrimmedCurve(curve, first, last),
                                                   Convert_QuasiAngular));
}

// Gives a curve that goes on beyond its edge where its kind allows that, as files may store it;
// the edge's own range must then be taken from elsewhere. A trimmed curve is none of the kinds
// asked for, and ends up with exactly first to last.
Ptr LongerCurveOf(const Handle(Geom_Curve) & curve, double first, double last) {
  const double length = last - first;
  if (curve->IsKind(STANDARD_TYPE(Geom_Line))) {
    // An edge from 2 to 4 gets a line from 1.4 to 8: unequal lengths on both sides, so that
    // neither end nor middle fits by chance.
    return CurveOf(curve, first - 0.3 * length, last + 2 * length);
  }
  if (curve->IsKind(STANDARD_TYPE(Geom_Conic)) && curve->IsPeriodic()) {
    // The whole conic, starting somewhat before the edge. A quarter circle from 0 to 1.571 leaves
    // 4.712 of the turn; 0.4 of that puts the start at -1.885 and the end at 4.398, with the edge
    // in between. The max() keeps a full turn that is a rounding error too long from starting
    // after its edge.
    const double start = first - 0.4 * std::max(curve->Period() - length, 0.0);
    return CurveOf(curve, start, start + curve->Period());
  }
  const auto spline = Handle(Geom_BSplineCurve)::DownCast(curve);
  if (spline && !spline->IsPeriodic()) {
    // The spline is stored whole, with all its knots, whatever part of it the edge uses.
    return SplineOf(Handle(Geom_BSplineCurve)::DownCast(spline->Copy()));
  }
  return CurveOf(curve, first, last);
}

// Through places of the curve, where these don't follow its poles.
static Handle(Geom2d_BSplineCurve) Moved(const Handle(Geom2d_Curve) & curve, double first,
                                         double last, const StoredSurface& surface) {
  // The first and the last point are the ends, with 40 equal steps between them. From 0 to 2,
  // point 21 lies at t = 2 * 20 / 40 = 1.
  constexpr int kPoints = 41;
  Handle(TColgp_HArray1OfPnt2d) through = new TColgp_HArray1OfPnt2d(1, kPoints);
  Handle(TColStd_HArray1OfReal) parameters = new TColStd_HArray1OfReal(1, kPoints);
  for (int i = 1; i <= kPoints; ++i) {
    const double t = first + (last - first) * (i - 1) / (kPoints - 1);
    through->SetValue(i, surface.place(curve->Value(t)));
    // Each point keeps the parameter of the old curve, so that the new one still runs along with
    // the edge in space.
    parameters->SetValue(i, t);
  }
  // The tolerance tells which neighbouring points count as one; interpolation can't go through
  // such a pair.
  Geom2dAPI_Interpolate spline(through, parameters, /*PeriodicFlag=*/false, /*Tolerance=*/1e-12);
  spline.Perform();
  if (!spline.IsDone()) throw std::invalid_argument("no UV curve on the stored surface");
  return spline.Curve();
}

Ptr UVCurveOf(const Handle(Geom2d_Curve) & curve, double first, double last,
              const StoredSurface& surface, double startSpeed) {
  // If the stored surface keeps lines straight, moving the poles moves the curve exactly, which
  // happens below. Otherwise Moved() has already put points of the curve in place, and the poles
  // must not be moved again.
  const Handle(Geom2d_BSplineCurve) spline =
      surface.keepsLines
          ? Geom2dConvert::CurveToBSplineCurve(new Geom2d_TrimmedCurve(curve, first, last),
                                               Convert_QuasiAngular)
          : Moved(curve, first, last, surface);
  if (spline->IsPeriodic()) spline->SetNotPeriodic();
  // Weights that grow from pole to pole change the speed, and not the shape.
  if (startSpeed != 1 && spline->NbKnots() == 2) {
    // Holds only for a spline of a single span, hence the test for two knots. With a startSpeed of
    // 0.3 a straight line from 0 to 1 has the weights 1 and 0.3, and at t = 0.5 it has come to
    // 0.15 / 0.65 = 0.23 instead of 0.5. The factor must be above 0, as weights must be.
    for (int i = 1; i <= spline->NbPoles(); ++i) {
      spline->SetWeight(i, spline->Weight(i) * std::pow(startSpeed, i - 1));
    }
  }
  std::vector<PrcPoint> points;
  std::vector<double> weights;
  for (int i = 1; i <= spline->NbPoles(); ++i) {
    const gp_Pnt2d pole = surface.keepsLines ? surface.place(spline->Pole(i)) : spline->Pole(i);
    points.push_back({pole.X(), pole.Y(), 0});
    if (spline->IsRational()) weights.push_back(spline->Weight(i));
  }
  return PrcExact::In2d(
      PrcExact::Spline(spline->Degree(), points, Listed(spline->KnotSequence()), weights));
}

// ---- Surfaces ----------------------------------------------------------------------------------

static PrcExact::Domain DomainOf(const Bounds& b) { return {{b.u1, b.v1}, {b.u2, b.v2}}; }

static Ptr SplineSurfaceOf(const Handle(Geom_BSplineSurface) & spline) {
  // As with curves, this changes the surface passed in; SurfaceOf() hands over a shape's own
  // spline only if it isn't periodic.
  if (spline->IsUPeriodic()) spline->SetUNotPeriodic();
  if (spline->IsVPeriodic()) spline->SetVNotPeriodic();
  std::vector<PrcPoint> points;
  std::vector<double> weights;
  // Weights in one direction are enough to need one for each pole.
  const bool isRational = spline->IsURational() || spline->IsVRational();
  for (int i = 1; i <= spline->NbUPoles(); ++i) {
    // V runs fastest: for 2 by 3 poles the order is (1,1), (1,2), (1,3), (2,1) and so on. The
    // record is told the number of V poles to divide the list by, so poles and weights must keep
    // this order.
    for (int j = 1; j <= spline->NbVPoles(); ++j) {
      points.push_back(PointOf(spline->Pole(i, j).XYZ()));
      if (isRational) weights.push_back(spline->Weight(i, j));
    }
  }
  return PrcExact::SplineSurface(spline->UDegree(), spline->VDegree(), spline->NbVPoles(), points,
                                 Listed(spline->UKnotSequence()), Listed(spline->VKnotSequence()),
                                 weights);
}

Handle(Geom_Surface) Basis(Handle(Geom_Surface) surface) {
  while (const auto trimmed = Handle(Geom_RectangularTrimmedSurface)::DownCast(surface)) {
    surface = trimmed->BasisSurface();
  }
  return surface;
}

// Returns the UV range of the face's edges, widened by marginPart of its size where the surface
// goes on, and evened out where the face goes once round.
Bounds BoundsOf(const TopoDS_Face& face, double marginPart) {
  const Handle(Geom_Surface) surface = Basis(BRep_Tool::Surface(face));
  // The range starts inside out, so that the first point sets all four sides.
  Bounds all{}, b{HUGE_VAL, -HUGE_VAL, HUGE_VAL, -HUGE_VAL};
  surface->Bounds(all.u1, all.u2, all.v1, all.v2);
  // The explorer meets a seam edge once in each orientation, and each time gets the UV curve of
  // that side. Thus both sides of the seam count, and a full cylinder is a whole turn wide.
  for (TopExp_Explorer edge(face, TopAbs_EDGE); edge.More(); edge.Next()) {
    double first = 0, last = 0;
    const Handle(Geom2d_Curve) curve =
        BRep_Tool::CurveOnSurface(TopoDS::Edge(edge.Current()), face, first, last);
    if (!curve) throw std::invalid_argument("an edge has no UV curve");
    for (int i = 0; i <= 50; ++i) {
      const gp_Pnt2d uv = curve->Value(first + (last - first) * i / 50);
      b = {std::min(b.u1, uv.X()), std::max(b.u2, uv.X()), std::min(b.v1, uv.Y()),
           std::max(b.v2, uv.Y())};
    }
  }
  const gp_Pnt2d middle((b.u1 + b.u2) / 2, (b.v1 + b.v2) / 2);
  // Tells whether two opposite sides of the range meet in space, measured against the distance to
  // its middle. On a full cylinder of radius 5 the middle is 10 away, so the sides may be 1e-5
  // apart. If all three points fall together, the answer is no.
  const auto meet = [&](const gp_Pnt2d& from, const gp_Pnt2d& to) {
    const gp_Pnt p = surface->Value(from.X(), from.Y()), q = surface->Value(to.X(), to.Y());
    return p.Distance(q) < 1e-6 * p.Distance(surface->Value(middle.X(), middle.Y()));
  };
  const bool closesU = meet({b.u1, middle.Y()}, {b.u2, middle.Y()});
  const bool closesV = meet({middle.X(), b.v1}, {middle.X(), b.v2});
  // Threads wind several times round these, and the edges of a wall may lie in different turns.
  const bool isThreaded = surface->IsKind(STANDARD_TYPE(Geom_CylindricalSurface)) ||
                          surface->IsKind(STANDARD_TYPE(Geom_ConicalSurface)) ||
                          surface->IsKind(STANDARD_TYPE(Geom_SurfaceOfRevolution));
  // A periodic direction that takes less than a turn stays as it is, without a margin.
  const auto widen = [&](double& min, double& max, double least, double most, bool isPeriodic,
                         bool closes) {
    // Walls may go on beyond their seam.
    const double margin = closes ? 0 : marginPart * (max - min), period = most - least;
    if (!isPeriodic) {
      // The margin ends where the surface does: a range from 2 to 4 with a marginPart of 0.1
      // becomes 1.8 to 4.2, unless the surface stops earlier.
      min = std::max(min - margin, least);
      max = std::min(max + margin, most);
    } else if (max - min > 1.001 * period) {
      if (!isThreaded) throw std::invalid_argument("a face goes round more than once");
      min -= margin, max += margin;
    } else if (max - min > 0.999 * period) {
      // Rounded to where the surface itself is cut, if the face is cut there.
      const double turns = std::round((min - least) / period);
      // With a period of 6.2832 that starts at 0, a min of 0.0002 becomes 0. A face cut at 1 keeps
      // its 1, since that is no rounding. Either way the range is then exactly one period long.
      if (std::fabs(min - least - turns * period) < 1e-4 * period) min = least + turns * period;
      max = min + period;
    }
  };
  // Both closings were measured above, before either range changes.
  widen(b.u1, b.u2, all.u1, all.u2, surface->IsUPeriodic(), closesU);
  widen(b.v1, b.v2, all.v1, all.v2, surface->IsVPeriodic(), closesV);
  return b;
}

// The surface must have gone through Basis(), as a trimmed one would end up as a spline. With
// startOfU the stored U runs ahead of the surface's own: from 1 on instead of 0, for a shift of 1,
// and the offset b of -1 leads back. Surfaces stored as splines take no shift; their knots tell
// the range.
Ptr SurfaceOf(const Handle(Geom_Surface) & surface, const Bounds& b, double startOfU) {
  PrcExact::Domain domain = DomainOf(b);
  domain.min[0] += startOfU;
  domain.max[0] += startOfU;
  domain.b[0] = -startOfU;
  if (const auto plane = Handle(Geom_Plane)::DownCast(surface)) {
    return Placed(PrcExact::Plane(domain), plane->Position());
  }
  if (const auto cylinder = Handle(Geom_CylindricalSurface)::DownCast(surface)) {
    return Placed(PrcExact::Cylinder(cylinder->Radius(), domain), cylinder->Position());
  }
  if (const auto cone = Handle(Geom_ConicalSurface)::DownCast(surface)) {
    PrcExact::Domain sloping = domain;  // files count the height, not the length of the slope
    // At a half angle of 60 degrees, 10 along the slope are 5 in height.
    sloping.a[1] = std::cos(cone->SemiAngle());
    return Placed(PrcExact::Cone(cone->RefRadius(), cone->SemiAngle(), sloping), cone->Position());
  }
  if (const auto sphere = Handle(Geom_SphericalSurface)::DownCast(surface)) {
    return Placed(PrcExact::Sphere(sphere->Radius(), domain), sphere->Position());
  }
  if (const auto torus = Handle(Geom_ToroidalSurface)::DownCast(surface)) {
    return Placed(PrcExact::Torus(torus->MajorRadius(), torus->MinorRadius(), domain),
                  torus->Position());
  }
  if (const auto turned = Handle(Geom_SurfaceOfRevolution)::DownCast(surface)) {
    const Handle(Geom_Curve) profile = turned->BasisCurve();
    const gp_Ax1 axis = turned->Axis();
    gp_Vec x(0, 0, 0);
    // The frame's x axis points from the axis to the profile. Where the profile touches the axis
    // there is no such direction, and gp_Dir would throw for a zero vector, so up to three places
    // are tried: for V from 0 to 10 these are 5, 3 and 8.
    for (const double part : {0.5, 0.3, 0.8}) {
      x = gp_Vec(axis.Location(), profile->Value(b.v1 + part * (b.v2 - b.v1)));
      // Takes away the part along the axis: with z as axis, (3, 0, 4) leaves (3, 0, 0).
      x -= gp_Vec(axis.Direction()) * x.Dot(axis.Direction());
      if (x.Magnitude() > 1e-6) break;
    }
    const gp_Ax2 frame(axis.Location(), axis.Direction(), gp_Dir(x));
    // Here V runs along the profile and U is the angle, so the profile is cut to the V range.
    return PrcExact::Revolution(CurveOf(profile, b.v1, b.v2), PointOf(frame.Location().XYZ()),
                                PointOf(frame.XDirection().XYZ()),
                                PointOf(frame.YDirection().XYZ()), domain);
  }
  if (const auto swept = Handle(Geom_SurfaceOfLinearExtrusion)::DownCast(surface)) {
    // The other way round than for a revolution: U runs along the curve, and V along the
    // direction.
    return PrcExact::Extrusion(CurveOf(swept->BasisCurve(), b.u1, b.u2),
                               PointOf(swept->Direction().XYZ()), domain);
  }
  // The basis gets the same bounds but no shift, as the domain of the offset surface already holds
  // it.
  if (const auto wall = Handle(Geom_OffsetSurface)::DownCast(surface)) {
    // As a spline, a trimmed basis would run at another speed than the UV curves.
    return PrcExact::OffsetSurface(SurfaceOf(Basis(wall->BasisSurface()), b), wall->Offset(),
                                   domain);
  }
  const auto spline = Handle(Geom_BSplineSurface)::DownCast(surface);
  // Stored whole, without regard to the bounds. Periodic splines go the long way below, where they
  // are cut to the bounds and converted first.
  if (spline && !spline->IsUPeriodic() && !spline->IsVPeriodic()) return SplineSurfaceOf(spline);
  return SplineSurfaceOf(GeomConvert::SurfaceToBSplineSurface(
      new Geom_RectangularTrimmedSurface(surface, b.u1, b.u2, b.v1, b.v2)));
}

}  // namespace PrcOfShape
