#include "geometry/solvers/QvgFindGuessPoint.h"

#include <utility>

#include "geometry/blends/QvgOffsetSurface.h"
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

// v of a blend runs from one support, at 0, to the other, at 1.  Far beyond them, and on either
// side of both, there is no way between two places.
static bool stHasNoWayBetween(const QvgVector2d& uvA, const QvgVector2d& uvB) {
  constexpr double kFar = 1000.0;
  const double low = std::min(uvA.y, uvB.y), high = std::max(uvA.y, uvB.y);
  return low < -kFar || high > kFar || (low < 0.0 && high > 1.0);
}

// On an offset B-spline u and v run with another speed beyond the domain than inside.  Where the
// way from A to B leaves the domain at E, the part that E has of the way in space tells how far to
// go on either side of it.
static void stFindAcrossEdge(const QvgDomain& domain, const QvgVector2d& uvA,
                             const QvgVector2d& uvB, double t, const QvgSurface& surface,
                             QvgVector2d& guess) {
  const bool isAInside = domain.IsPointIn(uvA, /*strict=*/false);
  double enters = 0.0, leaves = 0.0;
  if (!domain.Intersection(uvA, uvB - uvA, &enters, &leaves)) return;
  // On the way along an edge, rounding alone may put one end outside: then E is another corner.
  const double crosses = isAInside ? leaves : enters;
  if (!(0.0 <= crosses && crosses <= 1.0)) return;
  const QvgVector2d uvE = uvA + crosses * (uvB - uvA);
  QvgVector3d a, b, e;
  for (const auto& [uv, point] : {std::pair(uvA, &a), std::pair(uvB, &b), std::pair(uvE, &e)}) {
    if (QvFailed(surface.Evaluate(uv, /*order=*/0, QvgMath::TolEvalPt(), /*onExtension=*/true,
                                  point))) {
      return;
    }
  }
  const double part = (e - a).dot(b - a) / (b - a).lengthSqr();
  if (!(0.0 < part && part < 1.0)) return;
  guess = t <= part ? uvA + t / part * (uvE - uvA)
                    : uvE + (t - part) / (1.0 - part) * (uvB - uvE);
}

QvgVector2d QvgFindGuessPoint(const QvgDomain& domain, const QvgVector2d& uvA,
                              const QvgVector2d& uvB, double t, const QvgSurface& surface) {
  const auto* const offset = QvCast<QvgOffsetSurface>(&surface);
  const QvgSurface* const basis = offset ? offset->GetFastBasisSurface() : &surface;
  if (basis && basis->IsKindOf(kTypeGeomBlendXt) && stHasNoWayBetween(uvA, uvB)) {
    return t < 0.5 ? uvA : uvB;
  }

  const QvgVector2d width = domain.Diagonal();
  QvgVector2d from = uvA;
  for (int axis = 0; axis < 2; ++axis) {
    if (std::fabs(from[axis] - uvB[axis]) > width[axis] / 2 && surface.IsClosed(axis == 0)) {
      from[axis] += uvB[axis] > from[axis] ? width[axis] : -width[axis];
    }
  }
  QvgVector2d guess = from + t * (uvB - from);
  const bool isAInside = domain.IsPointIn(uvA, /*strict=*/false);
  const bool isBInside = domain.IsPointIn(uvB, /*strict=*/false);
  if (offset && basis && basis->IsKindOf(kTypeGeomBSplineSurface) && isAInside != isBInside &&
      from == uvA) {
    stFindAcrossEdge(domain, uvA, uvB, t, surface, guess);
  }
  if (!isAInside || !isBInside) return guess;
  for (int axis = 0; axis < 2; ++axis) {
    if (guess[axis] > domain.Max()[axis]) guess[axis] -= width[axis];
    if (guess[axis] < domain.Min()[axis]) guess[axis] += width[axis];
  }
  return guess;
}
