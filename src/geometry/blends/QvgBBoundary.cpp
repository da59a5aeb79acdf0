#include "geometry/blends/QvgBBoundary.h"

#include <algorithm>
#include <cmath>

#include "geometry/blends/QvgBlendXt.h"
#include "geometry/core/QvgGuarded.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/intersections/QvgIntersectionCurve.h"
#include "geometry/solvers/QvgLocalPointSolve.h"

enum_QvStatus QvgBBoundary::Create(const QvCstPtr<QvgBlendXt>& blend, int side,
                                   QvgBBoundary*& out) {
  const QvgParam1d* const along = blend ? blend->GetParam()->GetUParam(/*analyticOrder=*/true)
                                        : nullptr;
  if (!along) return QvReported(kStatusNullPointer);
  QvPtr<QvgBBoundary> edge;
  QvPtr<QvgParam1d> mapping;
  QV_RETURN_IF_FAILED(QvgGuarded([&] { edge = new QvgBBoundary; }));
  QV_RETURN_IF_FAILED(along->MakeStick(QvOut(mapping)));
  QV_RETURN_IF_FAILED(edge->SetParam(*mapping));
  edge->SetData(blend, side);
  out = edge.Release();
  return kStatusOk;
}

void QvgBBoundary::SetData(const QvCstPtr<QvgBlendXt>& blend, int side) {
  m_blend = blend;
  m_side = side;
}

int QvgBBoundary::GetBlendIndice() const { return m_blend ? m_blend->GetBoundaryCurveIndice() : 0; }

const QvgParam1d* QvgBBoundary::AlongPath() const {
  return m_blend ? m_blend->GetParam()->GetUParam(/*analyticOrder=*/true) : nullptr;
}

enum_QvStatus QvgBBoundary::GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const {
  if (m_blend) parts.Add(m_blend);
  return kStatusOk;
}

// ---- Points ----------------------------------------------------------------------------------

enum_QvStatus QvgBBoundary::AnalyticEvaluatePoint(double s, double tol, bool onExtension,
                                                  QvgVector3d& point) const {
  return AnalyticEvaluate(s, /*order=*/0, /*side=*/true, tol, onExtension, &point);
}

// On a tube the second edge is no line of constant v, so that the contacts themselves tell.
enum_QvStatus QvgBBoundary::AnalyticEvaluate(double s, unsigned int order, bool, double tol,
                                             bool onExtension, QvgVector3d* out) const {
  const QvgParam1d* const along = AlongPath();
  if (!along) return QvReported(kStatusNullPointer);
  m_lastU = along->ConvParamToAnalyticParam(s);
  m_lastOnSupport.set(HUGE_VAL, HUGE_VAL);
  QV_RETURN_IF_FAILED(m_blend->EvaluateOnBound(m_side, m_lastU, order, tol, onExtension, out,
                                               &m_lastOnSupport));
  double factor = 1.0;
  for (unsigned int i = 0; i <= order; ++i, factor *= along->GetCoeffA()) {
    out[i] *= factor;
    if (!m_blend->HaveTransform()) continue;
    const QvgTransform& place = m_blend->GetTransform();
    if (i == 0) {
      place.TransformAnalyticPoint(out[i], out[i]);
    } else {
      place.TransformAnalyticVector(out[i], out[i]);
    }
  }
  return kStatusOk;
}

void QvgBBoundary::GetLastPlaces(QvgVector2d& onBlend, QvgVector2d& onSupport) const {
  onSupport = m_lastOnSupport;
  onBlend.set(HUGE_VAL, HUGE_VAL);
  double v = 0.0;
  if (!m_blend || !std::isfinite(m_lastU) || QvFailed(m_blend->GetVOfBound(m_side, m_lastU, v))) {
    return;
  }
  onBlend = m_blend->ConvAnalyticParamToParam({m_lastU, v}, /*analyticOrder=*/true);
}

// The box of some points, and as much more as the curve bends between them: at most as far as each
// point lies beside the chord of its neighbours.  A place without a point is left out.
enum_QvStatus QvgBBoundary::AnalyticBoundingBox(const QvgInterval& interval,
                                                QvgOrientedBox& box) const {
  constexpr int kPieces = 16;
  QvgVector3d points[kPieces + 1];
  double bend = 0.0;
  int count = 0;
  enum_QvStatus status = kStatusOk;
  box.Destroy();
  for (int i = 0; i <= kPieces; ++i) {
    QvgVector3d& point = points[count];
    const enum_QvStatus found =
        AnalyticEvaluatePoint(interval.ParameterAt(i / double{kPieces}), QvgMath::TolEvalPt(),
                              /*onExtension=*/false, point);
    if (QvFailed(found)) {
      status = found;
      continue;
    }
    box.Set(point);
    if (count >= 2) bend = std::max(bend, (&point)[-1].Distance(0.5 * ((&point)[-2] + point)));
    ++count;
  }
  if (count == 0) return QvReported(status);
  box.Enlarge(bend);
  return kStatusOk;
}

// ---- The nearest points ----------------------------------------------------------------------

// From a point of the edge, the way to the path leaves both at a right angle.  So feet on the path
// are feet on the edge for such points.  For points elsewhere the turns of the distance tell more
// starts.
enum_QvStatus QvgBBoundary::FindStarts(const QvgVector3d& point, double tol,
                                       QvTArray<double>& starts) const {
  const QvgParam1d* const along = AlongPath();
  const QvgCurve* const path = m_blend ? m_blend->GetSpineCurve() : nullptr;
  if (!along || !path) return QvReported(kStatusNullPointer);
  QvgVector3d seenFromPath;
  m_blend->GetTransform().InvTransformAnalyticPoint(point, seenFromPath);
  QvTStructArray<QvgProjPtOnCrv> feet;
  QV_RETURN_IF_FAILED(path->ProjectPoint(path->GetInterval(), seenFromPath, /*closestOnly=*/false,
                                         nullptr, tol, /*onExtension=*/false, feet));
  for (const QvgProjPtOnCrv& foot : feet) {
    starts.Add(ConvAnalyticParamToParam(along->ConvAnalyticParamToParam(foot.parameter)));
  }

  constexpr int kPieces = 16;
  double distance[kPieces + 1];
  const auto at = [&](int i) { return GetInterval().ParameterAt(i / double{kPieces}); };
  for (int i = 0; i <= kPieces; ++i) {
    QvgVector3d place;
    QV_RETURN_IF_FAILED(AnalyticEvaluatePoint(ConvParamToAnalyticParam(at(i)), tol,
                                              /*onExtension=*/false, place));
    distance[i] = place.SquareDistance(point);
  }
  // An end counts where the distance grows from there: it may turn before the next place.
  for (int i = 0; i <= kPieces; ++i) {
    const double before = i > 0 ? distance[i] - distance[i - 1] : -1.0;
    const double after = i < kPieces ? distance[i + 1] - distance[i] : 1.0;
    if (before * after <= 0.0) starts.Add(at(i));
  }
  return kStatusOk;
}

enum_QvStatus QvgBBoundary::AnalyticPointSolve(bool closestOnly, const QvgVector3d& point,
                                               double tol, bool onExtension,
                                               QvTArray<double>& solutions, const double*,
                                               const double*) const {
  solutions.ReSet();
  QvTArray<double> starts;
  QV_RETURN_IF_FAILED(FindStarts(point, tol, starts));
  QvgVector3d inModel;
  GetTransform().TransformAnalyticPoint(point, inModel);
  for (const double start : starts) {
    bool found = false;
    double t = 0.0;
    if (QvFailed(QvgLocalPointSolve(*this, inModel, start, tol, found, t, onExtension,
                                    /*overSeam=*/true)) ||
        !found) {
      continue;
    }
    const double s = ConvParamToAnalyticParam(t);
    const auto isSame = [&](double other) { return std::fabs(other - s) < 1e-9; };
    if (std::none_of(solutions.begin(), solutions.end(), isSame)) solutions.Add(s);
  }
  return closestOnly ? KeepNearest(point, tol, solutions) : kStatusOk;
}

// An end of the edge may be nearer than any foot.
enum_QvStatus QvgBBoundary::KeepNearest(const QvgVector3d& point, double tol,
                                        QvTArray<double>& solutions) const {
  const QvgInterval range = GetInterval();
  for (const double end : {range.Min(), range.Max()}) solutions.Add(ConvParamToAnalyticParam(end));
  double nearest = HUGE_VAL, best = 0.0;
  for (const double s : solutions) {
    QvgVector3d at;
    QV_RETURN_IF_FAILED(AnalyticEvaluatePoint(s, tol, /*onExtension=*/false, at));
    if (!(at.Distance(point) < nearest)) continue;
    nearest = at.Distance(point);
    best = s;
  }
  solutions.ReSet();
  solutions.Add(best);
  return kStatusOk;
}

// ---- What files store ------------------------------------------------------------------------

enum_QvStatus QvgBBoundary::SetChartPoint3D(const QvTStructArray<QvgVector3d>& points) {
  m_stored.chartPoints = points;
  return kStatusOk;
}

// From the point that is nearest to an end on to the last one, then back to the first: so the path
// grows step by step.
enum_QvStatus QvgBBoundary::ResetSpineCurveExtendedChartPointsWithBoundaryInterval() {
  const auto* const path =
      m_blend ? QvCast<QvgIntersectionCurve>(m_blend->GetSpineCurve()) : nullptr;
  if (!path) return kStatusSevere;
  path->ForgetExtension();
  QvgVector3d ends[2];
  QV_RETURN_IF_FAILED(GetEnds(ends[0], ends[1]));
  const QvTStructArray<QvgVector3d>& points = m_stored.chartPoints;
  const auto reach = [&](const QvgVector3d& point) {
    return std::min(point.SquareDistance(ends[0]), point.SquareDistance(ends[1]));
  };
  const int start = std::min_element(points.begin(), points.end(),
                                     [&](const QvgVector3d& a, const QvgVector3d& b) {
                                       return reach(a) < reach(b);
                                     }) -
                    points.begin();
  const auto extendTo = [&](const QvgVector3d& point) {
    QvTStructArray<QvgProjPtOnCrv> feet;
    return ProjectPoint(GetInterval(), point, /*closestOnly=*/true, nullptr, QvgMath::TolEvalPt(),
                        /*onExtension=*/true, feet);
  };
  for (int i = start; i < static_cast<int>(points.GetSize()); ++i) {
    QV_RETURN_IF_FAILED(extendTo(points[i]));
  }
  for (int i = start - 1; i >= 0; --i) QV_RETURN_IF_FAILED(extendTo(points[i]));
  return kStatusOk;
}
