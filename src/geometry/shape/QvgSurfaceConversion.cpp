// New curves and surfaces made from a surface.  A kind makes them in its simple frame and with its
// own parameters; here they are cut and placed, so that they have those of the surface.

#include "geometry/core/QvgPeriodicParam1d.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgSurface.h"

// Lets the curve run with the user parameter t of `mapping`, where it now runs with the analytic
// one, s = A t + B.  Only for a curve that itself repeats as s does: it needs no cut at the seam.
static bool stFollowPeriodic(const QvgParam1d& mapping, QvgCurve& curve) {
  QvgPeriodicParam1d* own = QvCast<QvgPeriodicParam1d>(curve.GetParam());
  if (!own || !mapping.IsPeriodic()) return false;
  // The curve's own s is A' s + B'.
  const double a = own->GetCoeffA(), b = own->GetCoeffB();
  own->GetCoeffA() = a * mapping.GetCoeffA();
  own->GetCoeffB() = a * mapping.GetCoeffB() + b;
  if (!QvFailed(own->Trim(mapping.GetInterval()))) return true;
  own->GetCoeffA() = a;
  own->GetCoeffB() = b;
  return false;
}

enum_QvStatus QvgSurface::CreateIso(const double& value, const double& tol, bool isU,
                                    QvgCurve*& out) const {
  const bool isAnalyticU = isU != IsSwapUV();
  const QvgDomain domain = GetDomain();
  const QvgVector2d start = isU ? QvgVector2d(value, domain.Min().y)
                                : QvgVector2d(domain.Min().x, value);
  const QvgVector2d auv = ConvParamToAnalyticParam(start, /*analyticOrder=*/true);
  QvPtr<QvgCurve> curve;
  const double analyticTol = tol * GetTransform().GetCanonicalLengthFactor();
  QV_RETURN_IF_FAILED(CreateAnalyticIsoParametricCurve(isAnalyticU, isAnalyticU ? auv.x : auv.y,
                                                       analyticTol, QvOut(curve)));

  // The curve runs with the other analytic parameter.
  const QvgParam1d* mapping = isU ? m_param.GetVParam(false) : m_param.GetUParam(false);
  const QvgInterval range = domain.Range(isU ? 1 : 0);
  if (!mapping || !curve) return QvReported(kStatusNullPointer);
  if (!stFollowPeriodic(*mapping, *curve)) {
    QvTStructArray<QvgInterval> pieces;
    QV_RETURN_IF_FAILED(mapping->ConvIntervalToAnalyticPieces(range, pieces));
    if (pieces.GetSize() != 1) return QvReported(kStatusUndefinedFunction);
    QV_RETURN_IF_FAILED(curve->Trim(pieces[0]));
    if (mapping->IsReversed()) QV_RETURN_IF_FAILED(curve->Reverse());
    QV_RETURN_IF_FAILED(curve->Reparametrize(range));
  }
  if (m_transform) {
    QV_RETURN_IF_FAILED(
        curve->Transform(m_transform->GetAxis2Placement(), &m_transform->GetScale()));
  }
  out = curve.Release();
  return kStatusOk;
}

enum_QvStatus QvgSurface::CurveOnSurf(const QvgCurve&, const QvgInterval&, const double&,
                                      QvgCurve*&) const {
  return kStatusUndefinedFunction;
}

enum_QvStatus QvgSurface::MakeQvNurb(const QvgDomain*, const QvgApproxParameters&,
                                     QvgBSplineSurface*&, double*) const {
  return kStatusUndefinedFunction;
}

enum_QvStatus QvgSurface::CreateUnscaledCanonique(QvgSurface*& out, bool& changed, double& uFactor,
                                                  double& vFactor) const {
  out = nullptr;
  changed = false;
  const QvgVector3d scale = GetTransform().GetScale();
  if (!QvgMath::IsEqual(scale.x, scale.y) || !QvgMath::IsEqual(scale.y, scale.z)) {
    return kStatusSevere;
  }
  if (scale.x == 1.0) return kStatusOk;

  QvPtr<QvgSurface> unscaled;
  QV_RETURN_IF_FAILED(Copy(QvOut(unscaled)));
  QV_RETURN_IF_FAILED(unscaled->SetTransform(QvgTransform(GetTransform().GetAxis2Placement())));
  QV_RETURN_IF_FAILED(unscaled->AnalyticScaleCanonique(scale.x));

  bool isLength[2] = {false, false};
  QV_RETURN_IF_FAILED(FindDependantLengthParameters(isLength[0], isLength[1]));
  const QvgDomain domain = unscaled->GetDomain();
  QvgVector2d min = domain.Min(), max = domain.Max(), factors(1.0, 1.0);
  for (int i = 0; i < 2; ++i) {
    if (!isLength[i]) continue;
    changed = true;
    factors[i] = scale.x;
    if (min[i] != -QvgMath::Infinite()) min[i] *= scale.x;
    if (max[i] != QvgMath::Infinite()) max[i] *= scale.x;
  }
  uFactor = factors.x;
  vFactor = factors.y;
  unscaled->TrimOrExtend({min, max});
  out = unscaled.Release();
  return kStatusOk;
}
