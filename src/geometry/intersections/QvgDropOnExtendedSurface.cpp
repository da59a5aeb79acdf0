/*
 * Finds the (u, v) of a point by a chain of searches, each run only when those before it found
 * nothing. A guess goes first and has to arrive within 1e-8. Then the whole surface is searched
 * for the most central foot within 5e-5, the guess gets a second try with that wider limit, and
 * splines are last searched from their edges. Finding nothing is no error here: the status is good
 * and `found` is false. Without `requireOnSurface` one search for the nearest place replaces the
 * chain.
 */
#include "geometry/intersections/QvgDropOnExtendedSurface.h"

#include "foundation/QvScopedValue.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/blends/QvgOffsetSurface.h"
#include "geometry/intersections/QvgIntersectionCurve.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/shape/QvgSurface.h"

// At first a search from a guess has to arrive exactly: another place may be nearer.
constexpr double kOnSurface = 5e-5, kExactly = 1e-8;

// A search that fails counts as one that found nothing, so the caller goes on to its next way.
// `uv` changes only on success.
static bool stDropFrom(const QvgSurface& surface, const QvgVector3d& point,
                       const QvgVector2d& guess, double tol, double farthest, QvgVector2d& uv) {
  bool found = false;
  QvgProjPtOnSurf foot;
  if (QvFailed(surface.ProjectPointWithGuess(surface.GetDomain(), point, guess, tol,
                                             /*withinTolOnly=*/false, /*onExtension=*/true, found,
                                             foot, /*seamCrossing=*/true)) ||
      !found || !(foot.distance < farthest)) {
    return false;
  }
  uv = foot.uv;
  return true;
}

// Distance from the middle is measured in u and v, not in length. Of equally central feet the
// first stays, and `uv` is left alone when none is near enough.
static bool stTakeMostCentral(const QvgSurface& surface,
                              const QvTStructArray<QvgProjPtOnSurf>& feet, QvgVector2d& uv) {
  const QvgVector2d centre = surface.GetDomain().PointAt(0.5, 0.5);
  const QvgProjPtOnSurf* best = nullptr;
  for (const QvgProjPtOnSurf& foot : feet) {
    if (!(foot.distance < kOnSurface)) continue;
    if (!best || foot.uv.Distance(centre) < best->uv.Distance(centre)) best = &foot;
  }
  if (best) uv = best->uv;
  return best;
}

// Fillets and offsets may find nothing at first, and get other ways of searching.
static enum_QvStatus stDropAnywhere(const QvgSurface& surface, const QvgVector3d& point, double tol,
                                    QvgVector2d& uv, bool& found) {
  QvTStructArray<QvgProjPtOnSurf> feet;
  const double onSurface = 0.0;
  const auto search = [&] {
    return surface.ProjectPoint(point, /*nearestOnly=*/true, &onSurface, tol, /*onExtension=*/true,
                                feet, &kOnSurface);
  };
  QV_RETURN_IF_FAILED(search());
  if (feet.GetSize() == 0 && surface.IsKindOf(kTypeGeomBlendXt)) {
    // This search has neither distance limit, so its feet may lie too far off; stTakeMostCentral
    // turns those down.
    QV_RETURN_IF_FAILED(surface.ProjectPoint(point, /*nearestOnly=*/true, nullptr, tol,
                                             /*onExtension=*/true, feet));
    if (feet.GetSize() == 0) {
      const QvScopedValue plain(theIntersectionCurvePlainFeet, true);
      // A failure of this last resort means "not found", and whatever feet it left behind must not
      // be used.
      if (QvFailed(search())) feet.ReSet();
    }
  } else if (feet.GetSize() == 0 && surface.IsKindOf(kTypeGeomOffsetSurface)) {
    const QvScopedValue adjust(theOffsetSurfaceLocalAdjust, true);
    QV_RETURN_IF_FAILED(search());
  }
  found = stTakeMostCentral(surface, feet, uv);
  return kStatusOk;
}

static bool stIsSpline(const QvgSurface& surface) {
  const auto* const offset = QvCast<QvgOffsetSurface>(&surface);
  const QvgSurface* const basis = offset ? offset->GetFastBasisSurface() : &surface;
  return basis && basis->IsKindOf(kTypeGeomBSplineSurface);
}

static enum_QvStatus stDropNearest(const QvgSurface& surface, const QvgVector3d& point, double tol,
                                   QvgVector2d& uv, QvgVector2d& other) {
  QvTStructArray<QvgProjPtOnSurf> feet;
  QV_RETURN_IF_FAILED(surface.ProjectPoint(point, /*nearestOnly=*/true, nullptr, tol,
                                           /*onExtension=*/false, feet));
  // An error, since the caller sets `found` without looking at a distance.
  if (feet.GetSize() == 0) return kStatusSevere;
  uv = feet[0].uv;
  // The second foot has to lie at the point itself: for a point off the surface by more than
  // `tol`, `other` keeps its filler.
  if (feet.GetSize() > 1 && feet[1].distance <= tol) other = feet[1].uv;
  return kStatusOk;
}

enum_QvStatus QvgDropOnExtendedSurface(const QvgSurface& surface, const QvgVector3d& point,
                                       const double* tolerance, QvgVector2d& uv,
                                       QvgVector2d& other, bool& found, bool requireOnSurface,
                                       bool tryExtensions, const QvgVector2d* guess) {
  constexpr double kDefault = 2.0 * QvgMath::TolEvalPt();
  double tol = tolerance ? *tolerance : kDefault;
  // A spline never gets a finer tolerance than the default: 1e-10 becomes 1e-8.
  if (surface.IsKindOf(kTypeGeomBSplineSurface)) tol = std::max(tol, kDefault);
  other.set(-QvgMath::Infinite(), -QvgMath::Infinite());
  found = false;
  if (!requireOnSurface) {
    QV_RETURN_IF_FAILED(stDropNearest(surface, point, tol, uv, other));
    found = true;
    return kStatusOk;
  }

  // Near a torus that cuts through itself, a guess may lead to the wrong sheet.
  const auto* const torus = QvCast<QvgTorus>(&surface);
  // Dropping the guess here also rules out its second try below.
  if (torus && torus->IsSelfIntersecting()) guess = nullptr;
  if (guess) {
    // A foot 1e-6 away is refused here, but can still be taken after the search of the whole
    // surface.
    found = stDropFrom(surface, point, *guess, tol, kExactly, uv);
    if (found) return kStatusOk;
  }
  tol = std::max(tol, QvgMath::TolEvalPt());
  QV_RETURN_IF_FAILED(stDropAnywhere(surface, point, tol, uv, found));
  // Beyond the edge of a spline only such a search leads to a point that is a little off.
  if (!found && guess) found = stDropFrom(surface, point, *guess, tol, kOnSurface, uv);
  if (found || !tryExtensions || !stIsSpline(surface)) return kStatusOk;
  // Fractions of the domain: if u and v both run from 0 to 10, the searches start at (5, 0), (10,
  // 5), (5, 10) and (0, 5). The first to arrive wins, without comparing the others.
  const double edgeMiddles[][2] = {{0.5, 0}, {1, 0.5}, {0.5, 1}, {0, 0.5}};
  for (const auto& [s, t] : edgeMiddles) {
    found = stDropFrom(surface, point, surface.GetDomain().PointAt(s, t), tol, kOnSurface, uv);
    if (found) break;
  }
  return kStatusOk;
}
