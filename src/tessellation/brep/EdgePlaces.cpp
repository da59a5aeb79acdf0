/*
 * Lets the points of an edge carry parameters on the two surfaces beside it, so that a face can
 * check a place instead of projecting the point. Places go into two slots while the curve is
 * evaluated, or are spread between the ends of an arc. stFindKnownSurface tells a face which slot
 * is its own, and stFindPlaces takes that place or falls back to TessProjectPoint. stKeepPlaces
 * and stFindKnownSurface must agree on the order of the slots.
 */
#include "tessellation/brep/EdgePlaces.h"

#include <algorithm>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/blends/QvgBBoundary.h"
#include "geometry/blends/QvgBlendXt.h"
#include "geometry/intersections/QvgIntersectionCurve.h"
#include "prc/model/QvSourceForQvg.h"
#include "tessellation/brep/TessProjectPoint.h"
#include "tessellation/brep/TessellateCurve.h"

// ---- What a curve knows -------------------------------------------------------------------------

bool stKnowsPlaces(const QvgCurve& curve) {
  return QvCast<QvgIntersectionCurve>(&curve) || QvCast<QvgBBoundary>(&curve);
}

// Call it before the curve evaluates another point, whose places it would note instead. Both slots
// are set whatever the curve is, so stKnowsPlaces has to hold first.
void stKeepPlaces(const QvgCurve& curve, QvTessellatedPoint& point) {
  QvgVector2d places[2];
  if (const auto* const intersection = QvCast<QvgIntersectionCurve>(&curve)) {
    std::copy_n(intersection->LastPoint().uv, 2, places);
  } else if (const auto* const edge = QvCast<QvgBBoundary>(&curve)) {
    edge->GetLastPlaces(places[0], places[1]);
  }
  for (int i = 0; i < 2; ++i) point.SetKnownPlace(i, places[i]);
}

static unsigned int stIdentifier(const QvgSurface& surface) {
  const QvSourceForQvg* const source = qvstep_GetSourceAsAdditionalData(surface);
  return source ? source->ValueConst().ModellerData().PersistentId() : 0;
}

int stFindKnownSurface(const QvgCurve* curve, const QvgSurface& surface) {
  const QvgSurface* known[2] = {};
  if (const auto* const intersection = QvCast<QvgIntersectionCurve>(curve)) {
    known[0] = intersection->Surface1();
    known[1] = intersection->Surface2();
  } else if (const auto* const edge = QvCast<QvgBBoundary>(curve)) {
    known[0] = edge->GetBlend();
    known[1] = edge->GetBlend() ? edge->GetBlend()->GetSurface(edge->GetSide()) : nullptr;
  } else {
    return -1;
  }
  const unsigned int identifier = stIdentifier(surface);
  // Identifier 0 means none, so two surfaces without one do not match by it.
  const auto isThis = [&](const QvgSurface* other) {
    return other == &surface ||
           (other && identifier != 0 && stIdentifier(*other) == identifier);
  };
  // Two equal answers give -1. If both known surfaces carry 8, a face with 8 matches twice and a
  // face with 7 not at all, so both have to search.
  const bool isFirst = isThis(known[0]);
  return isFirst == isThis(known[1]) ? -1 : isFirst ? 0 : 1;
}

// ---- Places -------------------------------------------------------------------------------------

static bool stTakeKnownPlace(const QvgSurface& surface, const QvTessellatedPoint& point, int known,
                             double tolerance, QvgVector2d& place) {
  if (known < 0 || !point.HasKnownPlace(known)) return false;
  place = stPlaceOnSurface(surface, point.KnownPlace(known));
  QvgVector3d there;
  // Nothing lies nearer to its curve than that is evaluated.
  return !QvFailed(surface.EvaluatePoint(place, there)) &&
         there.Distance(point.Point3d()) <= std::max(tolerance, 2.0 * QvgMath::TolEvalPt());
}

// A point on a seam has a place on its other side, too.
static void stAddOtherSides(const QvgSurface& surface, QvTStructArray<QvgVector2d>& places) {
  const QvgDomain domain = surface.GetDomain();
  for (int axis = 0; axis < 2; ++axis) {
    const QvgInterval range = domain.Range(axis);
    const double x = places[0][axis], rounding = 1e-9 * range.Length();
    const bool isAtStart = x - range.Min() <= rounding;
    if ((!isAtStart && range.Max() - x > rounding) || !surface.IsClosed(axis == 0)) continue;
    // The count is fixed beforehand because Add lengthens the array. In a corner of a surface
    // closed both ways, u makes two places of one, and v makes four of these.
    for (unsigned int i = 0, count = places.GetSize(); i < count; ++i) {
      QvgVector2d other = places[i];
      other[axis] = isAtStart ? range.Max() : range.Min();
      places.Add(other);
    }
  }
}

enum_QvStatus stFindPlaces(const QvgSurface& surface, const QvTessellatedPoint& point, int known,
                           double tolerance, const QvgVector2d* guess, bool seamCrossing,
                           QvTStructArray<QvgVector2d>& places) {
  QvgVector2d place;
  if (!stTakeKnownPlace(surface, point, known, tolerance, place)) {
    return TessProjectPoint(surface, point.Point3d(), tolerance, guess, seamCrossing, places);
  }
  places.ReSet();
  places.Add(guess ? surface.GetParam()->InNearestTurn(place, *guess) : place);
  stAddOtherSides(surface, places);
  if (guess) {
    // With a guess at u = 6.2 and places at u = 0 and 6.283 with the same v, the squared distances
    // are 38.44 and 0.007, so the second place moves to the front.
    std::iter_swap(places.begin(),
                   std::min_element(places.begin(), places.end(),
                                    [guess](const QvgVector2d& a, const QvgVector2d& b) {
                                      return a.SquareDistance(*guess) < b.SquareDistance(*guess);
                                    }));
  }
  return kStatusOk;
}

bool stPlaceArcAcross(const QvgCurve* curve, const QvgSurface& surface, double tolerance,
                      const QvgVector2d* guess, bool seamCrossing,
                      QvTStructArray<QvTessellatedPoint>& points) {
  // Fewer than three points have none between the ends. After true the slot to ask for is 0,
  // although stFindKnownSurface answers -1 for a circle.
  if (!QvCast<QvgCircle>(curve) || !QvCast<QvgBlendXt>(&surface) || points.GetSize() < 3) {
    return false;
  }
  const QvTessellatedPoint &first = points[0], &last = points.end()[-1];
  const double start = first.Param(), length = last.Param() - start;
  // One that runs round the fillet comes back to where it began.
  if (length == 0.0 || first.Point3d().Distance(last.Point3d()) <= tolerance) return false;
  QvTStructArray<QvgVector2d> places;
  const auto find = [&](const QvTessellatedPoint& point, const QvgVector2d* near) {
    return !QvFailed(TessProjectPoint(surface, point.Point3d(), tolerance, near, seamCrossing,
                                      places)) &&
           places.GetSize() > 0;
  };
  if (!find(first, guess)) return false;
  // A copy, since the next search overwrites `places`; as the guess there, it draws the last point
  // to the same turn.
  const QvgVector2d from = places[0];
  if (!find(last, &from)) return false;
  QvgVector2d way = places[0] - from;
  // Where u stays exactly the same, the fillet finds its contacts but once.
  for (int axis = 0; axis < 2; ++axis) {
    // A smaller difference counts as rounding; with zero, all points get exactly the coordinate of
    // `from`.
    if (std::fabs(way[axis]) < 1e-6 * surface.GetDomain().Diagonal()[axis]) way[axis] = 0.0;
  }
  for (QvTessellatedPoint& point : points) {
    // With parameters from 2 to 6, a point at 3 gets a quarter of the way; from 6 down to 2, the
    // one at 5 does. stTakeKnownPlace still measures each place before it counts.
    point.SetKnownPlace(0, from + way * ((point.Param() - start) / length));
  }
  return true;
}
