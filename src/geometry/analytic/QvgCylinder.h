#pragma once

#include "geometry/analytic/QvgSurfOfRevolution.h"

/// A cylinder: u is the angle, v the height.  Angles are in degrees when made by Create, in radians
/// when made by CreateRad.  It has no ends: v runs over [-12345, 12345] until somebody trims it.
///
///     QvPtr<QvgCylinder> hole;
///     QV_RETURN_IF_FAILED(QvgCylinder::Create(placement, 2.0, QvOut(hole)));
///
/// Nobody checks the radius.  With a negative one every point lies opposite to where its angle
/// says; normals point away from the axis along the angle all the same.
class QvgCylinder
    : public QvgShapeKind<QvgCylinder, QvgSurfOfRevolution, kTypeGeomCylinder> {
 public:
  /// Radius 0 and no parameters, for a reader to fill.
  QvgCylinder() = default;
  QvgCylinder(const QvgAxis2Placement& placement, double radius);
  static enum_QvStatus Create(const QvgAxis2Placement& placement, double radius, QvgCylinder*& out);
  static enum_QvStatus CreateRad(const QvgAxis2Placement& placement, double radius,
                                 QvgCylinder*& out);

  /// In the simple frame: in the model the scale comes on top.
  double Radius() const { return m_radius; }
  void SetRadius(double radius) { m_radius = radius, SetGenCurve(nullptr); }
  enum_QvStatus GetData(QvgAxis2Placement& placement, double& radius, QvgVector3d& scale) const;

  /// The solutions of AnalyticPointSolve for any cylinder about the z axis.
  static void SolveOnCylinder(double radius, const QvgPeriodicParam1d& mapping, bool nearestOnly,
                              const QvgVector3d& apoint, double tol,
                              QvTStructArray<QvgVector2d>& solutions);

  // See QvgSurfOfRevolution and QvgSurface.  A cylinder needs no search.
  enum_QvStatus DropPointPerpendicularToAxis(const QvgVector3d& point,
                                             QvgVector2d& uv) const override;
  enum_QvStatus CreateOffset(const double& distance, QvgSurface*& out) const override;
  bool DoIterativeLocalPointSolve() const override { return false; }
  enum_QvStatus AnalyticEvaluatePoint(const QvgVector2d& auv, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  enum_QvStatus AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool uSide,
                                 bool vSide, bool third, double tol, bool onExtension,
                                 QvgVector3d* out) const override;
  using QvgSurface::AnalyticEvaluate;
  enum_QvStatus AnalyticEvaluateNormal(const QvgVector2d& auv, bool uSide, bool vSide, double tol,
                                       bool onExtension, QvgVector3d& normal) const override;
  enum_QvStatus AnalyticPointSolve(const QvgDomain& adomain, bool nearestOnly,
                                   const QvgVector3d& apoint, double halfTol, double tol,
                                   bool onExtension, QvTStructArray<QvgVector2d>& solutions,
                                   const double* expected,
                                   const double* maxDistance) const override;
  const QvgVector2d* GetAnalyticTolUV(double tol, QvgVector2d& tolUV,
                                      const QvgVector2d* at) const override;
  enum_QvStatus AnalyticIsSingularity(const QvgVector2d& auv, double tol, bool& direction,
                                      bool& singular) const override;
  enum_QvStatus AnalyticBoundingBox(const QvgDomain& adomain, QvgOrientedBox& box) const override;
  enum_QvStatus AnalyticFindDependantLengthParameters(bool& u, bool& v) const override;
  enum_QvStatus CreateAnalyticIsoParametricCurve(bool isAnalyticU, double value, double tol,
                                                 QvgCurve*& out) const override;
  enum_QvStatus AnalyticScaleCanonique(double factor) override;
  enum_QvStatus AnalyticExtendTo(const QvgDomain& adomain, bool& changed) override;
  enum_QvStatus HasQvgInfiniteIntervalOverflowNearLocation(const QvgVector3d& point, bool& has,
                                                           const double* distance) const override;
  /// Answers 22 when asked how the parameters change.
  enum_QvStatus RemoveQvgInfiniteIntervalOverflowNearLocation(const QvgVector3d& point,
                                                              QvgVector2d* factor,
                                                              QvgVector2d* offset) override;

 private:
  double m_radius = 0.0;
};
