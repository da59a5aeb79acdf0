#include "geometry/shape/QvgShapeParts.h"

#include <algorithm>
#include <cmath>

#include "geometry/analytic/QvgAnalyticSurface.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgPeriodicParam1d.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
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

enum_QvStatus QvgMappingLike(const QvgCurve& part, QvPtr<QvgParam1d>& mapping) {
  if (part.GetParam()) return part.GetParam()->MakeStick(QvOut(mapping));
  const QvgInterval range = part.GetInterval();
  if (part.IsPeriodic()) {
    mapping = new QvgPeriodicParam1d(range, range.Min(), range.Length());
  } else {
    mapping = new QvgParam1d(range, 1.0, 0.0);
  }
  return kStatusOk;
}

enum_QvStatus QvgMakeSplineOfPart(const QvgCurve& part, const QvgInterval& range,
                                  const QvgApproxParameters& settings, double& deviation,
                                  QvgBSplineCurve*& out) {
  QvPtr<QvgBSplineCurve> spline;
  QV_RETURN_IF_FAILED(part.MakeQvNurb(&range, settings, deviation, QvOut(spline)));
  // The speeds of two curves differ at one of these places, or nowhere.
  const double tolerance = std::fmax(settings.Tolerance, QvgMath::TolEvalPt());
  for (const double place : {0.13, 0.41, 0.77}) {
    QvgVector3d expected, point;
    const double t = range.ParameterAt(place);
    QV_RETURN_IF_FAILED(part.EvaluatePoint(t, tolerance / 2, /*onExtension=*/false, expected));
    QV_RETURN_IF_FAILED(spline->EvaluatePoint(t, tolerance / 2, /*onExtension=*/false, point));
    if (point.Distance(expected) <= tolerance + deviation) continue;
    deviation = tolerance;
    return part.Approximate(&range, tolerance, out);
  }
  out = spline.Release();
  return kStatusOk;
}

double QvgOffsetOfShape(const QvgSurface& surface, double distance) {
  const QvgVector3d scale = surface.GetTransform().GetScale();
  const bool isMirrored = scale.x * scale.y * scale.z < 0.0;
  const bool isTurned =
      surface.IsSwapUV() != (surface.IsReversed(true) != surface.IsReversed(false));
  const double length = distance * surface.GetTransform().GetCanonicalLengthFactor();
  return isTurned != isMirrored ? -length : length;
}

enum_QvStatus QvgSettingsForStarts(const QvgSurface& surface, QvgApproxParameters& settings) {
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
  settings.Tolerance = QvgToleranceForStarts(surface, all.Diagonal().length());
  return kStatusOk;
}

double QvgToleranceForStarts(const QvgSurface& surface, double size) {
  const double ofModel = surface.GetTransform().GetCanonicalLengthFactor();
  return std::fmax(0.001 * std::fmin(ofModel, size), QvgMath::TolEvalPt());
}

bool QvgIsSplineOver(const QvgBSplineSurface* spline, const QvgDomain& adomain) {
  if (!spline) return false;
  const QvgDomain domain = spline->GetDomain();
  const double near = 1e-9 * adomain.Diagonal().length();
  return domain.Min().Distance(adomain.Min()) <= near && domain.Max().Distance(adomain.Max()) <= near;
}

enum_QvStatus QvgPrepareSpline(const QvgSurface& surface, const QvgDomain& adomain,
                               QvPtr<QvgBSplineSurface>& spline) {
  if (QvgIsSplineOver(spline, adomain)) return kStatusOk;
  QvgApproxParameters settings;
  QV_RETURN_IF_FAILED(QvgSettingsForStarts(surface, settings));
  QvPtr<QvgBSplineSurface> made;
  double deviation = 0.0;
  enum_QvStatus status = surface.MakeAnalyticNurb(adomain, settings, QvOut(made), deviation);
  if (status == kStatusUndefinedFunction) {
    status = QvgAnalyticSurface::Approximate(surface, adomain, settings, nullptr, nullptr,
                                             QvOut(made), deviation);
  }
  QV_RETURN_IF_FAILED(status);
  spline = made;
  return kStatusOk;
}

bool QvgIsFootAt(const QvgSurface& surface, const QvgVector3d& apoint, double tol,
                 const QvTStructArray<QvgVector2d>& solutions) {
  return std::any_of(solutions.begin(), solutions.end(), [&](const QvgVector2d& auv) {
    QvgVector3d point;
    return !QvFailed(surface.AnalyticEvaluatePoint(auv, tol, /*onExtension=*/true, point)) &&
           point.Distance(apoint) <= tol;
  });
}

enum_QvStatus QvgSolveFromSpline(const QvgSurface& surface, const QvgBSplineSurface& spline,
                                 const QvgDomain& adomain, bool nearestOnly,
                                 const QvgVector3d& apoint, double halfTol, double tol,
                                 bool onExtension, QvTStructArray<QvgVector2d>& solutions) {
  // Never beyond the ends of the spline, where it goes a way of its own.
  QvTStructArray<QvgProjPtOnSurf> starts;
  QV_RETURN_IF_FAILED(spline.ProjectPoint(apoint, nearestOnly, nullptr, halfTol,
                                          /*onExtension=*/false, starts));
  return QvgSolveFromStarts(surface, starts, adomain, nearestOnly, apoint, halfTol, tol,
                            onExtension, solutions);
}

enum_QvStatus QvgSolveFromStarts(const QvgSurface& surface,
                                 const QvTStructArray<QvgProjPtOnSurf>& starts,
                                 const QvgDomain& adomain, bool nearestOnly,
                                 const QvgVector3d& apoint, double halfTol, double tol,
                                 bool onExtension, QvTStructArray<QvgVector2d>& solutions) {
  const double same = 1e-9 * adomain.Diagonal().length();
  for (const QvgProjPtOnSurf& start : starts) {
    bool found = false;
    QvgVector2d foot;
    const enum_QvStatus status = surface.AnalyticLocalPointSolve(
        apoint, start.uv, adomain, halfTol, tol, nearestOnly || onExtension, found, foot,
        /*seamCrossing=*/true);
    if (QvFailed(status) || !found) continue;
    if (!onExtension) foot = adomain.ClosestPoint(foot);
    const bool isKnown =
        std::any_of(solutions.begin(), solutions.end(),
                    [&](const QvgVector2d& other) { return foot.Distance(other) < same; });
    if (!isKnown) solutions.Add(foot);
  }
  return kStatusOk;
}
