#include "geometry/core/QvgPolar.h"

#include <algorithm>

#include "geometry/core/QvgBoundingBox.h"

QvTStructArray<QvgVector3d> QvgPolarSources(const QvgVector3d& point, double m,
                                            const QvgBoundingBox& range) {
  constexpr double kMostTurns = 32;
  constexpr double kOnAxis = 1e-6;
  QvTStructArray<QvgVector3d> sources;
  const double radius = std::hypot(point.x, point.y), turn = std::fabs(QvgMath::Pi2() / m);
  const QvgInterval angles = range.Range(1);
  for (const double sign : {1.0, -1.0}) {
    if (sign < 0.0 && !(range.Min().x < 0.0)) break;
    const double angle =
        radius > kOnAxis ? std::atan2(sign * point.y, sign * point.x) / m : angles.Mid();
    // The last turn below the range, and the first above it, lie nearest to a range between them.
    const double middle = std::round((angles.Mid() - angle) / turn);
    double first = std::ceil((angles.Min() - angle) / turn);
    double last = std::floor((angles.Max() - angle) / turn);
    if (first > last) std::swap(first, last);
    first = std::max(first, middle - kMostTurns / 2);
    last = std::min(last, middle + kMostTurns / 2);
    if (!std::isfinite(first + last)) break;
    // Adding 1 to a number of 1e17 would lead nowhere.
    for (int i = 0; i <= last - first && i <= kMostTurns; ++i) {
      sources.Add({sign * radius, angle + (first + i) * turn, point.z});
    }
  }
  return sources;
}
