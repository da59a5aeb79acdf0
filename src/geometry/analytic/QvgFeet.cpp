/*
 * Picks the answer of a projection from candidate feet. If all are wanted, it keeps those at the
 * given distance, or all without one; if that leaves nothing, or only the closest is wanted, it
 * looks for the nearest.
 */
#include "geometry/analytic/QvgFeet.h"

#include "geometry/shape/QvgCurve.h"

enum_QvStatus QvgChooseFeet(const QvgCurve& curve, const double* feet, unsigned int n,
                            bool closestOnly, const QvgVector3d& point, double tol,
                            bool onExtension, const double* distance,
                            QvTArray<double>& solutions) {
  solutions.ReSet();
  // Measured in the model: `distance` is one there, and uneven factors change what is near.
  const QvgVector3d scale = curve.GetTransform().GetScale(), p = point.Scale(scale);
  const auto distanceAt = [&](double s) {
    QvgVector3d here;
    curve.AnalyticEvaluatePoint(s, tol, /*onExtension=*/true, here);
    return here.Scale(scale).Distance(p);
  };

  if (!closestOnly) {
    // length() / sqrt(3) is the mean size of the three factors, 1 for an unscaled curve.
    const double modelTol = 2 * tol * scale.length() / std::sqrt(3.0);
    const double near = std::max(modelTol, QvgMath::TolEvalPt());
    for (unsigned int i = 0; i < n; ++i) {
      if (distance && std::fabs(distanceAt(feet[i]) - *distance) > near) continue;
      solutions.Add(feet[i]);
    }
    if (solutions.GetSize() != 0) return kStatusOk;
  }

  const QvgInterval arc = curve.GetInterval();
  double nearest = 0.0, least = HUGE_VAL;
  const auto take = [&](double s) {
    const double here = distanceAt(s);
    if (here < least) {
      least = here;
      nearest = s;
    }
  };
  for (unsigned int i = 0; i < n; ++i) {
    // Feet are given in s, the arc in t.
    if (onExtension || arc.IsPointIn(curve.ConvAnalyticParamToParam(feet[i]), /*strict=*/false)) {
      take(feet[i]);
    }
  }
  if (!onExtension) {
    // An end counts although it is no foot. Feet went first and only a smaller distance replaces
    // them, so a tie keeps the foot.
    take(curve.ConvParamToAnalyticParam(arc.Min()));
    take(curve.ConvParamToAnalyticParam(arc.Max()));
  }
  if (least < HUGE_VAL) solutions.Add(nearest);
  return kStatusOk;
}
