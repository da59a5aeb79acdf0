#include "geometry/analytic/QvgRegressionTools.h"

#include <cfloat>
#include <math_Jacobi.hxx>

#include "geometry/core/QvgAxis2Placement.h"
#include "geometry/core/QvgInterval.h"

namespace {

using Points = QvTStructArray<QvgVector3d>;

/// How points lie about their centre: along `widest` they spread farthest, along `narrowest` least.
struct MainDirections {
  QvgVector3d centre, widest, narrowest;
  double rounding = 0.0;  // points closer than this are one
};

// The directions are those of the ellipsoid that has the same moments as the points.  Unlike a
// height over two axes of space they are as good for any position.
bool stFindMainDirections(const Points& points, MainDirections& main) {
  for (const QvgVector3d& point : points) main.centre += point / points.GetSize();
  math_Matrix moments(1, 3, 1, 3, 0.0);
  double size = 0.0;
  for (const QvgVector3d& point : points) {
    const QvgVector3d p = point - main.centre;
    size += p.lengthSqr();
    for (int i = 0; i < 3; ++i) {
      for (int j = 0; j < 3; ++j) moments(i + 1, j + 1) += p[i] * p[j];
    }
  }
  if (!(size <= DBL_MAX)) return false;
  main.rounding = QvgMath::ToleranceZero(main.centre.length() + std::sqrt(size));

  const math_Jacobi jacobi(moments);
  if (!jacobi.IsDone()) return false;
  const auto direction = [&](int i) {
    const math_Matrix& vectors = jacobi.Vectors();
    return QvgVector3d(vectors(1, i), vectors(2, i), vectors(3, i));
  };
  main.widest = direction(jacobi.Values().Max());
  main.narrowest = direction(jacobi.Values().Min());
  return true;
}

template <class Distance>
double stLargest(const Points& points, Distance distance) {
  double largest = 0.0;
  for (const QvgVector3d& point : points) largest = std::max(largest, distance(point));
  return largest;
}

// The direction has unit length.
double stFarthestFromLine(const Points& points, const QvgVector3d& origin,
                          const QvgVector3d& direction) {
  return stLargest(
      points, [&](const QvgVector3d& p) { return ((p - origin) * direction).length(); });
}

}  // namespace

bool QvgRegressionTools::PlanarRegression(const Points& points, QvgVector3d& point,
                                          QvgVector3d& normal, double* maxDistance) {
  MainDirections main;
  if (points.GetSize() < 3 || !stFindMainDirections(points, main)) return false;
  if (stFarthestFromLine(points, main.centre, main.widest) <= main.rounding) return false;
  point = main.centre;
  normal = main.narrowest;
  QvgVector3d turn = (points[1] - points[0]) * (points[2] - points[0]);
  if (!QvFailed(turn.normalize()) && turn.dot(normal) < 0.0) normal = -normal;
  if (maxDistance) {
    *maxDistance = stLargest(
        points, [&](const QvgVector3d& p) { return std::fabs((p - point).dot(normal)); });
  }
  return true;
}

enum_QvStatus QvgRegressionTools::LinearRegression(const Points& points, QvgVector3d& point,
                                                   QvgVector3d& direction, double* maxDistance) {
  point = direction = QvgVector3d();
  if (maxDistance) *maxDistance = DBL_MAX;
  const unsigned int n = points.GetSize();
  if (n < 2) return QvReported(kStatusInvalidInput);

  const QvgVector3d way = points[n - 1] - points[0];
  MainDirections main;
  if (n == 2) {  // exact, without a search for the direction
    main.centre = (points[0] + points[1]) / 2.0;
    main.widest = way;
    QV_RETURN_IF_FAILED(main.widest.normalize());
  } else {
    if (!stFindMainDirections(points, main)) return QvReported(kStatusSevere);
    const double size = stLargest(
        points, [&](const QvgVector3d& p) { return p.Distance(main.centre); });
    if (size <= main.rounding) return QvReported(kStatusSevere);
  }
  point = main.centre;
  direction = way.dot(main.widest) < 0.0 ? -main.widest : main.widest;
  if (maxDistance) *maxDistance = n == 2 ? 0.0 : stFarthestFromLine(points, point, direction);
  return kStatusOk;
}

// In the plane, with (u, w) counted from the centre of the points, a circle about (a, b) is
//
//     u^2 + w^2 = 2 a u + 2 b w + c        with r^2 = c + a^2 + b^2
//
// which is linear in a, b and c.  The means of u and w are 0, so that least squares give c as the
// mean of u^2 + w^2, and a and b by a system of two equations.
bool QvgRegressionTools::CircularRegression(const Points& points, QvgVector3d& center,
                                            QvgVector3d& normal, double& radius,
                                            double* maxDeviation) {
  QvgVector3d origin, axis;
  double height = 0.0;
  QvgAxis2Placement plane;
  if (!PlanarRegression(points, origin, axis, &height) ||
      QvFailed(plane.InitFromZDirection(origin, axis))) {
    return false;
  }
  const QvgVector3d x = plane.GetXDirection(), y = plane.GetYDirection();
  double uu = 0.0, ww = 0.0, uw = 0.0, u3 = 0.0, w3 = 0.0;
  const double part = 1.0 / points.GetSize();
  for (const QvgVector3d& point : points) {
    const double u = x.dot(point - origin), w = y.dot(point - origin);
    uu += part * u * u;
    ww += part * w * w;
    uw += part * u * w;
    u3 += part * u * (u * u + w * w);
    w3 += part * w * (u * u + w * w);
  }
  const double determinant = uu * ww - uw * uw;
  if (!(determinant >= 100.0 * QvgMath::ZeroTolSq())) return false;
  const double a = (u3 * ww - w3 * uw) / (2.0 * determinant);
  const double b = (w3 * uu - u3 * uw) / (2.0 * determinant);

  center = origin + a * x + b * y;
  normal = axis;
  radius = std::sqrt(uu + ww + a * a + b * b);
  if (maxDeviation) {
    *maxDeviation = height + stLargest(points, [&](const QvgVector3d& p) {
      const QvgVector3d spoke = p - center;
      return std::fabs(std::hypot(x.dot(spoke), y.dot(spoke)) - radius);
    });
  }
  return true;
}

bool QvgRegressionTools::CircularRegressionTrimmed(const Points& points, QvgVector3d& center,
                                                   QvgVector3d& normal, double& radius,
                                                   QvgInterval& range, double* maxDeviation) {
  double deviation = 0.0;
  if (!CircularRegression(points, center, normal, radius, &deviation)) return false;
  if (maxDeviation) *maxDeviation = deviation;

  // The normal is that of the first three points, which may lie too close together to tell the
  // sense.  Of more points the first half does.
  const unsigned int n = points.GetSize();
  const QvgVector3d start = points[0] - center;
  double angle = 0.0;
  for (unsigned int i = 1; n > 3 && i <= n / 2 && QvgMath::IsZero(angle); ++i) {
    normal.CCWAngle(start, points[i] - center, angle);
  }
  if (angle < 0.0) normal = -normal;

  // Ends that meet do so only as well as the points lie on the circle.
  double end = 360.0;
  if (points[0].Distance(points[n - 1]) > 2.0 * deviation + QvgMath::ZeroTol()) {
    if (QvFailed(normal.CCWAngle(start, points[n - 1] - center, end))) return false;
    end *= 180.0 / QvgMath::Pi();
    if (end < 0.0) end += 360.0;
  } else if (radius > QvgMath::Infinite()) {
    return false;
  }
  range = QvgInterval(0.0, end);
  return true;
}
