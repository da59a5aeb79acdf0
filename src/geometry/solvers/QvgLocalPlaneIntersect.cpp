#include "geometry/solvers/QvgLocalPlaneIntersect.h"

#include <cfloat>

#include "geometry/shape/QvgCurve.h"

enum_QvStatus QvgLocalPlaneIntersect(const QvgCurve* curve, const QvgVector3d& origin,
                                     QvgVector3d normal, double start, double tolerance,
                                     bool extend, double& t) {
  if (!curve) return QvReported(kStatusNullPointer);
  normal.normalize();
  t = start;
  double previous = DBL_MAX;
  for (int corrections = 0; corrections <= 31; ++corrections) {
    QvgVector3d out[3];
    QV_RETURN_IF_FAILED(curve->Evaluate(t, 2, 0.5 * tolerance, extend, out, true));
    const double d = (out[0] - origin).dot(normal);
    const double d1 = out[1].dot(normal);
    const double d2 = out[2].dot(normal);
    if (std::fabs(d) < tolerance) return kStatusOk;

    // The distance is nearly a + b x + c x^2 around t.  Of its two zeros the one is taken to which
    // the tangent points, or else the nearer one.
    const double a = d - t * d1 + t * t * d2 / 2.0;
    const double b = d1 - t * d2;
    const double c = d2 / 2.0;
    const double discriminant = b * b - 4.0 * a * c;
    double correction = d / d1;
    if (c != 0.0 && discriminant >= 0.0) {
      const double root = std::sqrt(discriminant);
      const double plus = t - (-b + root) / (2.0 * c);
      const double minus = t - (-b - root) / (2.0 * c);
      if (plus * minus < 0.0) {
        correction = d * plus / d1 < 0.0 ? minus : plus;
      } else {
        correction = std::fabs(minus) < std::fabs(plus) ? minus : plus;
      }
    }
    // Written so that a correction that is no number ends the search too.
    if (corrections > 0 && !(std::fabs(correction) <= previous)) return kStatusSevere;
    previous = std::fabs(correction);
    t -= correction;
  }
  return kStatusSevere;
}
