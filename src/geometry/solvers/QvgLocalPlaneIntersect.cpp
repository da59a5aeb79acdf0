#include "geometry/solvers/QvgLocalPlaneIntersect.h"

#include <cfloat>
#include <cmath>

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

    // A step h back, the distance is nearly d - d1 h + d2 h^2 / 2.  Of its two zeros
    //
    //     h = (d1 +- root) / d2 = 2 d / (d1 -+ root)
    //
    // the nearer one is that to which the tangent points.  As the second quotient it keeps its
    // digits where d2 is nearly 0.
    const double discriminant = d1 * d1 - 2.0 * d * d2;
    const double correction =
        discriminant >= 0.0 ? 2.0 * d / (d1 + std::copysign(std::sqrt(discriminant), d1)) : d / d1;
    // Written so that a correction that is no number ends the search too.
    if (corrections > 0 && !(std::fabs(correction) <= previous)) return kStatusSevere;
    previous = std::fabs(correction);
    t -= correction;
  }
  return kStatusSevere;
}
