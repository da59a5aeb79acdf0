/*
 * Solves small problems on points, lines, planes, circles and segments in closed form, and derives
 * frames and curvatures from evaluated derivatives. The later functions are built from the earlier
 * ones: a circle meets a plane by way of the line that two planes share, and segments go through
 * the closest points of their lines. Between two vectors, * is the cross product and dot the
 * scalar one. Results travel through reference parameters and the status tells whether they count;
 * an empty list with kStatusOk means that nothing meets.
 */
#include "geometry/shape/QvgGeom.h"

#include <algorithm>

#include "geometry/core/QvgAxis2Placement.h"
#include "geometry/core/QvgMatrix.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgSurface.h"

// --- Points -------------------------------------------------------------------------------------

enum_QvStatus QvgGeomClosestPoint_LinePoint(const QvgVector3d& linePoint,
                                            const QvgVector3d& direction, const QvgVector3d& point,
                                            double& t) {
  const double lengthSqr = direction.lengthSqr();
  // Written as a negation so that a NaN length is refused too.
  if (!(lengthSqr >= QvgMath::ZeroTol())) return QvReported(kStatusInvalidInput);
  t = (point - linePoint).dot(direction) / lengthSqr;
  return kStatusOk;
}

enum_QvStatus QvgGeomDistance_LinePoint(const QvgVector3d& linePoint, const QvgVector3d& direction,
                                        const QvgVector3d& point, double& distance) {
  double t = 0.0;
  QV_RETURN_IF_FAILED(QvgGeomClosestPoint_LinePoint(linePoint, direction, point, t));
  distance = point.Distance(linePoint + t * direction);
  return kStatusOk;
}

enum_QvStatus QvgGeomClosestPoint_PlanePoint(const QvgVector3d& planePoint,
                                             const QvgVector3d& normal, const QvgVector3d& point,
                                             QvgVector3d& closest) {
  // Dividing by the squared length lets the normal have any length but zero. For the plane z = 3
  // with normal (0, 0, 2) and the point (1, 1, 7), t = (6 - 14) / 4 = -2, which moves z to 7 - 4 =
  // 3.
  const double t = (normal.dot(planePoint) - normal.dot(point)) / normal.lengthSqr();
  closest = point + t * normal;
  return kStatusOk;
}

enum_QvStatus QvgGeomDistance_PlanePoint(const QvgVector3d& planePoint, const QvgVector3d& normal,
                                         const QvgVector3d& point, double& distance) {
  QvgVector3d unit = normal;
  QV_RETURN_IF_FAILED(unit.normalize());
  // The sign is dropped, so the result doesn't tell on which side the point lies.
  distance = std::fabs((point - planePoint).dot(unit));
  return kStatusOk;
}

enum_QvStatus QvgGeomClosestPoint_SegmentPoint(const QvgVector3d& start, const QvgVector3d& end,
                                               const QvgVector3d& point, double& distance,
                                               double& t, QvgVector3d* closest) {
  const QvgVector3d way = end - start;
  if (!(way.lengthSqr() >= QvgMath::ZeroTolSq())) return QvReported(kStatusInvalidInput);
  // Keeps the foot on the segment. From (0, 0, 0) to (10, 0, 0), the point (13, 4, 0) gives 1.3,
  // which becomes 1, and the distance is 5 from the end rather than 4 from the line.
  t = QvgInterval(0, 1).ClosestPoint((point - start).dot(way) / way.lengthSqr());
  const QvgVector3d found = start + t * way;
  distance = found.Distance(point);
  if (closest) *closest = found;
  return kStatusOk;
}

enum_QvStatus QvgGeomProj_PointOnPlane(const QvgAxis2Placement& placement,
                                       const QvgVector3d& point, QvgVector2d& uv) {
  const QvgVector3d way = point - placement.GetLocation();
  // The part of the way that is perpendicular to both directions drops out, so the point needn't
  // lie in the plane.
  uv.set(way.dot(placement.GetXDirection()), way.dot(placement.GetYDirection()));
  return kStatusOk;
}

enum_QvStatus QvgGeomProj_VectorOnPlane(const QvgVector3d& vector, const QvgVector3d& normal,
                                        QvgVector3d& out) {
  // With a normal of length 2 this would take away four times the part along it, hence the need
  // for unit length.
  out = vector - vector.dot(normal) * normal;
  return kStatusOk;
}

// --- Lines and planes ---------------------------------------------------------------------------

enum_QvStatus QvgGeomIntersect_LinePlane(const QvgVector3d& linePoint,
                                         const QvgVector3d& direction,
                                         const QvgVector3d& planePoint, const QvgVector3d& normal,
                                         double& t) {
  const double slope = direction.dot(normal);
  // Covers a line within the plane as well as one beside it, and leaves t alone. The slope grows
  // with the lengths of both vectors, so very short ones can end here at a steep angle too.
  if (std::fabs(slope) < QvgMath::ZeroTol()) return kStatusFullSolution;
  t = (normal.dot(planePoint) - normal.dot(linePoint)) / slope;
  return kStatusOk;
}

enum_QvStatus QvgGeomClosestPoint_LineLine(const QvgVector3d& point1, const QvgVector3d& direction1,
                                           const QvgVector3d& point2, const QvgVector3d& direction2,
                                           double& t1, double& t2) {
  // Unit copies make the test for parallel lines depend on the angle alone. The given directions
  // are still used for the intersections below, so that t1 and t2 count their lengths.
  QvgVector3d unit1 = direction1, unit2 = direction2;
  QV_RETURN_IF_FAILED(unit1.normalize());
  QV_RETURN_IF_FAILED(unit2.normalize());
  QvgVector3d across = unit1 * unit2;
  // The squared length is the squared sine of the angle between the lines.
  if (across.lengthSqr() < QvgMath::ZeroTolSq()) return kStatusNoSolution;

  // Each line meets the plane that holds the other line and the shortest way between the two.
  QV_RETURN_IF_FAILED(across.normalize());
  QvgVector3d normal1 = across * unit1, normal2 = across * unit2;
  QV_RETURN_IF_FAILED(normal1.normalize());
  QV_RETURN_IF_FAILED(normal2.normalize());
  // Kept apart so that t1 isn't written when the second intersection fails.
  double found1 = 0.0, found2 = 0.0;
  QV_RETURN_IF_FAILED(
      QvgGeomIntersect_LinePlane(point1, direction1, point2, normal2, found1));
  QV_RETURN_IF_FAILED(
      QvgGeomIntersect_LinePlane(point2, direction2, point1, normal1, found2));
  t1 = found1;
  t2 = found2;
  return kStatusOk;
}

enum_QvStatus QvgGeomClosestPoint_LineLine(const QvgVector3d& point1, const QvgVector3d& direction1,
                                           const QvgVector3d& point2, const QvgVector3d& direction2,
                                           QvgVector3d& middle) {
  double t1 = 0.0, t2 = 0.0;
  const enum_QvStatus status =
      QvgGeomClosestPoint_LineLine(point1, direction1, point2, direction2, t1, t2);
  if (QvFailed(status)) return status;
  // The mean of point1 + t1 direction1 and point2 + t2 direction2, with the halves spread over the
  // terms.
  middle = (point1 + point2) / 2 + t1 / 2 * direction1 + t2 / 2 * direction2;
  return kStatusOk;
}

enum_QvStatus QvgGeomDistance_LineLine(const QvgVector3d& point1, const QvgVector3d& direction1,
                                       const QvgVector3d& point2, const QvgVector3d& direction2,
                                       double& distance) {
  double t1 = 0.0, t2 = 0.0;
  const enum_QvStatus status =
      QvgGeomClosestPoint_LineLine(point1, direction1, point2, direction2, t1, t2);
  if (QvFailed(status) && status != kStatusNoSolution) return status;
  // Parallel lines: t1 and t2 are still 0.
  distance = (point1 + t1 * direction1).Distance(point2 + t2 * direction2);
  return kStatusOk;
}

enum_QvStatus QvgGeomIntersect_PlanePlane(const QvgVector3d& point1, const QvgVector3d& normal1,
                                          const QvgVector3d& point2, const QvgVector3d& normal2,
                                          QvgVector3d& linePoint, QvgVector3d& direction) {
  double angle = 0.0;
  QV_RETURN_IF_FAILED(normal1.Angle(normal2, angle));
  if (angle < QvgMath::Pi() * 1e-6 / 180) return kStatusSevere;
  QvgVector3d along = normal1 * normal2;
  QV_RETURN_IF_FAILED(along.normalize());
  // From the first point, within the first plane and straight towards the line.
  const QvgVector3d way = normal1 * along;
  // Since way is perpendicular to the line, this is the line's nearest point to point1. For z = 0
  // through the origin and x = 5 through (5, 7, 0), way is (-1, 0, 0), the factor is 5 / -1 = -5,
  // and the result is (5, 0, 0).
  linePoint = point1 + way * ((point2 - point1).dot(normal2) / way.dot(normal2));
  direction = along;
  return kStatusOk;
}

enum_QvStatus QvgGeomIntersect_3Planes(const QvgVector3d& point1, const QvgVector3d& normal1,
                                       const QvgVector3d& point2, const QvgVector3d& normal2,
                                       const QvgVector3d& point3, const QvgVector3d& normal3,
                                       QvgVector3d& out) {
  // Cramer's rule for N . x = N . P of each plane.
  const double det = normal1.dot(normal2 * normal3);
  // The determinant vanishes when two planes are parallel or when all three run along a common
  // direction. It scales with the lengths of the normals, and the negation also catches NaN.
  if (!(std::fabs(det) >= QvgMath::ZeroTol())) return kStatusSevere;
  // For x = 1, y = 2 and z = 3 with normals (1, 0, 0), (0, 2, 0) and (0, 0, 1), the determinant is
  // 2 and the sum is (2, 4, 6), which gives (1, 2, 3).
  out = (normal1.dot(point1) * (normal2 * normal3) + normal2.dot(point2) * (normal3 * normal1) +
         normal3.dot(point3) * (normal1 * normal2)) /
        det;
  return kStatusOk;
}

// --- Circles and segments -----------------------------------------------------------------------

enum_QvStatus QvgGeomIntersect_LineCoPlanarCircle(const QvgVector3d& linePoint,
                                                  const QvgVector3d& direction,
                                                  const QvgVector3d& centre,
                                                  const QvgVector3d& circleNormal, double radius,
                                                  double tol, QvTArray<double>& params) {
  // Emptied before anything can fail, so no parameters of an earlier call remain.
  params.ReSet();
  QvgVector3d start, along;
  double nearest = 0.0;
  QV_RETURN_IF_FAILED(QvgGeomClosestPoint_PlanePoint(centre, circleNormal, linePoint, start));
  QV_RETURN_IF_FAILED(QvgGeomProj_VectorOnPlane(direction, circleNormal, along));
  QV_RETURN_IF_FAILED(QvgGeomClosestPoint_LinePoint(linePoint, direction, centre, nearest));
  // A clear miss is a success with an empty list.
  if ((linePoint + nearest * direction).Distance(centre) > radius + tol) return kStatusOk;

  // |start + t along - centre|^2 = radius^2
  const double a = along.lengthSqr(), b = 2 * along.dot(start - centre),
               c = start.SquareDistance(centre) - radius * radius;
  // For radius 5 around the origin, and a line from (-10, 3, 0) along (1, 0, 0), a = 1, b = -20
  // and c = 84, so delta = 64 and t is 6 and 14: the points at x = -4 and x = 4.
  const double delta = b * b - 4 * a * c;
  // A line that misses by less than tol gets this far with a negative delta. It takes the other
  // branch with tangent lines, which gives one touching point and keeps the root real.
  if (delta > QvgMath::ZeroTolSq()) {
    params.Add((-b - std::sqrt(delta)) / (2 * a));
    params.Add((-b + std::sqrt(delta)) / (2 * a));
  } else {
    params.Add(nearest);
  }
  return kStatusOk;
}

enum_QvStatus QvgGeomIntersect_CirclePlane(const QvgVector3d& centre,
                                           const QvgVector3d& circleNormal, double radius,
                                           const QvgVector3d& planePoint, const QvgVector3d& normal,
                                           double tol, bool& coplanar,
                                           QvTStructArray<QvgVector3d>& points) {
  coplanar = false;
  points.ReSet();
  QvgVector3d linePoint, direction;
  // A failure here is taken to mean parallel planes. The distance of the centre from the plane
  // then decides for the whole circle.
  if (QvFailed(QvgGeomIntersect_PlanePlane(centre, circleNormal, planePoint, normal, linePoint,
                                           direction))) {
    QvgVector3d foot;
    QV_RETURN_IF_FAILED(QvgGeomClosestPoint_PlanePoint(planePoint, normal, centre, foot));
    coplanar = foot.Distance(centre) < tol;
    return kStatusOk;
  }
  QvTArray<double> params;
  // The shared line lies in the circle's plane, as this call requires, and linePoint is its
  // nearest point to the centre. With radius 5 and that point 3 away, the parameters are -4 and 4.
  QV_RETURN_IF_FAILED(QvgGeomIntersect_LineCoPlanarCircle(linePoint, direction, centre,
                                                          circleNormal, radius, tol, params));
  for (const double t : params) points.Add(linePoint + t * direction);
  return kStatusOk;
}

enum_QvStatus QvgGeomIntersect_SegmentSegment(const QvgVector3d& start1, const QvgVector3d& end1,
                                              const QvgVector3d& start2, const QvgVector3d& end2,
                                              double tol, QvTStructArray<QvgVector3d>& points) {
  points.ReSet();
  double d[4], t = 0.0;
  QvgVector3d closest[4];  // to each end, on the other segment

  // One segment lies on the other.
  QV_RETURN_IF_FAILED(
      QvgGeomClosestPoint_SegmentPoint(start2, end2, start1, d[0], t, &closest[0]));
  QV_RETURN_IF_FAILED(QvgGeomClosestPoint_SegmentPoint(start2, end2, end1, d[1], t, &closest[1]));
  // Both ends being near is enough, because the distance to a straight segment can't be larger in
  // between.
  if (d[0] < tol && d[1] < tol) {
    points.Add(start1);
    points.Add(end1);
    return kStatusOk;
  }
  QV_RETURN_IF_FAILED(
      QvgGeomClosestPoint_SegmentPoint(start1, end1, start2, d[2], t, &closest[2]));
  QV_RETURN_IF_FAILED(QvgGeomClosestPoint_SegmentPoint(start1, end1, end2, d[3], t, &closest[3]));
  if (d[2] < tol && d[3] < tol) {
    points.Add(start2);
    points.Add(end2);
    return kStatusOk;
  }

  const QvgVector3d way1 = end1 - start1, way2 = end2 - start2;
  double t1 = 0.0, t2 = 0.0;
  const enum_QvStatus status =
      QvgGeomClosestPoint_LineLine(start1, way1, start2, way2, t1, t2);
  if (status == kStatusNoSolution) {
    // Parallel: they share at most what lies between two of the four ends.
    for (int i = 0; i < 4 && points.GetSize() < 2; ++i) {
      // Collinear segments from 0 to 10 and from 6 to 14 have the distances 6, 0, 0 and 4, so the
      // ends at 10 and 6 are listed.
      if (d[i] >= tol) continue;
      // Segments that meet end to end find the same place twice, once from each side. It is listed
      // once.
      if (points.GetSize() == 1 && points[0].SquareDistance(closest[i]) <= tol * tol) continue;
      points.Add(closest[i]);
    }
    return kStatusOk;
  }
  QV_RETURN_IF_FAILED(status);

  // The two are nearest where the lines are, or else at one of the ends.
  const QvgInterval whole(0, 1);
  // Parameters within 0 to 1 on both lines mean that the closest points belong to the segments
  // themselves.
  if (whole.IsPointIn(t1, /*strict=*/false) && whole.IsPointIn(t2, /*strict=*/false)) {
    const QvgVector3d touch1 = start1 + t1 * way1, touch2 = start2 + t2 * way2;
    if (touch1.SquareDistance(touch2) <= tol * tol) points.Add((touch1 + touch2) / 2);
    return kStatusOk;
  }
  const QvgVector3d ends[4] = {start1, end1, start2, end2};
  // The index serves ends, d and closest alike, so the three must keep the same order.
  const auto nearest = std::min_element(d, d + 4) - d;
  if (d[nearest] <= tol) points.Add((ends[nearest] + closest[nearest]) / 2);
  return kStatusOk;
}

// --- Curves and surfaces ------------------------------------------------------------------------

enum_QvStatus QvgGeomProj_VectorOnSurface(const QvgVector3d* derivatives, const QvgVector3d& vector,
                                          QvgVector2d& uv) {
  // The order is that of QvgDerivatives::Index with vOrder 1: Sv at 1, Su at 2.
  const QvgVector3d &sv = derivatives[1], &su = derivatives[2];
  QvgMatrix tangents(1, 2, 1, 2);
  tangents(1, 1) = su.lengthSqr();
  tangents(1, 2) = tangents(2, 1) = su.dot(sv);
  tangents(2, 2) = sv.lengthSqr();
  QvgVector parts(1, 2), solution(1, 2);
  parts(1) = vector.dot(su);
  parts(2) = vector.dot(sv);
  // Solves for the combination of Su and Sv that comes nearest to the vector, also when they
  // aren't perpendicular. For Su = (2, 0, 0), Sv = (0, 1, 0) and the vector (4, 3, 5), the
  // equations 4 u = 8 and v = 3 give (2, 3), and the 5 along the normal is lost.
  QV_RETURN_IF_FAILED(tangents.Gauss_Solve(parts, solution));
  uv.set(solution(1), solution(2));
  return kStatusOk;
}

enum_QvStatus QvgGeomEvalCurve_FrenetAndCurvature(const QvgCurve& curve, double t, double tol,
                                                  bool onExtension, QvgVector3d& point,
                                                  QvgVector3d& tangent, QvgVector3d& normal,
                                                  QvgVector3d& binormal, double& curvature,
                                                  bool side) {
  QvgVector3d at[3];
  QV_RETURN_IF_FAILED(curve.Evaluate(t, 2, tol, onExtension, at, side));
  point = at[0];
  tangent = at[1];
  // The second derivative without its part along the tangent, scaled by the squared speed. It
  // points to the side the curve bends to.
  const QvgVector3d inward = at[1] * at[2] * at[1];
  const double speedSqr = at[1].lengthSqr();
  // One more squared speed makes this independent of how fast t runs. On a circle of radius 2 with
  // derivatives (0, 2, 0) and (-2, 0, 0), inward is (-8, 0, 0) and 8 / 16 = 0.5. A point without
  // speed gets 0 instead of a division by zero.
  curvature = speedSqr > 0.0 ? inward.length() / (speedSqr * speedSqr) : 0.0;
  normal = inward;
  normal.normalize();  // zero where the curve is straight
  binormal = normal * at[1];
  binormal.normalize();
  return kStatusOk;
}

enum_QvStatus QvgGeomEvalSurface_Curvature(const QvgSurface& surface, const QvgVector2d& uv,
                                           double tol, bool onExtension, double& gaussian,
                                           double& mean) {
  // Order 2 in both directions fills 3 x 3 places, with the derivative i in u and j in v at 3 i +
  // j: Suu at 6, Suv at 4, Svv at 2.
  QvgVector3d at[9];
  QV_RETURN_IF_FAILED(surface.Evaluate(uv, 2, tol, onExtension, at));
  const QvgVector3d &su = at[3], &sv = at[1];
  QvgVector3d normal = su * sv;
  // Fails where the tangents are parallel or zero, as at a pole, which also keeps e g - f f from
  // being zero below.
  QV_RETURN_IF_FAILED(normal.normalize());
  // The two fundamental forms: lengths along the surface, and how it bends away from its tangents.
  const double e = su.lengthSqr(), f = su.dot(sv), g = sv.lengthSqr();
  const double l = at[6].dot(normal), m = at[4].dot(normal), n = at[2].dot(normal);
  // On a sphere of radius 2, at the equator with an outward normal, e = g = 4, f = m = 0 and l = n
  // = -2: gaussian is 4 / 16 = 0.25 and mean is -16 / 32 = -0.5. Swapping u and v turns the normal
  // round and flips the sign of mean only.
  gaussian = (l * n - m * m) / (e * g - f * f);
  mean = (e * n - 2 * f * m + g * l) / (2 * (e * g - f * f));
  return kStatusOk;
}
