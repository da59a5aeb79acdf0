#include <algorithm>
#include <vector>

#include "foundation/QvBudget.h"
#include "geometry/analytic/QvgFeet.h"
#include "geometry/core/QvgMatrix.h"
#include "geometry/intersections/QvgIntersectionCurve.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgSurface.h"
#include "geometry/solvers/QvgLocalPointSolve.h"

// The nearest points of an intersection curve.  They are looked for on the polygon through its
// chart points first, by s in the canonical frame, and then on both surfaces.

namespace {

// ---- On the polygon -----------------------------------------------------------------------------

struct Place {
  double s;
  double distance;
  bool hasFoot;  // the curve comes nearer at one end of the segment, and leaves at the other
};

bool IsNearer(const Place& a, const Place& b) { return a.distance < b.distance; }

// Of places in a row, those that are nearer than the ones around them.  The curve may come near
// where its polygon does not, which its tangents tell.
std::vector<Place> NearestAmong(const std::vector<Place>& all) {
  std::vector<Place> nearest;
  double before = DBL_MAX;  // the last distance that was another one
  for (std::size_t i = 0; i < all.size(); ++i) {
    const double here = all[i].distance;
    const double behind = i + 1 < all.size() ? all[i + 1].distance : DBL_MAX;
    if (all[i].hasFoot || (before > here && behind > here)) nearest.push_back(all[i]);
    if (behind != here) before = here;
  }
  return nearest;
}

// Whether the curve comes nearer to the point on a segment, and then leaves it.  From afar it may
// do so between two ends at which it leaves, or comes nearer: then `ratio` becomes a place in the
// half where it turns.  The middle is that of the cubic with the same ends and tangents.
bool HasFoot(const QvgChartPoint& a, const QvgChartPoint& b, const QvgVector3d& point,
             double& ratio) {
  const bool comesAtA = (point - a.point).dot(a.tangent) > 0.0;
  const bool comesAtB = (point - b.point).dot(b.tangent) > 0.0;
  if (comesAtA != comesAtB) return comesAtA;
  const QvgVector3d chord = b.point - a.point;
  const double length = chord.length();
  const QvgVector3d middle = (a.point + b.point) / 2 + length / 8 * (a.tangent - b.tangent);
  const QvgVector3d along = 6.0 * chord - length * (a.tangent + b.tangent);
  if (((point - middle).dot(along) > 0.0) == comesAtA) return false;
  ratio = comesAtA ? 0.25 : 0.75;
  return true;
}

// An end may be nearer than what is around it, and its segment come near a second time.
void AddNearEnds(const QvSArray<QvgChartPoint>& chart, const QvgInterval& part,
                 const QvgVector3d& point, std::vector<Place>& all) {
  for (const bool atEnd : {false, true}) {
    const QvgChartPoint& end = chart[atEnd ? chart.GetSize() - 1 : 0];
    const double towards = (point - end.point).dot(end.tangent);
    const bool isNear = atEnd ? towards > 0.0 : towards < 0.0;
    if (isNear && part.IsPointIn(end.parameter, /*strict=*/false) &&
        (atEnd ? all.back() : all.front()).s != end.parameter) {
      all.insert(atEnd ? all.end() : all.begin(),
                 {end.parameter, end.point.Distance(point), /*hasFoot=*/true});
    }
  }
}

// The nearest places on the polygon, of each of its segments as far as it lies in `part`.
std::vector<Place> FindPlaces(const QvgIntersectionCurve& curve, const QvgInterval& part,
                              const QvgVector3d& point) {
  const QvSArray<QvgChartPoint>& chart = curve.ChartPoint();
  const int last = static_cast<int>(chart.GetSize()) - 1;
  std::vector<Place> all;
  for (int i = curve.GetChartInterval(part.Min()); i < last; ++i) {
    const double from = chart[i].parameter, step = chart[i + 1].parameter - from;
    if (from > part.Max()) break;
    const QvgVector3d chord = chart[i + 1].point - chart[i].point;
    const QvgInterval ratios(std::max((part.Min() - from) / step, 0.0),
                             std::min((part.Max() - from) / step, 1.0));
    double ratio = (point - chart[i].point).dot(chord) / chord.lengthSqr();
    const bool hasFoot = HasFoot(chart[i], chart[i + 1], point, ratio);
    ratio = ratios.ClosestPoint(ratio);
    all.push_back({from + ratio * step, (chart[i].point + ratio * chord).Distance(point), hasFoot});
  }
  if (all.empty()) {
    const QvgChartPoint& only = chart[curve.GetChartInterval(part.Min())];
    return {{only.parameter, only.point.Distance(point), false}};
  }
  if (!curve.GetParam()->IsPeriodic()) {
    AddNearEnds(chart, part, point, all);
  } else if (part.Max() >= chart[last].parameter && part.Min() <= chart[0].parameter) {
    // Round a closed one, beginning where it is farthest away.
    std::rotate(all.begin(), std::max_element(all.begin(), all.end(), IsNearer), all.end());
  }
  return NearestAmong(all);
}

// Where the way to the point stands upright on the curve, at nearest places and at farthest ones.
// Both may lie on one segment, whose ends then tell of neither.
std::vector<double> FindUpright(const QvgIntersectionCurve& curve, const QvgVector3d& point) {
  std::vector<double> places;
  const QvSArray<QvgChartPoint>& chart = curve.ChartPoint();
  for (int i = 0; i + 1 < static_cast<int>(chart.GetSize()); ++i) {
    const QvgChartPoint &from = chart[i], &to = chart[i + 1];
    // How far it still has to go towards the point.  That changes by as much as it runs, and by the
    // point's distance for each radian that it turns.
    const QvgVector3d away = point - from.point;
    double last = away.dot(from.tangent);
    const double end = (point - to.point).dot(to.tangent), turn = from.tangent.Distance(to.tangent);
    const double most = from.point.Distance(to.point) + away.length() * turn;
    if ((last > 0.0) == (end > 0.0) && std::fabs(last + end) > 1.5 * most) continue;
    const int looks = 2 + static_cast<int>(10.0 * turn);
    for (int k = 1; k <= looks; ++k) {
      QvgVector3d way;
      const QvgVector3d there = from.GuessPointTo(to, double(k) / looks, &way);
      const double towards = (point - there).dot(way) / way.length();
      if ((last > 0.0) != (towards > 0.0)) {
        const double part = (k - 1 + last / (last - towards)) / looks;
        places.push_back(from.parameter + part * (to.parameter - from.parameter));
      }
      last = towards;
    }
  }
  return places;
}

// The nearest places for an interval of t, or `onExtension` for all that is known of the curve.
std::vector<Place> FindPlaces(const QvgIntersectionCurve& curve, const QvgInterval& interval,
                              bool onExtension, const QvgVector3d& point) {
  const QvSArray<QvgChartPoint>& chart = curve.ChartPoint();
  QvTStructArray<QvgInterval> parts;
  if (onExtension ||
      QvFailed(curve.GetParam()->ConvIntervalToAnalyticInterval(interval, parts))) {
    parts.ReSet();
    parts.Add({chart[0].parameter, chart[chart.GetSize() - 1].parameter});
  }
  std::vector<Place> places;
  for (const QvgInterval& part : parts) {
    const std::vector<Place> more = FindPlaces(curve, part, point);
    places.insert(places.end(), more.begin(), more.end());
  }
  return places;
}

// ---- On both surfaces ---------------------------------------------------------------------------

// The foot of a point X on the curve along which two surfaces meet.  With P1 and P2 on the
// surfaces, F half way between them and W = N1 x N2 along the curve, it is where
//
//     P1 - P2 = 0    and    W . (X - F) = 0
//
// Newton's steps change all four parameters at once.  By a parameter of the first surface the last
// equation changes by  (N1' x N2) . (X - F) - W . P1' / 2,  where N1' is the change of Su x Sv.
class FootSearch {
 public:
  FootSearch(const QvgSurface* surface1, const QvgSurface* surface2, const QvgVector3d& point,
             double tolerance)
      : m_surfaces{surface1, surface2}, m_point(point), m_tolerance(tolerance) {}

  bool Run(const QvgVector2d* start) {
    constexpr int kMostSteps = 30;
    m_uv[0] = start[0];
    m_uv[1] = start[1];
    for (int step = 0; step < kMostSteps; ++step) {
      if (!theSearchEffort.Spend(20) || !Evaluate()) return false;
      const QvgVector3d apart = m_d[0][0] - m_d[1][0], along = Normal(0) * Normal(1);
      m_foot = (m_d[0][0] + m_d[1][0]) / 2;
      const double length = along.length();
      if (!(length > 0.0)) return false;
      if (std::fabs(along.dot(m_point - m_foot)) < m_tolerance / 2 * length &&
          apart.length() < m_tolerance / 2) {
        return true;
      }
      if (!Step(apart, along, length)) return false;
    }
    return false;
  }

  const QvgVector3d& Foot() const { return m_foot; }

 private:
  const QvgVector3d& By(int i, int u, int v) const {
    return m_d[i][QvgDerivatives::Index(u, v, 2)];
  }
  QvgVector3d Normal(int i) const { return By(i, 1, 0) * By(i, 0, 1); }

  bool Evaluate() {
    for (int i = 0; i < 2; ++i) {
      if (QvFailed(m_surfaces[i]->Evaluate(m_uv[i], /*order=*/2, m_tolerance / 4,
                                           /*onExtension=*/true, m_d[i], m_sideU[i],
                                           m_sideV[i]))) {
        return false;
      }
    }
    return true;
  }

  bool Step(const QvgVector3d& apart, const QvgVector3d& along, double length) {
    const QvgVector3d way = m_point - m_foot, normals[2] = {Normal(0), Normal(1)};
    QvgMatrix system(0, 3, 0, 3);
    QvgVector aim(0, 3), step(0, 3);
    for (int column = 0; column < 4; ++column) {
      const int i = column / 2, u = column % 2 == 0, v = 1 - u;
      const QvgVector3d &tangent = By(i, u, v), &su = By(i, 1, 0), &sv = By(i, 0, 1);
      const QvgVector3d turn = By(i, 1 + u, v) * sv + su * By(i, u, 1 + v);
      const QvgVector3d change = i == 0 ? turn * normals[1] : normals[0] * turn;
      for (int row = 0; row < 3; ++row) system(row, column) = i == 0 ? tangent[row] : -tangent[row];
      system(3, column) = (change.dot(way) - along.dot(tangent) / 2) / length;
    }
    for (int row = 0; row < 3; ++row) aim(row) = -apart[row];
    aim(3) = -along.dot(way) / length;
    if (QvFailed(system.Gauss_Solve(aim, step))) return false;
    for (int i = 0; i < 2; ++i) {
      bool isClipped = false;
      double du = step(2 * i), dv = step(2 * i + 1);
      QvgDontCrossLimits(m_surfaces[i]->GetDomain(), m_uv[i], du, dv, isClipped, m_sideU[i],
                         m_sideV[i]);
      m_uv[i] += QvgVector2d(du, dv);
    }
    return true;
  }

  const QvgSurface* const m_surfaces[2];
  const QvgVector3d m_point;
  const double m_tolerance;
  QvgVector2d m_uv[2];
  bool m_sideU[2] = {true, true}, m_sideV[2] = {true, true};
  QvgVector3d m_d[2][QvgDerivatives::Count(2, 2)];
  QvgVector3d m_foot;
};

}  // namespace

// The foot next to s, by steps on both surfaces.  It counts when the curve itself passes there.
bool QvgIntersectionCurve::FindFoot(const QvgVector3d& point, double& s, double tol,
                                    bool isFarthest) const {
  QvgIntersectionPoint at;
  if (QvFailed(EvaluatePointThreeSurfaces(s, /*onExtension=*/false, tol, at))) return false;
  const int last = LastIndex() - 1, segment = std::min(at.chartIndex, last);
  // The curve may be a chord there.
  if ((segment <= 0 && m_startLimit.IsSingular()) || (segment >= last && m_endLimit.IsSingular())) {
    return false;
  }
  FootSearch search(m_surfaces[0], m_surfaces[1], point, tol);
  if (!search.Run(at.uv)) return false;
  // From an end, steps may lead to another foot far away.
  if (!isFarthest && search.Foot().Distance(point) > at.point.Distance(point) + tol) return false;

  // Several segments may pass by: the one nearest to where the search began comes first.
  const QvgVector3d& foot = search.Foot();
  for (int i = 0; i <= 2 * last + 1; ++i) {
    const int near = segment + (i % 2 ? -(i + 1) / 2 : i / 2);
    if (near < 0 || near > last) continue;
    const QvgVector3d chord = Chord(near), way = foot - m_chart[near].point;
    const double part = way.dot(chord) / chord.lengthSqr();
    if (!(std::fabs(part - 0.5) <= 0.5 + 1e-9) ||
        (way - part * chord).length() > Reach(near)) {
      continue;
    }
    const double found = m_chart[near].parameter +
                         part * (m_chart[near + 1].parameter - m_chart[near].parameter);
    if (QvFailed(EvaluatePointThreeSurfaces(found, /*onExtension=*/false, tol, at)) ||
        at.point.Distance(foot) > 2.0 * tol) {
      continue;
    }
    s = at.parameter;
    return true;
  }
  return false;
}

// ---- What callers ask ---------------------------------------------------------------------------

// Uneven factors leave no right angle as it is.
static bool stKeepsAngles(const QvgTransform& transform) {
  const QvgVector3d& s = transform.GetScale();
  return QvgMath::IsEqual(std::fabs(s.x), std::fabs(s.y)) &&
         QvgMath::IsEqual(std::fabs(s.y), std::fabs(s.z));
}

enum_QvStatus QvgIntersectionCurve::ProjectFrom(const QvgInterval& interval,
                                                const QvgVector3d& point, double s,
                                                bool closestOnly, double tol, bool onExtension,
                                                bool& found, QvgProjPtOnCrv& result,
                                                bool overSeam) const {
  QvgVector3d canonical;
  GetTransform().InvTransformAnalyticPoint(point, canonical);
  const double guess = ConvAnalyticParamToParam(s);
  const double near = QvgMath::TolEvalPt() * GetTransform().GetCanonicalLengthFactor();
  if (!theIntersectionCurvePlainFeet && stKeepsAngles(GetTransform()) &&
      FindFoot(canonical, s, near)) {
    const double t = GetParam()->ConvAnalyticParamToParam(s, &guess);
    if (onExtension || interval.IsPointIn(t, /*strict=*/false)) {
      QV_RETURN_IF_FAILED(EvaluatePoint(t, tol, onExtension, result.derivatives[0]));
      result.kind = 1;
      result.parameter = t;
      result.distance = result.Point().Distance(point);
      found = true;
      return kStatusOk;
    }
  }
  return QvgCurve::ProjectPointWithGuess(interval, point, guess, closestOnly, tol, onExtension,
                                         found, result, overSeam);
}

enum_QvStatus QvgIntersectionCurve::ProjectPointWithGuess(const QvgInterval& interval,
                                                          const QvgVector3d& point, double guess,
                                                          bool closestOnly, double tol,
                                                          bool onExtension, bool& found,
                                                          QvgProjPtOnCrv& result,
                                                          bool overSeam) const {
  found = false;
  if (!IsComplete() || !GetParam()) return QvReported(kStatusNullPointer);
  const double wanted = ConvParamToAnalyticParam(guess);
  if (wanted != MoveIntoChart(wanted)) {  // beyond the chart
    return QvgCurve::ProjectPointWithGuess(interval, point, guess, closestOnly, tol, onExtension,
                                           found, result, overSeam);
  }
  double turn = 0.0;
  const bool isRound = !QvFailed(GetParam()->GetPeriod(turn));
  const bool isWhole = isRound && QvgMath::IsEqual(interval.Length(), turn);
  const double hair = 1e-9 * turn;
  // A whole turn ends on the seam, where it starts.  A guess at its end stands there, and so does
  // what lies on the seam; a search from s itself would begin at the start.
  const bool isAtEnd = isWhole && !overSeam && std::fabs(guess - interval.Max()) <= hair;
  double s = wanted;
  if (s != m_memory.last.parameter || isAtEnd) {
    QvgVector3d canonical;
    GetTransform().InvTransformAnalyticPoint(point, canonical);
    // The way to a place runs within the interval, which may hold the seam or be a whole turn.
    double nearest = DBL_MAX;
    const bool isTurn = isWhole || (isRound && onExtension);
    const auto fromStart = [&](double at) {
      const double t = ConvAnalyticParamToParam(at) - interval.Min();
      return isRound ? t - std::floor((t + hair) / turn) * turn : t;
    };
    const double here = isAtEnd ? turn : fromStart(wanted);
    for (const Place& place : FindPlaces(*this, interval, onExtension, canonical)) {
      double there = fromStart(place.s);
      if (isAtEnd && there <= hair) there = turn;
      double way = std::fabs(there - here);
      if (isTurn && overSeam) way = std::min(way, std::fabs(turn - way));
      if (!(way < nearest)) continue;
      nearest = way;
      s = place.s;
    }
  }
  return ProjectFrom(interval, point, s, closestOnly, tol, onExtension, found, result, overSeam);
}

enum_QvStatus QvgIntersectionCurve::AnalyticPointSolve(bool closestOnly, const QvgVector3d& point,
                                                       double tol, bool onExtension,
                                                       QvTArray<double>& solutions,
                                                       const double* distance,
                                                       const double*) const {
  solutions.ReSet();
  if (!IsComplete() || !GetParam()) return QvReported(kStatusNullPointer);
  std::vector<Place> places = FindPlaces(*this, GetInterval(), onExtension, point);
  if (places.empty()) return QvReported(kStatusInvalidInput);  // the point is no point

  // The curve runs beside the polygon, so that another place may turn out nearer, and so may what
  // lies beyond an end.
  const double factor = GetTransform().GetCanonicalLengthFactor();
  const double first = m_chart[0].parameter, last = m_chart[LastIndex()].parameter;
  if (closestOnly) {
    const double best = std::min_element(places.begin(), places.end(), IsNearer)->distance;
    const auto isFarther = [&](const Place& place) {
      return place.distance > best + 2.0 * m_chordTolerance + tol &&
             !(onExtension && (place.s == first || place.s == last));
    };
    places.erase(std::remove_if(places.begin(), places.end(), isFarther), places.end());
  }
  const double expected = distance ? *distance * factor : 0.0;
  std::stable_sort(places.begin(), places.end(), [&](const Place& a, const Place& b) {
    return std::fabs(a.distance - expected) < std::fabs(b.distance - expected);
  });

  // Two places may lead to the same foot.
  const auto add = [&](double s) {
    const auto isSame = [&](double other) { return std::fabs(other - s) < 1e-7 * (last - first); };
    if (std::none_of(solutions.begin(), solutions.end(), isSame)) solutions.Add(s);
  };
  QvgVector3d inModel;
  GetTransform().TransformAnalyticPoint(point, inModel);
  for (const Place& place : places) {
    bool found = false;
    QvgProjPtOnCrv foot;
    if (QvFailed(ProjectFrom(GetInterval(), inModel, place.s, closestOnly, tol / factor,
                             onExtension, found, foot, /*overSeam=*/true)) ||
        !found) {
      continue;
    }
    add(ConvParamToAnalyticParam(foot.parameter));
    if (closestOnly && foot.distance * factor < tol) break;
  }
  if (closestOnly && solutions.GetSize() > 0) return kStatusOk;
  for (double s : FindUpright(*this, point)) {
    if (FindFoot(point, s, QvgMath::TolEvalPt() * factor, /*isFarthest=*/true)) add(s);
  }
  if (closestOnly || !distance || solutions.GetSize() < 2) return kStatusOk;
  const QvTArray<double> all = solutions;
  return QvgChooseFeet(*this, all.begin(), all.GetSize(), /*closestOnly=*/false, point, tol,
                       onExtension, distance, solutions);
}

enum_QvStatus QvgIntersectionCurve::ProjectPointCurve(
    const QvgInterval& interval, const QvgVector3d& point, double precision, double tol,
    const double* distance, bool onExtension, QvTStructArray<QvgProjPtOnCrv>& results) const {
  results.ReSet();
  if (!IsComplete() || !GetParam()) return QvReported(kStatusNullPointer);
  if (!onExtension && precision == 1e-8) {
    QvgVector3d canonical;
    GetTransform().InvTransformAnalyticPoint(point, canonical);
    const std::vector<Place> places = FindPlaces(*this, interval, onExtension, canonical);
    QvgProjPtOnCrv only;
    if (places.size() == 1) only.parameter = ConvAnalyticParamToParam(places[0].s);
    if (places.size() == 1 &&
        !QvFailed(EvaluatePoint(only.parameter, precision, onExtension, only.derivatives[0]))) {
      only.distance = only.Point().Distance(point);
      if (only.distance <= std::max(tol, precision)) {
        results.Add(only);
        return kStatusOk;
      }
    }
  }
  return QvgCurve::ProjectPointCurve(interval, point, precision, tol, distance, onExtension,
                                     results);
}
