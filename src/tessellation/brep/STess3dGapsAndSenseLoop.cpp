#include "tessellation/brep/STess3dGapsAndSenseLoop.h"

#include <algorithm>
#include <vector>

#include "brep/QvLoop.h"
#include "foundation/QvBudget.h"
#include "geometry/shape/QvgSurface.h"
#include "tessellation/brep/StripeJoiner.h"
#include "tessellation/brep/TessProjectPoint.h"
#include "tessellation/brep/TessState.h"
#include "tessellation/data/QvEdgeTessellationMap.h"
#include "tessellation/data/QvGraphicParameters.h"

STess3dGapsAndSenseLoop::STess3dGapsAndSenseLoop(const CoEdgeCutting& how, QvPoolOfPoints& pool)
    : m_how(how),
      m_surface(*how.loop.Surface()),
      m_pool(pool),
      m_closed{how.closedU, how.closedV},
      m_bounds(QvPoint2dTess(how.domain.Min()), QvPoint2dTess(how.domain.Max())),
      m_tolerance(!(how.tolerance > 0.0) ? 0.001  // many files state none
                  : TessFromPrc()        ? how.tolerance
                                         : 100.0 * how.tolerance),
      m_tolUV(EvaluateTolUVWithTol3d(m_surface, how.tolerance, how.domain, how.closedU,
                                     how.closedV)) {}

enum_QvStatus STess3dGapsAndSenseLoop::GetTessellation(QvArrayOfStripes& stripes,
                                                       QvArrayOfStripes& uniqueStripes) {
  const QvgVector2d size = m_bounds.Diagonal();
  if (!(size.x > 0.0 && size.y > 0.0)) return QvReported(kStatusSevere);
  const double chordHeight = m_how.settings.ChordHeight();
  const QvSArray<QvPtr<QvCoEdge>> coEdges = CoEdgesToCut(m_how);
  FindCorners(coEdges);
  CoEdgePoints cut;
  for (unsigned int i = 0; i < coEdges.GetSize(); ++i) {
    const bool isFirst = m_lastIndex < 0, isLast = i + 1 == coEdges.GetSize();
    QV_RETURN_IF_FAILED(
        GetTessellationForCoEdge(m_how, *coEdges[i], isFirst ? nullptr : &m_end, cut));
    if (cut.points.GetSize() == 0) continue;
    if (!m_corners.empty()) JoinCorners(*coEdges[i], cut.points);
    const QvgVector2d second = cut.points[cut.points.GetSize() > 1 ? 1 : 0].Point2dTess();
    if (isFirst) {
      m_previous = cut.points[0].Point2dTess();
      m_second = second;
    }
    // Where the side of a seam stayed open, a jump says nothing.
    if (!cut.seamUncertain) {
      QV_RETURN_IF_FAILED(
          FirstPassFindSeamPointsToAdd(cut.points, isFirst ? 1 : 0, second, &chordHeight));
    }
    m_previous = cut.points.end()[-1].Point2dTess();

    const QvPtr<QvStripe> full = new QvStripe;
    QvPtr<QvStripe> unique = new QvStripe;
    SecondPassMakeStripe(cut.points, isLast, *full, *unique);
    if (isLast && !cut.seamUncertain) CloseOverSeam(*full);
    if (unique->GetNumberOfPoints() == full->GetNumberOfPoints()) unique = full;
    Share(*coEdges[i], cut, full, unique);
    stripes.AddStripe(full);
    uniqueStripes.AddStripe(unique);
  }
  return stripes.Size() != 0 ? kStatusOk : QvReported(kStatusSevere);
}

// ---- Corners ------------------------------------------------------------------------------------

// A loop comes back to both ends of an edge that it runs along twice, as where a ring is cut open.
void STess3dGapsAndSenseLoop::FindCorners(const QvSArray<QvPtr<QvCoEdge>>& coEdges) {
  std::vector<const QvEdge*> edges;
  for (const QvPtr<QvCoEdge>& coEdge : coEdges) {
    if (coEdge->Edge()) edges.push_back(coEdge->Edge());
  }
  std::sort(edges.begin(), edges.end());
  for (std::size_t i = 1; i < edges.size(); ++i) {
    if (edges[i] != edges[i - 1]) continue;
    for (const QvPtr<QvVertex>& vertex : {edges[i]->Start(), edges[i]->End()}) {
      if (vertex) m_corners[vertex];
    }
  }
}

// Each UV curve misses the corner in its own way, and with several places for it the outline would
// cross itself.  So the loop comes back to where it was; but a point on a seam stays there.
void STess3dGapsAndSenseLoop::JoinCorners(const QvCoEdge& coEdge, Points& points) {
  const double tolerance = MaxVertexTolerance(coEdge, m_how.tolerance);
  const auto join = [&](const QvPtr<QvVertex>& vertex, QvTessellatedPoint& point) {
    const auto corner = m_corners.find(vertex);
    if (corner == m_corners.end()) return;
    const QvgVector2d uv = point.Point2dTess();
    if (corner->second) {
      QvgVector2d known = *corner->second;
      for (int axis = 0; axis < 2; ++axis) {
        if (!m_closed[axis]) continue;
        const double min = m_bounds.Min()[axis], max = m_bounds.Max()[axis];
        const bool isOnSeam = uv[axis] == min || uv[axis] == max;
        const double step = isOnSeam ? 0.0 : std::remainder(known[axis] - uv[axis], max - min);
        known[axis] = std::clamp(uv[axis] + step, min, max);
      }
      if (IsSamePlace(m_surface, uv, known, tolerance)) point.SetPoint2d(known);
    }
    corner->second = point.Point2dTess();
  };
  const bool alongEdge = coEdge.OrientationWithLoop() != QvSense::kOpposite;
  join(alongEdge ? coEdge.Start() : coEdge.End(), points[0]);
  join(alongEdge ? coEdge.End() : coEdge.Start(), points.end()[-1]);
}

// ---- Points on seams ----------------------------------------------------------------------------

// Whether there is enough left for one more passage.  The first ones are free: a sound face must
// not fail because damaged ones have used up all.
bool STess3dGapsAndSenseLoop::PayForPassage(unsigned int steps) {
  constexpr unsigned int kFree = 100;
  return ++m_passages <= kFree || theSearchEffort.Spend(steps);
}

// `index` is that of the first point that has one before it: 0 where that belongs to another
// coedge.  `second` is where the loop goes on from there.
enum_QvStatus STess3dGapsAndSenseLoop::FirstPassFindSeamPointsToAdd(Points& points,
                                                                    unsigned int index,
                                                                    const QvgVector2d& second,
                                                                    const double* chordHeight) {
  constexpr unsigned int kEffortOfPassage = 20;
  if (!m_closed[0] && !m_closed[1]) return kStatusOk;
  Points passed;  // a new list, since a nonsense edge crosses its seam thousands of times
  passed.Allocate(points.GetSize());
  for (unsigned int i = 0; i < points.GetSize(); ++i) {
    const QvgVector2d* const next = i == 0 ? &second : nullptr;
    bool isDone[2] = {!m_closed[0] || i < index, !m_closed[1] || i < index};
    SeamCrossing crossing;
    while (FindCrossing(points[i].Point2dTess(), next, chordHeight, isDone, crossing)) {
      if (!PayForPassage(kEffortOfPassage)) return QvReported(kStatusSevere);
      ClampOrInsertSeamPoints(crossing, passed, points[i]);
      m_previous = crossing.Return(m_bounds);
    }
    m_previous = points[i].Point2dTess();
    passed.Add(points[i]);
  }
  points = std::move(passed);
  return kStatusOk;
}

// Whether the loop turns about a pole from the place before to this one: both are one point.  It
// then has the face to its left, on the side to which `next` leads, and that tells which way it
// turns.
bool STess3dGapsAndSenseLoop::IsAboutPole(int axis, const QvgVector2d& current,
                                          const QvgVector2d& next, bool& forward) const {
  const int other = 1 - axis;
  const double side = next[other] - current[other];
  bool isAlongU = false, isPole = false;
  if (side == 0.0 || std::fabs(current[axis] - m_previous[axis]) <= m_tolUV ||
      std::fabs(current[other] - m_previous[other]) > m_tolUV ||
      QvFailed(m_surface.IsSingularity(current, m_how.tolerance, isAlongU, isPole)) || !isPole ||
      isAlongU != (axis == 0)) {
    return false;
  }
  const bool sameSense = m_how.loop.OrientationWithSurface() == QvSense::kSame;
  forward = ((side > 0.0) == (axis == 0)) == sameSense;
  return true;
}

// Whether the way to the present point leads over the seam: the shorter one, but about a pole.
bool STess3dGapsAndSenseLoop::IsOverSeam(int axis, const QvgVector2d& current,
                                         const QvgVector2d* next, bool& overMaximum) const {
  const double period = m_bounds.Diagonal()[axis], step = current[axis] - m_previous[axis];
  if (next && IsAboutPole(axis, current, *next, overMaximum)) {
    return overMaximum ? step < 0.0 : step > 0.0;
  }
  overMaximum = std::fabs(step + period) < std::fabs(step);
  return overMaximum || std::fabs(step - period) < std::fabs(step);
}

// The next seam on the way to the present point, of those that are not done.
bool STess3dGapsAndSenseLoop::FindCrossing(const QvgVector2d& current,
                                           const QvgVector2d* next, const double* chordHeight,
                                           bool isDone[2],
                                           SeamCrossing& crossing) {
  bool found = false;
  for (int axis = 0; axis < 2; ++axis) {
    SeamCrossing other;
    other.axis = axis;
    if (isDone[axis] || !IsOverSeam(axis, current, next, other.overMaximum)) continue;
    m_seamCrossed = true;
    if (QvFailed(stFindPointOnSeam(m_surface, m_bounds, m_closed, m_previous, current, chordHeight,
                                   other)) ||
        (found && other.t >= crossing.t)) {
      continue;
    }
    crossing = other;
    found = true;
  }
  if (found) isDone[crossing.axis] = true;
  return found;
}

enum_QvStatus STess3dGapsAndSenseLoop::PointAt(const QvgVector2d& uv, QvgVector3d& point) const {
  return m_surface.EvaluatePoint(m_surface.GetDomain().ClosestPoint(uv), point);
}

// Whether the loop stays at a pole while it passes the seam.
bool STess3dGapsAndSenseLoop::IsTurnAboutPole(const SeamCrossing& crossing,
                                              const QvgVector2d& current) const {
  const int axis = crossing.axis, other = 1 - axis;
  bool isAlongU = false, isPole = false;
  return std::fabs(current[other] - m_previous[other]) <= m_tolUV &&
         std::fabs(current[axis] - crossing.Return(m_bounds)[axis]) > m_tolUV &&
         !QvFailed(m_surface.IsSingularity(current, m_how.tolerance, isAlongU, isPole)) && isPole &&
         isAlongU == (axis == 0);
}

// A point of the loop that lies near enough becomes the point on the seam.  It only moves in the
// parameter plane: in space its neighbours know it where it is.
void STess3dGapsAndSenseLoop::ClampOrInsertSeamPoints(const SeamCrossing& crossing, Points& passed,
                                                      QvTessellatedPoint& next) {
  const auto distance = [this](const QvgVector2d& uv, const QvgVector3d& point) {
    QvgVector3d at;
    return QvFailed(PointAt(uv, at)) ? HUGE_VAL : at.Distance(point);
  };
  QvgVector3d seam;
  if (QvFailed(PointAt(crossing.place, seam))) return;
  const QvgVector2d current = next.Point2dTess();
  if (IsTurnAboutPole(crossing, current)) {
    // All of that way is one point, and both its ends stay where they are.
    for (const QvgVector2d& place : {crossing.place, crossing.Return(m_bounds)}) {
      QvTessellatedPoint point = next;
      point.SetPoint2d(place);
      passed.Add(point);
    }
    return;
  }
  const double toPrevious = distance(m_previous, seam), toCurrent = distance(current, seam);
  const QvTessellatedPoint before = passed.GetSize() > 0 ? passed.end()[-1] : next;
  // Both become one, so two points of an edge may not: on a thin wire both are near.
  const bool areSame = before.Point3d().Distance(next.Point3d()) <= QvgMath::ZeroTol();
  const bool isPreviousNear = toPrevious <= m_tolerance && (areSame || toPrevious <= toCurrent);
  const bool isCurrentNear = toCurrent <= m_tolerance && (areSame || toCurrent < toPrevious);

  const double start = before.Param();
  QvTessellatedPoint point(start + crossing.t * (next.Param() - start), seam);
  // Where along the seam: as far as the point of the loop is, or else where the loop passes it.
  const int along = 1 - crossing.axis;
  QvgVector2d leaves = crossing.place, returns = crossing.Return(m_bounds);
  if (isPreviousNear) {
    point = before;
    leaves[along] = returns[along] = m_previous[along];
  } else if (isCurrentNear) {
    point = next;
    leaves[along] = current[along];
  }
  if (isCurrentNear) returns[along] = current[along];

  if (isPreviousNear && passed.GetSize() > 0) {
    passed.end()[-1].SetPoint2d(leaves);
  } else {
    point.SetPoint2d(leaves);
    passed.Add(point);
  }
  if (isCurrentNear) {
    next.SetPoint2d(returns);
  } else {
    point.SetPoint2d(returns);
    passed.Add(point);
  }
}

// ---- Stripes ------------------------------------------------------------------------------------

// Two coedges have found the place of their common point each for itself.  Where they differ by no
// more than that may, the second one follows the first; but a point on a seam stays there.
void STess3dGapsAndSenseLoop::JoinPlaces(const QvgVector2d& known,
                                         QvTessellatedPoint& point) const {
  const QvgVector2d uv = point.Point2dTess();
  for (int axis = 0; axis < 2; ++axis) {
    const bool isOnSeam =
        m_closed[axis] && (uv[axis] == m_bounds.Min()[axis] || uv[axis] == m_bounds.Max()[axis]);
    if (isOnSeam || !(std::fabs(uv[axis] - known[axis]) <= m_tolUV)) return;
  }
  point.SetPoint2d(known);
}

// A coedge begins with the point at which the one before it ended, and the last one ends where the
// loop began.
void STess3dGapsAndSenseLoop::SecondPassMakeStripe(Points& points, bool isLast, QvStripe& full,
                                                   QvStripe& unique) {
  const auto isSame = [](const QvTessellatedPoint& a, const QvTessellatedPoint& b) {
    return a.Point3d().Distance(b.Point3d()) < TessNearest();
  };
  const unsigned int end = points.GetSize() - 1;
  const bool isFirst = m_lastIndex < 0;
  full.Allocate(points.GetSize());
  int known = -1;
  for (unsigned int i = 0; i <= end; ++i) {
    QvTessellatedPoint& point = points[i];
    const bool isRepeated =
        i > 0 && point.Repeats(points[i - 1], known, TessNearest(), /*isVertex=*/i == end);
    known = point.IndexInPool();
    if (i == 0 && !isFirst) JoinPlaces(m_end, point);
    if (i == end && isLast && i > 0) JoinPlaces(m_first.Point2dTess(), point);
    if (isRepeated || (i == 0 && !isFirst)) {
      point.AddToStripe(full, m_lastIndex);
    } else if (i == end && isLast && i > 0 && isSame(m_first, point)) {
      point.AddToStripe(full, m_first.IndexInPool());
    } else {
      TessBoundingBoxAddPoint(point.Point3d());
      point.AddToStripe(full, m_pool);
    }
    m_lastIndex = point.IndexInPool();
    if (!isRepeated) unique.AddPoint(m_lastIndex, point.Point2dTess());
    if (isFirst && i == 0) m_first = point;
  }
  m_end = points[end].Point2d();
}

// The loop may begin on the other side of a seam than it ends.
void STess3dGapsAndSenseLoop::CloseOverSeam(QvStripe& full) {
  Points closing;
  closing.Add(m_first);
  if (QvFailed(FirstPassFindSeamPointsToAdd(closing, 0, m_second, nullptr)) ||
      closing.GetSize() < 2) {
    return;
  }
  for (QvTessellatedPoint& point : closing) point.AddToStripe(full, m_first.IndexInPool());
}

// Says which edge the stripes are, and lets the faces that share the edge share its points.
void STess3dGapsAndSenseLoop::Share(const QvCoEdge& coEdge, CoEdgePoints& cut,
                                    const QvPtr<QvStripe>& stripe, const QvPtr<QvStripe>& unique) {
  QvEdgeTessellationMap& map = *m_how.settings.GetEdgeTessellationMap();
  if (cut.store) {
    // Those that repeat the one before them are none of the edge's own.
    Points& points = cut.points;
    unsigned int count = 0;
    for (const QvTessellatedPoint& point : points) {
      if (count == 0 || point.IndexInPool() != points[count - 1].IndexInPool()) {
        points[count++] = point;
      }
    }
    points.SetSize(static_cast<int>(std::max(count, std::min(2u, points.GetSize()))));
    StoreCoEdgePoints(m_how, coEdge, cut, stripe);
  } else if (coEdge.Edge()) {
    CarrySeamPointsOver(coEdge, *stripe);
    map.ModifyEntry(coEdge.Edge(), stripe);
  }
  stNameStripe(coEdge, cut.computed, map, *stripe);
  if (unique == stripe) return;
  if (coEdge.Edge()) map.ModifyEntry(coEdge.Edge(), unique);
  stNameStripe(coEdge, cut.computed, map, *unique);
}

// The other faces of the edge get the points that this one has on its seams, so that both have the
// same.
void STess3dGapsAndSenseLoop::CarrySeamPointsOver(const QvCoEdge& coEdge, const QvStripe& stripe) {
  bool isCurrent = false;
  STessInfos* const known =
      m_how.settings.GetEdgeTessellationMap()->GetEntry(coEdge.Edge(), isCurrent);
  if (!known || !isCurrent || !known->surface) return;
  const QvTArray<int>& indexes = stripe.GetPoint3dIndex();
  for (unsigned int i = 2; i + 1 < indexes.GetSize(); ++i) {
    const int added = indexes[i], before = indexes[i - 2], after = indexes[i + 1];
    if (indexes[i - 1] != added || added == before || added == after) continue;
    for (const QvPtr<QvStripe>& other : known->stripes) {
      if (!PayForPassage(other->GetNumberOfPoints() / 10)) return;  // each of them is looked at
      if (other->GetPoint3dIndex().FindElement(added) >= 0) continue;
      stInsertSeamPointInStripe(added, before, after, m_pool, m_tolerance, *known->surface, *other);
    }
  }
}
