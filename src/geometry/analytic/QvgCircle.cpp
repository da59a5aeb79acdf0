/*
 * Makes whole circles as ellipses with two equal radii, and finds the nearest point on one from an
 * angle alone. The degree version builds on the radian one. The solver works in the circle's own
 * coordinates and hands over to the ellipse where the transform stretches X and Y differently.
 */
#include "geometry/analytic/QvgCircle.h"

#include "geometry/core/QvgPeriodicParam1d.h"

enum_QvStatus QvgCircle::CreateRad(const QvgAxis2Placement& placement, double radius,
                                   QvgCircle*& out) {
  return QvgGuarded([&] {
    out = new QvgCircle(placement.GetLocation(), placement.GetXDirection(),
                        placement.GetYDirection(), {0.0, QvgMath::Pi2()}, radius, 3);
  });
}

enum_QvStatus QvgCircle::CreateDeg(const QvgAxis2Placement& placement, double radius,
                                   QvgCircle*& out) {
  QV_RETURN_IF_FAILED(CreateRad(placement, radius, out));
  return out->ConvToDeg();
}

// Both radii of the ellipse are equal, so the first one is dropped.
enum_QvStatus QvgCircle::GetData(QvgAxis2Placement& placement, double& radius,
                                 QvgVector3d& scale) const {
  double radius1 = 0.0;
  return QvgEllipse::GetData(placement, radius1, radius, scale);
}

enum_QvStatus QvgCircle::AnalyticPointSolve(bool closestOnly, const QvgVector3d& point, double tol,
                                            bool onExtension, QvTArray<double>& solutions,
                                            const double* distance, const double* limit) const {
  const QvgPeriodicParam1d* param = QvCast<QvgPeriodicParam1d>(GetParam());
  if (!param) return QvReported(kStatusNullPointer);
  // Uneven factors of the transform make the circle an ellipse.
  const QvgVector3d scale = GetTransform().GetScale();
  const double alongX = std::fabs(scale.x), alongY = std::fabs(scale.y);
  // The comparison is relative to the size, and the signs are gone by now: a mirrored circle is
  // still a circle.
  if (std::fabs(alongX - alongY) > QvgMath::ZeroTol() * alongX) {
    return QvgEllipse::AnalyticPointSolve(closestOnly, point, tol, onExtension, solutions, distance,
                                          limit);
  }

  solutions.ReSet();
  // All parameters give the centre here, and the division below would fail.
  if (m_radius1 == 0.0) {
    solutions.Add(0.0);
    return kStatusOk;
  }
  // The height above the plane has no say in the angle. A point at (0, 5) gives pi / 2, and the
  // opposite one is half a turn further.
  const double s = QvgMath::Atan2(point.y / m_radius2, point.x / m_radius1);
  const double nearest = param->AnalyticClampValue(s, /*fromPeriodStart=*/true);
  solutions.Add(nearest);
  if (!closestOnly) {
    solutions.Add(param->AnalyticClampValue(nearest + QvgMath::Pi(), /*fromPeriodStart=*/true));
  }
  return kStatusOk;
}
