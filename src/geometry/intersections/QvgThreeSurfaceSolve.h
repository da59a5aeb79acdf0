#pragma once

#include <cfloat>

#include "foundation/QvgVector.h"

class QvgSurface;

/// The point that two surfaces share with a plane.  All three may meet in several points: the
/// search takes the one to which its start leads.
struct QvgThreeSurfaces {
  const QvgSurface* surfaces[2] = {};
  /// The plane, by a point near the wanted one and its unit normal.
  QvgVector3d planePoint, planeNormal;
  /// Points farther than this from `planePoint` belong to another branch, and don't count.
  double reach = DBL_MAX;
  /// Where the surfaces touch they share more than a point: there it is the one nearest to this
  /// line.
  QvgVector3d linePoint, lineDirection;
};

struct QvgThreeSurfacePoint {
  QvgVector3d point;
  QvgVector2d uv[2];    // on either surface
  QvgVector3d tangent;  // N1 x N2 of the two unit normals; see QvgUnitNormal
};

/// Searches from `found.point` and `found.uv`.  All three surfaces come within `tolerance` of the
/// point, or as near as numbers of its size allow.  When it fails, `found` is as it was.
enum_QvStatus QvgSolveThreeSurfaces(const QvgThreeSurfaces& what, double tolerance,
                                    QvgThreeSurfacePoint& found);

/// Where a search has failed: looks for a better start on a line through `planePoint`, which lies
/// in the plane across both surfaces and reaches as far as `halfWidth` either way.  Of several
/// places where the surfaces cross, the one nearest to `reference` counts.  Without any, `start`
/// stays.
enum_QvStatus QvgScanAcross(const QvgThreeSurfaces& what, double halfWidth,
                            const QvgVector3d& reference, QvgThreeSurfacePoint& start);

/// Su x Sv as a unit vector, or where it vanishes the surface's own normal.  `derivatives`, if
/// given, are those of order 1 at `uv`.
enum_QvStatus QvgUnitNormal(const QvgSurface& surface, const QvgVector2d& uv, double tolerance,
                            QvgVector3d& normal, const QvgVector3d* derivatives = nullptr);
