// The nearest points of a surface.  A kind says where the feet of the perpendiculars are, in its
// simple frame; here they are taken into the model, kept inside the domain and ranked.

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "foundation/QvBudget.h"
#include "geometry/core/QvgPeriodicParam1d.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/shape/QvgSurface.h"
#include "geometry/solvers/QvgLocalPointSolve.h"
#include "geometry/solvers/QvgSortSolutions.h"

// A tolerance for one of two coordinates at right angles: together they make up the whole one.
constexpr double kSqrt2 = 1.4142135623730951;

static bool stIsFinite(const QvgVector3d& p) {
  return std::isfinite(p.x) && std::isfinite(p.y) && std::isfinite(p.z);
}

// Moves a foot outside the domain to the nearest place on its edge: straight in u or in v, or to a
// corner when both are outside.  `distance` is measured there; it stays for a foot inside.
static enum_QvStatus stClampToDomainByDistance(const QvgSurface& surface, const QvgDomain& domain,
                                               const QvgVector3d& point, double tol,
                                               bool lowerWinsTies, QvgVector2d& uv,
                                               double& distance) {
  const auto squareDistance = [&](const QvgVector2d& at, double& squared) {
    QvgVector3d p;
    QV_RETURN_IF_FAILED(surface.Evaluate(at, /*order=*/0, tol, /*onExtension=*/false, &p));
    squared = p.SquareDistance(point);
    return kStatusOk;
  };
  const bool isInU = domain.Range(0).IsPointIn(uv.x, /*strict=*/false);
  const bool isInV = domain.Range(1).IsPointIn(uv.y, /*strict=*/false);
  if (isInU && isInV) return kStatusOk;

  if (!isInU && !isInV) {
    double best = DBL_MAX;
    for (int corner = 0; corner < 4; ++corner) {
      const QvgVector2d at = domain.Corner(corner / 2, corner % 2);
      double squared = 0.0;
      QV_RETURN_IF_FAILED(squareDistance(at, squared));
      if (!(squared < best)) continue;
      best = squared;
      uv = at;
    }
    distance = std::sqrt(best);
    return kStatusOk;
  }

  const int axis = isInU ? 1 : 0;
  QvgVector2d lower = uv, upper = uv;
  lower[axis] = domain.Min()[axis];
  upper[axis] = domain.Max()[axis];
  double toLower = 0.0, toUpper = 0.0;
  QV_RETURN_IF_FAILED(squareDistance(lower, toLower));
  QV_RETURN_IF_FAILED(squareDistance(upper, toUpper));
  const bool isLower = lowerWinsTies ? toLower <= toUpper : toLower < toUpper;
  uv = isLower ? lower : upper;
  distance = std::sqrt(isLower ? toLower : toUpper);
  return kStatusOk;
}

// By u, and by v where that is the same within `tol`.
static void stSortByPlace(double tol, QvTStructArray<QvgProjPtOnSurf>& results) {
  const auto sortBy = [](int axis, QvgProjPtOnSurf* start, QvgProjPtOnSurf* end) {
    if (end - start < 2) return;  // most have one foot, and need no room to sort it
    std::stable_sort(start, end, [axis](const QvgProjPtOnSurf& a, const QvgProjPtOnSurf& b) {
      return a.uv[axis] < b.uv[axis];
    });
  };
  sortBy(0, results.begin(), results.end());
  for (QvgProjPtOnSurf *start = results.begin(), *next = start; start != results.end();
       start = next) {
    while (next != results.end() && !(next->uv.x - start->uv.x > tol)) ++next;
    sortBy(1, start, next);
  }
}

// Searches from several places may lead to one, and find it a little off each time.  What a seam or
// a pole has twice lies far apart in the domain.
static bool stIsSamePlace(const QvgProjPtOnSurf& a, const QvgProjPtOnSurf& b,
                          const QvgDomain& domain, double tol) {
  const QvgVector2d apart = a.uv - b.uv, size = domain.Diagonal();
  return std::fabs(apart.x) <= 0.01 * size.x && std::fabs(apart.y) <= 0.01 * size.y &&
         a.Point().Distance(b.Point()) <= 2.0 * std::max(tol, QvgMath::TolEvalPt());
}

enum_QvStatus QvgSurface::ProjectPoint(const QvgVector3d& point, bool nearestOnly,
                                       const double* expected, const double& tol, bool onExtension,
                                       QvTStructArray<QvgProjPtOnSurf>& results,
                                       const double* maxDistance) const {
  const double limit = maxDistance ? *maxDistance : tol;
  const bool isExpectedOnSurface = nearestOnly && expected && *expected == 0.0;
  results.ReSet();

  const QvgTransform& transform = GetTransform();
  const double analyticTol =
      tol * transform.GetCanonicalLengthFactor() / (isExpectedOnSurface ? kSqrt2 : 1.0);
  QvgVector3d analyticPoint = point;
  if (HaveTransform()) transform.InvTransformAnalyticPoint(point, analyticPoint);
  if (!stIsFinite(analyticPoint)) return kStatusSevere;

  const QvgDomain domain = GetDomain();
  QvgDomain analyticDomain;
  bool isSplit = false;
  QV_RETURN_IF_FAILED(m_param.ConvDomainToAnalyticHull(domain, analyticDomain, isSplit));
  if (!analyticDomain.IsValid()) return kStatusSevere;

  QvTStructArray<QvgVector2d> solutions;
  QV_RETURN_IF_FAILED(AnalyticPointSolve(analyticDomain, nearestOnly, analyticPoint,
                                         analyticTol / 2.0, analyticTol, onExtension, solutions,
                                         expected, &limit));

  for (const QvgVector2d& solution : solutions) {
    QvgProjPtOnSurf result;
    result.uv = ConvAnalyticParamToParam(solution, /*analyticOrder=*/true);
    if (!onExtension && !domain.IsPointIn(result.uv, /*strict=*/false)) {
      result.distance = DBL_MAX;
      QV_RETURN_IF_FAILED(stClampToDomainByDistance(*this, domain, point, tol / 2.0,
                                                    /*lowerWinsTies=*/false, result.uv,
                                                    result.distance));
    } else {
      QvgVector3d foot;
      QV_RETURN_IF_FAILED(AnalyticEvaluatePoint(solution, tol / 2.0, onExtension, foot));
      if (HaveTransform()) transform.TransformAnalyticPoint(foot, foot);
      result.distance = foot.Distance(point);
    }
    results.Add(result);
  }
  if (!nearestOnly) {
    // What follows a chain of arcs may have thousands.
    const unsigned int steps = results.GetSize() / 10;
    if (steps > 0 && !theSearchEffort.Spend(steps)) return kStatusSevere;
    stSortByPlace(tol, results);
    return kStatusOk;
  }
  QV_RETURN_IF_FAILED(QvgSortSolutions(results));

  int kept = 0;
  for (QvgProjPtOnSurf& result : results) {
    if (isExpectedOnSurface && result.distance > limit) break;
    if (std::fabs(result.distance - results[0].distance) > tol) break;
    QV_RETURN_IF_FAILED(
        Evaluate(result.uv, /*order=*/0, tol / 2.0, onExtension, result.derivatives));
    const auto isSame = [&](const QvgProjPtOnSurf& other) {
      return stIsSamePlace(result, other, domain, tol);
    };
    if (std::none_of(results.begin(), results.begin() + kept, isSame)) results[kept++] = result;
  }
  results.SetSize(kept);
  return kStatusOk;
}

// The upper end of a closed direction has the analytic value of the lower one.  A start just before
// it keeps to its side of the seam.
static QvgVector2d stBeforeUpperEnd(const QvgParam2d& param, const QvgVector2d& guess) {
  QvgVector2d inside = guess;
  for (const int axis : {0, 1}) {
    const QvgParam1d* mapping = axis == 0 ? param.GetUParam(false) : param.GetVParam(false);
    if (!mapping || !mapping->IsPeriodic() || !(guess[axis] >= mapping->GetMax())) continue;
    inside[axis] -= 1e-10 * mapping->GetLength();
  }
  return inside;
}

enum_QvStatus QvgSurface::ProjectPointWithGuess(const QvgDomain& domain, const QvgVector3d& point,
                                                const QvgVector2d& guess, const double& tol,
                                                bool withinTolOnly, bool onExtension, bool& found,
                                                QvgProjPtOnSurf& result, bool seamCrossing) const {
  found = false;
  if (DoIterativeLocalPointSolve()) {
    bool isFound = false;
    QvgProjPtOnSurf foot;
    QV_RETURN_IF_FAILED(QvgLocalPointSolve(*this, point, guess, tol, isFound, foot.uv,
                                           foot.derivatives[0], onExtension, seamCrossing));
    foot.distance = foot.Point().Distance(point);
    found = isFound && !(withinTolOnly && foot.distance > tol);
    if (found) result = foot;
    return kStatusOk;
  }

  const QvgTransform& transform = GetTransform();
  QvgVector3d analyticPoint = point;
  if (HaveTransform()) transform.InvTransformAnalyticPoint(point, analyticPoint);
  const QvgVector2d analyticGuess =
      ConvParamToAnalyticParam(stBeforeUpperEnd(m_param, guess), /*analyticOrder=*/true);
  if (!stIsFinite(analyticPoint) || !std::isfinite(analyticGuess.x + analyticGuess.y)) {
    return kStatusSevere;
  }
  const double analyticTol =
      tol * transform.GetCanonicalLengthFactor() / (withinTolOnly ? kSqrt2 : 1.0);

  QvgDomain hull;
  bool isSplit = false;
  QvTStructArray<QvgDomain> parts;
  QV_RETURN_IF_FAILED(m_param.ConvDomainToAnalyticHull(domain, hull, isSplit));
  if (isSplit) QV_RETURN_IF_FAILED(ConvDomainToAnalyticDomain(domain, parts, /*followSwap=*/true));
  const QvgDomain* pieces = isSplit ? parts.begin() : &hull;
  const QvgDomain* end = isSplit ? parts.end() : pieces + 1;

  double nearest = DBL_MAX;
  QvgVector2d nearestUV;
  for (const QvgDomain* piece = pieces; piece != end; ++piece) {
    bool isFound = false;
    QvgVector2d solution;
    QV_RETURN_IF_FAILED(AnalyticLocalPointSolve(analyticPoint, analyticGuess, *piece,
                                                analyticTol / 2.0, analyticTol, onExtension,
                                                isFound, solution, seamCrossing));
    if (!isFound) continue;
    QvgVector3d foot;
    QV_RETURN_IF_FAILED(AnalyticEvaluatePoint(solution, analyticTol / 2.0, onExtension, foot));
    if (HaveTransform()) transform.TransformAnalyticPoint(foot, foot);
    const double distance = foot.Distance(point);
    if (!(distance < nearest)) continue;
    nearest = distance;
    nearestUV = solution;
  }
  if (nearest == DBL_MAX || (withinTolOnly && !(nearest <= tol))) return kStatusOk;

  QvgVector2d tolUV;
  const QvgVector2d* tolerance = GetAnalyticTolUV(tol, tolUV, &guess);
  QvgVector2d uv = ConvAnalyticParamToParam(nearestUV, /*analyticOrder=*/true,
                                            seamCrossing ? nullptr : &guess, tolerance);
  if (seamCrossing) uv = m_param.InNearestTurn(uv, guess);
  if (!onExtension) {
    double distance = 0.0;  // measured below
    stClampToDomainByDistance(*this, GetDomain(), point, tol, /*lowerWinsTies=*/true, uv, distance);
  }
  result = QvgProjPtOnSurf();
  result.uv = uv;
  QV_RETURN_IF_FAILED(Evaluate(uv, /*order=*/0, tol, onExtension, result.derivatives));
  result.distance = result.Point().Distance(point);
  found = true;
  return kStatusOk;
}

namespace {

// One direction of the kind's own parameters, which may repeat.
struct stDirection {
  stDirection(const QvgParam2d& param, bool isU)
      : isThread(param.HasSeveralTurns(isU != param.IsSwapUV() ? 0 : 1)) {
    periodic = QvCast<QvgPeriodicParam1d>(isU ? param.GetUParam(true) : param.GetVParam(true));
    if (!periodic) return;
    period = periodic->GetAnalPeriod();
    start = periodic->GetAnalValMin();
  }

  bool IsPeriodic() const { return periodic != nullptr; }
  double Reduced(double s) const { return s - std::floor((s - start) / period) * period; }

  // Half a turn away from the guess lies the far side of the surface.
  bool IsOnFarSide(double s, double guess) const {
    if (!IsPeriodic()) return false;
    const double turn = (s - guess) / period;
    const double part = turn - std::floor(turn);
    return 0.4 <= part && part <= 0.6;
  }

  // The way from the guess leads over the place where the surface begins and ends.  On one that
  // does not close, a foot just outside is near all the same.
  bool IsBeyondSeam(double s, double guess) const {
    if (!IsPeriodic() || isThread) return false;
    const double fromStart = periodic->AnalyticOffsetValue(s, /*toPeriodStart=*/false);
    const double guessFromStart = periodic->AnalyticOffsetValue(guess, /*toPeriodStart=*/false);
    if (!(std::fabs(fromStart - guessFromStart) > period / 2.0)) return false;
    const double length = periodic->GetLength() * std::fabs(periodic->GetCoeffA());
    return QvgMath::IsEqual(length, period) || std::fabs(s - guess) > period / 2.0;
  }

  // How far `s` lies from the guess, also round the other way, but across the seam only when that
  // is allowed.  Moves an `s` that belongs to the next period.
  double Distance(double& s, double guess, double angleTol, bool seamCrossing) const {
    const double straight = std::fabs(s - guess);
    if (!IsPeriodic()) return straight;
    seamCrossing = seamCrossing || isThread;
    const double low = std::min(s, guess), high = std::max(s, guess);
    const double round = std::fabs(low + period - high);
    if (std::fabs(high - low - period) > angleTol) {
      return seamCrossing || !IsSeamBetween(low, high) ? std::min(straight, round) : straight;
    }
    // The same place, one period on.
    if (seamCrossing) return std::min(straight, round);
    if (straight > 0.9 * period && !(start <= s && s <= start + period)) {
      s = Reduced(s);
      return 0.0;
    }
    return straight;
  }

  const QvgPeriodicParam1d* periodic = nullptr;  // null when it doesn't repeat
  double period = 0.0;
  double start = 0.0;
  const bool isThread;  // its turns follow each other without a seam

 private:
  // Whether the shorter way from one value to the other leads over the start of the period.
  bool IsSeamBetween(double low, double high) const {
    const double a = std::min(Reduced(low), Reduced(high));
    const double b = std::max(Reduced(low), Reduced(high));
    if (a == start && b == start + period) return false;
    return b - a > a + period - b;
  }
};

}  // namespace

enum_QvStatus QvgSurface::SolveFrom(const QvgVector2d& astart, const QvgVector3d& apoint,
                                    double tol, bool onExtension, bool& found, QvgVector2d& result,
                                    bool seamCrossing) const {
  found = false;
  result = astart;
  QvgVector3d point = apoint, foot;
  if (HaveTransform()) GetTransform().TransformAnalyticPoint(apoint, point);
  QvgVector2d uv;
  QV_RETURN_IF_FAILED(QvgLocalPointSolve(*this, point,
                                         ConvAnalyticParamToParam(astart, /*analyticOrder=*/true),
                                         tol, found, uv, foot, onExtension, seamCrossing));
  if (found) result = ConvParamToAnalyticParam(uv, /*analyticOrder=*/true);
  return kStatusOk;
}

enum_QvStatus QvgSurface::AnalyticLocalPointSolveIteratif(
    const QvgVector3d& apoint, const QvgVector2d& astart, const QvgDomain&, double halfTol, double,
    bool onExtension, bool& found, QvgVector2d& result, bool seamCrossing) const {
  const double tol = halfTol / 2.0 / GetTransform().GetCanonicalLengthFactor();
  return SolveFrom(astart, apoint, tol, onExtension, found, result, seamCrossing);
}

enum_QvStatus QvgSurface::AnalyticLocalPointSolve(const QvgVector3d& apoint,
                                                  const QvgVector2d& astart,
                                                  const QvgDomain& adomain, double halfTol,
                                                  double tol, bool onExtension, bool& found,
                                                  QvgVector2d& result, bool seamCrossing) const {
  if (DoIterativeLocalPointSolve()) {
    return AnalyticLocalPointSolveIteratif(apoint, astart, adomain, halfTol, tol, onExtension,
                                           found, result, seamCrossing);
  }
  result = astart;
  QvTStructArray<QvgVector2d> candidates;
  QV_RETURN_IF_FAILED(AnalyticPointSolve(adomain, /*nearestOnly=*/false, apoint, halfTol, tol,
                                         onExtension, candidates, nullptr, nullptr));

  const stDirection u(m_param, /*isU=*/true), v(m_param, /*isU=*/false);
  const double angleTol = halfTol * 180.0 / QvgMath::Pi();
  unsigned int near = 0;
  for (const QvgVector2d& candidate : candidates) {
    if (u.IsOnFarSide(candidate.x, astart.x) || v.IsOnFarSide(candidate.y, astart.y)) continue;
    candidates[near++] = candidate;
  }
  candidates.SetSize(near);

  double best = DBL_MAX;
  for (QvgVector2d& candidate : candidates) {
    found = true;
    if (near == 1) {
      result = candidate;
      break;
    }
    const double du = u.Distance(candidate.x, astart.x, angleTol, seamCrossing);
    const double dv = v.Distance(candidate.y, astart.y, angleTol, seamCrossing);
    const double score = du * du + dv * dv;
    if (!(score < best)) continue;
    if (QvgMath::IsEqual(score, best) && candidate.Distance(astart) > result.Distance(astart)) {
      continue;
    }
    best = score;
    result = candidate;
  }
  // The foot lies on the other side of the seam: which place on this side comes closest, only a
  // search tells.
  if (found && !seamCrossing &&
      (u.IsBeyondSeam(result.x, astart.x) || v.IsBeyondSeam(result.y, astart.y))) {
    return SolveFrom(astart, apoint, halfTol, onExtension, found, result, /*seamCrossing=*/false);
  }
  return kStatusOk;
}
