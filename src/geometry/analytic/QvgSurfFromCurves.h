#pragma once

#include "foundation/QvPtr.h"
#include "geometry/shape/QvgShapeKind.h"
#include "geometry/shape/QvgSurface.h"

class QvgBSplineSurface;
class QvgCurve;

/// The sum of two curves, first(u) + second(v) - origin: what one of them sweeps when its point at
/// the origin runs along the other.  The curves' own parameters are the analytic ones here.
///
///     QV_RETURN_IF_FAILED(QvgSurfFromCurves::Create(path, profile, start, QvOut(swept)));
///
/// Without both curves every operation answers 200, unless it says otherwise.
class QvgSurfFromCurves
    : public QvgShapeKind<QvgSurfFromCurves, QvgSurface, kTypeGeomSurfFromCurves> {
 public:
  /// For a reader, who goes on with SetData and the parameters.
  QvgSurfFromCurves() = default;
  static enum_QvStatus Create(const QvCstPtr<QvgCurve>& first, const QvCstPtr<QvgCurve>& second,
                              const QvgVector3d& origin, QvgSurfFromCurves*& out);
  /// With the B-spline in which projections start, or what it is made of: the surface's points at
  /// these parameters, evaluated with `tolerance`.  It has the surface's directions at the ends of
  /// u and of v, or is periodic there.
  static enum_QvStatus Create(const QvCstPtr<QvgCurve>& first, const QvCstPtr<QvgCurve>& second,
                              const QvgVector3d& origin, const QvTArray<double>& uParameters,
                              const QvTArray<double>& vParameters, const double& tolerance,
                              const QvCstPtr<QvgSurface>& approximation, bool isPeriodicU,
                              bool isPeriodicV, QvgSurfFromCurves*& out);

  const QvgCurve* FirstCurve() const { return m_curves[0]; }
  const QvgCurve* SecondCurve() const { return m_curves[1]; }
  QvgVector3d GetOrigin() const { return m_origin; }
  /// Copies of both curves, which the caller owns; null for a missing one.
  enum_QvStatus GetData(QvgCurve*& first, QvgCurve*& second, QvgVector3d& origin) const;
  void SetData(const QvCstPtr<QvgCurve>& first, const QvCstPtr<QvgCurve>& second,
               const QvgVector3d& origin);
  /// Makes the B-spline in which projections start, unless there is one for the present domain.
  /// They call it themselves.
  enum_QvStatus Initialize() const;

  // See QvgGeometry and QvgSurface.
  enum_QvStatus GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const override;
  bool DoIterativeLocalPointSolve() const override { return true; }
  enum_QvStatus AnalyticEvaluatePoint(const QvgVector2d& auv, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  /// Up to the third derivatives; 20 beyond.
  enum_QvStatus AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool uSide,
                                 bool vSide, bool third, double tol, bool onExtension,
                                 QvgVector3d* out) const override;
  using QvgSurface::AnalyticEvaluate;
  enum_QvStatus AnalyticPointSolve(const QvgDomain& adomain, bool nearestOnly,
                                   const QvgVector3d& apoint, double halfTol, double tol,
                                   bool onExtension, QvTStructArray<QvgVector2d>& solutions,
                                   const double* expected,
                                   const double* maxDistance) const override;
  enum_QvStatus AnalyticBoundingBox(const QvgDomain& adomain, QvgOrientedBox& box) const override;
  /// A moved copy of the other curve; -1 without both.
  enum_QvStatus CreateAnalyticIsoParametricCurve(bool isAnalyticU, double value, double tol,
                                                 QvgCurve*& out) const override;
  /// Without weights.  Answers 22 where the exact sum would take too many control points.
  enum_QvStatus MakeAnalyticNurb(const QvgDomain& adomain, const QvgApproxParameters& params,
                                 QvgBSplineSurface*& out, double& deviation) const override;
  enum_QvStatus AnalyticExtendTo(const QvgDomain& adomain, bool& changed) override;
  enum_QvStatus AnalyticScaleCanonique(double factor) override;

 private:
  bool IsComplete() const { return m_curves[0] && m_curves[1]; }
  enum_QvStatus Interpolate() const;

  QvCstPtr<QvgCurve> m_curves[2];
  QvgVector3d m_origin;
  QvTArray<double> m_parameters[2];  // for Interpolate; mostly none
  bool m_isPeriodic[2] = {false, false};
  double m_tolerance = 0.0;
  mutable QvCstPtr<QvgBSplineSurface> m_approximation;
};
