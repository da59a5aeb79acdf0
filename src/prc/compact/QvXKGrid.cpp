/*
 * Rounds numbers and points to multiples of a step.
 */
#include "prc/compact/QvXKGrid.h"

#include <cstdint>

template <class T>
static T stFindNearest(T value, T step) {
  const long double steps = std::fabs(static_cast<long double>(value) / step);
  // Negated so that NaN, as from 0 / 0, also returns the value unchanged, as does the infinity
  // from a step of 0.
  if (!(steps <= UINT32_MAX)) return value;
  const long double below = std::floor(steps);
  // For 2.5 and step 1, below is 2 and the rest 0.5, which gives 3.
  const T found = static_cast<T>(below + (steps - below >= 0.5L ? 1 : 0)) * step;
  return value > 0 ? found : -found;
}

double XKFindNearestDouble(double value, double step) { return stFindNearest(value, step); }
float XKFindNearestFloat(float value, float step) { return stFindNearest(value, step); }

QvgVector3d GetCompactPt(const QvgVector3d& point, double step) {
  return {XKFindNearestDouble(point.x, step), XKFindNearestDouble(point.y, step),
          XKFindNearestDouble(point.z, step)};
}
