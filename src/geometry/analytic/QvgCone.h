#pragma once

#include "geometry/analytic/QvgSurfOfRevolution.h"

/// A cone: u is the angle about its axis, v the height along it, not the length of the slope.
/// Where v is 0 it has the radius R, and beyond its apex the other half of the double cone.
/// Without ends, as a cylinder.
///
///     QvPtr<QvgCone> tip;   // 45 degrees; the apex lies at v = -1
///     QV_RETURN_IF_FAILED(QvgCone::Create(placement, 1.0, 45.0, /*insideOut=*/false, QvOut(tip)));
///
/// With an angle of 0 it is a cylinder.  With a right angle there is no height to run along, and
/// nothing can be evaluated.
class QvgCone : public QvgShapeKind<QvgCone, QvgSurfOfRevolution, kTypeGeomCone> {
 public:
  /// All zero and no parameters, for a reader to fill.
  QvgCone() = default;
  /// The half angle at the apex is in radians.  A cone that is inside out opens towards -Z.
  QvgCone(const QvgAxis2Placement& placement, double radius, double semiAngle, bool insideOut);
  /// Careful: in degrees, the half angle too.
  static enum_QvStatus Create(const QvgAxis2Placement& placement, double radius,
                              double semiAngleDegrees, bool insideOut, QvgCone*& out);
  static enum_QvStatus CreateRad(const QvgAxis2Placement& placement, double radius,
                                 double semiAngle, bool insideOut, QvgCone*& out);

  /// In the simple frame: in the model the scale comes on top.
  double BotRadius() const { return m_radius; }
  /// In radians, always.
  double SemiAngle() const { return m_semiAngle; }
  bool InsideOut() const { return m_insideOut; }
  void SetBotRadius(double radius) { m_radius = radius, SetGenCurve(nullptr); }
  void SetSemiAngle(double semiAngle) { m_semiAngle = semiAngle, SetGenCurve(nullptr); }
  /// The analytic v of the apex; -12345 without one.
  double VNullRadius() const;
  enum_QvStatus GetData(QvgAxis2Placement& placement, double& radius, double& semiAngle,
                        bool& insideOut, QvgVector3d& scale) const;
  /// The user parameter of the apex, which is the surface's u when the two are `swapped`.
  enum_QvStatus GetNullRadiusParameter(bool& swapped, double& parameter) const;

  // See QvgSurfOfRevolution and QvgSurface.  A cone needs no search.
  enum_QvStatus DropPointPerpendicularToAxis(const QvgVector3d& point,
                                             QvgVector2d& uv) const override;
  /// Answers 22: the surface at a distance is no cone of this kind.
  enum_QvStatus CreateOffset(const double& distance, QvgSurface*& out) const override;
  bool DoIterativeLocalPointSolve() const override { return false; }
  enum_QvStatus AnalyticEvaluatePoint(const QvgVector2d& auv, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  enum_QvStatus AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool uSide,
                                 bool vSide, bool third, double tol, bool onExtension,
                                 QvgVector3d* out) const override;
  using QvgSurface::AnalyticEvaluate;
  /// Fails at the apex.
  enum_QvStatus AnalyticEvaluateNormal(const QvgVector2d& auv, bool uSide, bool vSide, double tol,
                                       bool onExtension, QvgVector3d& normal) const override;
  enum_QvStatus AnalyticPointSolve(const QvgDomain& adomain, bool nearestOnly,
                                   const QvgVector3d& apoint, double halfTol, double tol,
                                   bool onExtension, QvTStructArray<QvgVector2d>& solutions,
                                   const double* expected,
                                   const double* maxDistance) const override;
  enum_QvStatus AnalyticLocalPointSolve(const QvgVector3d& apoint, const QvgVector2d& astart,
                                        const QvgDomain& adomain, double halfTol, double tol,
                                        bool onExtension, bool& found, QvgVector2d& result,
                                        bool seamCrossing) const override;
  enum_QvStatus AnalyticIsSingularity(const QvgVector2d& auv, double tol, bool& direction,
                                      bool& singular) const override;
  enum_QvStatus AnalyticBoundingBox(const QvgDomain& adomain, QvgOrientedBox& box) const override;
  enum_QvStatus AnalyticFindDependantLengthParameters(bool& u, bool& v) const override;
  enum_QvStatus CreateAnalyticIsoParametricCurve(bool isAnalyticU, double value, double tol,
                                                 QvgCurve*& out) const override;
  enum_QvStatus AnalyticScaleCanonique(double factor) override;
  enum_QvStatus AnalyticExtendTo(const QvgDomain& adomain, bool& changed) override;

 private:
  bool IsCylinder() const;
  bool IsFlat() const;
  double Slope() const;
  double Sense() const { return m_insideOut ? -1.0 : 1.0; }
  QvgVector3d PointAt(double u, double v) const;

  double m_radius = 0.0;
  double m_semiAngle = 0.0;
  bool m_insideOut = false;
};
