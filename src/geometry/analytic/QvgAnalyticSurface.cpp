/*
 * Passes the public surface operations on to the analytic ones of a held surface, with uv
 * unchanged, so that a general algorithm sees the simple form. Its only state is that surface and
 * m_domain, which starts as the full analytic domain, is narrowed by Trim and limits the curves
 * from CreateIso. Approximate wraps a surface in this way for the length of one call to
 * QvApproxSurface.
 */
#include "geometry/analytic/QvgAnalyticSurface.h"

#include <algorithm>

#include "geometry/core/QvgGuarded.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgApproximate.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgDerivatives.h"

QvgAnalyticSurface::QvgAnalyticSurface(const QvCstPtr<QvgSurface>& surface) : m_surface(surface) {
  if (surface) m_domain = surface->AnalyticGetMaxUVDomain();
}

enum_QvStatus QvgAnalyticSurface::Create(const QvCstPtr<QvgSurface>& surface,
                                         QvPtr<QvgAnalyticSurface>& out) {
  return QvgGuarded([&] { out = new QvgAnalyticSurface(surface); });
}

enum_QvStatus QvgAnalyticSurface::Approximate(const QvgSurface& surface, const QvgDomain& adomain,
                                              const QvgApproxParameters& settings,
                                              const QvTArray<double>* uBreaks,
                                              const QvTArray<double>* vBreaks,
                                              QvgBSplineSurface*& out, double& deviation) {
  // Create takes a counted pointer to the surface. Without this hold, giving that pointer up on
  // return could delete an object that the caller still uses. It is declared before `simple`, and
  // so outlives it.
  const QvPtrProtect keep(&surface);  // perhaps nobody holds it
  const unsigned int budget = settings.CtrlPointsOfSurface();
  QvPtr<QvgAnalyticSurface> simple;
  QV_RETURN_IF_FAILED(Create(&surface, simple));
  return QvApproxSurface(*simple, adomain, settings.Tolerance, uBreaks, vBreaks, nullptr, out,
                         &budget, &deviation);
}

enum_QvStatus QvgAnalyticSurface::Copy(QvgSurface*& out) const {
  // The copy shares the held surface but has a domain of its own, so trimming one leaves the other
  // as it is.
  return QvgGuarded([&] { out = new QvgAnalyticSurface(*this); });
}

enum_QvStatus QvgAnalyticSurface::EvaluatePoint(const QvgVector2d& uv, QvgVector3d& point) const {
  if (!m_surface) return QvReported(kStatusNullPointer);
  return m_surface->AnalyticEvaluatePoint(uv, QvgMath::TolEvalPt(), /*onExtension=*/false, point);
}

enum_QvStatus QvgAnalyticSurface::Evaluate(const QvgVector2d& uv, int order, const double& tol,
                                           bool onExtension, QvgVector3d* out, bool uSide,
                                           bool vSide) const {
  if (!m_surface) return QvReported(kStatusNullPointer);
  // `out` needs room for Count(order, order) vectors. Entries that the surface does not write then
  // read as zero.
  std::fill_n(out, QvgDerivatives::Count(order, order), QvgVector3d());
  return m_surface->AnalyticEvaluate(uv, order, order, uSide, vSide, /*third=*/false, tol,
                                     onExtension, out);
}

enum_QvStatus QvgAnalyticSurface::EvaluateNormal(const QvgVector2d& uv, const double& tol,
                                                 bool onExtension, QvgVector3d& normal) const {
  if (!m_surface) return QvReported(kStatusNullPointer);
  return m_surface->AnalyticEvaluateNormal(uv, /*uSide=*/false, /*vSide=*/false, tol, onExtension,
                                           normal);
}

enum_QvStatus QvgAnalyticSurface::IsSingularity(const QvgVector2d& uv, const double& tol,
                                                bool& direction, bool& singular) const {
  singular = false;
  if (!m_surface) return QvReported(kStatusNullPointer);
  if (!QvFailed(m_surface->AnalyticIsSingularity(uv, tol, direction, singular))) return kStatusOk;
  // The general test steps in where the surface has no answer of its own. The class name is
  // needed: without it this method would call itself.
  return QvgSurface::IsSingularity(uv, tol, direction, singular);
}

enum_QvStatus QvgAnalyticSurface::GetAOBox(const QvgDomain& domain, QvgOrientedBox& box) const {
  if (!m_surface) return QvReported(kStatusNullPointer);
  return m_surface->AnalyticBoundingBox(domain, box);
}

enum_QvStatus QvgAnalyticSurface::Trim(const QvgDomain& domain) {
  if (!m_surface) return QvReported(kStatusNullPointer);
  // The limit is the full domain of the surface, not the present m_domain, so a later trim may
  // widen again: with a full range of 0 to 10, a trim to 2..3 can be followed by one to 0..5.
  if (!m_surface->AnalyticGetMaxUVDomain().IncludesTol(domain, /*strict=*/false)) {
    return QvReported(kStatusInvalidInput);
  }
  m_domain = domain;
  return kStatusOk;
}

enum_QvStatus QvgAnalyticSurface::CreateIso(const double& value, const double& tol, bool isU,
                                            QvgCurve*& out) const {
  out = nullptr;
  if (!m_surface) return QvReported(kStatusNullPointer);
  QvPtr<QvgCurve> curve;
  QV_RETURN_IF_FAILED(m_surface->CreateAnalyticIsoParametricCurve(isU, value, tol, QvOut(curve)));
  // A curve of constant u runs along v, so it takes range 1, and the other way round. `out` is
  // still null if the trim fails, and the smart pointer then drops the curve.
  QV_RETURN_IF_FAILED(curve->Trim(m_domain.Range(isU ? 1 : 0)));
  out = curve.Release();
  return kStatusOk;
}
