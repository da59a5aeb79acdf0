/*
 * Finds the points of a curve that are nearest to a given point, or all its feet. The point is
 * taken into the canonical space, the kind of curve solves there for values of s, and each
 * solution comes back as a parameter t with a place and a distance in the model. Feet beside the
 * wanted interval are moved in or dropped, and when the nearest one is lost that way, corners and
 * ends are compared instead. Two further entry points run this search with a coarse tolerance and
 * then sharpen each answer by a local solve that starts from it.
 */
#include <algorithm>

#include "geometry/core/QvgPeriodicParam1d.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/solvers/QvgLocalPointSolve.h"
#include "geometry/solvers/QvgSortSolutions.h"

// Projections onto curves of every kind; see QvgCurve.h.

// The same place of a closed curve, as the mapping's window [S, S + P] has it.
static double stToPeriodWindow(const QvgPeriodicParam1d& param, double s) {
  // Both ends of the window are kept apart, which is why the upper branch uses ceil - 1. With S =
  // 0 and P = 10, 25 becomes 5 and -3 becomes 7, while 20 becomes 10 and not 0.
  const double start = param.GetAnalPeriodStart(), period = param.GetAnalPeriod();
  if (s > start + period) return s - (std::ceil((s - start) / period) - 1.0) * period;
  return s < start ? s - std::floor((s - start) / period) * period : s;
}

// Each pair holds s in x and the matching t in y. On a closed curve a solution at the seam gives
// two pairs, as both ends of the interval are the same place.
enum_QvStatus QvgCurve::AnalyticGetAllSolutions(const QvTArray<double>& solutions,
                                                QvTStructArray<QvgVector2d>& pairs,
                                                double tol) const {
  pairs.ReSet();
  const QvgPeriodicParam1d* periodic = QvCast<QvgPeriodicParam1d>(m_param.get());
  double period = 0.0;
  // Compares the covered length with the period, relative to the period, so the unit does not
  // matter. A quarter in degrees lacks 270 of 360 and counts as an arc.
  if (periodic && !QvFailed(periodic->GetPeriod(period)) &&
      period - periodic->GetLength() > QvgMath::ZeroTolSqrt() * period) {
    periodic = nullptr;  // an arc has no seam
  }
  QvgVector3d seam, point;
  if (periodic) {
    QV_RETURN_IF_FAILED(
        AnalyticEvaluatePoint(periodic->GetAnalValMin(), tol / 2, /*onExtension=*/false, seam));
  }

  for (const double s : solutions) {
    if (periodic) {
      QV_RETURN_IF_FAILED(AnalyticEvaluatePoint(s, tol / 2, /*onExtension=*/false, point));
    }
    // Nearness to the seam is judged by distance in space and not by s, with `tol` in canonical
    // units. Written this way, a distance that is not a number counts as off the seam.
    if (!periodic || !(point.Distance(seam) < tol)) {
      pairs.Add({s, ConvAnalyticParamToParam(s)});
      continue;
    }
    // On the seam: once where it was found, and once at the other end of the turn.
    const double start = periodic->GetAnalValMin(), end = start + periodic->GetAnalPeriod();
    const double found = periodic->AnalyticOffsetValue(s, /*toPeriodStart=*/false);
    // The other end is the one farther from what was found: for a turn from 0 to 10, 9.999 is
    // paired with 0 and 0.001 with 10.
    const double other = found >= (start + end) / 2 ? start : end;
    // Both are moved by the same whole turns, so that the end stays an end.
    const double shift = stToPeriodWindow(*periodic, start) - start;
    pairs.Add({found, ConvAnalyticParamToParam(found)});
    // With the window [0, 10] and a turn from 23 to 33, the shift is 3 - 23 = -20 and the end goes
    // to 13. Put into the window by itself it would become 3, the same as the start.
    pairs.Add({other, ConvAnalyticParamToParam(other + shift)});
  }
  // The seam pairs were added without regard to order, so the list is sorted by t at the end.
  std::stable_sort(pairs.begin(), pairs.end(),
                   [](const QvgVector2d& a, const QvgVector2d& b) { return a.y < b.y; });
  return kStatusOk;
}

// Whether t lies in the interval.  One that rounding puts beside it moves in, and on a curve that
// repeats one from another turn.
static bool stMoveInto(const QvgInterval& interval, const QvgParam1d& param, double& t) {
  if (interval.IsPointIn(t, /*strict=*/false)) return true;
  double period = 0.0, moved = t;
  if (!QvFailed(param.GetPeriod(period))) {
    // For the interval [5, 6] and the period 2 * pi, t = -0.5 gives floor(-5.5 / 6.283) = -1 and
    // moves to 5.783, which is inside.
    moved -= period * std::floor((t - interval.Min()) / period);
    if (QvgMath::IsEqual(moved, interval.Min() + period)) moved = interval.Min();
  }
  // Only a miss within rounding is accepted, and t then takes the clamped value, so it lies in the
  // interval exactly. On false, t is left as it was.
  const double inside = interval.ClosestPoint(moved);
  if (!QvgMath::IsEqual(moved, inside)) return false;
  t = inside;
  return true;
}

// What the kind finds, each foot with its place in the model.
static enum_QvStatus stFindFeet(const QvgCurve& curve, const QvgVector3d& point, bool closestOnly,
                                const double* distance, double tol, bool onExtension,
                                const double* limit, QvTStructArray<QvgProjPtOnCrv>& feet) {
  const QvgTransform* transform = curve.HaveTransform() ? &curve.GetTransform() : nullptr;
  QvgVector3d canonical = point;
  double canonicalTol = tol;
  if (transform) {
    // Point and tolerance change space together, so that the solver's accuracy still fits the size
    // of the curve in the model.
    transform->InvTransformAnalyticPoint(point, canonical);
    canonicalTol *= transform->GetCanonicalLengthFactor();
  }

  // A kind without this operation finds nothing.
  QvTArray<double> solutions;
  curve.AnalyticPointSolve(closestOnly, canonical, canonicalTol / 2, onExtension, solutions,
                           distance, limit);
  if (solutions.GetSize() == 0) return kStatusOk;
  QvTStructArray<QvgVector2d> pairs;
  QV_RETURN_IF_FAILED(curve.AnalyticGetAllSolutions(solutions, pairs, canonicalTol));
  for (const QvgVector2d& pair : pairs) {
    QvgProjPtOnCrv foot;
    QvgVector3d& place = foot.derivatives[0];
    foot.parameter = pair.y;
    // A foot without a finite t, or one that cannot be evaluated, is left out and the others go
    // on. The place is evaluated by s, so rounding in the conversion to t does not enter it.
    if (!std::isfinite(pair.y) ||
        QvFailed(curve.AnalyticEvaluatePoint(pair.x, canonicalTol / 2, onExtension, place))) {
      continue;
    }
    if (transform) transform->TransformAnalyticPoint(place, place);
    // Measured after the transform and against the original point, because distances in the
    // canonical space are of another size.
    foot.distance = place.Distance(point);
    feet.Add(foot);
  }
  return kStatusOk;
}

// The nearest point of a part is one of the feet on it, a corner, or an end.
static enum_QvStatus stFindNearestOnPart(const QvgCurve& curve, const QvgInterval& part,
                                         const QvgVector3d& point, double tol,
                                         QvTStructArray<QvgProjPtOnCrv>& results) {
  // Asks for all feet, not just the closest: the closest of the whole curve may lie outside the
  // part while a farther one lies on it.
  QvTStructArray<QvgProjPtOnCrv> places;
  QV_RETURN_IF_FAILED(stFindFeet(curve, point, /*closestOnly=*/false, nullptr, tol,
                                 /*onExtension=*/false, &tol, places));
  QvTArray<double> others;
  // At a corner the distance can be smallest without a right angle to the tangent, so the solver
  // would not report it. The same holds for the two ends added below.
  curve.GetBreaks(part, /*kinksOnly=*/true, others);
  others.Add(part.Min());
  others.Add(part.Max());
  for (const double t : others) {
    QvgProjPtOnCrv place;
    place.parameter = t;
    QV_RETURN_IF_FAILED(
        curve.EvaluatePoint(t, tol / 2, /*onExtension=*/false, place.derivatives[0]));
    place.distance = place.Point().Distance(point);
    places.Add(place);
  }

  double nearest = HUGE_VAL;
  QvTStructArray<QvgProjPtOnCrv> onPart;
  for (QvgProjPtOnCrv& place : places) {
    if (!stMoveInto(part, *curve.GetParam(), place.parameter)) continue;
    nearest = std::min(nearest, place.distance);
    onPart.Add(place);
  }
  // A foot may lie on an end or a corner.
  std::stable_sort(onPart.begin(), onPart.end(), [](const auto& a, const auto& b) {
    return a.parameter < b.parameter;
  });
  results.ReSet();
  for (const QvgProjPtOnCrv& place : onPart) {
    // Places that tie with the nearest within `tol` are all kept, so a point at equal distance
    // from both ends gets two answers.
    if (place.distance > nearest + tol) continue;
    // The list is sorted by parameter, so a duplicate can only be the neighbour kept last. The
    // cast comes before the subtraction, which gives -1 for an empty list.
    const int last = static_cast<int>(results.GetSize()) - 1;
    if (last < 0 || !QvgMath::IsEqual(results[last].parameter, place.parameter)) results.Add(place);
  }
  return kStatusOk;
}

enum_QvStatus QvgCurve::ProjectPoint(const QvgInterval& interval, const QvgVector3d& point,
                                     bool closestOnly, const double* distance, double tol,
                                     bool onExtension, QvTStructArray<QvgProjPtOnCrv>& results,
                                     const double* limit) const {
  results.ReSet();
  if (!m_param) return QvReported(kStatusNullPointer);
  QvTStructArray<QvgProjPtOnCrv> feet;
  QV_RETURN_IF_FAILED(stFindFeet(*this, point, closestOnly, distance, tol, onExtension,
                                 limit ? limit : &tol, feet));
  double nearest = HUGE_VAL, nearestInside = HUGE_VAL;
  for (QvgProjPtOnCrv& foot : feet) {
    // Counted before the interval is looked at, so that the test after the loop can tell whether
    // the nearest foot was dropped.
    nearest = std::min(nearest, foot.distance);
    // With `onExtension` the interval is not applied, and feet keep parameters that may lie
    // outside it.
    if (!onExtension && !stMoveInto(interval, *m_param, foot.parameter)) continue;
    nearestInside = std::min(nearestInside, foot.distance);
    results.Add(foot);
  }
  // On a unit arc from 0 to 90 degrees, the point (2, -1) has its nearest foot at -26.6 degrees,
  // at the distance 1.236. It is dropped, and the start wins with 1.414. Without any feet both
  // values are infinite, the test fails and the result stays empty.
  if (closestOnly && nearestInside > nearest + tol) {
    QV_RETURN_IF_FAILED(stFindNearestOnPart(*this, interval, point, tol, results));
  }
  return QvReported(QvgSortSolutions(results));
}

enum_QvStatus QvgCurve::ProjectPointWithGuess(const QvgInterval& interval,
                                              const QvgVector3d& point, double guess, bool,
                                              double tol, bool onExtension, bool& found,
                                              QvgProjPtOnCrv& result, bool overSeam) const {
  double t = 0.0;
  QV_RETURN_IF_FAILED(QvgLocalPointSolve(*this, point, guess, QvgMath::TolEvalPt(), found, t,
                                         onExtension, overSeam, &interval));
  // Finding nothing is no error: the status is kStatusOk, `found` is false and `result` is
  // untouched, so callers have to look at `found` first.
  if (!found) return kStatusOk;
  QvgVector3d foot;
  QV_RETURN_IF_FAILED(EvaluatePoint(t, tol, onExtension, foot));
  result.kind = 1;
  result.parameter = t;
  result.derivatives[0] = foot;
  result.distance = foot.Distance(point);
  return kStatusOk;
}

// Improves what ProjectPoint found to within `precision`, and drops what is farther than `tol`.
// `takeOver` copies what a better answer brings.
template <class TakeOver>
static enum_QvStatus stRefine(const QvgCurve& curve, const QvgInterval& interval,
                              const QvgVector3d& point, bool closestOnly, double precision,
                              double tol, bool onExtension,
                              QvTStructArray<QvgProjPtOnCrv>& results, TakeOver takeOver) {
  QvTStructArray<QvgProjPtOnCrv> kept;
  for (QvgProjPtOnCrv& result : results) {
    bool found = false;
    QvgProjPtOnCrv better;
    QV_RETURN_IF_FAILED(curve.ProjectPointWithGuess(interval, point, result.parameter, closestOnly,
                                                    precision, onExtension, found, better,
                                                    /*overSeam=*/true));
    // An answer is also dropped when the local solve finds nothing from it.
    if (!found || better.distance > tol) continue;
    takeOver(result, better);
    kept.Add(result);
  }
  results = kept;
  return kStatusOk;
}

enum_QvStatus QvgCurve::ProjectPointCurve(const QvgInterval& interval, const QvgVector3d& point,
                                          double precision, double tol, const double* distance,
                                          bool onExtension,
                                          QvTStructArray<QvgProjPtOnCrv>& results) const {
  // A second pass pays only if the first one was coarser than `precision`. Otherwise the first
  // pass is the final one, and it gets the distance 0 in place of the caller's.
  const bool refine = tol > precision;
  const double onCurve = 0.0;
  QV_RETURN_IF_FAILED(ProjectPoint(interval, point, /*closestOnly=*/true,
                                   refine ? distance : &onCurve, tol, onExtension, results));
  if (!refine) return kStatusOk;
  return stRefine(*this, interval, point, /*closestOnly=*/true, precision, tol, onExtension,
                  results, [](QvgProjPtOnCrv& result, const QvgProjPtOnCrv& better) {
                    // The whole record is replaced, place included.
                    result = better;
                  });
}

enum_QvStatus QvgCurve::ProjectPointIntersect(const QvgInterval& interval, const QvgVector3d& point,
                                              double precision, double tol, const double* distance,
                                              bool onExtension,
                                              QvTStructArray<QvgProjPtOnCrv>& results) const {
  QV_RETURN_IF_FAILED(ProjectPoint(interval, point, /*closestOnly=*/true, distance, tol,
                                   onExtension, results));
  if (!(tol > precision)) return kStatusOk;
  return stRefine(*this, interval, point, /*closestOnly=*/false, precision, tol, onExtension,
                  results, [](QvgProjPtOnCrv& result, const QvgProjPtOnCrv& better) {
                    // Only distance and parameter are taken over; the place stays the one that the
                    // first pass found.
                    result.distance = better.distance;
                    result.parameter = better.parameter;
                  });
}
