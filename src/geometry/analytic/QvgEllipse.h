#pragma once

#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgShapeKind.h"

/// An ellipse or an arc of one, given by its two radii, of which either may be the longer one.
///
///     QvgEllipse* ellipse = nullptr;   // the caller owns it
///     if (QvFailed(QvgEllipse::CreateRad(placement, 3.0, 1.0, ellipse))) ...
///
/// Its canonical shape is (r1 cos s, r2 sin s, 0), with s in radians.  t is in degrees when made by
/// CreateDeg.  Radii are not checked: 0 gives a segment or a point, a negative one a mirrored s.
class QvgEllipse : public QvgShapeKind<QvgEllipse, QvgCurve, kTypeGeomEllipse> {
 public:
  /// Without transform, parameterisation and radii; readers fill them in.
  QvgEllipse() = default;
  /// `interval` is in radians; `dim` is 3, or 2 in the parameter plane of a surface.
  QvgEllipse(const QvgVector3d& origin, const QvgVector3d& xDirection,
             const QvgVector3d& yDirection, const QvgInterval& interval, double radius1,
             double radius2, unsigned int dim);

  /// A whole turn in the XY plane of the placement; r1 lies along X.
  static enum_QvStatus CreateRad(const QvgAxis2Placement& placement, double radius1,
                                 double radius2, QvgEllipse*& out);
  static enum_QvStatus CreateDeg(const QvgAxis2Placement& placement, double radius1,
                                 double radius2, QvgEllipse*& out);

  enum_QvStatus GetData(QvgAxis2Placement& placement, double& radius1, double& radius2,
                        QvgVector3d& scale) const;
  void SetRadii(double radius1, double radius2);
  /// The ends in degrees, whatever t is in.
  double GetStartAngleDeg() const;
  double GetEndAngleDeg() const;

  // See QvgCurve.  Derivatives up to the third; more answer 20.
  enum_QvStatus AnalyticEvaluatePoint(double s, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  enum_QvStatus AnalyticEvaluate(double s, unsigned int order, bool side, double tol,
                                 bool onExtension, QvgVector3d* out) const override;
  enum_QvStatus AnalyticBoundingBox(const QvgInterval& interval,
                                    QvgOrientedBox& box) const override;
  // See QvgCurve.  With `closestOnly` the answer already lies on the arc, be it one of its ends.
  enum_QvStatus AnalyticPointSolve(bool closestOnly, const QvgVector3d& point, double tol,
                                   bool onExtension, QvTArray<double>& solutions,
                                   const double* distance, const double* limit) const override;
  // See QvgCurve.  Exact, with weights, unless the settings ask for something else.  It runs round
  // with another speed: compare shapes, not parameters.
  enum_QvStatus MakeAnalyticNurb(const QvgInterval& interval, const QvgApproxParameters& settings,
                                 double& error, QvgBSplineCurve*& out) const override;
  enum_QvStatus AnalyticScaleCanonique(double scale) override;
  /// Answers -1 for more than one turn.
  enum_QvStatus AnalyticExtendTo(const QvgInterval& interval) override;

 protected:
  double m_radius1 = 0.0;
  double m_radius2 = 0.0;
};
