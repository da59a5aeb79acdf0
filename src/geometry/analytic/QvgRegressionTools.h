#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvgVector.h"

/// Finds the simple shape on which points lie, but for small errors of their own.
///
///     QvgVector3d point, direction;
///     double deviation = 0.0;
///     QV_RETURN_IF_FAILED(
///         QvgRegressionTools::LinearRegression(points, point, direction, &deviation));
///     if (deviation > tol) ...   // no line
///
/// A shape is answered however badly it fits: the last argument, which may be null, tells the
/// largest distance of a point from it.  Directions have unit length.
class QvgRegressionTools {
 public:
  /// The plane through the centre of the points.  The first three run counterclockwise about its
  /// normal.  False, with nothing written, when they are fewer than three or lie on one line.
  static bool PlanarRegression(const QvTStructArray<QvgVector3d>& points, QvgVector3d& point,
                               QvgVector3d& normal, double* maxDistance = nullptr);

  /// The line through the centre of the points, from the first one towards the last.  Answers 20
  /// for fewer than two points, and -1 when all are one; the results are then zero.
  static enum_QvStatus LinearRegression(const QvTStructArray<QvgVector3d>& points,
                                        QvgVector3d& point, QvgVector3d& direction,
                                        double* maxDistance = nullptr);

  /// False where there is no plane, or the circle would be a point.
  static bool CircularRegression(const QvTStructArray<QvgVector3d>& points, QvgVector3d& center,
                                 QvgVector3d& normal, double& radius,
                                 double* maxDeviation = nullptr);
};
