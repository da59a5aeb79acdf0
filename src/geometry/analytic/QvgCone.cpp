#include "geometry/analytic/QvgCone.h"

#include <cmath>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgExtremeAngles.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/core/QvgAngleParam1d.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgDerivatives.h"

QvgCone::QvgCone(const QvgAxis2Placement& placement, double radius, double semiAngle,
                 bool insideOut)
    : QvgShapeKind(placement.GetLocation(), placement.GetXDirection(), placement.GetYDirection()),
      m_radius(radius),
      m_semiAngle(semiAngle),
      m_insideOut(insideOut) {
  GetParam()->SetParam(QvgAngleRadParam1d(), QvgParam1d());
}

enum_QvStatus QvgCone::CreateRad(const QvgAxis2Placement& placement, double radius,
                                 double semiAngle, bool insideOut, QvgCone*& out) {
  return QvgGuarded([&] { out = new QvgCone(placement, radius, semiAngle, insideOut); });
}

enum_QvStatus QvgCone::Create(const QvgAxis2Placement& placement, double radius,
                              double semiAngleDegrees, bool insideOut, QvgCone*& out) {
  out = nullptr;
  QvPtr<QvgCone> cone;
  QV_RETURN_IF_FAILED(CreateRad(placement, radius, semiAngleDegrees * QvgMath::Pi() / 180.0,
                                insideOut, QvOut(cone)));
  QV_RETURN_IF_FAILED(cone->ConvToDeg());
  out = cone.Release();
  return kStatusOk;
}

bool QvgCone::IsCylinder() const { return std::fabs(m_semiAngle) < QvgMath::ZeroTol(); }
bool QvgCone::IsFlat() const { return std::fabs(std::cos(m_semiAngle)) < QvgMath::ZeroTol(); }
double QvgCone::Slope() const { return IsCylinder() ? 0.0 : std::tan(m_semiAngle); }

double QvgCone::VNullRadius() const {
  return IsCylinder() ? -QvgMath::Infinite()
                      : -m_radius * std::cos(m_semiAngle) / std::sin(m_semiAngle);
}

enum_QvStatus QvgCone::GetData(QvgAxis2Placement& placement, double& radius, double& semiAngle,
                               bool& insideOut, QvgVector3d& scale) const {
  placement = GetTransform().GetAxis2Placement();
  radius = m_radius;
  semiAngle = m_semiAngle;
  insideOut = m_insideOut;
  scale = GetTransform().GetScale();
  return kStatusOk;
}

enum_QvStatus QvgCone::GetNullRadiusParameter(bool& swapped, double& parameter) const {
  const QvgParam1d* height = GetParam()->GetVParam(/*analyticOrder=*/true);
  if (!height) return QvReported(kStatusNullPointer);
  parameter = height->ConvAnalyticParamToParam(VNullRadius());
  swapped = IsSwapUV();
  return kStatusOk;
}

enum_QvStatus QvgCone::CreateOffset(const double&, QvgSurface*&) const {
  return kStatusUndefinedFunction;
}

// ---- Points ----------------------------------------------------------------------------------

QvgVector3d QvgCone::PointAt(double u, double v) const {
  const double radius = m_radius + v * Slope();
  return {radius * std::cos(u), radius * std::sin(u), Sense() * v};
}

enum_QvStatus QvgCone::AnalyticEvaluatePoint(const QvgVector2d& auv, double, bool,
                                             QvgVector3d& point) const {
  if (IsFlat()) return kStatusInvalidInput;
  point = PointAt(auv.x, auv.y);
  return kStatusOk;
}

enum_QvStatus QvgCone::AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool, bool,
                                        bool, double, bool, QvgVector3d* out) const {
  if (IsFlat()) return kStatusInvalidInput;
  const double t = Slope();
  const double radius = m_radius + auv.y * t;
  const double c = std::cos(auv.x);
  const double s = std::sin(auv.x);
  const int order = std::min(uOrder, vOrder);
  const auto at = [&](int i, int j) -> QvgVector3d& {
    return out[QvgDerivatives::Index(i, j, vOrder)];
  };
  out[0].set(radius * c, radius * s, Sense() * auv.y);
  if (uOrder >= 1) at(1, 0).set(-radius * s, radius * c, 0.0);
  if (vOrder >= 1) at(0, 1).set(t * c, t * s, Sense());
  if (uOrder >= 2) at(2, 0).set(-radius * c, -radius * s, 0.0);
  if (uOrder >= 3) at(3, 0).set(radius * s, -radius * c, 0.0);
  if (order >= 2) at(1, 1).set(-t * s, t * c, 0.0);
  if (order >= 3) at(2, 1).set(-t * c, -t * s, 0.0);
  return kStatusOk;
}

enum_QvStatus QvgCone::AnalyticEvaluateNormal(const QvgVector2d& auv, bool uSide, bool vSide,
                                              double, bool, QvgVector3d& normal) const {
  return QvgSurface::AnalyticEvaluateNormal(auv, uSide, vSide, 0.0, /*onExtension=*/false, normal);
}

enum_QvStatus QvgCone::AnalyticIsSingularity(const QvgVector2d& auv, double tol, bool& direction,
                                             bool& singular) const {
  direction = true;
  singular = tol > std::fabs(m_radius + auv.y * Slope());
  return kStatusOk;
}

// ---- The nearest points ----------------------------------------------------------------------

enum_QvStatus QvgCone::DropPointPerpendicularToAxis(const QvgVector3d& point,
                                                    QvgVector2d& uv) const {
  const QvgPeriodicParam1d* mapping = AngleMapping();
  if (!mapping) return QvReported(kStatusNullPointer);
  QvgVector3d p;
  GetTransform().InvTransformAnalyticPoint(point, p);
  const double u = mapping->AnalyticClampValue(QvgMath::Atan2(p.y, p.x), /*fromPeriodStart=*/true);
  uv = ConvAnalyticParamToParam({u, Sense() * p.z}, /*analyticOrder=*/true);
  return kStatusOk;
}

// The foot of P on a cone.  In the plane through the axis and P the cone is two lines that make the
// angle a with the axis.  The one on P's side is
//
//     r = R + v tan(a)
//
// and the foot lies at  v = (z + (d - R) tan(a)) cos(a)^2,  where z and d are P's height and its
// distance from the axis.  On the other line d counts negative.  Written without the apex, this
// holds for slim cones too, whose apex is far away.
enum_QvStatus QvgCone::AnalyticPointSolve(const QvgDomain& adomain, bool nearestOnly,
                                          const QvgVector3d& apoint, double, double tol,
                                          bool onExtension, QvTStructArray<QvgVector2d>& solutions,
                                          const double*, const double*) const {
  solutions.ReSet();
  const QvgPeriodicParam1d* mapping = AngleMapping();
  if (!mapping) return QvReported(kStatusNullPointer);
  if (IsFlat()) return kStatusInvalidInput;
  if (IsCylinder()) {
    const QvgVector3d upright(apoint.x, apoint.y, Sense() * apoint.z);
    QvgCylinder::SolveOnCylinder(m_radius, *mapping, nearestOnly, upright, tol, solutions);
    return kStatusOk;
  }

  const double x = QvgMath::IsZero(apoint.x) ? 0.0 : apoint.x;
  const double y = QvgMath::IsZero(apoint.y) ? 0.0 : apoint.y;
  const double distance = std::hypot(x, y);
  const double cosine = std::cos(m_semiAngle);
  const auto footAt = [&](double d) {
    return (Sense() * apoint.z + (d - m_radius) * Slope()) * cosine * cosine;
  };
  const double angle = QvgMath::Atan2(y, x);
  QvgVector2d near(angle, footAt(distance));
  QvgVector2d far(angle + QvgMath::Pi(), footAt(-distance));
  const double toNear = apoint.SquareDistance(PointAt(near.x, near.y));
  const double toFar = apoint.SquareDistance(PointAt(far.x, far.y));
  if (toFar < toNear || (toFar == toNear && distance > 0.0)) std::swap(near, far);

  const double period = mapping->GetAnalPeriod();
  const auto isAt = [&](double u, double seam, double v) {
    const double e = std::fabs(u - seam);
    return e < 1.0 && tol > e * std::fabs(m_radius + v * Slope());
  };
  // At the seam its other end counts too.
  const double u = mapping->AnalyticClampValue(near.x, /*fromPeriodStart=*/true);
  const double start =
      mapping->AnalyticClampValue(mapping->GetAnalValMin(), /*fromPeriodStart=*/true);
  const double end = start + period;
  if (isAt(u, start, near.y)) {
    solutions.Add({start, near.y});
    solutions.Add({end, near.y});
  } else if (isAt(u, end, near.y)) {
    solutions.Add({end, near.y});
    solutions.Add({start, near.y});
  } else {
    solutions.Add({u, near.y});
  }
  constexpr double kNearlyFlat = 0.0001;
  const bool isNearlyFlat = std::fabs(m_semiAngle - QvgMath::Pi_2()) < kNearlyFlat;
  // The nearest foot may lie beyond the domain, and the other one inside.  When the cone is nearly
  // flat, a domain with both halves does not tell which one is meant.
  const double tip = VNullRadius();
  const bool hasBothHalves = adomain.Min().y < tip && tip < adomain.Max().y;
  const bool isBeyond = !onExtension && !(isNearlyFlat && hasBothHalves) && adomain.IsValid() &&
                        !adomain.IsPointIn(solutions[0], /*strict=*/false);
  if (!nearestOnly || isBeyond) {
    const double opposite = mapping->AnalyticClampValue(far.x, /*fromPeriodStart=*/true);
    const double seam = mapping->GetAnalValMin();
    solutions.Add({opposite, far.y});
    if (isAt(opposite, seam, far.y)) {
      solutions.Add({std::fmin(opposite, seam) + period, far.y});
    } else if (isAt(opposite, seam + period, far.y)) {
      solutions.Add({std::fmax(opposite - period, seam), far.y});
    }
  }

  // Nearly flat, it has the foot on its other half at about the same place: the one in the domain
  // counts, or, as rounding may put both outside, the one next to it.
  if (solutions.GetSize() > 1 && isNearlyFlat) {
    const auto outside = [&](const QvgVector2d& uv) {
      return std::fabs(uv.y - adomain.Range(1).ClosestPoint(uv.y));
    };
    double least = HUGE_VAL;
    for (const QvgVector2d& uv : solutions) least = std::fmin(least, outside(uv));
    for (unsigned int i = solutions.GetSize(); i-- > 0;) {
      if (outside(solutions[i]) > least) solutions.RemoveAt(i);
    }
  }
  return kStatusOk;
}

// The other half of a nearly flat cone passes close by each point, too.  To one far away, as on an
// offset, both are as near: the search stays on the half of its start, however far it turns about
// the axis.  Only a point that lies on the other half leads there.  At the tip a start has no half.
enum_QvStatus QvgCone::AnalyticLocalPointSolve(const QvgVector3d& apoint, const QvgVector2d& astart,
                                               const QvgDomain& adomain, double halfTol, double tol,
                                               bool onExtension, bool& found, QvgVector2d& result,
                                               bool seamCrossing) const {
  QV_RETURN_IF_FAILED(QvgSurface::AnalyticLocalPointSolve(
      apoint, astart, adomain, halfTol, tol, onExtension, found, result, seamCrossing));
  constexpr double kFlattest = 0.01, kFarNearer = 0.1;
  if (!found || std::fabs(Slope()) * kFlattest < 1.0) return kStatusOk;
  QvTStructArray<QvgVector2d> feet;
  QV_RETURN_IF_FAILED(AnalyticPointSolve(adomain, /*nearestOnly=*/false, apoint, halfTol, tol,
                                         onExtension, feet, nullptr, nullptr));
  const auto isBehindTip = [&](const QvgVector2d& auv) { return m_radius + auv.y * Slope() < 0.0; };
  double distances[2] = {HUGE_VAL, HUGE_VAL};  // in the domain, of the foot on each half
  for (const QvgVector2d& auv : feet) {
    const bool isFree = onExtension || !adomain.IsValid();
    const double v = isFree ? auv.y : adomain.Range(1).ClosestPoint(auv.y);
    double& distance = distances[isBehindTip(auv)];
    distance = std::fmin(distance, apoint.Distance(PointAt(auv.x, v)));
  }
  bool isAlongU = false, isAtTip = false;
  QV_RETURN_IF_FAILED(AnalyticIsSingularity(astart, tol, isAlongU, isAtTip));
  bool half = isBehindTip(isAtTip ? result : astart);
  if (distances[!half] < kFarNearer * distances[half]) half = !half;
  if (isBehindTip(result) == half) return kStatusOk;
  double nearest = HUGE_VAL;
  for (const QvgVector2d& auv : feet) {  // at the seam it has two places
    if (isBehindTip(auv) != half || !(auv.Distance(astart) < nearest)) continue;
    nearest = auv.Distance(astart);
    result = auv;
  }
  return kStatusOk;
}

// ---- Extent ----------------------------------------------------------------------------------

enum_QvStatus QvgCone::AnalyticBoundingBox(const QvgDomain& adomain, QvgOrientedBox& box) const {
  if (IsFlat()) return kStatusInvalidInput;
  box.Destroy();
  for (const double u : QvgExtremeAngles(adomain.Range(0))) {
    for (const double v : {adomain.Min().y, adomain.Max().y}) box.Set(PointAt(u, v));
  }
  return kStatusOk;
}

enum_QvStatus QvgCone::AnalyticFindDependantLengthParameters(bool& u, bool& v) const {
  u = false;
  v = true;
  return kStatusOk;
}

enum_QvStatus QvgCone::AnalyticScaleCanonique(double factor) {
  m_radius *= factor;
  SetGenCurve(nullptr);  // the former meridian
  // v = a t + b: the caller stretches t.
  if (QvgParam1d* height = GetParam()->GetVParam(/*analyticOrder=*/true)) {
    height->GetCoeffB() *= factor;
  }
  return kStatusOk;
}

enum_QvStatus QvgCone::AnalyticExtendTo(const QvgDomain&, bool& changed) {
  changed = true;  // it reaches everywhere
  return kStatusOk;
}

// ---- Lines and circles -----------------------------------------------------------------------

enum_QvStatus QvgCone::CreateAnalyticIsoParametricCurve(bool isAnalyticU, double value, double,
                                                        QvgCurve*& out) const {
  if (IsFlat()) return kStatusInvalidInput;
  if (isAnalyticU) {
    // Its speed is that of the surface, so that its parameter is v.
    const QvgVector3d slope(Slope() * std::cos(value), Slope() * std::sin(value), Sense());
    return QvgGuarded([&] { out = new QvgLine(PointAt(value, 0.0), slope, 3); });
  }
  const double radius = m_radius + value * Slope();
  const QvgVector3d centre(0.0, 0.0, Sense() * value);
  if (QvgMath::IsZero(radius)) {
    QvPtr<QvgBSplineCurve> apex;
    QV_RETURN_IF_FAILED(QvgBSplineCurve::CreateDegenerate(centre, 3, QvOut(apex)));
    out = apex.Release();
    return kStatusOk;
  }
  QvgAxis2Placement place;
  QV_RETURN_IF_FAILED(place.Translate(centre));
  QvPtr<QvgCircle> circle;
  QV_RETURN_IF_FAILED(QvgCircle::CreateRad(place, std::fabs(radius), QvOut(circle)));
  // Beyond the apex the points lie opposite to their angle.
  if (radius < 0.0) circle->GetParam()->GetCoeffB() += QvgMath::Pi();
  out = circle.Release();
  return kStatusOk;
}
