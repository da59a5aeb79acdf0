/*
 * Computes where a loop passes a seam and carries a point added on an edge over to the
 * neighbouring face. A crossing is found on the straight way in the parameter plane first, and on
 * a sphere it is moved if that strays too far from the chord in space. For the neighbour, the
 * stripe's matching piece is searched by distance, and the point's place there is interpolated and
 * then refined by projection. The functions keep no state between calls.
 */
#include "tessellation/brep/SeamPoints.h"

#include "geometry/analytic/QvgCircle.h"
#include "geometry/shape/QvgGeom.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/shape/QvgSurface.h"
#include "tessellation/data/QvStripe.h"

// Near a pole the straight way in the parameter plane runs far from that in space.  The point is
// then where the way in space meets the plane of the seam, brought onto the seam.
static void stCorrectOnSphere(const QvgSurface& sphere, const QvgVector2d& from,
                              const QvgVector2d& to, double chordHeight, SeamCrossing& crossing) {
  const int axis = crossing.axis;
  QvgVector3d seam, a, b;
  double t = 0.0;
  if (QvFailed(sphere.EvaluatePoint(crossing.place, seam)) ||
      QvFailed(sphere.EvaluatePoint(from, a)) || QvFailed(sphere.EvaluatePoint(to, b)) ||
      QvFailed(QvgGeomClosestPoint_LinePoint(a, b - a, seam, t))) {
    return;
  }
  // Beyond one of the ends the outline would turn back.
  if (t >= 0.0 && t <= 1.0 && seam.Distance(a + t * (b - a)) <= chordHeight) return;
  QvPtr<QvgCurve> line;
  // The seam is the line of constant u or v through the place. Whatever fails from here on leaves
  // the crossing as the parameter plane gave it.
  if (QvFailed(sphere.CreateIso(crossing.place[axis], QvgMath::ZeroTolSqrt(), /*isU=*/axis == 0,
                                QvOut(line)))) {
    return;
  }
  const auto* const circle = QvCast<QvgCircle>(line.Value());
  if (!circle) return;
  const QvgTransform& placement = circle->GetTransform();
  if (QvFailed(QvgGeomIntersect_LinePlane(a, b - a, placement.GetLocation(),
                                          placement.GetDirection(), t)) ||
      !(t > 0.0 && t < 1.0)) {
    return;
  }
  QvTStructArray<QvgProjPtOnCrv> feet;
  if (QvFailed(circle->ProjectPoint(circle->GetInterval(), a + t * (b - a), /*closestOnly=*/true,
                                    nullptr, QvgMath::TolEvalPt(), /*onExtension=*/false, feet)) ||
      feet.GetSize() == 0) {
    return;
  }
  // Only the coordinate along the seam changes, so the place stays exactly on the bound; t now
  // measures the chord in space.
  crossing.place[1 - axis] = feet[0].parameter;
  crossing.t = t;
}

enum_QvStatus stFindPointOnSeam(const QvgSurface& surface, const QvgDomain& domain,
                                const bool closed[2], const QvgVector2d& from,
                                const QvgVector2d& to, const double* chordHeight,
                                SeamCrossing& crossing) {
  const int axis = crossing.axis, other = 1 - axis;
  const QvgInterval range = domain.Range(axis), otherRange = domain.Range(other);
  // Seen from the first point, the second one lies beyond the seam; maybe beyond the other one too.
  QvgVector2d way = to - from;
  // With a range from 0 to 10, going from 9 to 1 over the maximum gives -8 + 10 = 2, so the seam
  // lies at t = (10 - 9) / 2 = 0.5.
  way[axis] += crossing.overMaximum ? range.Length() : -range.Length();
  // Takes the shorter way round: with a length of 10, a step of 8 becomes -2.
  if (closed[other]) way[other] = std::remainder(way[other], otherRange.Length());

  const double farthest = std::max({std::fabs(from.x), std::fabs(from.y), std::fabs(to.x),
                                    std::fabs(to.y)});
  // The relative part takes over above about 4; at 1000 it allows some 0.00024.
  const double tolerance = std::max(1e-6, 0x1p-22 * farthest);  // coordinates are floats
  const double bound = crossing.overMaximum ? range.Max() : range.Min();
  const double toSeam = bound - from[axis];
  const double t = std::fabs(way[axis]) > QvgMath::ZeroTol() ? toSeam / way[axis] : 0.0;
  crossing.t = std::min(std::max(t, 0.0), 1.0);
  crossing.place = from + crossing.t * way;
  // As t was held between 0 and 1, a seam that is not on the way leaves the place short of the
  // bound. The negated comparison also rejects NaN.
  if (!(std::fabs(crossing.place[axis] - bound) <= tolerance)) return kStatusSevere;
  crossing.place[axis] = bound;

  const double inside = otherRange.ClosestPoint(crossing.place[other]);
  if (!closed[other] && !(std::fabs(inside - crossing.place[other]) <= tolerance)) {
    return kStatusSevere;
  }
  // In a closed direction the place may have run past the other seam too, and is then held at that
  // bound without an error.
  crossing.place[other] = inside;
  if (chordHeight && surface.IsKindOf(kTypeGeomSphere)) {
    stCorrectOnSphere(surface, from, to, *chordHeight, crossing);
  }
  return kStatusOk;
}

QvgVector2d stPlaceBetween(const QvgSurface& surface, const QvgVector2d& from,
                           const QvgVector2d& to, double t, const QvgVector3d& point,
                           double tolerance) {
  QvgVector2d uv = from + t * (to - from);
  QvgProjPtOnSurf foot;
  bool found = false;
  const QvgDomain domain = surface.GetDomain();
  // The bounds of an endless plane say nothing.
  const bool onExtension = surface.IsInfinite();
  if (!QvFailed(surface.ProjectPointWithGuess(domain, point, uv, tolerance,
                                              /*withinTolOnly=*/false, onExtension, found, foot,
                                              /*seamCrossing=*/true)) &&
      found) {
    // The foot may lie on the far side of a seam. With a period of 10, a guess of 9.9 and a foot
    // at 0.1, the step of -9.8 becomes 0.2 and the result 10.1: outside the domain, but next to
    // its neighbours.
    for (int axis = 0; axis < 2; ++axis) {
      const double period = domain.Diagonal()[axis], step = foot.uv[axis] - uv[axis];
      const bool wraps = period > 0.0 && surface.IsPeriodic(/*inU=*/axis == 0);
      uv[axis] += wraps ? std::remainder(step, period) : step;
    }
  }
  return uv;
}

void stInsertSeamPointInStripe(int added, int before, int after, const QvPoolOfPoints& pool,
                               double tolerance, const QvgSurface& surface, QvStripe& stripe) {
  // The piece between the two points, whichever way the stripe runs.
  const QvgVector3d a = pool.Point3d(before), b = pool.Point3d(after), point = pool.Point3d(added);
  // Both ends count together: the sum of their squared distances must be below the squared
  // tolerance, and the closest piece wins.
  double nearest = tolerance * tolerance;
  unsigned int place = 0;
  bool isForward = true;
  for (unsigned int i = 1; i < stripe.GetNumberOfPoints(); ++i) {
    const QvgVector3d p = pool.Point3d(stripe.GetRealIndexInPool(i - 1));
    const QvgVector3d q = pool.Point3d(stripe.GetRealIndexInPool(i));
    for (const bool forward : {true, false}) {
      const double distance = p.SquareDistance(forward ? a : b) + q.SquareDistance(forward ? b : a);
      if (!(distance < nearest)) continue;
      nearest = distance;
      place = i;
      isForward = forward;
    }
  }
  double t = 0.0;
  // Place 0 means that no piece matched, since a match is numbered by its second point; the stripe
  // then stays as it is.
  if (place == 0 || QvFailed(QvgGeomClosestPoint_LinePoint(a, b - a, point, t))) return;
  const QvgVector2d from = stripe.Points2d()[place - 1], to = stripe.Points2d()[place];
  // The fraction t counts from `before`. On a stripe that runs the other way 0.25 becomes 0.75.
  const QvgVector2d uv =
      stPlaceBetween(surface, from, to, isForward ? t : 1.0 - t, point, tolerance);
  // Inserting the pool index itself, not a copy of the point, makes both faces share it along
  // their edge.
  stripe.InsertPointAt(place, added, QvPoint2dTess(uv));
}
