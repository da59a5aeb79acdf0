#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvgVector.h"

class QvgInterval;
class QvgSurface;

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

  /// The same for points that follow each other along an arc, counterclockwise about `normal`.
  /// `range` is [0, its angle] in degrees, from the first point to the last: 360 where they meet.
  static bool CircularRegressionTrimmed(const QvTStructArray<QvgVector3d>& points,
                                        QvgVector3d& center, QvgVector3d& normal, double& radius,
                                        QvgInterval& range, double* maxDeviation = nullptr);

  // --- Surfaces, in QvgRegressionToolsSurfaces.cpp ----------------------------------------------
  // These search from several starts, so that a small piece may stay unknown; about half a turn is
  // enough.  They answer 20 for fewer than 7 points (a cylinder) or 8, and -1 when no start serves.
  // Careful: `maxResidual` tells how far points lie outside, and nothing of those inside.

  static enum_QvStatus CylindricalRegression(const QvTStructArray<QvgVector3d>& points,
                                             QvgVector3d& center, QvgVector3d& axis, double& radius,
                                             double* maxResidual = nullptr);
  /// The cone narrows along its axis.  `angle`, in radians, is the one between the two, and
  /// `offset` the distance of the centre from the surface: the radius there is offset / cos(angle).
  static enum_QvStatus ConeRegression(const QvTStructArray<QvgVector3d>& points,
                                      QvgVector3d& center, QvgVector3d& axis, double& offset,
                                      double& angle, double* maxResidual = nullptr);
  /// A sphere is a torus with a major radius of about 0, perhaps a little below.
  static enum_QvStatus TorusRegression(const QvTStructArray<QvgVector3d>& points,
                                       QvgVector3d& center, QvgVector3d& axis, double& majorRadius,
                                       double& minorRadius, double* maxResidual = nullptr);

  /// The first of plane, cylinder, cone, torus and sphere that has all points nearer than
  /// `tolerance`: a new surface without ends.  Null when there is none.
  static enum_QvStatus SurfaceRegression(const QvTStructArray<QvgVector3d>& points,
                                         double tolerance, QvgSurface*& surface);
  /// Whether all points are that near to the surface.
  static bool IsNearAll(const QvTStructArray<QvgVector3d>& points, double tolerance,
                        const QvgSurface& surface);
};
