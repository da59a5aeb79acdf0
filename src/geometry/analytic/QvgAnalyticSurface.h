#pragma once

#include "foundation/QvPtr.h"
#include "geometry/shape/QvgSurface.h"

/// Another surface as it is in its simple frame and with its own parameters, for a general
/// algorithm that works through the public operations:
///
///     QvPtr<QvgAnalyticSurface> simple;
///     QV_RETURN_IF_FAILED(QvgAnalyticSurface::Create(surface, simple));
///     QV_RETURN_IF_FAILED(QvApproxSurface(*simple, adomain, tol, ...));   // see Approximate
///
/// It can be trimmed, but neither moved nor given other parameters: that answers -1.  Without a
/// surface everything answers 200.
class QvgAnalyticSurface : public QvgSurface {
 public:
  QvgAnalyticSurface() = default;
  explicit QvgAnalyticSurface(const QvCstPtr<QvgSurface>& surface);
  static enum_QvStatus Create(const QvCstPtr<QvgSurface>& surface,
                              QvPtr<QvgAnalyticSurface>& out);
  /// A B-spline that follows the simple form by its points, for QvgSurface::MakeAnalyticNurb.  It
  /// has knots at the breaks, which may be null.
  static enum_QvStatus Approximate(const QvgSurface& surface, const QvgDomain& adomain,
                                   const QvgApproxParameters& settings,
                                   const QvTArray<double>* uBreaks,
                                   const QvTArray<double>* vBreaks, QvgBSplineSurface*& out,
                                   double& deviation);

  const QvgSurface* GetSurface() const { return m_surface; }

  // See QvgSurface.
  enum_QvStatus GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const override {
    return m_surface ? m_surface->GetSubGeometry(parts) : kStatusNullPointer;
  }
  enum_QvStatus Copy(QvgSurface*& out) const override;
  enum_QvStatus EvaluatePoint(const QvgVector2d& uv, QvgVector3d& point) const override;
  enum_QvStatus Evaluate(const QvgVector2d& uv, int order, const double& tol, bool onExtension,
                         QvgVector3d* out, bool uSide = true, bool vSide = true) const override;
  using QvgSurface::Evaluate;
  enum_QvStatus EvaluateNormal(const QvgVector2d& uv, const double& tol, bool onExtension,
                               QvgVector3d& normal) const override;
  enum_QvStatus IsSingularity(const QvgVector2d& uv, const double& tol, bool& direction,
                              bool& singular) const override;
  QvgDomain GetDomain() const override { return m_domain; }
  enum_QvStatus GetAOBox(const QvgDomain& domain, QvgOrientedBox& box) const override;
  /// Answers 20 beyond the domain of the surface, and changes nothing.
  enum_QvStatus Trim(const QvgDomain& domain) override;
  enum_QvStatus CreateIso(const double& value, const double& tol, bool isU,
                          QvgCurve*& out) const override;

  enum_QvStatus Transform(const QvgAxis2Placement&, const QvgVector3d*) override {
    return kStatusSevere;
  }
  enum_QvStatus Reverse(bool) override { return kStatusSevere; }
  enum_QvStatus Reparameterize(const QvgDomain&) override { return kStatusSevere; }
  enum_QvStatus SwapUV() override { return kStatusSevere; }

 private:
  QvCstPtr<QvgSurface> m_surface;
  QvgDomain m_domain;
};
