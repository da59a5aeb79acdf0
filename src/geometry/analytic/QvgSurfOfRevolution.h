#pragma once

#include "foundation/QvPtr.h"
#include "geometry/shape/QvgShapeKind.h"
#include "geometry/shape/QvgSurface.h"

class QvgBSplineSurface;
class QvgCurve;
class QvgPeriodicParam1d;

/// The surface that a profile sweeps when it turns about an axis: u is the angle, v the profile's
/// own parameter.  Angles are in degrees when made by Create, in radians when made by CreateRad.
///
///     QvPtr<QvgSurfOfRevolution> vase;
///     QV_RETURN_IF_FAILED(QvgSurfOfRevolution::Create(profile, foot, up, tol, QvOut(vase)));
///
/// Cylinder, cone, torus and sphere are such surfaces too, and answer to its type code: ask for the
/// special kind first.  They get a profile only when one is asked for.  Profiles are shared between
/// surfaces, and copied before a change.
class QvgSurfOfRevolution
    : public QvgShapeKind<QvgSurfOfRevolution, QvgSurface, kTypeGeomSurfOfRevolution> {
 public:
  /// Empty, for a reader to fill: frame, profile and parameters, and then Initialize.
  QvgSurfOfRevolution() = default;
  /// For the special kinds, whose axis is the z axis of this frame.
  QvgSurfOfRevolution(const QvgVector3d& location, const QvgVector3d& xDirection,
                      const QvgVector3d& yDirection)
      : QvgShapeKind(location, xDirection, yDirection) {}

  /// `tolerance` is how far the profile may leave its plane.  Answers -1 for an axis without
  /// length, and for a profile that lies on the axis.
  static enum_QvStatus Create(const QvPtr<const QvgCurve>& profile, const QvgVector3d& axisPoint,
                              const QvgVector3d& axisDirection, double tolerance,
                              QvgSurfOfRevolution*& out);
  static enum_QvStatus CreateRad(const QvPtr<const QvgCurve>& profile, const QvgVector3d& axisPoint,
                                 const QvgVector3d& axisDirection, double tolerance,
                                 QvgSurfOfRevolution*& out);

  /// A point of the axis, the direction X towards the profile at the angle 0, and the axis itself,
  /// Z.
  const QvgAxis2Placement& Axis() const { return m_axis; }
  void SetAxis(const QvgAxis2Placement& axis) { m_axis = axis; }
  void SetGenCurve(const QvPtr<const QvgCurve>& profile) { m_genCurve = profile; }
  void SetTolerance(double tolerance) { m_tolerance = tolerance; }
  /// Learns what projections must know of the profile.  To be called whenever that has changed.
  enum_QvStatus Initialize();

  /// The profile; null when there is none.  A special kind makes it from its meridian.
  const QvgCurve* GetGenCurve() const;
  /// `profile` is a copy that the caller owns.
  enum_QvStatus GetData(QvgCurve*& profile, QvgVector3d& axisPoint,
                        QvgVector3d& axisDirection) const;
  /// Whether the profile lies in a plane with the axis.
  virtual bool GenCurveIsOnPlane() const { return m_isOnPlane; }
  /// The user parameters of the place that is as high along the axis as `point`, and on its side.
  /// Only cylinders and cones have it; here -1.
  virtual enum_QvStatus DropPointPerpendicularToAxis(const QvgVector3d& point,
                                                     QvgVector2d& uv) const;

  // See QvgGeometry and QvgSurface.
  enum_QvStatus GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const override;
  bool DoIterativeLocalPointSolve() const override { return true; }
  enum_QvStatus AnalyticEvaluatePoint(const QvgVector2d& auv, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  /// Up to the third derivatives; -1 beyond.
  enum_QvStatus AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool uSide,
                                 bool vSide, bool third, double tol, bool onExtension,
                                 QvgVector3d* out) const override;
  using QvgSurface::AnalyticEvaluate;
  /// Also where the profile meets the axis.
  enum_QvStatus AnalyticEvaluateNormal(const QvgVector2d& auv, bool uSide, bool vSide, double tol,
                                       bool onExtension, QvgVector3d& normal) const override;
  /// For a profile that leaves its plane the surface is first made a B-spline, once.
  enum_QvStatus AnalyticPointSolve(const QvgDomain& adomain, bool nearestOnly,
                                   const QvgVector3d& apoint, double halfTol, double tol,
                                   bool onExtension, QvTStructArray<QvgVector2d>& solutions,
                                   const double* expected,
                                   const double* maxDistance) const override;
  enum_QvStatus AnalyticIsSingularity(const QvgVector2d& auv, double tol, bool& direction,
                                      bool& singular) const override;
  enum_QvStatus AnalyticBoundingBox(const QvgDomain& adomain, QvgOrientedBox& box) const override;
  enum_QvStatus AnalyticFindDependantLengthParameters(bool& u, bool& v) const override;
  enum_QvStatus CreateAnalyticIsoParametricCurve(bool isAnalyticU, double value, double tol,
                                                 QvgCurve*& out) const override;
  /// Only without weights: with them it answers 22, and the caller approximates the surface.
  enum_QvStatus MakeAnalyticNurb(const QvgDomain& adomain, const QvgApproxParameters& params,
                                 QvgBSplineSurface*& out, double& deviation) const override;
  enum_QvStatus ConvertToNurbSubGeometry(const QvgApproxParameters& params,
                                         double& deviation) override;
  /// -1 for a profile that leaves its plane.
  enum_QvStatus CreateOffset(const double& distance, QvgSurface*& out) const override;
  enum_QvStatus AnalyticTrimSubGeometryWithDomain(
      const QvTStructArray<QvgDomain>& adomains) override;
  enum_QvStatus AnalyticExtendTo(const QvgDomain& adomain, bool& changed) override;
  enum_QvStatus AnalyticScaleCanonique(double factor) override;

 protected:
  /// The mapping of the angle u; null for a surface without parameters.
  const QvgPeriodicParam1d* AngleMapping() const;

 private:
  struct Split;  // a point or derivative of the profile, in its part along the axis and the rest

  Split SplitPoint(const QvgVector3d& point) const;
  Split SplitVector(const QvgVector3d& vector) const;
  enum_QvStatus SolveHalfPlane(bool behindAxis, const QvgPeriodicParam1d& mapping, bool nearestOnly,
                               const QvgVector3d& apoint, double halfTol, double tol,
                               bool onExtension, QvTStructArray<QvgVector2d>& solutions,
                               const double* expected, const double* maxDistance) const;
  bool IsUprightAt(const QvgVector2d& auv, const QvgVector3d& apoint, double tol) const;
  void Refine(const QvgVector3d& apoint, double tol, QvgVector2d& auv) const;

  QvgAxis2Placement m_axis;
  mutable QvPtr<const QvgCurve> m_genCurve;  // a special kind makes it when it is asked for
  mutable QvCstPtr<QvgBSplineSurface> m_nurbSurface;  // where projections start
  double m_tolerance = 0.0;
  bool m_isOnPlane = true;
  bool m_reachesBehindAxis = false;  // the profile, seen along X
};
