#include "geometry/solvers/QvgFindGuessPoint.h"

#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/shape/QvgSurface.h"

enum_QvStatus QvgDropPointOnSurface(const QvgSurface& surface, const QvgVector3d& point,
                                    QvgVector2d& uv, double* distance, QvgVector2d* other) {
  const double onSurface = 0.0;
  QvTStructArray<QvgProjPtOnSurf> feet;
  QV_RETURN_IF_FAILED(surface.ProjectPoint(point, /*nearestOnly=*/true,
                                           other ? &onSurface : nullptr, QvgMath::TolEvalPt(),
                                           /*onExtension=*/!other, feet));
  if (feet.GetSize() == 0) return kStatusSevere;
  uv = feet[0].uv;
  if (distance) *distance = feet[0].distance;
  if (other) {
    *other = feet.GetSize() > 1 ? feet[1].uv
                                : QvgVector2d(-QvgMath::Infinite(), -QvgMath::Infinite());
  }
  return kStatusOk;
}

QvgVector2d QvgFindGuessPoint(const QvgDomain& domain, const QvgVector2d& uvA,
                              const QvgVector2d& uvB, double t, const QvgSurface& surface) {
  const QvgVector2d width = domain.Diagonal();
  QvgVector2d from = uvA;
  for (int axis = 0; axis < 2; ++axis) {
    if (std::fabs(from[axis] - uvB[axis]) > width[axis] / 2 && surface.IsClosed(axis == 0)) {
      from[axis] += uvB[axis] > from[axis] ? width[axis] : -width[axis];
    }
  }
  QvgVector2d guess = from + t * (uvB - from);
  if (!domain.IsPointIn(uvA, /*strict=*/false) || !domain.IsPointIn(uvB, /*strict=*/false)) {
    return guess;
  }
  for (int axis = 0; axis < 2; ++axis) {
    if (guess[axis] > domain.Max()[axis]) guess[axis] -= width[axis];
    if (guess[axis] < domain.Min()[axis]) guess[axis] += width[axis];
  }
  return guess;
}
