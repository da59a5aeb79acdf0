#pragma once

#include "geometry/analytic/QvgSurfOfRevolution.h"

/// A sphere: u is the longitude, from 0 to a whole turn, and v the latitude, from pole to pole.
/// Both are in degrees when made by Create, in radians when made by CreateRad.
///
///     QvPtr<QvgSphere> sphere;
///     if (QvFailed(QvgSphere::Create(placement, 2.0, QvOut(sphere)))) return ...;
///
/// Nobody checks the radius.  An offset inwards past the centre makes it negative: every point then
/// lies opposite to where its parameters say, but normals still point outwards from the centre.
class QvgSphere : public QvgShapeKind<QvgSphere, QvgSurfOfRevolution, kTypeGeomSphere> {
 public:
  /// Radius 0 and no parameters, for a reader to fill.
  QvgSphere() = default;
  QvgSphere(const QvgVector3d& centre, const QvgVector3d& xDirection, const QvgVector3d& yDirection,
            double radius);
  static enum_QvStatus Create(const QvgAxis2Placement& placement, double radius, QvgSphere*& out);
  static enum_QvStatus CreateRad(const QvgAxis2Placement& placement, double radius,
                                 QvgSphere*& out);

  /// In the simple frame: in the model the scale comes on top.
  double Radius() const { return m_radius; }
  void SetRadius(double radius) { m_radius = radius, SetGenCurve(nullptr); }
  enum_QvStatus GetData(QvgAxis2Placement& placement, double& radius, QvgVector3d& scale) const;

  // See QvgSurface.  A sphere needs no search.
  enum_QvStatus CreateOffset(const double& distance, QvgSurface*& out) const override;
  bool CanBeExtended() const override { return true; }
  bool DoIterativeLocalPointSolve() const override { return false; }
  enum_QvStatus AnalyticEvaluatePoint(const QvgVector2d& auv, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  /// Up to the third derivatives.
  enum_QvStatus AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool uSide,
                                 bool vSide, bool third, double tol, bool onExtension,
                                 QvgVector3d* out) const override;
  using QvgSurface::AnalyticEvaluate;
  enum_QvStatus AnalyticEvaluateNormal(const QvgVector2d& auv, bool uSide, bool vSide, double tol,
                                       bool onExtension, QvgVector3d& normal) const override;
  /// The centre answers -1: every point of the sphere is the nearest one.
  enum_QvStatus AnalyticPointSolve(const QvgDomain& adomain, bool nearestOnly,
                                   const QvgVector3d& apoint, double halfTol, double tol,
                                   bool onExtension, QvTStructArray<QvgVector2d>& solutions,
                                   const double* expected,
                                   const double* maxDistance) const override;
  enum_QvStatus AnalyticIsSingularity(const QvgVector2d& auv, double tol, bool& direction,
                                      bool& singular) const override;
  enum_QvStatus AnalyticBoundingBox(const QvgDomain& adomain, QvgOrientedBox& box) const override;
  enum_QvStatus CreateAnalyticIsoParametricCurve(bool isAnalyticU, double value, double tol,
                                                 QvgCurve*& out) const override;
  enum_QvStatus AnalyticScaleCanonique(double factor) override;
  enum_QvStatus AnalyticExtendTo(const QvgDomain& adomain, bool& changed) override;

 private:
  double m_radius = 0.0;
};
