// QvCoEdge::EvaluateBinormal.
#include <algorithm>

#include "brep/QvLoop.h"
#include "brep/QvTopoContext.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgSurface.h"

namespace {

constexpr double kShortestSquare = 1e-12;  // of a tangent or a binormal that has a direction

// Holds the input and the results of one search, and is used again for each attempt.
// EvaluateBinormal fills the first eight members by position, so their order must match there.
// FindTangent has to run before FindUV, which needs the point and, on a seam, the tangent.
struct Binormal {
  const QvCoEdge& coEdge;
  const QvgSurface& surface;
  double tolerance;
  bool ignoresUVCurve;
  const QvgCurve* curve;  // of the edge; null where only its UV curve is known
  QvgInterval range;      // of that curve
  QvgInterval interval;   // the part that the edge covers
  bool runsAgainst;       // the curve, for one who has the face to his left

  // What is found.
  QvgVector3d point = {}, tangent = {}, normal = {}, binormal = {};
  QvgVector2d uv = {};

  enum_QvStatus Evaluate(double& t, bool& hasNoNormal);

 private:
  enum_QvStatus EvaluateTangent(double t, bool onExtension);
  enum_QvStatus FindTangent(double t);
  enum_QvStatus FindUV(double& t, bool& hasNoNormal);
  // The cross product points to the left of the tangent, seen from the tip of the normal: (0, 0,
  // 1) and (1, 0, 0) give (0, 1, 0). It is too short when the tangent vanishes or runs along the
  // normal. It is not yet a unit vector.
  bool HasDirection() {
    binormal = normal * tangent;
    return binormal.lengthSqr() >= kShortestSquare;
  }
};

enum_QvStatus Binormal::EvaluateTangent(double t, bool onExtension) {
  QvgVector3d at[2];
  if (curve) {
    QV_RETURN_IF_FAILED(curve->Evaluate(t, 1, QvgMath::TolEvalPt(), onExtension, at));
  } else {
    QvgVector3d trace[2], onSurface[4];
    QV_RETURN_IF_FAILED(coEdge.CurveUV()->Evaluate(t, 1, QvgMath::TolEvalPt(), onExtension, trace));
    QV_RETURN_IF_FAILED(surface.Evaluate({trace[0].x, trace[0].y}, 1, QvgMath::TolEvalPt(),
                                         /*onExtension=*/true, onSurface));
    at[0] = onSurface[QvgDerivatives::Index(0, 0, 1)];
    // The chain rule: the derivatives of the surface in u and v, weighted with those of the trace.
    at[1] = onSurface[QvgDerivatives::Index(1, 0, 1)] * trace[1].x +
            onSurface[QvgDerivatives::Index(0, 1, 1)] * trace[1].y;
  }
  point = at[0];
  tangent = runsAgainst ? -at[1] : at[1];
  return kStatusOk;
}

// Where the curve stands still, its direction is that of the points beside.
enum_QvStatus Binormal::FindTangent(double t) {
  QV_RETURN_IF_FAILED(EvaluateTangent(t, /*onExtension=*/true));
  const QvgVector3d here = point;
  // Tries one step back, two on, three back and so forth; near an end of the interval, where one
  // side has no room, the steps go to the other. If the tangent is still too short after ten,
  // Evaluate tries again with other steps.
  for (int i = 1; i <= 10 && tangent.lengthSqr() < kShortestSquare; ++i) {
    const double step = i * QvgMath::ZeroTolSqrt();
    const bool canGoBack = t > interval.Min() + step, canGoOn = interval.Max() - step > t;
    if (!canGoBack && !canGoOn) return kStatusSevere;
    const bool goesBack = i % 2 == 1 ? canGoBack : !canGoOn;
    QV_RETURN_IF_FAILED(EvaluateTangent(goesBack ? t - step : t + step, true));
  }
  // The trials have overwritten the point with those beside.
  point = here;
  return kStatusOk;
}

enum_QvStatus Binormal::FindUV(double& t, bool& hasNoNormal) {
  if (const QvgBSplineCurve* trace = ignoresUVCurve ? nullptr : coEdge.CurveUV()) {
    // The UV curve is first tried at the same parameter as the edge's curve, and the result is
    // checked below.
    const double there = trace->GetInterval().ClosestPoint(t);
    QvgVector3d at, on;
    QV_RETURN_IF_FAILED(
        trace->EvaluatePoint(there, QvgMath::TolEvalPt(), /*onExtension=*/false, at));
    uv = surface.GetDomain().ClosestPoint({at.x, at.y});
    if (!curve) {
      t = there;
      return kStatusOk;
    }
    // The UV curve may run the other way than that of the edge, or have another range.
    const double near = std::max(tolerance, QvgMath::ZeroTolSqrt());
    if (!QvFailed(surface.EvaluatePoint(uv, on)) && on.Distance(point) <= near) return kStatusOk;
  }

  const auto project = [&](const QvgVector3d& projected, bool onlyWithinTolerance, double tol,
                           QvTStructArray<QvgProjPtOnSurf>& feet) {
    const double on = 0.0;
    return surface.ProjectPoint(projected, /*nearestOnly=*/true,
                                onlyWithinTolerance ? &on : nullptr, tol, /*onExtension=*/false,
                                feet);
  };
  QvTStructArray<QvgProjPtOnSurf> feet;
  // Widens by tens: 0.001 becomes 0.01, then 0.1 without the limit, the last not for B-spline
  // surfaces. The widened value also serves the projection on the seam.
  double tol = tolerance;
  QV_RETURN_IF_FAILED(project(point, true, tol, feet));
  if (feet.GetSize() == 0) QV_RETURN_IF_FAILED(project(point, true, tol *= 10, feet));
  if (feet.GetSize() == 0 && !surface.IsKindOf(kTypeGeomBSplineSurface)) {
    QV_RETURN_IF_FAILED(project(point, false, tol *= 10, feet));
  }
  if (feet.GetSize() == 0) return kStatusSevere;
  uv = feet[0].uv;
  if (feet.GetSize() == 1) return kStatusOk;

  // On a seam there are several.  The one that counts lies on the side of the face.
  if (QvFailed(surface.EvaluateNormal(uv, QvgMath::TolEvalPt(), /*onExtension=*/true, normal))) {
    hasNoNormal = true;
    return kStatusSevere;
  }
  if (!HasDirection()) return kStatusSevere;
  binormal.normalize();
  QvTStructArray<QvgProjPtOnSurf> inside;
  // A point slightly inside the face has its foot near the right side of the seam. On a cylinder
  // with feet at u = 0 and 6.28, an inner foot at 6.27 selects 6.28.
  QV_RETURN_IF_FAILED(project(point + binormal * QvgMath::ZeroTolSqrt(), false, tol, inside));
  if (inside.GetSize() == 0) return kStatusSevere;
  for (const QvgProjPtOnSurf& foot : feet) {
    if (foot.uv.Distance(inside[0].uv) < uv.Distance(inside[0].uv)) uv = foot.uv;
  }
  return kStatusOk;
}

enum_QvStatus Binormal::Evaluate(double& t, bool& hasNoNormal) {
  QV_RETURN_IF_FAILED(FindTangent(t));
  QV_RETURN_IF_FAILED(FindUV(t, hasNoNormal));
  if (QvFailed(surface.EvaluateNormal(uv, QvgMath::TolEvalPt(), /*onExtension=*/true, normal))) {
    hasNoNormal = true;
    return kStatusSevere;
  }
  if (HasDirection()) return kStatusOk;

  // The tangent stood still or along the normal: take that of a point nearby.
  QV_RETURN_IF_FAILED(EvaluateTangent(range.ClosestPoint(t), /*onExtension=*/false));
  if (HasDirection()) return kStatusOk;
  // A thousandth of the edge's part: back first, then on, and only where that stays inside.
  const double step = interval.Length() / 1000;
  if (t > interval.Min() + step) {
    QV_RETURN_IF_FAILED(EvaluateTangent(t - step, /*onExtension=*/true));
    if (HasDirection()) return kStatusOk;
  }
  if (interval.Max() - step > t) {
    QV_RETURN_IF_FAILED(EvaluateTangent(t + step, /*onExtension=*/true));
    if (HasDirection()) return kStatusOk;
  }
  // hasNoNormal stays false here, so EvaluateBinormal does not try another parameter.
  return kStatusSevere;
}

}  // namespace

enum_QvStatus QvCoEdge::EvaluateBinormal(const QvTopoContext& context, QvSense sense, double t,
                                         bool ignoreUVCurve, QvgVector3d& point,
                                         QvgVector3d& binormal, QvgVector3d* tangent,
                                         QvgVector3d* normal, QvgVector2d* uv) const {
  if (!m_loop || !m_loop->Surface()) return QvReported(kStatusNullPointer);
  const QvSense loopSense = m_loop->OrientationWithSurface();
  if (sense == QvSense::kUnknown || m_sense == QvSense::kUnknown ||
      loopSense == QvSense::kUnknown) {
    return QvReported(kStatusSevere);
  }
  const QvgCurve* curve = m_edge ? m_edge->Curve() : nullptr;
  if (!curve && !m_curveUV) return QvReported(kStatusNullPointer);
  const QvSense curveSense = curve ? m_sense : m_senseUV;
  if (curveSense == QvSense::kUnknown) return QvReported(kStatusSevere);
  const QvgInterval range = curve ? curve->GetInterval() : m_curveUV->GetInterval();
  // Two opposite senses cancel out: the tangent is turned only when the loop's sense on the
  // surface and the curve's sense in the loop differ.
  Binormal found{*this,
                 *m_loop->Surface(),
                 context.GetElemTolerance(GetTolerance()),
                 ignoreUVCurve,
                 curve,
                 range,
                 curve ? m_edge->GetInterval() : range,
                 loopSense != curveSense};

  // A pole has no normal: then the answer is that of a point nearby, towards the longer side.
  const double step = (range.Max() - t > t - range.Min() ? 1 : -1) * range.Length() / 100;
  // For a range of [0, 10], t = 0 is followed by 0.1, 0.2, 0.3 and 0.4, while t = 10 goes down.
  // The point answered is then the one nearby, not that at the given t.
  enum_QvStatus status = kStatusSevere;
  for (int attempt = 0; attempt <= 4; ++attempt, t += step) {
    bool hasNoNormal = false;
    status = found.Evaluate(t, hasNoNormal);
    // Only a missing normal is worth another attempt; success and other failures both end here.
    if (!hasNoNormal) break;
  }
  QV_RETURN_IF_FAILED(status);

  found.binormal.normalize();
  point = found.point;
  binormal = found.binormal;
  if (tangent) *tangent = found.tangent;
  // The binormal is not turned with it: it points into the face whichever side of the surface
  // counts as outside.
  if (normal) *normal = sense == QvSense::kSame ? found.normal : -found.normal;
  if (uv) *uv = found.uv;
  return kStatusOk;
}
