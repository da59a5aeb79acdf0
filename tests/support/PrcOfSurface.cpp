/*
 * Turns surfaces that were read into records that can be written again. OfSurface passes splines
 * on with their poles as they are; for other kinds it first builds the record in the surface's own
 * frame and then adds the placement from its transform. Surfaces that build on others bring their
 * parts along: a swept one the record of its profile, an offset one that of its base, through
 * OfSurface again. A kind without a record ends in std::invalid_argument.
 */
#include "tests/support/PrcOfSurface.h"

#include <stdexcept>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/analytic/QvgSurfOfExtrusion.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/blends/QvgOffsetSurface.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"

namespace PrcExact {

static PrcPoint Point(const QvgVector3d& p) { return {p.x, p.y, p.z}; }

static std::vector<PrcPoint> Points(const QvTStructArray<QvgVector3d>& points) {
  std::vector<PrcPoint> list;
  for (const QvgVector3d& point : points) list.push_back(Point(point));
  return list;
}

// Every knot as often as it counts.
static std::vector<double> Knots(const QvTArray<double>& knots,
                                 const QvTArray<unsigned int>& multiplicities) {
  std::vector<double> list;
  for (unsigned i = 0; i < knots.GetSize(); ++i) {
    // Knots 0 and 1 that count 4 times each become 0, 0, 0, 0, 1, 1, 1, 1. Both arrays need the
    // same length.
    list.insert(list.end(), multiplicities[i], knots[i]);
  }
  return list;
}

// One factor for all axes, and a mirror.
static PrcPlacement OfTransform(const QvgTransform& transform) {
  PrcPlacement placement;
  placement.origin = Point(transform.GetLocation());
  placement.xAxis = Point(transform.GetXDirection());
  placement.yAxis = Point(transform.GetYDirection());
  // The x factor stands for all three, so the others must have the same size. A scale of (2, 2,
  // -2) gives 2 here, and the sign of z adds the bit 0x04 below.
  placement.scale = transform.GetScale().x;
  placement.behaviour = 0x01 | 0x02 | 0x08 | (transform.GetScale().z < 0 ? 0x04 : 0);
  return placement;
}

// Lines and circles keep their range, the coefficients of their parameter and a placement. A
// spline returns without a placement, its poles being taken as they are.
static Ptr OfProfile(const QvgCurve* curve) {
  const auto* const spline = QvCast<QvgBSplineCurve>(curve);
  if (!spline) {
    const QvgParam1d& param = *curve->GetParam();
    const Range range = {param.GetInterval().Min(), param.GetInterval().Max(), param.GetCoeffA(),
                         param.GetCoeffB()};
    const auto* const circle = QvCast<QvgCircle>(curve);
    if (!circle && !QvCast<QvgLine>(curve)) throw std::invalid_argument("no record for a profile");
    QvgAxis2Placement place;
    QvgVector3d scale;
    double radius = 0;
    // Only the radius is used from here; where the circle lies comes from the curve's transform,
    // as for a line.
    if (circle) circle->GetData(place, radius, scale);
    const Ptr record = circle ? Circle(radius, range) : Line(range);
    record->placement = OfTransform(curve->GetTransform());
    return record;
  }
  QvTStructArray<QvgVector3d> poles;
  QvTArray<double> weights, knots;
  QvTArray<unsigned int> multiplicities;
  unsigned int degree = 0, dimension = 0;
  bool isPeriodic = false;
  spline->GetData(poles, weights, knots, multiplicities, degree, dimension, isPeriodic);
  return Spline(degree, Points(poles), Knots(knots, multiplicities),
                {weights.begin(), weights.end()});
}

static Ptr OfSpline(const QvgBSplineSurface& spline) {
  QvTStructArray<QvgVector3d> poles;
  QvTArray<double> weights, knotsU, knotsV;
  QvTArray<unsigned int> multiplicitiesU, multiplicitiesV;
  unsigned int degreeU = 0, degreeV = 0;
  spline.GetData(poles, weights, knotsU, knotsV, multiplicitiesU, multiplicitiesV, degreeU,
                 degreeV);
  const std::vector<double> allV = Knots(knotsV, multiplicitiesV);
  // The poles come as one flat list, so the record needs their number along v: knots less degree
  // less one. With 8 knots and degree 3 that is 4.
  return SplineSurface(degreeU, degreeV, allV.size() - degreeV - 1, Points(poles),
                       Knots(knotsU, multiplicitiesU), allV, {weights.begin(), weights.end()});
}

static Domain OfDomain(const QvgParam2d& param) {
  // The limits are the natural ones. Coefficients and the swap of u and v go beside them and are
  // not worked into the numbers.
  const QvgDomain& domain = param.GetNaturalUVDomain();
  QvgVector2d a, b;
  param.GetCoeffA(a, /*analyticOrder=*/false);
  param.GetCoeffB(b, /*analyticOrder=*/false);
  return {{domain.Min().x, domain.Min().y},
          {domain.Max().x, domain.Max().y},
          {a.x, a.y},
          {b.x, b.y},
          param.IsSwapUV()};
}

// Leaves the placement to OfSurface, so a record from here is not yet in its place.
static Ptr InSimpleFrame(const QvgSurface& surface) {
  const Domain domain = OfDomain(*surface.GetParam());
  if (const auto* sphere = QvCast<QvgSphere>(&surface)) return Sphere(sphere->Radius(), domain);
  if (const auto* torus = QvCast<QvgTorus>(&surface)) {
    return Torus(torus->MajorRadius(), torus->MinorRadius(), domain);
  }
  if (const auto* extrusion = QvCast<QvgSurfOfExtrusion>(&surface)) {
    return Extrusion(OfProfile(extrusion->GetGenCurve()), Point(extrusion->VectSweep()), domain);
  }
  if (const auto* revolution = QvCast<QvgSurfOfRevolution>(&surface)) {
    const QvgAxis2Placement& axis = revolution->Axis();
    return Revolution(OfProfile(revolution->GetGenCurve()), Point(axis.GetLocation()),
                      Point(axis.GetXDirection()), Point(axis.GetYDirection()), domain);
  }
  if (const auto* offset = QvCast<QvgOffsetSurface>(&surface)) {
    // The base goes through OfSurface, not through this method, because it may be a spline and has
    // a transform of its own.
    return OffsetSurface(OfSurface(*offset->GetBaseSurface()), offset->GetOffsetDistance(), domain);
  }
  throw std::invalid_argument("no record for this kind of surface");
}

Ptr OfSurface(const QvgSurface& surface) {
  // Splines must be caught first: InSimpleFrame has no case for them and would throw.
  if (const auto* spline = QvCast<QvgBSplineSurface>(&surface)) return OfSpline(*spline);
  const Ptr record = InSimpleFrame(surface);
  record->placement = OfTransform(surface.GetTransform());
  return record;
}

}  // namespace PrcExact
