#include <algorithm>

#include "geometry/core/QvgPeriodicParam1d.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/solvers/QvgLocalPointSolve.h"
#include "geometry/solvers/QvgSortSolutions.h"

// Projections onto curves of every kind; see QvgCurve.h.

// The same place of a closed curve, as the mapping's window [S, S + P] has it.
static double stToPeriodWindow(const QvgPeriodicParam1d& param, double s) {
  const double start = param.GetAnalPeriodStart(), period = param.GetAnalPeriod();
  if (s > start + period) return s - (std::ceil((s - start) / period) - 1.0) * period;
  return s < start ? s - std::floor((s - start) / period) * period : s;
}

enum_QvStatus QvgCurve::AnalyticGetAllSolutions(const QvTArray<double>& solutions,
                                                QvTStructArray<QvgVector2d>& pairs,
                                                double tol) const {
  pairs.ReSet();
  const QvgPeriodicParam1d* periodic = QvCast<QvgPeriodicParam1d>(m_param.get());
  QvgVector3d seam, point;
  if (periodic) {
    QV_RETURN_IF_FAILED(
        AnalyticEvaluatePoint(periodic->GetAnalValMin(), tol / 2, /*onExtension=*/false, seam));
  }

  for (const double s : solutions) {
    if (periodic) {
      QV_RETURN_IF_FAILED(AnalyticEvaluatePoint(s, tol / 2, /*onExtension=*/false, point));
    }
    if (!periodic || !(point.Distance(seam) < tol)) {
      pairs.Add({s, ConvAnalyticParamToParam(s)});
      continue;
    }
    // On the seam: once where it was found, and once at the other end of the turn.
    const double start = periodic->GetAnalValMin(), end = start + periodic->GetAnalPeriod();
    const double found = periodic->AnalyticOffsetValue(s, /*toPeriodStart=*/false);
    const double other = found >= (start + end) / 2 ? start : end;
    // Both are moved by the same whole turns, so that the end stays an end.
    const double shift = stToPeriodWindow(*periodic, start) - start;
    pairs.Add({found, ConvAnalyticParamToParam(found)});
    pairs.Add({other, ConvAnalyticParamToParam(other + shift)});
  }
  std::stable_sort(pairs.begin(), pairs.end(),
                   [](const QvgVector2d& a, const QvgVector2d& b) { return a.y < b.y; });
  return kStatusOk;
}

// The t of the interval that is nearest to one outside it; on a closed curve, nearest along it.
static double stMoveInto(const QvgInterval& interval, const QvgParam1d& param, double t) {
  double period = 0.0;
  if (QvFailed(param.GetPeriod(period))) return interval.ClosestPoint(t);
  t -= period * std::floor((t - interval.Min()) / period);
  if (t <= interval.Max() || QvgMath::IsEqual(interval.Length(), period)) {
    return interval.ClosestPoint(t);
  }
  const double toStart = std::fabs(period - (t - interval.Min()));
  return toStart < std::fabs(t - interval.Max()) ? interval.Min() : interval.Max();
}

enum_QvStatus QvgCurve::ProjectPoint(const QvgInterval& interval, const QvgVector3d& point,
                                     bool closestOnly, const double* distance, double tol,
                                     bool onExtension, QvTStructArray<QvgProjPtOnCrv>& results,
                                     const double* limit) const {
  results.ReSet();
  if (!m_param) return QvReported(kStatusNullPointer);
  QvgVector3d canonical = point;
  double canonicalTol = tol;
  if (m_transform) {
    m_transform->InvTransformAnalyticPoint(point, canonical);
    canonicalTol = ToCanonicalLength(tol);
  }

  // A kind without this operation finds nothing.
  QvTArray<double> solutions;
  AnalyticPointSolve(closestOnly, canonical, canonicalTol / 2, onExtension, solutions, distance,
                     limit ? limit : &tol);
  QvTStructArray<QvgVector2d> pairs;
  if (solutions.GetSize() != 0) {
    QV_RETURN_IF_FAILED(AnalyticGetAllSolutions(solutions, pairs, canonicalTol));
  }

  for (unsigned int i = 0; i < pairs.GetSize(); ++i) {
    QvgProjPtOnCrv found;
    found.parameter = pairs[i].y;
    if (!std::isfinite(found.parameter)) continue;
    if (onExtension || interval.IsPointIn(found.parameter, /*strict=*/false)) {
      if (QvFailed(AnalyticEvaluatePoint(pairs[i].x, canonicalTol / 2, onExtension,
                                         found.derivatives[0]))) {
        continue;
      }
      if (m_transform) {
        m_transform->TransformAnalyticPoint(found.derivatives[0], found.derivatives[0]);
      }
    } else if (closestOnly) {
      found.parameter = pairs[i].y = stMoveInto(interval, *m_param, found.parameter);
      QV_RETURN_IF_FAILED(
          EvaluatePoint(found.parameter, tol / 2, onExtension, found.derivatives[0]));
      // Two feet that move to the same end are one answer.
      if (pairs.GetSize() == 2 && pairs[0].y == pairs[1].y) {
        pairs.RemoveAt(i--);
        continue;
      }
    } else {
      continue;
    }
    found.distance = found.Point().Distance(point);
    results.Add(found);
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
  const bool refine = tol > precision;
  const double onCurve = 0.0;
  QV_RETURN_IF_FAILED(ProjectPoint(interval, point, /*closestOnly=*/true,
                                   refine ? distance : &onCurve, tol, onExtension, results));
  if (!refine) return kStatusOk;
  return stRefine(*this, interval, point, /*closestOnly=*/true, precision, tol, onExtension,
                  results, [](QvgProjPtOnCrv& result, const QvgProjPtOnCrv& better) {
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
                    result.distance = better.distance;
                    result.parameter = better.parameter;
                  });
}
