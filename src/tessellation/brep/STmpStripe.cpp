#include "tessellation/brep/STmpStripe.h"

#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgSurface.h"
#include "tessellation/brep/EdgePlaces.h"
#include "tessellation/brep/TessProjectPoint.h"

static QvgVector2d stToFloats(const QvgVector2d& uv) { return QvPoint2dTess(uv); }

SurfaceSeams::SurfaceSeams(const QvgSurface& s, bool closedU, bool closedV)
    : surface(s),
      isClosed{closedU, closedV},
      domain(stToFloats(s.GetDomain().Min()), stToFloats(s.GetDomain().Max())) {}

static bool stIsNearDomainBorder(const QvgVector2d& uv, const QvgDomain& domain, double tolerance) {
  for (int axis = 0; axis < 2; ++axis) {
    if (std::fabs(uv[axis] - domain.Min()[axis]) < tolerance ||
        std::fabs(uv[axis] - domain.Max()[axis]) < tolerance) {
      return true;
    }
  }
  return false;
}

// Of places equally near, the first.
static QvgVector2d stNearestUV(const QvgVector2d& reference,
                               const QvTStructArray<QvgVector2d>& places) {
  const QvgVector2d* nearest = &places[0];
  for (const QvgVector2d& place : places) {
    if (place.SquareDistance(reference) < nearest->SquareDistance(reference)) nearest = &place;
  }
  return *nearest;
}

static double stFartherBound(double x, const QvgInterval& range) {
  return std::fabs(x - range.Max()) > std::fabs(x - range.Min()) ? range.Min() : range.Max();
}

static bool stIsNearbySeam(const SurfaceSeams& seams, int axis, const QvgVector2d& uv,
                           double tolerance) {
  QvgVector2d onSeam = uv;
  onSeam[axis] = stFartherBound(uv[axis], seams.domain.Range(axis));
  QvgVector3d point, seam;
  return seams.isClosed[axis] && !QvFailed(seams.surface.EvaluatePoint(uv, point)) &&
         !QvFailed(seams.surface.EvaluatePoint(onSeam, seam)) && point.Distance(seam) < tolerance;
}

namespace {

struct Projection {
  const SurfaceSeams& seams;
  double tolerance;
  double seamTolerance;
  int known;  // which of the places that the points know lie on the surface
  QvTStructArray<QvgVector2d> places;  // of the last point

  enum_QvStatus Project(const QvTessellatedPoint& point, const QvgVector2d* guess) {
    // Among several turns the line may have begun in any, and reach beyond the last one.  In the
    // middle of the domain a search has room on both sides, and the place goes back to its turn.
    const QvgParam2d& turns = *seams.surface.GetParam();
    const QvgVector2d near =
        guess ? turns.InNearestTurn(*guess, seams.domain.PointAt(0.5, 0.5)) : QvgVector2d();
    QV_RETURN_IF_FAILED(stFindPlaces(seams.surface, point, known, tolerance,
                                     guess ? &near : nullptr, /*seamCrossing=*/false, places));
    for (QvgVector2d& uv : places) {
      if (guess) uv = turns.InNearestTurn(uv, *guess);
    }
    return places.GetSize() != 0 ? kStatusOk : QvReported(kStatusSevere);
  }
  // A place on a seam that is more than half a turn away from `reference` moves to the other end.
  QvgVector2d OnSideOf(const QvgVector2d& reference, const QvgVector2d& uv) const {
    QvgVector2d moved = uv;
    for (int axis = 0; axis < 2; ++axis) {
      const QvgInterval range = seams.domain.Range(axis);
      if (std::fabs(uv[axis] - reference[axis]) > range.Length() / 2.0 &&
          stIsNearbySeam(seams, axis, uv, seamTolerance)) {
        moved[axis] = stFartherBound(reference[axis], range);
      }
    }
    return moved;
  }
  // The place of a point next to one whose place is known.
  enum_QvStatus Follow(const QvgVector2d& guess, const QvgVector2d& reference,
                       QvTessellatedPoint& point) {
    QV_RETURN_IF_FAILED(Project(point, &guess));
    point.SetPoint2d(OnSideOf(reference, stNearestUV(reference, places)));
    return kStatusOk;
  }
};

}  // namespace

enum_QvStatus STmpStripe::Calculate2d(const QvgVector2d* start, const SurfaceSeams& seams,
                                      double projectionTolerance, double seamTolerance) {
  Projection projection{seams, stToleranceForPoints(points, projectionTolerance), seamTolerance,
                        stFindKnownSurface(curve, seams.surface), {}};
  if (stPlaceArcAcross(curve, seams.surface, projection.tolerance, start, /*seamCrossing=*/false,
                       points)) {
    projection.known = 0;
  }
  QvgVector2d guess;
  const QvgVector2d* known = nullptr;
  if (start) known = &(guess = *start);

  // Both ends of a straight edge may lie on seams: its middle shows the side.
  const bool isStraight = points.GetSize() == 2;
  if (isStraight) {
    QV_RETURN_IF_FAILED(
        projection.Project({0.0, (points[0].Point3d() + points[1].Point3d()) * 0.5}, nullptr));
    guess = known ? projection.OnSideOf(guess, stNearestUV(guess, projection.places))
                  : projection.places[0];
    known = &guess;
  }

  QV_RETURN_IF_FAILED(projection.Project(points[0], known));
  const QvgVector2d first = projection.places.GetSize() == 1
                                ? projection.places[0]
                                : stNearestUV(points[1].Point2d(), projection.places);
  const bool isFirstOnBorder =
      stIsNearDomainBorder(first, seams.surface.GetDomain(), 2.0 * projectionTolerance);
  points[0].SetPoint2d(first);
  if (!isStraight) guess = first;

  QvgVector2d step(0.0, 0.0);
  for (unsigned int i = 1; i < points.GetSize(); ++i) {
    const QvgVector2d previous = guess;
    guess = guess + step;
    QV_RETURN_IF_FAILED(projection.Follow(guess, guess, points[i]));
    guess = points[i].Point2d();
    step = (guess - previous) * 0.1;
  }

  // Where the walk began, nothing told the sides of a seam apart; now the second point does.
  if (isFirstOnBorder) {
    const QvgVector2d second = points[1].Point2d();
    QV_RETURN_IF_FAILED(projection.Follow(second - step * 0.5, second, points[0]));
  }
  const unsigned int last = points.GetSize() - 1;
  stLeavePole(seams.surface, projectionTolerance, 0, 1, points);
  stLeavePole(seams.surface, projectionTolerance, last, last - 1, points);
  return kStatusOk;
}

enum_QvStatus STmpStripe::Calculate2dSecure(const SurfaceSeams& seams, double projectionTolerance,
                                            double seamTolerance) {
  Projection projection{seams, stToleranceForPoints(points, projectionTolerance), seamTolerance,
                        stFindKnownSurface(curve, seams.surface), {}};
  const int count = static_cast<int>(points.GetSize()), middle = count / 2;
  if (QvFailed(projection.Project(points[middle], nullptr))) return kStatusSevere;
  const QvTStructArray<QvgVector2d>& places = projection.places;
  if ((places.GetSize() > 1 && places[0].Distance(places[1]) > seamTolerance) ||
      stIsNearbySeam(seams, 0, places[0], seamTolerance) ||
      stIsNearbySeam(seams, 1, places[0], seamTolerance)) {
    return kStatusSevere;
  }
  points[middle].SetPoint2d(stToFloats(places[0]));
  for (const int step : {-1, 1}) {
    for (int i = middle + step; i >= 0 && i < count; i += step) {
      const QvgVector2d neighbour = points[i - step].Point2d();
      QV_RETURN_IF_FAILED(projection.Follow(neighbour, neighbour, points[i]));
    }
  }
  return kStatusOk;
}
