#include "tests/support/PrcOfSurface.h"

#include <stdexcept>

#include "geometry/analytic/QvgSphere.h"
#include "geometry/analytic/QvgSurfOfExtrusion.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/nurbs/QvgBSplineCurve.h"

namespace PrcExact {

static PrcPoint Point(const QvgVector3d& p) { return {p.x, p.y, p.z}; }

static Ptr OfProfile(const QvgCurve* curve) {
  const auto* const spline = QvCast<QvgBSplineCurve>(curve);
  if (!spline) throw std::invalid_argument("only splines are swept");
  QvTStructArray<QvgVector3d> poles;
  QvTArray<double> weights, knots;
  QvTArray<unsigned int> multiplicities;
  unsigned int degree = 0, dimension = 0;
  bool isPeriodic = false;
  spline->GetData(poles, weights, knots, multiplicities, degree, dimension, isPeriodic);
  std::vector<PrcPoint> points;
  for (const QvgVector3d& pole : poles) points.push_back(Point(pole));
  std::vector<double> allKnots;
  for (unsigned i = 0; i < knots.GetSize(); ++i) {
    allKnots.insert(allKnots.end(), multiplicities[i], knots[i]);
  }
  return Spline(degree, points, allKnots, {weights.begin(), weights.end()});
}

static Domain OfDomain(const QvgParam2d& param) {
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

// One factor for all axes, and a mirror.
static PrcPlacement OfTransform(const QvgTransform& transform) {
  PrcPlacement placement;
  placement.origin = Point(transform.GetLocation());
  placement.xAxis = Point(transform.GetXDirection());
  placement.yAxis = Point(transform.GetYDirection());
  placement.scale = transform.GetScale().x;
  placement.behaviour = 0x01 | 0x02 | 0x08 | (transform.GetScale().z < 0 ? 0x04 : 0);
  return placement;
}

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
  throw std::invalid_argument("no record for this kind of surface");
}

Ptr OfSurface(const QvgSurface& surface) {
  const Ptr record = InSimpleFrame(surface);
  record->placement = OfTransform(surface.GetTransform());
  return record;
}

}  // namespace PrcExact
