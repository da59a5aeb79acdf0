#pragma once

#include <vector>

#include "foundation/QvArrays.h"
#include "geometry/core/QvgAxis2Placement.h"
#include "geometry/shape/QvgCurve.h"

/// Finds out whether a curve of any kind is a straight line or an arc, by points along it.
///
///     QvgVector3d origin, direction;
///     if (XKGeomUtils::IsLine(curve, tol, 50, /*fromPrc=*/false, origin, direction)) ...
///
/// With `fromPrc` only curves of these very kinds count: whoever wrote the file had looked.  A
/// curve that cannot be evaluated is neither.
class XKGeomUtils {
 public:
  /// The places where the curve may bend sharply, and some between each two of them: a detail can
  /// hide from even steps, but not from these.  None for a smooth curve.
  static std::vector<double> FindPlacesOfPieces(const QvgCurve& curve, const QvgInterval& range);
  /// Whether `count` points along the curve, and all its pieces, lie within `tol` of the segment
  /// from its start to its end.
  static bool IsLine(const QvgCurve& curve, double tol, unsigned int count, bool fromPrc,
                     QvgVector3d& origin, QvgVector3d& direction);
  /// Whether the curve lies within `tol` of the circle that its centres of curvature suggest.  The
  /// placement has its origin in the middle, X points to the start, and the curve turns about Z.
  ///
  /// Careful: a circle that fits badly is left in `placement` and `radius`, and is of use too.
  /// `filterOutliers` leaves out points whose curvature is unlike that of all others.  `points`, if
  /// given, gets all that have a curvature.
  static bool IsCircle(const QvgCurve& curve, double tol, unsigned int count, bool fromPrc,
                       QvgAxis2Placement& placement, double& radius, bool filterOutliers,
                       QvTStructArray<QvgVector3d>* points = nullptr);
  /// Whether count + 1 points of `a`, its ends among them, and all its pieces lie within `tol` of
  /// `b`, and the directions there differ by no more, where they are asked for.
  static bool CompareTwoCurves(unsigned int count, bool firstDerivatives, bool secondDerivatives,
                               double tol, const QvgCurve& a, const QvgCurve& b);
  /// The line through the points, from the first one towards the last.  Where they tell none, it
  /// leads through their middle.
  static void LinearRegression(const QvTStructArray<QvgVector3d>& points, QvgVector3d& origin,
                               QvgVector3d& direction, double* maxDeviation = nullptr);
};
