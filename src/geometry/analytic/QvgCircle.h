#pragma once

#include "geometry/analytic/QvgEllipse.h"

/// A circle or an arc of one: an ellipse with equal radii.
///
///     QvgCircle* circle = nullptr;   // the caller owns it
///     if (QvFailed(QvgCircle::CreateRad(placement, 5.0, circle))) ...
class QvgCircle : public QvgShapeKind<QvgCircle, QvgEllipse, kTypeGeomCircle> {
 public:
  /// See QvgEllipse.
  QvgCircle() = default;
  QvgCircle(const QvgVector3d& origin, const QvgVector3d& xDirection,
            const QvgVector3d& yDirection, const QvgInterval& interval, double radius,
            unsigned int dim)
      : QvgShapeKind(origin, xDirection, yDirection, interval, radius, radius, dim) {}

  /// A whole turn in the XY plane of the placement, with t in radians or degrees.
  static enum_QvStatus CreateRad(const QvgAxis2Placement& placement, double radius,
                                 QvgCircle*& out);
  static enum_QvStatus CreateDeg(const QvgAxis2Placement& placement, double radius,
                                 QvgCircle*& out);

  enum_QvStatus GetData(QvgAxis2Placement& placement, double& radius, QvgVector3d& scale) const;

  // See QvgCurve.  The nearest point, and without `closestOnly` also the one opposite to it.
  enum_QvStatus AnalyticPointSolve(bool closestOnly, const QvgVector3d& point, double tol,
                                   bool onExtension, QvTArray<double>& solutions,
                                   const double* distance, const double* limit) const override;
};
