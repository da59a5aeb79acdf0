/*
 * Rebuilds a stretch of a conic as one arc from five measurements, namely the point and first
 * derivative at both ends and the point at the middle parameter, which QvgBSplineCurve::CreateArc
 * takes.
 */
#include "geometry/analytic/QvgConicArc.h"

#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"

enum_QvStatus QvgMakeConicArc(const QvgCurve& conic, const QvgInterval& interval,
                              const QvgApproxParameters& settings, double& error,
                              QvgBSplineCurve*& out) {
  if (settings.NonRational) return kStatusUndefinedFunction;
  constexpr double kTol = QvgMath::ZeroTol();
  QvgVector3d start[2], end[2], middle;
  QV_RETURN_IF_FAILED(conic.AnalyticEvaluate(interval.Min(), 1, true, kTol, true, start));
  QV_RETURN_IF_FAILED(conic.AnalyticEvaluate(interval.Max(), 1, true, kTol, true, end));
  QV_RETURN_IF_FAILED(conic.AnalyticEvaluatePoint(interval.Mid(), kTol, true, middle));
  QV_RETURN_IF_FAILED(
      QvgBSplineCurve::CreateArc(start[0], start[1], end[0], end[1], middle, out));
  // Nothing is approximated, so the error is 0 rather than measured.
  error = 0.0;
  return kStatusOk;
}
