#include <algorithm>

#include "foundation/QvBudget.h"
#include "geometry/core/QvgPeriodicParam1d.h"
#include "geometry/intersections/QvgIntersectionCurve.h"
#include "geometry/intersections/QvgThreeSurfaceSolve.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgGeom.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/shape/QvgSurface.h"
#include "geometry/solvers/QvgFindGuessPoint.h"

// How an intersection curve finds a point; see QvgIntersectionCurve.h.

enum_QvStatus QvgIntersectionCurve::EvaluatePointThreeSurfaces(double s, bool onExtension,
                                                               double tol,
                                                               QvgIntersectionPoint& out) const {
  if (!IsComplete()) return QvReported(kStatusNullPointer);
  if (!std::isfinite(s)) return QvReported(kStatusInvalidInput);
  s = MoveIntoChart(s);
  const auto whole = [&] {
    return QvgInterval(m_chart[0].parameter, m_chart[LastIndex()].parameter);
  };
  if (onExtension && !whole().IsPointIn(s, /*strict=*/false)) {
    QV_RETURN_IF_FAILED(MarchTo(s));
    s = MoveIntoChart(s);  // it may have closed
  }
  s = whole().ClosestPoint(s);

  QvgIntersectionPoint& last = m_memory.last;
  if (s != last.parameter || tol < last.tolerance) {
    QvgIntersectionPoint found;
    QV_RETURN_IF_FAILED(FindPoint(s, tol, found));
    last = found;
  }
  out = last;
  return kStatusOk;
}

// A closed curve has every s, and none goes on beyond a singular end.  What rounding has put
// outside is no reason to march.
double QvgIntersectionCurve::MoveIntoChart(double s) const {
  const double first = m_chart[0].parameter, last = m_chart[LastIndex()].parameter;
  if (first <= s && s <= last) return s;
  if (GetParam() && GetParam()->IsPeriodic() && last > first) {
    return std::clamp(s - std::floor((s - first) / (last - first)) * (last - first), first, last);
  }
  const double rounding = QvgMath::ToleranceZero(std::fabs(first) + std::fabs(last));
  const bool isStart = s < first;
  const bool stops = (isStart ? m_startLimit : m_endLimit).IsSingular() ||
                     (isStart ? first - s : s - last) < rounding;
  return !stops ? s : isStart ? first : last;
}

enum_QvStatus QvgIntersectionCurve::FindPoint(double s, double tol,
                                              QvgIntersectionPoint& out) const {
  const int i = GetChartInterval(s);
  const QvgChartPoint& from = m_chart[i];
  if (!from.OnTwoSurfaces() || (i < LastIndex() && !m_chart[i + 1].OnTwoSurfaces())) {
    return kStatusSevere;
  }
  out.parameter = s;
  out.chartIndex = i;
  if (i == LastIndex() || s == m_chart[0].parameter) {
    out.point = from.point;
    std::copy_n(from.uv, 2, out.uv);
    return kStatusOk;
  }
  if (IsSegmentDegenerated(i)) {
    const QvgChartPoint& to = m_chart[i + 1];
    const double ratio = (s - from.parameter) / (to.parameter - from.parameter);
    out.point = from.point + ratio * Chord(i);
    for (int k = 0; k < 2; ++k) out.uv[k] = from.uv[k] + ratio * (to.uv[k] - from.uv[k]);
    return kStatusOk;
  }
  QvgThreeSurfacePoint found;
  QV_RETURN_IF_FAILED(SolveOnSegment(i, s, tol, found));
  out.point = found.point;
  std::copy_n(found.uv, 2, out.uv);
  out.tolerance = tol;
  return kStatusOk;
}

// ---- On a segment -------------------------------------------------------------------------------

// Farther from the chord, a point belongs to another branch.  A tenth of the chord is what an arc
// of 45 degrees rises.  Between points that were not given but found, the curve may bend more: half
// a circle rises half its chord.
double QvgIntersectionCurve::Reach(int segment) const {
  const bool isGiven = m_chart[segment].InitialPoint() && m_chart[segment + 1].InitialPoint();
  const double length = Chord(segment).length();
  return std::max(m_chordTolerance, isGiven ? length / 10 : length / 2);
}

static void stSetSurfaces(const QvCstPtr<QvgSurface> (&surfaces)[2], QvgThreeSurfaces& what) {
  for (int i = 0; i < 2; ++i) what.surfaces[i] = surfaces[i];
}

// Begins where the surfaces cross beside the chord; or else, when the places of the chart are of no
// use, at the nearest ones.
static enum_QvStatus stSearchAnew(const QvgThreeSurfaces& what, double halfWidth, double tol,
                                  QvgThreeSurfacePoint& found) {
  QvgThreeSurfacePoint crossing = found;
  if (!QvFailed(QvgScanAcross(what, halfWidth, crossing)) &&
      !QvFailed(QvgSolveThreeSurfaces(what, tol, crossing))) {
    found = crossing;
    return kStatusOk;
  }
  for (int i = 0; i < 2; ++i) {
    QV_RETURN_IF_FAILED(QvgDropPointOnSurface(*what.surfaces[i], what.planePoint, found.uv[i]));
  }
  return QvgSolveThreeSurfaces(what, tol, found);
}

QvgVector2d QvgIntersectionCurve::GuessUV(int surface, int segment, double s) const {
  const QvgChartPoint &from = m_chart[segment], &to = m_chart[segment + 1];
  QvgGuessInterval known = {from.parameter, to.parameter, {from.uv[0], from.uv[1]},
                            {to.uv[0], to.uv[1]}, 0.0};
  from.FindParametricGuessInterval(s, known);
  return QvgFindGuessPoint(m_surfaces[surface]->GetDomain(), known.uvLow[surface],
                           known.uvHigh[surface], known.ratio, *m_surfaces[surface]);
}

// Surfaces that are meant to touch may miss each other by what their file takes for nothing.  The
// chart shows how much that is: its points lie between them, and the way from one to the next may
// stray as far again.
void QvgIntersectionCurve::FindGap() const {
  m_gap = 0.0;
  for (const QvgChartPoint& point : m_chart) {
    if (!theSearchEffort.Spend(20)) return;
    for (int i = 0; i < 2; ++i) {
      const QvgSurface& surface = *m_surfaces[i];
      bool isFound = false;
      QvgProjPtOnSurf foot;
      surface.ProjectPointWithGuess(surface.GetDomain(), point.point, point.uv[i],
                                    QvgMath::TolEvalPt(), /*withinTolOnly=*/false,
                                    /*onExtension=*/true, isFound, foot, /*seamCrossing=*/true);
      if (isFound) m_gap = std::max(*m_gap, 4.0 * foot.distance);
    }
  }
}

enum_QvStatus QvgIntersectionCurve::SolveOnSegment(int segment, double s, double tol,
                                                   QvgThreeSurfacePoint& found) const {
  // No search succeeds then.  The surfaces may follow further curves of this sort, which are not to
  // be asked first.
  if (theSearchEffort.left == 0) return kStatusSevere;
  const QvgChartPoint &from = m_chart[segment], &to = m_chart[segment + 1];
  const double ratio = (s - from.parameter) / (to.parameter - from.parameter);
  const QvgVector3d chord = Chord(segment);
  const double length = chord.length();
  QvgThreeSurfaces what;
  stSetSurfaces(m_surfaces, what);
  what.planePoint = from.point + ratio * chord;
  what.planeNormal = chord / length;
  what.reach = Reach(segment);
  what.segment = &from;
  what.ratio = ratio;
  if (IsSurfaceReversed(0, segment) || IsSurfaceReversed(1, segment)) {
    return SolveFromBothEnds(segment, what, tol, found);
  }

  const QvgThreeSurfacePoint start = {
      what.planePoint, {GuessUV(0, segment, s), GuessUV(1, segment, s)}, {}};
  bool isFound = false, touches = false;
  for (;;) {
    what.gap = std::min(std::max(what.gap, m_gap.value_or(0.0)), what.reach);
    found = start;
    isFound = !QvFailed(QvgSolveThreeSurfaces(what, tol, found));
    touches = isFound && found.Touches();
    if ((isFound && !touches) || m_gap) break;
    FindGap();  // most curves never need it
  }
  bool isAgainst = false;
  if (isFound && (touches || QvFailed(RunsAgainstNormals(tol, isAgainst)) ||
                  isAgainst == (found.tangent.dot(chord) < 0.0))) {
    return kStatusOk;
  }

  // Nothing, or a branch that runs the other way.
  found = start;
  if (QvFailed(stSearchAnew(what, what.reach, tol, found))) {
    // Surfaces that were approximated may part more between the chart points than at them.
    what.gap = std::max(what.gap, 0.01 * what.reach);
    found = start;
    QV_RETURN_IF_FAILED(QvgSolveThreeSurfaces(what, tol, found));
  }
  m_chart[segment].AddGuess({found.point, {found.uv[0], found.uv[1]}, s});
  return kStatusOk;
}

// Between the two ends u and v turn round, so that no place between them is a start.  Of the points
// found from either end, the one nearer to the tangent counts.
enum_QvStatus QvgIntersectionCurve::SolveFromBothEnds(int segment, const QvgThreeSurfaces& what,
                                                      double tol,
                                                      QvgThreeSurfacePoint& found) const {
  const QvgChartPoint& from = m_chart[segment];
  double nearest = DBL_MAX;
  for (int end = 0; end < 2; ++end) {
    const QvgChartPoint& start = m_chart[segment + end];
    QvgThreeSurfacePoint point = {what.planePoint, {start.uv[0], start.uv[1]}, {}};
    double away = 0.0;
    if (QvFailed(QvgSolveThreeSurfaces(what, tol, point))) continue;
    QV_RETURN_IF_FAILED(QvgGeomDistance_LinePoint(from.point, from.tangent, point.point, away));
    if (!(away < nearest)) continue;
    nearest = away;
    found = point;
  }
  return nearest == DBL_MAX ? kStatusSevere : kStatusOk;
}

bool QvgIntersectionCurve::IsSurfaceReversed(int surface, int segment) const {
  QvgChartPoint& from = m_chart[segment];
  if (from.IsSurfReversedTested(surface)) return from.IsSurfReversed(surface);
  constexpr double kTurnedOver = -0.7;
  bool isReversed = true;
  QvgVector3d d[2][QvgDerivatives::Count(1, 1)];
  for (int end = 0; end < 2; ++end) {
    isReversed = isReversed && !QvFailed(m_surfaces[surface]->Evaluate(
                                   m_chart[segment + end].uv[surface], /*order=*/1,
                                   QvgMath::TolEvalPt(), /*onExtension=*/true, d[end],
                                   /*uSide=*/false, /*vSide=*/false));
    d[end][1].normalize();
    d[end][2].normalize();
  }
  isReversed = isReversed && d[0][1].dot(d[1][1]) < kTurnedOver &&
               d[0][2].dot(d[1][2]) < kTurnedOver;
  from.SetIsSurfReversed(surface, isReversed);
  return isReversed;
}

// ---- Beyond the ends ----------------------------------------------------------------------------

enum_QvStatus QvgIntersectionCurve::MarchTo(double s) const {
  constexpr int kMostSteps = 1001;
  const bool atStart = s < m_chart[0].parameter;
  const auto end = [&] { return m_chart[atStart ? 0 : LastIndex()].parameter; };
  if (std::fabs(s - end()) > QvgMath::Infinite()) return kStatusSevere;
  bool isClosed = false;
  for (int step = 0; step < kMostSteps; ++step) {
    QV_RETURN_IF_FAILED(MarchOneStep(atStart, isClosed));
    if (isClosed || (atStart ? s >= end() : s <= end())) return kStatusOk;
  }
  // It does not get there, and is not to try again.
  (atStart ? m_startLimit : m_endLimit).SetType(kLimitSingular);
  return QvReported(kStatusSevere);
}

// Whether the curve still runs the way it did at its end.  A near branch runs the other way, and so
// does the far side of a narrow bend.
bool QvgIntersectionCurve::RunsOn(const QvgThreeSurfacePoint& found,
                                  const QvgChartPoint& end) const {
  bool isAgainst = false;
  return found.Touches() || QvFailed(RunsAgainstNormals(QvgMath::TolEvalPt(), isAgainst)) ||
         isAgainst == (found.tangent.dot(end.tangent) < 0.0);
}

// Adds the next chart point, along the tangent of the last one.  The step is small beside the
// radius of the curve and at most twice the last one; where it leads nowhere, a shorter one may.
enum_QvStatus QvgIntersectionCurve::MarchOneStep(bool atStart, bool& isClosed) const {
  constexpr double kPartOfRadius = 0.45;  // 2 cos(77 degrees)
  constexpr int kMostTrials = 5;
  const QvgChartPoint end = m_chart[atStart ? 0 : LastIndex()];
  const double sign = atStart ? -1.0 : 1.0;
  double length = kPartOfRadius * end.curvatureRadius;
  if (LastIndex() > 0) {
    length = std::min(length, 2.0 * Chord(atStart ? 0 : LastIndex() - 1).length());
  }

  QvgThreeSurfaces what;
  stSetSurfaces(m_surfaces, what);
  what.planeNormal = end.tangent;
  QvgThreeSurfacePoint found;
  for (int trial = 0;; ++trial, length /= 4) {
    if (trial == kMostTrials) return QvReported(kStatusSevere);
    what.planePoint = end.point + sign * length * end.tangent;
    what.reach = length;
    found = {what.planePoint, {end.uv[0], end.uv[1]}, {}};
    if (!QvFailed(QvgSolveThreeSurfaces(what, 1e-8, found)) && RunsOn(found, end)) break;
  }

  QvgChartPoint next;
  next.SetInitialPoint(false);
  next.SetOnSurface1(true);
  next.SetOnSurface2(true);
  next.parameter = end.parameter + sign * length;
  next.point = found.point;
  std::copy_n(found.uv, 2, next.uv);
  isClosed = MeetsOtherEnd(atStart, what, next, found);
  const QvgVector3d way = sign * (next.point - end.point);
  next.tangent = found.tangent.lengthSqr() < QvgMath::ZeroTolSq() ? way : found.tangent;
  if (QvFailed(next.tangent.normalize()) || !(way.length() > 0.0)) return QvReported(kStatusSevere);
  if (next.tangent.dot(way) < 0.0) next.tangent = -next.tangent;
  next.curvatureRadius = next.CurvatureRadiusTo(end);

  m_chart.InsertAt(atStart ? 0 : LastIndex() + 1, next);
  m_memory.last.parameter = kNowhere;
  m_chordTolerance = std::max(m_chordTolerance, SegmentBend(atStart ? 0 : LastIndex() - 1));
  return isClosed ? CloseParam() : kStatusOk;
}

// Whether the other end of the chart lies on the way to the next point, which then moves there.
bool QvgIntersectionCurve::MeetsOtherEnd(bool atStart, QvgThreeSurfaces what, QvgChartPoint& next,
                                         QvgThreeSurfacePoint& found) const {
  const QvgChartPoint &end = m_chart[atStart ? 0 : LastIndex()],
                      &other = m_chart[atStart ? LastIndex() : 0];
  const QvgVector3d way = next.point - end.point, toOther = other.point - end.point;
  const double part = toOther.dot(way) / way.lengthSqr();
  if (!(0.0 < part && part < 1.0) || !((toOther - part * way).length() < 0.5 * way.length())) {
    return false;
  }
  const double length = toOther.dot(end.tangent);
  what.planePoint = end.point + length * end.tangent;
  QvgThreeSurfacePoint there = {what.planePoint, {end.uv[0], end.uv[1]}, {}};
  if (QvFailed(QvgSolveThreeSurfaces(what, 1e-8, there)) ||
      !(there.point.Distance(other.point) < QvgMath::TolEvalPt())) {
    return false;
  }
  found = there;
  next.point = other.point;
  std::copy_n(there.uv, 2, next.uv);
  next.parameter = end.parameter + length;
  return true;
}

void QvgIntersectionCurve::ForgetExtension() const {
  if (m_chart.GetSize() == 0 || m_memory.openParam) return;
  const auto [first, last] = InitialPoints();
  if (!m_chart[first].InitialPoint()) return;  // nothing tells which points were found
  QvSArray<QvgChartPoint> initial;
  for (int i = first; i <= last; ++i) initial.Add(m_chart[i]);
  m_chart = std::move(initial);
  m_memory.last.parameter = kNowhere;
}

// From now on s goes round, and t with it, as fast and the same way as before.  A curve that was
// not trimmed covers the whole turn.
enum_QvStatus QvgIntersectionCurve::CloseParam() const {
  const QvgInterval whole(m_chart[0].parameter, m_chart[LastIndex()].parameter);
  if (!GetParam()) return QvReported(kStatusNullPointer);
  const auto [first, last] = InitialPoints();
  QvgInterval covered;
  bool isSplit = false;
  QV_RETURN_IF_FAILED(GetParam()->ConvIntervalToAnalyticHull(GetInterval(), covered, isSplit));
  const bool isTrimmed = !covered.IncludesTol({m_chart[first].parameter, m_chart[last].parameter},
                                              /*strict=*/false);
  QvPtr<QvgParam1d> closed;
  QV_RETURN_IF_FAILED(GetParam()->ReconstructFromType(kTypePeriodicParam1d, whole.Min(),
                                                      whole.Length(), QvOut(closed)));
  if (!isTrimmed) {
    QvTStructArray<QvgInterval> turn;
    QV_RETURN_IF_FAILED(GetParam()->ConvAnalyticIntervalToInterval(whole, turn));
    QV_RETURN_IF_FAILED(closed->SetTrimInterval(turn[0]));
  }
  m_memory.openParam = ExchangeParam(std::unique_ptr<QvgParam1d>(closed.Release()));
  return kStatusOk;
}
