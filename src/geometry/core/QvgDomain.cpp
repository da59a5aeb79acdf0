/*
 * Grows a parameter rectangle, lists its corners and clips a line against it. Intersection narrows
 * one interval of line parameters axis by axis and gives up as soon as nothing is left, before it
 * writes any result.
 */
#include "geometry/core/QvgDomain.h"

#include <cfloat>

QvgDomain& QvgDomain::Enlarge(double d) {
  const QvgVector2d out(std::fabs(d), std::fabs(d));
  m_min -= out;
  m_max += out;
  return *this;
}

enum_QvStatus QvgDomain::GetCorners(QvgVector2d out[4]) const {
  if (!IsValid()) return kStatusSevere;
  for (int i = 0; i < 4; ++i) out[i] = Corner(i == 1 || i == 2, i >= 2);
  return kStatusOk;
}

bool QvgDomain::Intersection(const QvgVector2d& point, const QvgVector2d& direction, double* tMin,
                             double* tMax) const {
  QvgInterval inside(-DBL_MAX, DBL_MAX);
  const QvgVector2d end = point + direction;
  for (int i = 0; i < 2; ++i) {
    // An axis along which the line stands still has no parameters to compute, so the point's own
    // coordinate decides.
    if (QvgMath::IsEqual(point[i], end[i])) {
      if (!QvgMath::IsMore(point[i], m_min[i]) || !QvgMath::IsLess(point[i], m_max[i])) {
        return false;
      }
      continue;
    }
    const QvgInterval way(point[i], end[i]);
    const double s1 = way.NormalizedParameterAt(m_min[i]);
    const double s2 = way.NormalizedParameterAt(m_max[i]);
    // A line running backwards yields s1 above s2, which would count as an empty interval, hence
    // the ordering.
    if (QvFailed(inside.Intersection({std::min(s1, s2), std::max(s1, s2)}))) return false;
  }
  if (tMin) *tMin = inside.Min();
  if (tMax) *tMax = inside.Max();
  return true;
}
