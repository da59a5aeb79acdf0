#include "geometry/blends/QvgAlongPath.h"

#include <algorithm>

#include "geometry/shape/QvgCurve.h"

enum_QvStatus QvgEvaluateUpToThird(const QvgCurve& curve, double t, unsigned int order, double tol,
                                   QvgVector3d* out) {
  QV_RETURN_IF_FAILED(curve.Evaluate(t, std::min(order, 2u), tol, /*onExtension=*/true, out));
  if (order < 3) return kStatusOk;
  // Wide enough for the digits that the second derivatives have, and never beyond the ends.
  const QvgInterval all = curve.GetInterval();
  const double step = 1e-4 * all.Length();
  const double before = all.ClosestPoint(t - step), after = all.ClosestPoint(t + step);
  QvgVector3d a[3], b[3];
  QV_RETURN_IF_FAILED(curve.Evaluate(before, 2, tol, /*onExtension=*/false, a));
  QV_RETURN_IF_FAILED(curve.Evaluate(after, 2, tol, /*onExtension=*/false, b));
  out[3] = after > before ? (b[2] - a[2]) / (after - before) : QvgVector3d();
  return kStatusOk;
}
