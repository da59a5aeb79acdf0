#include "tessellation/brep/CoEdgeUV.h"

#include <optional>

#include "brep/QvCoEdge.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgSurface.h"
#include "tessellation/brep/EdgePlaces.h"
#include "tessellation/brep/TessProjectPoint.h"
#include "tessellation/brep/TessState.h"
#include "tessellation/brep/TessellateCoEdge.h"

using stPlaces = QvTStructArray<QvgVector2d>;

// ---- Bounds and periods -------------------------------------------------------------------------

double stdClampWithGuessPoint(double x, double a, double b) {
  return std::fabs(x - b) > std::fabs(x - a) ? a : b;
}

bool stbClampWithGuessPoint(double x, double a, double b, double tolerance, double& out) {
  const double toA = std::fabs(x - a), toB = std::fabs(x - b);
  if (std::fabs(toA - toB) < tolerance) return false;
  out = toA < toB ? a : b;
  return true;
}

static bool stIsOnBound(double x, const QvgInterval& range, double tolerance) {
  return std::fabs(x - range.Min()) < tolerance || std::fabs(x - range.Max()) < tolerance;
}

bool stIsOnDomainBound(const QvgVector2d& uv, bool testU, bool testV, const QvgDomain& domain,
                       double tolerance) {
  return (testU && stIsOnBound(uv.x, domain.Range(0), tolerance)) ||
         (testV && stIsOnBound(uv.y, domain.Range(1), tolerance));
}

static double stDistanceAt(const QvgSurface& surface, const QvgVector2d& uv,
                           const QvgVector3d& point) {
  QvgVector3d found;
  return QvFailed(surface.EvaluatePoint(uv, found)) ? HUGE_VAL : found.Distance(point);
}

bool stIsSeamAsNear(const QvgSurface& surface, const QvgDomain& domain, int axis,
                    const QvgVector2d& uv, const QvgVector3d& point, double tolerance) {
  const QvgInterval range = domain.Range(axis);
  QvgVector2d onSeam = uv;
  onSeam[axis] = stdClampWithGuessPoint(uv[axis], range.Min(), range.Max());
  return onSeam == uv || stDistanceAt(surface, onSeam, point) <=
                             stDistanceAt(surface, uv, point) + tolerance;
}

// The way from `previous` to `current`, or a whole period where the short way leads over the seam.
static double stSignedPeriodicStep(double period, double previous, double current) {
  const double step = std::fabs(current - previous);
  if (step > std::fabs(current - (previous + period))) return -period;
  if (step > std::fabs(current - (previous - period))) return period;
  return current - previous;
}

// The first of several places is taken when others are as near.  `periods` are 0 in the directions
// in which the surface is open; in the others whole periods don't count.
static const QvgVector2d& stNearestUVPoint(const QvgVector2d& to, const stPlaces& places,
                                           const QvgVector2d& periods = {}) {
  const auto distance = [&](const QvgVector2d& uv) {
    QvgVector2d way = uv - to;
    for (int i = 0; i < 2; ++i) {
      if (periods[i] > 0.0) way[i] = std::remainder(way[i], periods[i]);
    }
    return way.lengthSqr();
  };
  const QvgVector2d* nearest = places.begin();
  for (const QvgVector2d& uv : places) {
    if (distance(uv) < distance(*nearest)) nearest = &uv;
  }
  return *nearest;
}

// Kept for the next coedge.
static stPlaces s_sparePlaces;

// ---- A coedge -----------------------------------------------------------------------------------

namespace {

class CoEdgePlacer {
 public:
  CoEdgePlacer(const CoEdgeUV& task, QvTStructArray<QvTessellatedPoint>& points)
      : m_task(task),
        m_points(points),
        m_tolUV(EvaluateTolUVWithTol3d(task.surface, task.tolerance, task.domain, task.closedU,
                                       task.closedV)),
        // The parameters may be degrees or lengths: then the one says nothing about the other.
        m_projectionTolerance(stToleranceForPoints(
            points, TessFromPrc() ? task.tolerance : std::min(task.tolerance, m_tolUV))),
        m_sign(task.keepOrder == task.loopForward ? 1.0 : -1.0),
        m_places(std::move(s_sparePlaces)) {
    if (task.curveUV) {
      m_seams.emplace(task.surface, task.domain, task.closedU, task.closedV, *task.curveUV,
                      task.error);
    }
    const QvPtr<QvgCurve> edge = task.coEdge.Curve3d();
    m_known = stFindKnownSurface(edge, task.surface);
    if (!task.curveUV && !task.sameSurface &&
        stPlaceArcAcross(edge, task.surface, m_projectionTolerance, task.guess,
                         task.seamTreatment, points)) {
      m_known = 0;
    }
  }
  ~CoEdgePlacer() { s_sparePlaces = std::move(m_places); }
  CoEdgePlacer(const CoEdgePlacer&) = delete;
  CoEdgePlacer& operator=(const CoEdgePlacer&) = delete;

  enum_QvStatus Follow();
  enum_QvStatus FollowSeam(int axis, bool& seamUncertain);
  enum_QvStatus FollowBothSeams();
  void KeepToBorder(int axis);

 private:
  // Where a point was found, and on which seams it lies.
  struct Found {
    QvgVector2d place;
    bool onSeam[2] = {};
  };
  // The same along a single seam, and the place that the point got.
  struct SeamStep {
    QvgVector2d found, chosen;
    bool onSeam = false;
  };

  QvgInterval Range(int axis) const { return m_task.domain.Range(axis); }
  unsigned int Last() const { return m_points.GetSize() - 1; }
  void SetPlace(unsigned int i, const QvgVector2d& uv) { m_points[i].SetPoint2d(uv); }
  double DistanceAt(const QvgVector2d& uv, const QvgVector3d& point) const {
    return stDistanceAt(m_task.surface, uv, point);
  }

  enum_QvStatus Project(const QvgVector3d& point, const QvgVector2d* guess, stPlaces& places) const;
  enum_QvStatus FindPlaces(unsigned int i, const QvgVector2d* guess, stPlaces& places) const;
  enum_QvStatus EvaluateAtScaledParam(unsigned int i, QvgVector2d& uv) const;
  bool ClampIntoDomain(QvgVector2d& uv) const;
  double Turn(int axis) const;
  QvgVector2d InTurnOf(const QvgVector2d& near, QvgVector2d uv) const;
  enum_QvStatus FindPlacesByCurve(unsigned int i, QvgVector2d& onCurve, stPlaces& places) const;
  bool IsOnSeam(int axis, const stPlaces& places, const QvgVector3d& point) const;
  void LeavePoles() {
    if (Last() == 0) return;
    stLeavePole(m_task.surface, PoleTolerance(0), 0, 1, m_points);
    stLeavePole(m_task.surface, PoleTolerance(Last()), Last(), Last() - 1, m_points);
  }
  double PoleTolerance(unsigned int end) const;

  // The face lies on one side of its loop.  So an edge that runs along a seam lies at the seam's
  // minimum or maximum, by the way in which it runs.
  double SideByMotion(int axis, double motion) const {
    return (motion * m_sign < 0.0) == (axis == 0) ? Range(axis).Min() : Range(axis).Max();
  }
  double SideByMiddle(int axis, const QvTessellatedPoint& a, const QvTessellatedPoint& b,
                      const QvgVector2d& place, double threshold, bool& isAlongSeam,
                      bool& isUncertain) const;
  bool FindOnBoundary(const QvgVector3d& point, const stPlaces& places, QvgVector2d& uv) const;
  void SearchShortEdgePrecisely(double granularity);
  enum_QvStatus BeginAtSeam(int axis, SeamStep& first);
  enum_QvStatus GoOnAtSeam(int axis, unsigned int i, double granularity, SeamStep& step);
  double MotionAlongSeam(int axis, const Found& previous, const Found& current) const;

  const CoEdgeUV& m_task;
  QvTStructArray<QvTessellatedPoint>& m_points;
  double m_tolUV;
  double m_projectionTolerance;
  double m_sign;
  std::optional<CurveAtSeams> m_seams;  // with a UV curve
  int m_known = -1;   // which of the places that the points know lie on this surface
  stPlaces m_places;  // of the present point
};

enum_QvStatus CoEdgePlacer::Project(const QvgVector3d& point, const QvgVector2d* guess,
                                    stPlaces& places) const {
  QV_RETURN_IF_FAILED(TessProjectPoint(m_task.surface, point, m_projectionTolerance, guess,
                                       m_task.seamTreatment, places));
  return places.GetSize() > 0 ? kStatusOk : kStatusSevere;
}

enum_QvStatus CoEdgePlacer::FindPlaces(unsigned int i, const QvgVector2d* guess,
                                       stPlaces& places) const {
  if (m_task.sameSurface) {
    places.ReSet();
    places.Add(m_points[i].Point2d());
    return kStatusOk;
  }
  QV_RETURN_IF_FAILED(stFindPlaces(m_task.surface, m_points[i], m_known, m_projectionTolerance,
                                   guess, m_task.seamTreatment, places));
  return places.GetSize() > 0 ? kStatusOk : kStatusSevere;
}

// An edge may lead to a pole, and its vertex lie beside that.
double CoEdgePlacer::PoleTolerance(unsigned int end) const {
  const double most = MaxVertexTolerance(m_task.coEdge, m_task.tolerance);
  const QvPtr<QvgCurve> edge = m_task.coEdge.Curve3d();
  QvgVector3d point;
  if (most <= m_task.tolerance || !edge ||
      QvFailed(edge->EvaluatePoint(m_points[end].Param(), QvgMath::TolEvalPt(),
                                   /*onExtension=*/false, point))) {
    return m_task.tolerance;
  }
  return std::min(most, m_task.tolerance + point.Distance(m_points[end].Point3d()));
}

// ---- Without regard to seams --------------------------------------------------------------------

// Where the UV curve is as far along as the point is on the edge.
enum_QvStatus CoEdgePlacer::EvaluateAtScaledParam(unsigned int i, QvgVector2d& uv) const {
  const QvgInterval interval = m_task.curveUV->GetInterval();
  const double start = m_points[0].Param(), length = m_points[Last()].Param() - start;
  if (length == 0.0) return kStatusSevere;
  const double way = (m_points[i].Param() - start) * (interval.Max() - interval.Min()) / length;
  const bool forward =
      m_task.coEdge.OrientationWithLoop() == m_task.coEdge.OrientationUVWithLoop();
  const double t = forward ? interval.Min() + way : interval.Max() - way;
  QvgVector3d point;
  QV_RETURN_IF_FAILED(m_task.curveUV->EvaluatePoint(t, QvgMath::TolEvalPt(), /*onExtension=*/false,
                                                    point));
  uv.set(point.x, point.y);
  m_seams->Correct(t, uv);
  return kStatusOk;
}

// Moves a place that rounding has carried over a bound back to it.  False for one that lies farther
// outside.
bool CoEdgePlacer::ClampIntoDomain(QvgVector2d& uv) const {
  for (int axis = 0; axis < 2; ++axis) {
    const QvgInterval range = Range(axis);
    const double bound = range.ClosestPoint(uv[axis]), outside = std::fabs(uv[axis] - bound);
    if (outside == 0.0) continue;
    if (outside > 1e-6 * range.Length()) return false;
    uv[axis] = bound;
    return true;
  }
  return true;
}

// That of the surface's parameters, or all of a surface that closes without repeating; 0 without one.
double CoEdgePlacer::Turn(int axis) const {
  const double turn = m_task.surface.GetParam()->Turn(axis);
  if (turn > 0.0) return turn;
  const bool isClosed = axis == 0 ? m_task.closedU : m_task.closedV;
  return isClosed ? m_task.surface.GetDomain().Range(axis).Length() : 0.0;
}

// A point may lie beyond the seam along which its curve runs, or before the surface begins: there it
// is found nearly a whole turn away.  It belongs to the turn in which the outline is.
QvgVector2d CoEdgePlacer::InTurnOf(const QvgVector2d& near, QvgVector2d uv) const {
  for (const int axis : {0, 1}) {
    const double turn = Turn(axis), way = uv[axis] - near[axis];
    // Across a pole it is half a turn to the next point.
    if (turn > 0.0 && std::fabs(way) > 0.75 * turn) uv[axis] -= std::round(way / turn) * turn;
  }
  return m_task.surface.GetParam()->InNearestTurn(uv, near);
}

// The places of a point whose edge has a UV curve.  That may run beside the edge, and at another
// speed: it tells where to search, and in which turn.
enum_QvStatus CoEdgePlacer::FindPlacesByCurve(unsigned int i, QvgVector2d& onCurve,
                                              stPlaces& places) const {
  QV_RETURN_IF_FAILED(EvaluateAtScaledParam(i, onCurve));
  const bool isInside = ClampIntoDomain(onCurve);
  const QvgVector3d& point = m_points[i].Point3d();
  const double beside = DistanceAt(onCurve, point);
  // The nearest place may be on the far side of a surface that closes no better than its edge.
  if (beside > std::max(TessCurrentGranularity(), m_task.coEdge.GetTolerance())) {
    QV_RETURN_IF_FAILED(FindPlaces(i, &onCurve, places));
    // Along a thread the curve may be more than half a turn ahead of its edge, or behind it.
    const QvgVector2d near = i > 0 ? m_points[i - 1].Point2d() : onCurve;
    for (QvgVector2d& uv : places) uv = InTurnOf(near, uv);
    // Where the curve leaves the domain, so may the edge, and nothing is found there.
    if (isInside || DistanceAt(places[0], point) < beside) return kStatusOk;
  }
  places.ReSet();
  places.Add(onCurve);
  return kStatusOk;
}

enum_QvStatus CoEdgePlacer::Follow() {
  stPlaces &places = m_places, firstPlaces;
  QvgVector2d previous, step;
  const QvgVector2d* guess = m_task.guess;
  for (unsigned int i = 0; i <= Last(); ++i) {
    QvgVector2d onCurve;
    if (m_task.curveUV) {
      QV_RETURN_IF_FAILED(FindPlacesByCurve(i, onCurve, places));
      if (i == 0) firstPlaces.Add(onCurve);
      guess = &onCurve;
    } else {
      QV_RETURN_IF_FAILED(FindPlaces(i, guess, places));
    }
    if (i == 0 && places.GetSize() > 1) firstPlaces.Append(places);

    QvgVector2d chosen = places[0];
    if (guess && i == Last()) {
      const QvgVector2d predicted = *guess + step;
      chosen = stNearestUVPoint(predicted, places);
      if (m_task.curveUV &&
          predicted.SquareDistance(onCurve) < predicted.SquareDistance(chosen)) {
        chosen = onCurve;
      }
    } else if (guess) {
      chosen = stNearestUVPoint(*guess, places);
    }
    if (guess) step = chosen - *guess;
    SetPlace(i, chosen);
    previous = chosen;
    guess = &previous;
  }
  // Now the others tell where the first point should be.  Of equal places it keeps its own.
  if (firstPlaces.GetSize() > 0 && Last() >= 2) {
    const QvgVector2d first = m_points[0].Point2d(), second = m_points[1].Point2d();
    const QvgVector2d predicted = second + (second - m_points[2].Point2d());
    const QvgVector2d nearest = stNearestUVPoint(predicted, firstPlaces);
    if (predicted.SquareDistance(nearest) < predicted.SquareDistance(first)) SetPlace(0, nearest);
  }
  if (!m_task.curveUV) LeavePoles();
  return kStatusOk;
}

// ---- Along seams --------------------------------------------------------------------------------

// Whether the point has a place on the seam.  Where the surface is small for its parameters, a
// search may end beside it: then the seam has to pass as near to the point.
bool CoEdgePlacer::IsOnSeam(int axis, const stPlaces& places, const QvgVector3d& point) const {
  const QvgInterval range = Range(axis);
  for (QvgVector2d uv : places) {
    if (stIsOnBound(uv[axis], range, m_tolUV) &&
        stIsSeamAsNear(m_task.surface, m_task.domain, axis, uv, point, m_projectionTolerance)) {
      return true;
    }
    if (!stIsOnBound(uv[axis], range, 0.01 * range.Length())) continue;
    uv[axis] = stdClampWithGuessPoint(uv[axis], range.Min(), range.Max());
    if (DistanceAt(uv, point) <= m_projectionTolerance) return true;
  }
  return false;
}

// The side of a seam for a point that could as well lie on the other one, from the middle between
// it and its neighbour.  `isAlongSeam` tells that the whole piece lies on the seam.
double CoEdgePlacer::SideByMiddle(int axis, const QvTessellatedPoint& a,
                                  const QvTessellatedPoint& b, const QvgVector2d& place,
                                  double threshold, bool& isAlongSeam, bool& isUncertain) const {
  isAlongSeam = false;
  stPlaces places;
  if (QvFailed(Project((a.Point3d() + b.Point3d()) * 0.5, nullptr, places))) {
    isUncertain = true;
    return place[axis];
  }
  const QvgVector2d& middle = places[0];
  if (!IsOnSeam(axis, places, (a.Point3d() + b.Point3d()) * 0.5)) {
    isUncertain = true;
    return stdClampWithGuessPoint(middle[axis], Range(axis).Min(), Range(axis).Max());
  }
  const int other = 1 - axis;
  const bool isOtherClosed = other == 0 ? m_task.closedU : m_task.closedV;
  const double motion =
      isOtherClosed ? stSignedPeriodicStep(Range(other).Length(), middle[other], place[other])
                    : place[other] - middle[other];
  if (!(std::fabs(motion) > threshold)) return place[axis];
  isAlongSeam = true;
  return SideByMotion(axis, motion);
}

// Where the last two points lead when they go on straight to the boundary of the domain.  Only when
// the last point lies there: its own places may all be on the far side of a seam, or round a pole.
bool CoEdgePlacer::FindOnBoundary(const QvgVector3d& point, const stPlaces& places,
                                  QvgVector2d& uv) const {
  const QvgVector2d from = m_points[Last() - 2].Point2d();
  const QvgVector2d way = m_points[Last() - 1].Point2d() - from;
  double end = 0.0;
  if (!m_task.domain.Intersection(from, way, nullptr, &end)) return false;
  const QvgVector2d hit = m_task.domain.ClosestPoint(from + end * way);
  const double distance = DistanceAt(hit, point);
  bool isThere = distance <= TessCurrentGranularity();
  for (unsigned int i = 0; i < places.GetSize() && places.GetSize() > 1 && !isThere; ++i) {
    isThere = 2.0 * DistanceAt(places[i], point) - distance > -1e-8;
  }
  if (isThere) uv = hit;
  return isThere;
}

// Short edges need precise places.  Without a granularity, as in many files, none counts as one.
void CoEdgePlacer::SearchShortEdgePrecisely(double granularity) {
  if (Last() > 2 || !(m_task.tolerance / granularity < 2.0)) return;
  const double length = m_points[0].Point3d().Distance(m_points[1].Point3d());
  if (length < 0.1) {
    m_projectionTolerance = std::max(length * m_task.tolerance, QvgMath::ZeroTol());
  }
}

enum_QvStatus CoEdgePlacer::BeginAtSeam(int axis, SeamStep& first) {
  const QvgInterval range = Range(axis);
  QV_RETURN_IF_FAILED(FindPlaces(0, m_task.guess, m_places));
  first.onSeam = IsOnSeam(axis, m_places, m_points[0].Point3d());
  if (m_places.GetSize() > 4) {  // a pole: it lies on every line
    for (const QvgVector2d& uv : m_places) {
      if (std::fabs(uv[axis] - m_places[0][axis]) <= range.Length() / 2.0) continue;
      first.onSeam = true;
      m_places[0][axis] = range.Min();
      break;
    }
  }
  first.found = first.chosen = m_places[0];
  SetPlace(0, first.chosen);
  return kStatusOk;
}

// `step` is that of the point before, and becomes that of point i.
enum_QvStatus CoEdgePlacer::GoOnAtSeam(int axis, unsigned int i, double granularity,
                                       SeamStep& step) {
  const int other = 1 - axis;
  const QvgInterval range = Range(axis);
  const double threshold =
      std::max(axis == 0 ? granularity : 10.0 * granularity, QvgMath::ZeroTol());
  QvgVector2d periods;
  periods[axis] = range.Length();

  const SeamStep before = step;
  QV_RETURN_IF_FAILED(FindPlaces(i, &before.chosen, m_places));
  step.found = m_places[0];
  step.onSeam = IsOnSeam(axis, m_places, m_points[i].Point3d());
  const double motion = step.found[other] - before.found[other];
  QvgVector2d& uv = step.chosen;
  uv = step.found;
  if (i == Last() && i >= 2 && FindOnBoundary(m_points[i].Point3d(), m_places, uv)) {
    // It lies where the coedge was heading.
  } else if (!step.onSeam) {
    uv = stNearestUVPoint(before.chosen, m_places, periods);
  } else if (before.onSeam && std::fabs(motion) > threshold) {
    uv[axis] = SideByMotion(axis, motion);
  } else if (before.onSeam) {
    uv[axis] = stdClampWithGuessPoint(before.chosen[axis], range.Min(), range.Max());
  } else if (!stbClampWithGuessPoint(before.chosen[axis], range.Min(), range.Max(), m_tolUV,
                                     uv[axis])) {
    bool isAlongSeam = false, isUncertain = false;
    const double side = SideByMiddle(axis, m_points[i - 1], m_points[i], step.found, granularity,
                                     isAlongSeam, isUncertain);
    // With a pole between them, only the later point lies there.
    if (isAlongSeam &&
        stIsSeamAsNear(m_task.surface, m_task.domain, axis, m_points[i - 1].Point2d(),
                       m_points[i - 1].Point3d(), m_projectionTolerance)) {
      uv[axis] = side;
      QvgVector2d moved = m_points[i - 1].Point2d();
      moved[axis] = side;
      SetPlace(i - 1, moved);
    }
  }
  SetPlace(i, uv);
  return kStatusOk;
}

// For a surface that is closed in the direction `axis` alone.
enum_QvStatus CoEdgePlacer::FollowSeam(int axis, bool& seamUncertain) {
  const double granularity = TessFromPrc() ? TessCurrentGranularity() : TessCurrentPrecision3d();
  SearchShortEdgePrecisely(granularity);
  SeamStep first;
  QV_RETURN_IF_FAILED(BeginAtSeam(axis, first));
  SeamStep step = first;
  for (unsigned int i = 1; i <= Last(); ++i) {
    QV_RETURN_IF_FAILED(GoOnAtSeam(axis, i, granularity, step));
  }

  // Now that the second point is known, it tells on which side the first one lies.
  if (first.onSeam && Last() > 0) {
    const QvgInterval range = Range(axis);
    const QvgVector2d second = m_points[1].Point2d();
    QvgVector2d uv = first.chosen, last = m_points[Last()].Point2d();
    const auto tells = [&](const QvgVector2d& neighbour, double& side) {
      return stbClampWithGuessPoint(neighbour[axis], range.Min(), range.Max(), m_tolUV, side);
    };
    // A ring ends where it began.  When one of its neighbours there lies beyond a pole, half a turn
    // away, the other one tells.
    const bool isRing = Last() > 2 && m_points[0].Point3d() == m_points[Last()].Point3d();
    if (!tells(second, uv[axis])) {
      bool isAlongSeam = false;
      uv[axis] = isRing ? last[axis]
                        : SideByMiddle(axis, m_points[0], m_points[1], second, granularity,
                                       isAlongSeam, seamUncertain);
    } else if (double side = 0.0; isRing && !tells(m_points[Last() - 1].Point2d(), side)) {
      last[axis] = uv[axis];
      SetPlace(Last(), last);
    }
    SetPlace(0, uv);
  }
  LeavePoles();
  return kStatusOk;
}

// The way along one seam of a surface that has two.
double CoEdgePlacer::MotionAlongSeam(int axis, const Found& previous, const Found& current) const {
  const int other = 1 - axis;
  if (current.onSeam[other] && previous.onSeam[other]) return 0.0;
  const double period = Range(other).Length();
  return stSignedPeriodicStep(period, previous.place[other], current.place[other]);
}

enum_QvStatus CoEdgePlacer::FollowBothSeams() {
  stPlaces& places = m_places;
  const auto see = [&](unsigned int i, Found& found) {
    found.place = places[0];
    for (int axis = 0; axis < 2; ++axis) {
      found.onSeam[axis] = IsOnSeam(axis, places, m_points[i].Point3d());
    }
  };
  const auto nearerBound = [&](int axis, double x) {
    return stdClampWithGuessPoint(x, Range(axis).Min(), Range(axis).Max());
  };

  QV_RETURN_IF_FAILED(FindPlaces(0, m_task.guess, places));
  Found first;
  see(0, first);
  QvgVector2d chosen = places[0];
  if (m_task.guess && (first.onSeam[0] || first.onSeam[1])) {
    chosen = stNearestUVPoint(*m_task.guess, places);
  }
  if (first.onSeam[0] && first.onSeam[1] && Last() > 0) {
    // A corner of the domain.  The next point tells along which of the seams the coedge leaves it.
    QV_RETURN_IF_FAILED(FindPlaces(1, &chosen, places));
    Found next;
    see(1, next);
    for (int axis = 0; axis < 2; ++axis) {
      if (next.onSeam[axis] && !next.onSeam[1 - axis]) {
        chosen[1 - axis] = nearerBound(1 - axis, next.place[1 - axis]);
      }
    }
  }
  SetPlace(0, chosen);

  Found previous = first;
  for (unsigned int i = 1; i <= Last(); ++i) {
    QV_RETURN_IF_FAILED(FindPlaces(i, &chosen, places));
    Found current;
    see(i, current);
    QvgVector2d uv = current.place;
    for (int axis = 0; axis < 2; ++axis) {
      if (!current.onSeam[axis]) continue;
      const double motion = MotionAlongSeam(axis, previous, current);
      if (previous.onSeam[axis] && std::fabs(motion) > m_task.tolerance) {
        uv[axis] = SideByMotion(axis, motion);
      } else if (previous.onSeam[axis]) {
        uv[axis] = nearerBound(axis, chosen[axis]);
      } else if (!stbClampWithGuessPoint(chosen[axis], Range(axis).Min(), Range(axis).Max(),
                                         m_tolUV, uv[axis])) {
        bool isAlongSeam = false, isUncertain = false;
        uv[axis] = SideByMiddle(axis, m_points[i - 1], m_points[i], current.place,
                                QvgMath::ZeroTol(), isAlongSeam, isUncertain);
      }
    }
    SetPlace(i, uv);
    previous = current;
    chosen = uv;
  }

  // Now that the second point is known, it tells on which side the first one lies.
  if (Last() == 0) return kStatusOk;
  const QvgVector2d second = m_points[1].Point2d();
  QvgVector2d uv = m_points[0].Point2d();
  for (int axis = 0; axis < 2; ++axis) {
    if (!first.onSeam[axis]) continue;
    if (!stbClampWithGuessPoint(second[axis], Range(axis).Min(), Range(axis).Max(), m_tolUV,
                                uv[axis])) {
      bool isAlongSeam = false, isUncertain = false;
      uv[axis] = SideByMiddle(axis, m_points[0], m_points[1], second, QvgMath::ZeroTol(),
                              isAlongSeam, isUncertain);
    }
  }
  SetPlace(0, uv);
  LeavePoles();
  return kStatusOk;
}

// An end of a seam that lies beside the surface is found a little inside its border.  Then the
// outline would leave the border there and come back along the seam.
void CoEdgePlacer::KeepToBorder(int axis) {
  const QvgInterval range = Range(axis);
  for (QvTessellatedPoint& point : m_points) {
    QvgVector2d uv = point.Point2d();
    const double border = stdClampWithGuessPoint(uv[axis], range.Min(), range.Max());
    const double inside = std::fabs(uv[axis] - border);
    if (inside == 0.0 || inside > 0.001 * range.Length()) continue;
    uv[axis] = border;
    // Where the point lies on the surface, it stays at its own place.
    const double found = DistanceAt(point.Point2d(), point.Point3d());
    if (DistanceAt(uv, point.Point3d()) <= std::min(m_task.tolerance, 2.0 * found)) {
      point.SetPoint2d(uv);
    }
  }
}

}  // namespace

enum_QvStatus stAssignCoEdgeUV(const CoEdgeUV& task, QvTStructArray<QvTessellatedPoint>& points,
                               bool& seamUncertain) {
  seamUncertain = false;
  if (points.GetSize() == 0) return kStatusOk;
  CoEdgePlacer placer(task, points);
  if (!task.seamTreatment || !(task.closedU || task.closedV)) return placer.Follow();
  if (task.closedU && task.closedV) return placer.FollowBothSeams();
  const int closed = task.closedU ? 0 : 1;
  QV_RETURN_IF_FAILED(placer.FollowSeam(closed, seamUncertain));
  placer.KeepToBorder(1 - closed);
  return kStatusOk;
}
