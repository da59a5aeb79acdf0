#include "geometry/shape/QvgShapeParts.h"

#include <cmath>

#include "geometry/core/QvgBoundingBox.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgProjectedPoint.h"

enum_QvStatus QvgScalePartAndParameter(QvPtr<const QvgCurve>& part, double factor) {
  QvPtr<const QvgCurve> scaled = part;
  QV_RETURN_IF_FAILED(QvgScalePart(scaled, factor));
  if (!scaled->IsKindOf(kTypeGeomBSplineCurve)) {
    QvPtr<QvgCurve> unscaled;
    bool isParameterScaled = false;
    double taken = 1.0;
    QV_RETURN_IF_FAILED(
        scaled->CreateUnscaledCanonique(QvOut(unscaled), isParameterScaled, taken));
    if (unscaled) scaled = unscaled;
  }
  part = scaled;
  return kStatusOk;
}

enum_QvStatus QvgSettingsForStarts(const QvgSurface& surface, QvgApproxParameters& settings) {
  constexpr double kPart = 0.001;
  QvTArray<const QvgGeometry*> parts;
  QV_RETURN_IF_FAILED(surface.GetSubGeometry(parts));
  QvgBoundingBox all;
  for (const QvgGeometry* part : parts) {
    QvgBoundingBox box;
    if (const auto* curve = QvCast<QvgCurve>(part)) {
      QV_RETURN_IF_FAILED(curve->GetAABox(curve->GetInterval(), box));
    } else if (const auto* base = QvCast<QvgSurface>(part)) {
      QV_RETURN_IF_FAILED(base->GetAABox(base->GetDomain(), box));
    }
    all.Union(box);
  }
  settings.Tolerance = std::fmin(kPart * surface.GetTransform().GetCanonicalLengthFactor(),
                                 kPart * all.Diagonal().length());
  settings.Tolerance = std::fmax(settings.Tolerance, QvgMath::TolEvalPt());
  return kStatusOk;
}

enum_QvStatus QvgSolveFromSpline(const QvgSurface& surface, const QvgBSplineSurface& spline,
                                 const QvgDomain& adomain, bool nearestOnly,
                                 const QvgVector3d& apoint, double halfTol, double tol,
                                 bool onExtension, QvTStructArray<QvgVector2d>& solutions) {
  // Never beyond the ends of the spline, where it goes a way of its own.
  QvTStructArray<QvgProjPtOnSurf> starts;
  QV_RETURN_IF_FAILED(spline.ProjectPoint(apoint, nearestOnly, nullptr, halfTol,
                                          /*onExtension=*/false, starts));
  for (const QvgProjPtOnSurf& start : starts) {
    bool found = false;
    QvgVector2d foot;
    const enum_QvStatus status = surface.AnalyticLocalPointSolve(
        apoint, start.uv, adomain, halfTol, tol, nearestOnly || onExtension, found, foot,
        /*seamCrossing=*/true);
    if (!QvFailed(status) && found) solutions.Add(onExtension ? foot : adomain.ClosestPoint(foot));
  }
  return kStatusOk;
}
