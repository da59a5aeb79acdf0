/*
 * Works out a torus by closed formulas in a simple frame, with the axis along z and the ring in
 * the xy plane. The Analytic methods take both angles in radians in that frame, while placement
 * and scale stay in the transform and user parameters go through the mappings held by GetParam.
 * Points, derivatives, normals, nearest points, bounds and circles all derive from the same two
 * signed radii. Code that changes a radius also has to drop the generating curve, which would
 * otherwise still show the old meridian.
 */
#include "geometry/analytic/QvgTorus.h"

#include <algorithm>
#include <cmath>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgExtremeAngles.h"
#include "geometry/core/QvgAngleParam1d.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgShapeParts.h"

QvgTorus::QvgTorus(const QvgAxis2Placement& placement, double majorRadius, double minorRadius)
    : QvgShapeKind(placement.GetLocation(), placement.GetXDirection(), placement.GetYDirection()),
      m_majorRadius(majorRadius),
      m_minorRadius(minorRadius) {
  // Both axes begin with radian mappings; Create relies on this when it converts the finished
  // torus to degrees.
  GetParam()->SetParam(QvgAngleRadParam1d(), QvgAngleRadParam1d());
}

enum_QvStatus QvgTorus::CreateRad(const QvgAxis2Placement& placement, double majorRadius,
                                  double minorRadius, QvgTorus*& out) {
  return QvgGuarded([&] { out = new QvgTorus(placement, majorRadius, minorRadius); });
}

enum_QvStatus QvgTorus::Create(const QvgAxis2Placement& placement, double majorRadius,
                               double minorRadius, QvgTorus*& out) {
  QvPtr<QvgTorus> torus;
  QV_RETURN_IF_FAILED(CreateRad(placement, majorRadius, minorRadius, QvOut(torus)));
  QV_RETURN_IF_FAILED(torus->ConvToDeg());
  // The caller's pointer is set only here, so a failed step leaves it as it was.
  out = torus.Release();
  return kStatusOk;
}

enum_QvStatus QvgTorus::GetData(QvgAxis2Placement& placement, double& majorRadius,
                                double& minorRadius, QvgVector3d& scale) const {
  // The radii go out unscaled with the scale beside them, so a caller who needs model sizes has to
  // combine them.
  placement = GetTransform().GetAxis2Placement();
  majorRadius = m_majorRadius;
  minorRadius = m_minorRadius;
  scale = GetTransform().GetScale();
  return kStatusOk;
}

bool QvgTorus::IsSelfIntersecting() const {
  // Equal radii count as well, since the tube then touches the axis.
  return std::fabs(m_minorRadius) >= std::fabs(m_majorRadius);
}

// There a point lies inside the tube's circle on the opposite side.
bool QvgTorus::IsInTheInnerPart(const QvgVector2d& uv) const {
  if (!IsSelfIntersecting() || m_majorRadius == 0.0 || m_majorRadius == m_minorRadius) return false;
  const QvgVector2d auv = ConvParamToAnalyticParam(uv, /*analyticOrder=*/true);
  // Half a turn further in u lies the centre of the opposite tube circle. With R = 1 and r = 2,
  // the place u = 0, v = pi is the point (-1, 0, 0), which is that very centre, so it is inside; v
  // = 0 gives (3, 0, 0), at distance 4 from it, so it is outside.
  const double opposite = auv.x + QvgMath::Pi();
  const QvgVector3d centre(m_majorRadius * std::cos(opposite), m_majorRadius * std::sin(opposite),
                           0.0);
  return PointAt(auv.x, auv.y).Distance(centre) < std::fabs(m_minorRadius);
}

enum_QvStatus QvgTorus::CreateMajorRadiusCircle(QvgCurve*& out) const {
  // The mapping is dereferenced below, and a default-made torus has no parameters yet.
  if (!GetParam()->GetUParam(true)) return QvReported(kStatusNullPointer);
  QvPtr<QvgCircle> circle;
  // The circle is built around the origin of the simple frame and moved into the model only at the
  // end, and only if there is a transform.
  QV_RETURN_IF_FAILED(QvgCircle::CreateRad(QvgAxis2Placement(), m_majorRadius, QvOut(circle)));
  QV_RETURN_IF_FAILED(circle->SetParam(*GetParam()->GetUParam(/*analyticOrder=*/true)));
  if (HaveTransform()) {
    const QvgVector3d scale = GetTransform().GetScale();
    QV_RETURN_IF_FAILED(circle->Transform(GetTransform().GetAxis2Placement(), &scale));
  }
  out = circle.Release();
  return kStatusOk;
}

enum_QvStatus QvgTorus::CreateOffset(const double& distance, QvgSurface*& out) const {
  return QvgGuarded([&] {
    auto* torus = new QvgTorus(*this);
    const double canonical = QvgOffsetOfShape(*this, distance);
    // The radius changes along its own sign, so a positive canonical distance always thickens the
    // tube: r = -2 with 0.5 becomes -2.5.
    torus->m_minorRadius += m_minorRadius < 0.0 ? -canonical : canonical;
    torus->SetGenCurve(nullptr);  // the former meridian
    out = torus;
  });
}

// ---- Points ----------------------------------------------------------------------------------

QvgVector3d QvgTorus::PointAt(double u, double v) const {
  const double radius = m_majorRadius + m_minorRadius * std::cos(v);
  return {radius * std::cos(u), radius * std::sin(u), m_minorRadius * std::sin(v)};
}

enum_QvStatus QvgTorus::AnalyticEvaluatePoint(const QvgVector2d& auv, double, bool,
                                              QvgVector3d& point) const {
  point = PointAt(auv.x, auv.y);
  return kStatusOk;
}

// S = (p c, q) with the unit vector c(u) = (cos u, sin u) in the plane of the ring, and the place
// of the point in the tube's half-plane, p = R + r cos v and q = r sin v.
enum_QvStatus QvgTorus::AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool, bool,
                                         bool, double, bool, QvgVector3d* out) const {
  const double cosU = std::cos(auv.x), sinU = std::sin(auv.x);
  const double x = m_minorRadius * std::cos(auv.y), y = m_minorRadius * std::sin(auv.y);
  // Row i is the i-th derivative of c by u, and row j of the next table the j-th derivative of (p,
  // q) by v. R stands only in row 0, because it vanishes on deriving.
  const double u[4][2] = {{cosU, sinU}, {-sinU, cosU}, {-cosU, -sinU}, {sinU, -cosU}};
  const double v[4][2] = {{m_majorRadius + x, y}, {-y, x}, {-x, -y}, {y, -x}};
  // The mixed ones are asked for together with the pure ones of the same order.
  const int order = std::min(std::min(uOrder, vOrder), 3);
  for (int i = 0; i <= std::min(uOrder, 3); ++i) {
    for (int j = 0; j <= std::min(vOrder, 3); ++j) {
      // With both orders 2, only the mixed derivative (1, 1) is written; with both orders 1, none
      // is. Skipped entries of the output keep their former contents.
      if (i * j != 0 && i + j > order) continue;
      // The height q does not depend on u, so z is zero in every derivative by u.
      out[QvgDerivatives::Index(i, j, vOrder)].set(v[j][0] * u[i][0], v[j][0] * u[i][1],
                                                   i == 0 ? v[j][1] : 0.0);
    }
  }
  return kStatusOk;
}

enum_QvStatus QvgTorus::AnalyticEvaluateNormal(const QvgVector2d& auv, bool, bool, double, bool,
                                               QvgVector3d& normal) const {
  const double cosV = std::cos(auv.y);
  const QvgVector3d outwards(cosV * std::cos(auv.x), cosV * std::sin(auv.x), std::sin(auv.y));
  // With R = 0 the surface is a sphere, and the normal points away from its centre for either sign
  // of r. If r is 0 too, there is no direction to give.
  if (QvgMath::IsZero(m_majorRadius)) {
    if (m_minorRadius == 0.0) return kStatusSevere;
    normal = m_minorRadius < 0.0 ? -outwards : outwards;
    return kStatusOk;
  }
  // Along Su x Sv: beyond the axis the ring runs backwards.
  const bool isBehind = m_majorRadius + m_minorRadius * cosV < 0.0;
  // Su x Sv equals r (R + r cos v) times the outward direction, so the normal flips when exactly
  // one of the two factors is negative. For R = 1, r = 2, v = pi the second is -1, and it flips.
  // Where that factor is 0 the cross product vanishes, but this formula still gives a unit normal.
  normal = (m_minorRadius < 0.0) != isBehind ? -outwards : outwards;
  return kStatusOk;
}

enum_QvStatus QvgTorus::AnalyticIsSingularity(const QvgVector2d& auv, double tol, bool& direction,
                                              bool& singular) const {
  direction = true;
  // The ring's distance from the axis is R - r at v = pi and R + r at v = 0. With R = r = 2, every
  // u at v = pi therefore gives the same point.
  const bool onDifference = tol > std::fabs(m_majorRadius - m_minorRadius);
  const bool onSum = tol > std::fabs(m_majorRadius + m_minorRadius);
  const bool isNegative = m_majorRadius < 0.0;
  singular = (auv.y == QvgMath::Pi() && (onDifference || (onSum && isNegative))) ||
             (auv.y == 0.0 && (onSum || (onDifference && isNegative)));
  return singular ? kStatusOk : kStatusUndefinedFunction;
}

// ---- The nearest points ----------------------------------------------------------------------

// Adds the other end of a seam for each solution near it, and keeps both just inside the turn.
// `radius` tells how far a solution moves with its parameter on that axis.
template <class Radius>
static void stAddSeamTwins(const QvgPeriodicParam1d& mapping, int axis, double tol, Radius radius,
                           QvTStructArray<QvgVector2d>& solutions) {
  const double start =
      mapping.AnalyticClampValue(mapping.GetAnalValMin(), /*fromPeriodStart=*/true);
  const double end = start + mapping.GetAnalPeriod();
  // The count is taken before the loop, so that added twins are not treated again.
  for (unsigned int i = 0, count = solutions.GetSize(); i < count; ++i) {
    QvgVector2d twin = solutions[i];
    const double r = std::fabs(radius(twin));
    const double inside = std::fmin(tol / 2.0 * r, QvgMath::ZeroTol());
    // Multiplying by the radius turns the angle into a length comparable with tol: 0.0005 off the
    // start at radius 10 is 0.005, near enough for a tolerance of 0.01. At radius 0 any angle
    // passes for a positive tol, since all of them name the same point.
    const bool atStart = tol > std::fabs(twin[axis] - start) * r;
    if (!atStart && !(tol > std::fabs(twin[axis] - end) * r)) continue;
    solutions[i][axis] = atStart ? start + inside : end - inside;
    twin[axis] = atStart ? end - inside : start + inside;
    solutions.Add(twin);
  }
}

// In the half-plane through the axis and the point, the tube is a circle; so it is on the other
// side, where only a torus that cuts through itself can be nearer.
enum_QvStatus QvgTorus::AnalyticPointSolve(const QvgDomain& adomain, bool nearestOnly,
                                           const QvgVector3d& apoint, double halfTol, double tol,
                                           bool onExtension,
                                           QvTStructArray<QvgVector2d>& solutions,
                                           const double* expected,
                                           const double* maxDistance) const {
  solutions.ReSet();
  const QvgPeriodicParam1d* uMapping = AngleMapping();
  const auto* vMapping = QvCast<QvgPeriodicParam1d>(GetParam()->GetVParam(/*analyticOrder=*/true));
  if (!uMapping || !vMapping) return QvReported(kStatusNullPointer);

  constexpr double kPi = QvgMath::Pi();
  // For a negative R the extra half turn puts R times the ring direction back on the point's side,
  // so the centre below is the nearer of the two tube centres.
  const double theta =
      QvgMath::Atan2(apoint.y, apoint.x) + (m_majorRadius < 0.0 ? kPi : 0.0);
  const double turn = m_minorRadius < 0.0 ? kPi : 0.0;
  const QvgVector3d ahead(std::cos(theta), std::sin(theta), 0.0);
  const QvgVector3d centre = m_majorRadius * ahead;
  // The angle is measured about the tube's centre, and a negative r again costs half a turn. For R
  // = 10, r = 2 and the point (15, 0, 0), both angles are 0 and the foot is (12, 0, 0).
  const double phi = QvgMath::Atan2(apoint.z, ahead.dot(apoint - centre)) + turn;
  solutions.Add({theta, phi});
  if (!nearestOnly) solutions.Add({theta, phi + kPi});

  // For R = 1, r = 3 and the point (1.5, 0, 0), this side's circle is 2.5 away but the opposite
  // one only 0.5, so the opposite foot (2, 0, 0) replaces the first. Sides that differ by less
  // than halfTol are both kept.
  if (!nearestOnly || std::fabs(m_minorRadius) > std::fabs(m_majorRadius)) {
    const QvgVector2d opposite(
        theta - kPi, QvgMath::Atan2(apoint.z, -ahead.dot(apoint + centre)) + turn);
    const double toThis =
        std::fabs(std::fabs(m_minorRadius) - apoint.Distance(centre));
    const double toOpposite =
        std::fabs(std::fabs(m_minorRadius) - apoint.Distance(-centre));
    if (!nearestOnly) {
      solutions.Add(opposite);
      solutions.Add({opposite.x, opposite.y + kPi});
    } else if (halfTol > std::fabs(toOpposite - toThis)) {
      solutions.Add(opposite);
    } else if (toOpposite < toThis) {
      solutions[0] = opposite;
    }
  }

  for (QvgVector2d& solution : solutions) {
    for (const int axis : {0, 1}) {
      double& angle = solution[axis];
      // If the arc tangent lies between -pi and pi, the angles lie between -2 pi and 3 pi, so a
      // single turn suffices. This must precede the seam search, which compares them with the ends
      // of the period.
      angle += angle < 0.0 ? QvgMath::Pi2() : angle > QvgMath::Pi2() ? -QvgMath::Pi2() : 0.0;
    }
  }
  stAddSeamTwins(*uMapping, 0, tol, [this](const QvgVector2d& at) {
    return m_majorRadius + m_minorRadius * std::cos(at.y);
  }, solutions);
  // This pass also sees the twins added for u, so a solution near both seams ends up as four.
  stAddSeamTwins(*vMapping, 1, tol, [this](const QvgVector2d&) { return m_minorRadius; },
                 solutions);
  // The nearest foot may lie beyond the domain, and another one inside.
  const auto isInside = [&](const QvgVector2d& at) {
    return adomain.IsPointIn(at, /*strict=*/false);
  };
  if (nearestOnly && !onExtension && adomain.IsValid() &&
      std::none_of(solutions.begin(), solutions.end(), isInside)) {
    // The second call asks for all feet, so it cannot recurse again. It starts the list afresh and
    // does not filter it by the domain.
    return AnalyticPointSolve(adomain, /*nearestOnly=*/false, apoint, halfTol, tol, onExtension,
                              solutions, expected, maxDistance);
  }
  return kStatusOk;
}

// ---- Extent ----------------------------------------------------------------------------------

enum_QvStatus QvgTorus::AnalyticBoundingBox(const QvgDomain& adomain, QvgOrientedBox& box) const {
  box.Destroy();
  for (const double u : QvgExtremeAngles(adomain.Range(0))) {
    // In x and y the point is a factor of v times a factor of u, and z depends on v alone, so the
    // extreme angles of each axis can be found separately.
    for (const double v : QvgExtremeAngles(adomain.Range(1))) box.Set(PointAt(u, v));
  }
  return kStatusOk;
}

QvgDomain QvgTorus::AnalyticGetMaxUVDomain() const {
  return {{0.0, 0.0}, {QvgMath::Pi2(), QvgMath::Pi2()}};
}

enum_QvStatus QvgTorus::AnalyticScaleCanonique(double factor) {
  // Scaling both radii alike moves each point to factor times its place at unchanged angles, for a
  // negative factor too.
  m_majorRadius *= factor;
  m_minorRadius *= factor;
  SetGenCurve(nullptr);  // the former meridian
  return kStatusOk;
}

enum_QvStatus QvgTorus::AnalyticExtendTo(const QvgDomain&, bool& changed) {
  changed = true;  // it reaches everywhere
  return kStatusOk;
}

// ---- Circles ---------------------------------------------------------------------------------

enum_QvStatus QvgTorus::CreateAnalyticIsoParametricCurve(bool isAnalyticU, double value, double,
                                                         QvgCurve*& out) const {
  QvgVector3d x(1, 0, 0), y(0, 1, 0), centre;
  double radius = m_minorRadius;
  // A fixed u gives the tube's circle, standing upright in the plane of the axis; a fixed v gives
  // a circle about the axis at height r sin v.
  if (isAnalyticU) {
    x.set(std::cos(value), std::sin(value), 0.0);
    y.set(0, 0, 1);
    centre = m_majorRadius * x;
  } else {
    radius = m_majorRadius + m_minorRadius * std::cos(value);
    centre.set(0.0, 0.0, m_minorRadius * std::sin(value));
  }
  // A negative radius is half a turn of the frame.
  const double sense = radius < 0.0 ? -1.0 : 1.0;
  QvgAxis2Placement place;
  QV_RETURN_IF_FAILED(place.Init(centre, sense * x, sense * y, /*fromZ=*/false));
  QvPtr<QvgCircle> circle;
  QV_RETURN_IF_FAILED(QvgCircle::CreateRad(place, std::fabs(radius), QvOut(circle)));
  out = circle.Release();
  return kStatusOk;
}
