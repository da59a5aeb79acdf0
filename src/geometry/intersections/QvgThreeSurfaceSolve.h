#pragma once

#include <cfloat>

#include "geometry/intersections/QvgChartPoint.h"

class QvgSurface;

/// The point that two surfaces share with a plane.  All three may meet in several points: the
/// search takes the one to which its start leads.
struct QvgThreeSurfaces {
  const QvgSurface* surfaces[2] = {};
  /// The plane, by a point near the wanted one and its unit normal.
  QvgVector3d planePoint, planeNormal;
  /// Points farther than this from `planePoint` belong to another branch, and don't count.
  double reach = DBL_MAX;
  /// The chart point before the wanted one, if the next one is known too, and how far lies between.
  const QvgChartPoint* segment = nullptr;
  double ratio = 0.0;
  /// How far apart the surfaces may be where they touch.
  double gap = 1e-6;

  /// Where in the plane the point should be.  This decides where the surfaces touch, since rounding
  /// would choose among all places that are near both, and between several where they cross.
  QvgVector3d Expected() const {
    return segment ? segment->GuessPointTo(segment[1], ratio) : planePoint;
  }
};

/// The sine of the angle between two surfaces below which they touch.  Where they cross is known a
/// hundred times worse then than they are.
constexpr double kTouchingSine = 1e-2;

struct QvgThreeSurfacePoint {
  QvgVector3d point;
  QvgVector2d uv[2];    // on either surface
  QvgVector3d tangent;  // N1 x N2 of the two unit normals; see QvgUnitNormal

  bool Touches() const { return tangent.lengthSqr() < kTouchingSine * kTouchingSine; }
};

/// Searches from `found.point` and `found.uv`.  All three surfaces come within `tolerance` of the
/// point, or as near as numbers of its size allow; where two touch, or rounding ends the search, it
/// may be 1e-6 off, or half the gap.  When it fails, `found` is as it was.
enum_QvStatus QvgSolveThreeSurfaces(const QvgThreeSurfaces& what, double tolerance,
                                    QvgThreeSurfacePoint& found);

/// Where a search has failed: looks for a better start on a line through `planePoint`, which lies
/// in the plane across both surfaces and reaches as far as `halfWidth` either way.  Where the
/// surfaces don't cross there, `start` stays.
enum_QvStatus QvgScanAcross(const QvgThreeSurfaces& what, double halfWidth,
                            QvgThreeSurfacePoint& start);

/// Su x Sv as a unit vector, or where it vanishes the surface's own normal.  `derivatives`, if
/// given, are those of order 1 at `uv`.
enum_QvStatus QvgUnitNormal(const QvgSurface& surface, const QvgVector2d& uv, double tolerance,
                            QvgVector3d& normal, const QvgVector3d* derivatives = nullptr);
