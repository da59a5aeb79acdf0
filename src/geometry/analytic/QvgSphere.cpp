#include "geometry/analytic/QvgSphere.h"

#include <cmath>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgExtremeAngles.h"
#include "geometry/core/QvgAngleParam1d.h"
#include "geometry/core/QvgGuarded.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgShapeParts.h"

QvgSphere::QvgSphere(const QvgVector3d& centre, const QvgVector3d& xDirection,
                     const QvgVector3d& yDirection, double radius)
    : QvgShapeKind(centre, xDirection, yDirection), m_radius(radius) {
  GetParam()->SetParam(QvgAngleRadParam1d(),
                       QvgAngleRadParam1d({-QvgMath::Pi_2(), QvgMath::Pi_2()}));
}

enum_QvStatus QvgSphere::CreateRad(const QvgAxis2Placement& placement, double radius,
                                   QvgSphere*& out) {
  return QvgGuarded([&] {
    out = new QvgSphere(placement.GetLocation(), placement.GetXDirection(),
                        placement.GetYDirection(), radius);
  });
}

enum_QvStatus QvgSphere::Create(const QvgAxis2Placement& placement, double radius,
                                QvgSphere*& out) {
  QvPtr<QvgSphere> sphere;
  QV_RETURN_IF_FAILED(CreateRad(placement, radius, QvOut(sphere)));
  QV_RETURN_IF_FAILED(sphere->ConvToDeg());
  out = sphere.Release();
  return kStatusOk;
}

enum_QvStatus QvgSphere::GetData(QvgAxis2Placement& placement, double& radius,
                                 QvgVector3d& scale) const {
  placement = GetTransform().GetAxis2Placement();
  radius = m_radius;
  scale = GetTransform().GetScale();
  return kStatusOk;
}

// Whether most of the patch lies beyond a pole, where normals turn over.
static bool stIsBeyondPole(const QvgSphere& sphere) {
  const QvgParam1d* latitude = sphere.GetParam()->GetVParam(/*analyticOrder=*/true);
  return latitude &&
         std::cos(latitude->ConvParamToAnalyticParam(latitude->GetInterval().Mid())) < 0.0;
}

enum_QvStatus QvgSphere::CreateOffset(const double& distance, QvgSurface*& out) const {
  return QvgGuarded([&] {
    auto* sphere = new QvgSphere(*this);
    const double outwards = QvgOffsetOfShape(*this, distance);
    sphere->SetRadius(m_radius + (stIsBeyondPole(*this) ? -outwards : outwards));
    out = sphere;
  });
}

// ---- Points ----------------------------------------------------------------------------------

// Exactly 0 at the poles: whatever the longitude, a pole is one point.
static double stCosOfLatitude(double v) {
  const double cosV = std::cos(v);
  return std::fabs(cosV) < 1e-15 ? 0.0 : cosV;
}

// The point at longitude u and latitude v of the unit sphere; also the normal there.
static QvgVector3d stOnUnitSphere(double u, double v) {
  const double cosV = stCosOfLatitude(v);
  return {cosV * std::cos(u), cosV * std::sin(u), std::sin(v)};
}

enum_QvStatus QvgSphere::AnalyticEvaluatePoint(const QvgVector2d& auv, double, bool,
                                               QvgVector3d& point) const {
  point = m_radius * stOnUnitSphere(auv.x, auv.y);
  return kStatusOk;
}

// S = R (cos v c, sin v) with the unit vector c(u) = (cos u, sin u) in the plane of the equator.
// Deriving by u turns c by a quarter turn, and drops the height.  Deriving by v turns the pair
// (cos v, sin v) by a quarter turn.
enum_QvStatus QvgSphere::AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool,
                                          bool, bool, double, bool, QvgVector3d* out) const {
  const double cosU = std::cos(auv.x), sinU = std::sin(auv.x);
  const double cosV = stCosOfLatitude(auv.y), sinV = std::sin(auv.y);
  const double u[4][2] = {{cosU, sinU}, {-sinU, cosU}, {-cosU, -sinU}, {sinU, -cosU}};
  const double v[4][2] = {{cosV, sinV}, {-sinV, cosV}, {-cosV, -sinV}, {sinV, -cosV}};
  // The mixed ones are asked for together with the pure ones of the same order.
  const int order = std::min(std::min(uOrder, vOrder), 3);
  for (int i = 0; i <= std::min(uOrder, 3); ++i) {
    for (int j = 0; j <= std::min(vOrder, 3); ++j) {
      if (i * j != 0 && i + j > order) continue;
      out[QvgDerivatives::Index(i, j, vOrder)].set(m_radius * v[j][0] * u[i][0],
                                                   m_radius * v[j][0] * u[i][1],
                                                   i == 0 ? m_radius * v[j][1] : 0.0);
    }
  }
  return kStatusOk;
}

enum_QvStatus QvgSphere::AnalyticEvaluateNormal(const QvgVector2d& auv, bool, bool, double, bool,
                                                QvgVector3d& normal) const {
  normal = stOnUnitSphere(auv.x, auv.y);
  // Beyond a pole Su runs the other way round.  At the pole itself the latitudes of the patch tell.
  const double cosV = std::cos(auv.y);
  if (std::fabs(cosV) < 1e-9 ? stIsBeyondPole(*this) : cosV < 0.0) normal = -normal;
  return kStatusOk;
}

enum_QvStatus QvgSphere::AnalyticIsSingularity(const QvgVector2d& auv, double tol, bool& direction,
                                               bool& singular) const {
  direction = true;
  // In degrees: the tolerances of the callers are made for that.  A pole rounded out of the domain
  // may come back a whole turn away.
  const double toPole = std::fabs(std::remainder(auv.y * 180.0 / QvgMath::Pi() - 90.0, 180.0));
  singular = tol > toPole * std::fabs(m_radius);
  return kStatusOk;
}

// ---- The nearest points ----------------------------------------------------------------------

// Whether v passes 90 degrees, as for a patch that lies on both sides of a pole.
static bool stReachesBeyondPoles(const QvgParam1d& latitude) {
  const QvgInterval range = latitude.GetInterval();
  const auto isBeyond = [&](double t) {
    return std::fabs(latitude.GetCoeffA() * t + latitude.GetCoeffB()) > QvgMath::Pi_2() + 1e-9;
  };
  return isBeyond(range.Min()) || isBeyond(range.Max());
}

enum_QvStatus QvgSphere::AnalyticPointSolve(const QvgDomain&, bool nearestOnly,
                                            const QvgVector3d& apoint, double, double tol, bool,
                                            QvTStructArray<QvgVector2d>& solutions, const double*,
                                            const double*) const {
  solutions.ReSet();
  const QvgPeriodicParam1d* mapping = QvCast<QvgPeriodicParam1d>(GetParam()->GetUParam(true));
  if (!mapping) return QvReported(kStatusNullPointer);
  QvgVector3d direction = apoint;
  QV_RETURN_IF_FAILED(direction.normalize());
  if (m_radius < 0.0) direction = -direction;
  if (QvgMath::IsZero(direction.x)) direction.x = 0.0;
  if (QvgMath::IsZero(direction.y)) direction.y = 0.0;

  const double radius = std::fabs(m_radius), turn = QvgMath::Pi2();
  const auto inPeriod = [&](double u) {
    return mapping->AnalyticClampValue(u, /*fromPeriodStart=*/true);
  };
  const double longitude = QvgMath::Atan2(direction.y, direction.x);
  const double latitude = QvgMath::ASin(direction.z);
  const double u0 = inPeriod(mapping->GetAnalValMin()), end = u0 + turn;
  const bool isPole = tol > (QvgMath::Pi_2() - std::fabs(latitude)) * radius;

  // At the seam its other end counts too, and the far side, so that every start value has a
  // candidate near it.
  const auto addFoot = [&](double angle, double v) {
    const double u = isPole ? u0 : inPeriod(angle);
    if (tol > std::fabs(u - u0) * radius) {
      for (const double candidate : {u0, u, end, u0 + QvgMath::Pi()}) solutions.Add({candidate, v});
    } else if (tol > std::fabs(u - end) * radius) {
      for (const double candidate : {end, u, u0, u0 + QvgMath::Pi()}) solutions.Add({candidate, v});
    } else {
      solutions.Add({u, v});
    }
  };
  const QvgParam1d* vMapping = GetParam()->GetVParam(true);
  const bool isBeyond = vMapping && stReachesBeyondPoles(*vMapping);
  addFoot(longitude, latitude);
  // The same place, reached over the pole.
  if (isBeyond) addFoot(longitude + QvgMath::Pi(), QvgMath::Pi() - latitude);
  if (nearestOnly) return kStatusOk;
  solutions.Add({inPeriod(longitude + QvgMath::Pi()), -latitude});
  if (isBeyond) solutions.Add({inPeriod(longitude), QvgMath::Pi() + latitude});
  return kStatusOk;
}

// ---- Extent ----------------------------------------------------------------------------------

enum_QvStatus QvgSphere::AnalyticBoundingBox(const QvgDomain& adomain, QvgOrientedBox& box) const {
  box.Destroy();
  for (const double v : QvgExtremeAngles(adomain.Range(1))) {
    for (const double u : QvgExtremeAngles(adomain.Range(0)))
      box.Set(m_radius * stOnUnitSphere(u, v));
  }
  return kStatusOk;
}

enum_QvStatus QvgSphere::AnalyticScaleCanonique(double factor) {
  SetRadius(m_radius * factor);
  return kStatusOk;
}

enum_QvStatus QvgSphere::AnalyticExtendTo(const QvgDomain&, bool& changed) {
  changed = true;
  return kStatusOk;
}

// ---- Circles ---------------------------------------------------------------------------------

enum_QvStatus QvgSphere::CreateAnalyticIsoParametricCurve(bool isAnalyticU, double value, double,
                                                          QvgCurve*& out) const {
  QvgAxis2Placement place;
  double radius = m_radius;
  if (isAnalyticU) {  // a meridian, which runs with the latitude
    QV_RETURN_IF_FAILED(place.Init({0, 0, 0}, {std::cos(value), std::sin(value), 0}, {0, 0, 1},
                                   /*fromZ=*/false));
  } else {
    const bool isPole = QvgMath::IsZero(std::fabs(value) - QvgMath::Pi_2());
    QV_RETURN_IF_FAILED(place.Translate({0, 0, m_radius * std::sin(value)}));
    radius = isPole ? 0.0 : m_radius * std::cos(value);
  }
  QvPtr<QvgCircle> circle;
  QV_RETURN_IF_FAILED(QvgCircle::CreateRad(place, radius, QvOut(circle)));
  out = circle.Release();
  return kStatusOk;
}
