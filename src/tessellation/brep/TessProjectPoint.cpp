#include "tessellation/brep/TessProjectPoint.h"

#include "foundation/QvBudget.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "tessellation/brep/TessState.h"

// ---- Places of a point --------------------------------------------------------------------------

// A foot outside the domain was brought to its border by u or v alone.  Where both lead nearly the
// same way, as on an offset beside its own centre of bending, a nearer place lies along the border.
static void stGoAlongBorder(const QvgSurface& surface, const QvgVector3d& point,
                            QvgProjPtOnSurf& foot) {
  constexpr int kMostSteps = 15;
  constexpr double kNearer = 0.99, kShortestPart = 0.1;
  const QvgDomain domain = surface.GetDomain();
  for (const int axis : {0, 1}) {
    const QvgInterval across = domain.Range(axis), along = domain.Range(1 - axis);
    if (foot.uv[axis] != across.Min() && foot.uv[axis] != across.Max()) continue;
    double part = 1.0;  // of a step, which may lead too far where the border bends
    for (int step = 0; step < kMostSteps && part > kShortestPart; ++step) {
      QvgVector3d d[QvgDerivatives::Count(1, 1)], there;
      QvgVector2d uv = foot.uv;
      if (QvFailed(surface.Evaluate(uv, /*order=*/1, QvgMath::TolEvalPt(), /*onExtension=*/false,
                                    d))) {
        return;
      }
      const QvgVector3d& tangent = d[QvgDerivatives::Index(axis, 1 - axis, 1)];
      if (!(tangent.lengthSqr() > 0.0)) break;
      const double way = (point - d[0]).dot(tangent) / tangent.lengthSqr();
      uv[1 - axis] = along.ClosestPoint(uv[1 - axis] + part * way);
      if (!QvFailed(surface.EvaluatePoint(uv, there)) &&
          there.Distance(point) < kNearer * foot.distance) {
        foot.uv = uv;
        foot.distance = there.Distance(point);
      } else {
        part /= 2.0;
      }
    }
  }
}

// Beyond its end an arc goes on, and begins again after a turn: there a point beside its start would
// have its place.
static void stReturnToArc(const QvgSurface& surface, const QvgVector2d& inside, QvgVector2d& uv) {
  const QvgDomain domain = surface.GetDomain();
  for (const int axis : {0, 1}) {
    const double turn = surface.GetParam()->Turn(axis);
    if (turn == 0.0 || domain.Range(axis).ClosestPoint(uv[axis]) == uv[axis]) continue;
    uv[axis] = inside[axis] + std::remainder(uv[axis] - inside[axis], turn);
  }
}

// `distance` is that of the first place.
static enum_QvStatus stProjectPointOnSurfaceUV(const QvgSurface& surface, const QvgVector3d& point,
                                               const QvgVector2d* guess, double tolerance,
                                               QvTStructArray<QvgVector2d>& places,
                                               double& distance) {
  places.ReSet();
  if (!theSearchEffort.Spend(10)) return kStatusSevere;
  QvTStructArray<QvgProjPtOnSurf> feet;
  const auto project = [&](bool onExtension) {
    return !QvFailed(surface.ProjectPoint(point, /*nearestOnly=*/true, nullptr, tolerance,
                                          onExtension, feet)) &&
           feet.GetSize() > 0;
  };
  if (!project(false)) return kStatusSevere;
  // The bounds of an endless plane are numbers too, and a part in the coordinates of a whole plant
  // lies beyond them.
  if (feet[0].distance > tolerance && surface.IsInfinite()) {
    const QvgVector2d inside = feet[0].uv;
    if (!project(true)) return kStatusSevere;
    for (QvgProjPtOnSurf& foot : feet) stReturnToArc(surface, inside, foot.uv);
  }
  unsigned int nearest = 0;
  for (unsigned int i = 0; i < feet.GetSize(); ++i) {
    if (feet[i].distance > 10.0 * tolerance) stGoAlongBorder(surface, point, feet[i]);
    places.Add(guess ? surface.GetParam()->InNearestTurn(feet[i].uv, *guess) : feet[i].uv);
    if (guess && places[i].Distance(*guess) < places[nearest].Distance(*guess)) nearest = i;
  }
  std::swap(places[0], places[nearest]);
  distance = feet[nearest].distance;
  return kStatusOk;
}

enum_QvStatus qvstep_ProjectPoint(const QvgSurface& surface, const QvgVector3d& point,
                                  double tolerance, const QvgVector2d* guess, bool seamCrossing,
                                  QvTStructArray<QvgVector2d>& places) {
  double distance = HUGE_VAL;
  const auto searchEverywhere = [&] {
    return stProjectPointOnSurfaceUV(surface, point, guess, tolerance, places, distance);
  };
  if (!guess) return searchEverywhere();

  QvgProjPtOnSurf foot;
  const auto searchFromGuess = [&](double within) {
    bool found = false;
    return !QvFailed(surface.ProjectPointWithGuess(surface.GetDomain(), point, *guess, within,
                                                   /*withinTolOnly=*/false, /*onExtension=*/false,
                                                   found, foot, seamCrossing)) &&
           found;
  };
  // A rough search may end on the wrong side of a pole.
  if (!searchFromGuess(tolerance) &&
      (!searchFromGuess(10.0 * tolerance) || !(foot.distance <= tolerance))) {
    return searchEverywhere();
  }

  // Far away it may be the wrong foot, and at a pole the search has no direction to follow.
  places.ReSet();
  if (foot.distance > tolerance) {
    bool direction = false, isSingular = false;
    surface.IsSingularity(foot.uv, tolerance, direction, isSingular);
    if (isSingular || foot.distance > 10.0 * tolerance) {
      const enum_QvStatus status = searchEverywhere();
      // Among many feet that may miss the near one, and find another far away.
      if (places.GetSize() > 0 && distance <= 2.0 * foot.distance) return status;
      places.ReSet();
    }
  }
  places.Add(foot.uv);
  return kStatusOk;
}

enum_QvStatus TessProjectPoint(const QvgSurface& surface, const QvgVector3d& point,
                               double tolerance, const QvgVector2d* guess, bool seamCrossing,
                               QvTStructArray<QvgVector2d>& places) {
  if (!QvFailed(qvstep_ProjectPoint(surface, point, tolerance, guess, seamCrossing, places))) {
    return kStatusOk;
  }
  return qvstep_ProjectPoint(surface, point, 10.0 * tolerance, guess, seamCrossing, places);
}

double stToleranceForPoints(const QvTStructArray<QvTessellatedPoint>& points, double tolerance) {
  double step = HUGE_VAL;  // the shortest
  for (unsigned int i = 1; i < points.GetSize(); ++i) {
    const double length = points[i].Point3d().Distance(points[i - 1].Point3d());
    if (length > TessNearest()) step = std::min(step, length);
  }
  return std::min(tolerance, 0.01 * step);
}

void stLeavePole(const QvgSurface& surface, double tolerance, unsigned int i,
                 unsigned int neighbour, QvTStructArray<QvTessellatedPoint>& points) {
  QvgVector2d uv = points[i].Point2d();
  // A tolerance that reaches the neighbour would make a pole of each small rounding, and of a narrow
  // end along which the edge itself runs.
  const double step = points[i].Point3d().Distance(points[neighbour].Point3d());
  if (step > TessNearest()) tolerance = std::min(tolerance, step / 2.0);
  bool isAlongU = false, isPole = false;
  if (QvFailed(surface.IsSingularity(uv, tolerance, isAlongU, isPole)) || !isPole) return;
  const int axis = isAlongU ? 0 : 1;
  uv[axis] = points[neighbour].Point2d()[axis];
  points[i].SetPoint2d(uv);
}

// ---- Tolerances in the parameter plane ----------------------------------------------------------

// At most a hundredth of the face, and not so small that rounding hides it.
static double stCapped(double tolerance, double extent) {
  if (0.01 * extent < tolerance) return 0.01 * extent;
  return tolerance < QvgMath::ZeroTolSqrt() ? 0.001 * extent : tolerance;
}

// From how fast the surface runs at one place of the face.
static double stTolUVFromSpeed(const QvgSurface& surface, double tolerance,
                               const QvgDomain& domain, bool closedU, bool closedV) {
  const QvgVector2d size = domain.Diagonal();
  const bool alongU = closedU && !closedV, alongV = closedV && !closedU;
  QvgVector2d place = domain.Min();
  if (alongU) place.y += size.y / 2.0;
  if (alongV) place.x += size.x / 2.0;
  QvgVector3d d[4];
  surface.Evaluate(place, 1, TessCurrentGranularity(), /*onExtension=*/false, d);
  const QvgVector3d du = d[QvgDerivatives::Index(1, 0, 1)], dv = d[QvgDerivatives::Index(0, 1, 1)];
  if (alongU || alongV) {
    const double speed = (alongU ? du : dv).length(), extent = alongU ? size.x : size.y;
    return stCapped(speed == 0.0 ? 0.01 * extent : tolerance / speed, extent);
  }
  const double speed = ((du + dv) / 2.0).length();
  return stCapped(speed == 0.0 ? tolerance : tolerance / speed, std::min(size.x, size.y));
}

// A length of 1 on a round surface, as a part of a turn.
static double stPartOfTurn(const QvgSurface& surface) {
  if (const auto* cylinder = QvCast<QvgCylinder>(&surface)) {
    return 1.0 / std::fabs(cylinder->Radius());
  }
  if (const auto* torus = QvCast<QvgTorus>(&surface)) {
    const double minor = std::fabs(torus->MinorRadius());
    const double middle = std::fabs(torus->MajorRadius()) + minor / 2.0;
    return 1.0 / (QvgMath::Pi2() * std::max(minor, middle));
  }
  return 1.0;
}

double EvaluateTolUVWithTol3d(const QvgSurface& surface, double tolerance, const QvgDomain& domain,
                              bool closedU, bool closedV) {
  if (TessFromPrc()) return stTolUVFromSpeed(surface, tolerance, domain, closedU, closedV);
  const QvgVector2d whole = surface.GetDomain().Diagonal();
  if (closedU || closedV) {
    const double extent = !closedV ? whole.x : !closedU ? whole.y : std::min(whole.x, whole.y);
    return extent * tolerance * stPartOfTurn(surface);
  }
  const QvgVector2d face = domain.Diagonal();
  const int narrow = std::fabs(face.x) < std::fabs(face.y) ? 0 : 1;
  const double extent = std::fabs(face[narrow]);
  return (whole[narrow] <= extent ? extent / whole[narrow] : extent) * tolerance;
}

double EvaluateTolUVWithTol3d(const QvgSurface& surface, double tolerance, const QvgDomain& domain,
                              bool closedU, bool closedV, QvgVector2d& tolUV) {
  const bool isRound = surface.IsKindOf(kTypeGeomCylinder) || surface.IsKindOf(kTypeGeomTorus);
  if (TessFromPrc() || isRound || closedU != closedV) {
    const double both = isRound
                            ? EvaluateTolUVWithTol3d(surface, tolerance, domain, closedU, closedV)
                            : stTolUVFromSpeed(surface, tolerance, domain, closedU, closedV);
    tolUV.set(both, both);
    return both;
  }
  QvgVector3d d[4];
  surface.Evaluate(domain.Min(), 1, TessCurrentGranularity(), /*onExtension=*/false, d);
  const double speeds[] = {d[QvgDerivatives::Index(1, 0, 1)].length(),
                           d[QvgDerivatives::Index(0, 1, 1)].length()};
  const QvgVector2d size = domain.Diagonal();
  for (int axis = 0; axis < 2; ++axis) {
    const double wanted = speeds[axis] == 0.0 ? 0.01 * size[axis] : tolerance / speeds[axis];
    tolUV[axis] = stCapped(wanted, size[axis]);
  }
  return (tolUV.x + tolUV.y) / 2.0;
}
