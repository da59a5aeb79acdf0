#pragma once

#include "geometry/intersections/QvgSatIntCur.h"
#include "geometry/shape/QvgShapeKind.h"

/// A curve in space that is drawn in the parameter plane of a surface: the surface's point at
/// (u, v) = c(s), where c is a 2D curve.  u and v are the user parameters, in degrees on a cylinder
/// that counts in degrees.
///
///     QvPtr<QvgSatCrvOnSurf> edge;
///     QV_RETURN_IF_FAILED(QvgSatCrvOnSurf::CreateSimple(surface, curveUV, QvOut(edge)));
///
/// Without 2D curve or surface every operation fails, most with 200.
class QvgSatCrvOnSurf
    : public QvgShapeKind<QvgSatCrvOnSurf, QvgSatIntCur, kTypeGeomSatCrvOnSurf> {
 public:
  QvgSatCrvOnSurf() = default;
  /// For a reader, who goes on with Initialize.
  QvgSatCrvOnSurf(const QvCstPtr<QvgSurface>& surface, const QvCstPtr<QvgCurve>& curve2d);
  /// See QvgSatIntCur.  Without `curve2d` the p-curve of the surface that counts takes its place.
  QvgSatCrvOnSurf(const QvCstPtr<QvgSurface>& surface0, const QvCstPtr<QvgSurface>& surface1,
                  const QvCstPtr<QvgBSplineCurve>& approximation,
                  const QvCstPtr<QvgBSplineCurve>& pCurve0,
                  const QvCstPtr<QvgBSplineCurve>& pCurve1, const QvCstPtr<QvgCurve>& curve2d,
                  double tolerance, unsigned int parameterKind, const QvTArray<double>& parameters,
                  bool onFirstSurface);

  /// With all that is known of an intersection.  Answers -1 without the surface that counts or
  /// anything to draw on it, and 200 without that surface's p-curve.
  static enum_QvStatus Create(const QvCstPtr<QvgSurface>& surface0,
                              const QvCstPtr<QvgSurface>& surface1,
                              const QvCstPtr<QvgBSplineCurve>& approximation,
                              const QvCstPtr<QvgBSplineCurve>& pCurve0,
                              const QvCstPtr<QvgBSplineCurve>& pCurve1,
                              const QvCstPtr<QvgCurve>& curve2d, double tolerance,
                              unsigned int parameterKind, const QvTArray<double>& parameters,
                              bool onFirstSurface, QvgSatCrvOnSurf*& out);
  /// With the parameter of the 2D curve.
  static enum_QvStatus CreateSimple(const QvCstPtr<QvgSurface>& surface,
                                    const QvCstPtr<QvgCurve>& curve2d, QvgSatCrvOnSurf*& out,
                                    const double* tolerance = nullptr);

  /// Cuts an endless line to the surface's domain, unless it misses that, and sets the tolerance of
  /// the approximation: without a positive one, a thousandth of the surface about the curve.
  enum_QvStatus Initialize(double tolerance, bool setParameterMapping);

  enum_QvStatus Init() const override { return InitFromShape(); }

  // See QvgCurve.
  enum_QvStatus AnalyticEvaluatePoint(double s, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  /// The third derivative is that of the approximation.  -1 beyond, and without one.
  enum_QvStatus AnalyticEvaluate(double s, unsigned int order, bool side, double tol,
                                 bool onExtension, QvgVector3d* out) const override;
  enum_QvStatus AnalyticGetBreaks(const QvgInterval& interval, bool kinksOnly,
                                  QvTArray<double>& breaks) const override;

 private:
  const QvgSurface* Support() const { return m_onFirstSurface ? GetSurf0() : GetSurf1(); }
  enum_QvStatus CutEndlessLine();
  enum_QvStatus DeriveTolerance(double& tolerance) const;

  bool m_onFirstSurface = true;
  QvCstPtr<QvgCurve> m_curve2d;
};
