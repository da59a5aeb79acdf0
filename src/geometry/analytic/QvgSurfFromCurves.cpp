/*
 * Treats the sum of two curves as a surface. As u moves only the first curve and v only the
 * second, points, derivatives, boxes and splines are made from each curve by itself and then
 * added, with the origin taken off once. Searches for nearest points start in a B-spline surface
 * kept in m_approximation, which comes from the caller, from a grid of parameters or from
 * QvgPrepareSpline. SetData drops it whenever the curves are replaced. Methods that change the
 * curves work on local pointers and call SetData last, so that a failure leaves the held ones in
 * place.
 */
#include "geometry/analytic/QvgSurfFromCurves.h"

#include <algorithm>

#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgApproximate.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/nurbs/QvgInterpolate.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgShapeParts.h"

// Also the size of the local arrays in AnalyticEvaluate, which hold the orders 0 to 3; its check
// of the orders keeps the curves from writing past their ends.
constexpr int kMostOrders = 3;

// ---- Creation --------------------------------------------------------------------------------

enum_QvStatus QvgSurfFromCurves::Create(const QvCstPtr<QvgCurve>& first,
                                        const QvCstPtr<QvgCurve>& second,
                                        const QvgVector3d& origin, QvgSurfFromCurves*& out) {
  if (!first || !second) return QvReported(kStatusNullPointer);
  // Held by a QvPtr until everything has succeeded: an early return frees the surface and leaves
  // out as it was.
  QvPtr<QvgSurfFromCurves> surface;
  QvPtr<QvgParam1d> u, v;
  QV_RETURN_IF_FAILED(QvgGuarded([&] { surface = new QvgSurfFromCurves; }));
  QV_RETURN_IF_FAILED(QvgMappingLike(*first, u));
  QV_RETURN_IF_FAILED(QvgMappingLike(*second, v));
  QV_RETURN_IF_FAILED(surface->GetParam()->SetParam(*u, *v));
  surface->SetData(first, second, origin);
  out = surface.Release();
  return kStatusOk;
}

enum_QvStatus QvgSurfFromCurves::Create(const QvCstPtr<QvgCurve>& first,
                                        const QvCstPtr<QvgCurve>& second,
                                        const QvgVector3d& origin,
                                        const QvTArray<double>& uParameters,
                                        const QvTArray<double>& vParameters,
                                        const double& tolerance,
                                        const QvCstPtr<QvgSurface>& approximation,
                                        bool isPeriodicU, bool isPeriodicV,
                                        QvgSurfFromCurves*& out) {
  QvPtr<QvgSurfFromCurves> surface;
  QV_RETURN_IF_FAILED(Create(first, second, origin, QvOut(surface)));
  surface->m_parameters[0] = uParameters;
  surface->m_parameters[1] = vParameters;
  surface->m_isPeriodic[0] = isPeriodicU;
  surface->m_isPeriodic[1] = isPeriodicV;
  surface->m_tolerance = tolerance;
  // Has to follow the other Create, whose SetData clears the approximation. Anything but a
  // B-spline surface is cast to null, and Initialize then makes one.
  surface->m_approximation = QvCast<QvgBSplineSurface>(approximation.Value());
  QV_RETURN_IF_FAILED(surface->Initialize());
  out = surface.Release();
  return kStatusOk;
}

void QvgSurfFromCurves::SetData(const QvCstPtr<QvgCurve>& first, const QvCstPtr<QvgCurve>& second,
                                const QvgVector3d& origin) {
  m_curves[0] = first;
  m_curves[1] = second;
  m_origin = origin;
  // It followed the old curves, and searches would start in the wrong places.
  m_approximation = nullptr;
}

enum_QvStatus QvgSurfFromCurves::GetData(QvgCurve*& first, QvgCurve*& second,
                                         QvgVector3d& origin) const {
  first = second = nullptr;
  // Neither copy is handed out before both are made. If the second fails, the first is freed here
  // and the caller keeps two null pointers.
  QvPtr<QvgCurve> copies[2];
  for (int i = 0; i < 2; ++i) {
    if (m_curves[i] && QvFailed(m_curves[i]->Copy(QvOut(copies[i])))) return kStatusSevere;
  }
  first = copies[0].Release();
  second = copies[1].Release();
  origin = m_origin;
  return kStatusOk;
}

// The pointers are borrowed: the curves still belong to the surface, and a missing one is left
// out.
enum_QvStatus QvgSurfFromCurves::GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const {
  for (const auto& curve : m_curves) {
    if (curve) parts.Add(curve);
  }
  return kStatusOk;
}

// ---- Points ----------------------------------------------------------------------------------

enum_QvStatus QvgSurfFromCurves::AnalyticEvaluatePoint(const QvgVector2d& auv, double tol,
                                                       bool onExtension, QvgVector3d& point) const {
  if (!IsComplete()) return QvReported(kStatusNullPointer);
  QvgVector3d a, b;
  // The errors of both curves add up, so each gets half of the tolerance.
  QV_RETURN_IF_FAILED(m_curves[0]->EvaluatePoint(auv.x, tol / 2.0, onExtension, a));
  QV_RETURN_IF_FAILED(m_curves[1]->EvaluatePoint(auv.y, tol / 2.0, onExtension, b));
  // Both curves contain the origin, so it would count twice. Where both pass through the origin
  // (1, 0, 0), the result is (1, 0, 0) and not (2, 0, 0).
  point = a + b - m_origin;
  return kStatusOk;
}

enum_QvStatus QvgSurfFromCurves::AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder,
                                                  bool uSide, bool vSide, bool, double tol,
                                                  bool onExtension, QvgVector3d* out) const {
  if (uOrder > kMostOrders || vOrder > kMostOrders) return kStatusInvalidInput;
  if (!IsComplete()) return QvReported(kStatusNullPointer);
  // The mixed entries of out are not written below, so out has to arrive zeroed.
  QvgVector3d a[kMostOrders + 1], b[kMostOrders + 1];
  QV_RETURN_IF_FAILED(m_curves[0]->Evaluate(auv.x, uOrder, tol / 2.0, onExtension, a, uSide));
  QV_RETURN_IF_FAILED(m_curves[1]->Evaluate(auv.y, vOrder, tol / 2.0, onExtension, b, vSide));
  // No term has both parameters: the mixed derivatives stay 0.
  for (int i = 1; i <= uOrder; ++i) out[QvgDerivatives::Index(i, 0, vOrder)] = a[i];
  for (int j = 1; j <= vOrder; ++j) out[QvgDerivatives::Index(0, j, vOrder)] = b[j];
  out[0] = a[0] + b[0] - m_origin;
  return kStatusOk;
}

// ---- The nearest points ----------------------------------------------------------------------

// The lists run along v first.  No mixed derivative is other than 0.
enum_QvStatus QvgSurfFromCurves::Interpolate() const {
  const QvTArray<double>&u = m_parameters[0], &v = m_parameters[1];
  const double tol = std::min(m_tolerance, 1e-8);
  QvTStructArray<QvgVector3d> points, uEnds, vEnds[2], twists;
  for (unsigned int i = 0; i < u.GetSize(); ++i) {
    for (unsigned int j = 0; j < v.GetSize(); ++j) {
      QvgVector3d d[QvgDerivatives::Count(1, 1)];
      QV_RETURN_IF_FAILED(AnalyticEvaluate({u.begin()[i], v.begin()[j]}, 1, 1, false, false, false,
                                           tol, /*onExtension=*/false, d));
      points.Add(d[0]);
      // The outer loop runs along u, so this list gets the whole row at the first u and then the
      // whole row at the last. The ends in v turn up alternately, one of each for every u, and
      // therefore need two lists.
      if (i == 0 || i + 1 == u.GetSize()) uEnds.Add(d[QvgDerivatives::Index(1, 0, 1)]);
      if (j == 0) vEnds[0].Add(d[QvgDerivatives::Index(0, 1, 1)]);
      if (j + 1 == v.GetSize()) vEnds[1].Add(d[QvgDerivatives::Index(0, 1, 1)]);
    }
  }
  // Now vEnds[0] holds the first end and then the last, in the same manner as uEnds. Passing vEnds
  // below hands over this joined list. With 9 values of u it has 18 entries.
  for (const QvgVector3d& tangent : vEnds[1]) vEnds[0].Add(tangent);
  twists.SetSize(4);
  // Twists belong to the four corners of the grid, and a periodic direction has no ends to form
  // corners with.
  const bool hasTwists = !m_isPeriodic[0] && !m_isPeriodic[1];
  QvPtr<QvgBSplineSurface> made;
  QV_RETURN_IF_FAILED(QvgProeBiCubicSplineSurfInterpolation(
      u, v, points, m_isPeriodic[0] ? nullptr : &uEnds, m_isPeriodic[1] ? nullptr : vEnds,
      hasTwists ? &twists : nullptr, m_isPeriodic[0], m_isPeriodic[1], QvOut(made)));
  m_approximation = made;
  return kStatusOk;
}

// Const although it makes something, because m_approximation is mutable. The grid is used only
// when both lists have entries and no spline is there yet; otherwise the spline is made for the
// largest domain.
enum_QvStatus QvgSurfFromCurves::Initialize() const {
  if (!IsComplete()) return QvReported(kStatusNullPointer);
  if (!m_approximation && m_parameters[0].GetSize() > 0 && m_parameters[1].GetSize() > 0) {
    return Interpolate();
  }
  return QvgPrepareSpline(*this, AnalyticGetMaxUVDomain(), m_approximation);
}

enum_QvStatus QvgSurfFromCurves::AnalyticPointSolve(const QvgDomain& adomain, bool nearestOnly,
                                                    const QvgVector3d& apoint, double halfTol,
                                                    double tol, bool onExtension,
                                                    QvTStructArray<QvgVector2d>& solutions,
                                                    const double*, const double*) const {
  solutions.ReSet();
  if (!IsComplete()) return QvReported(kStatusNullPointer);
  // A spline made earlier from the grid is passed on here. The grid itself is not looked at, which
  // is why Create calls Initialize at once.
  QV_RETURN_IF_FAILED(QvgPrepareSpline(*this, adomain, m_approximation));
  return QvgSolveFromSpline(*this, *m_approximation, adomain, nearestOnly, apoint, halfTol, tol,
                            onExtension, solutions);
}

// ---- Extent ----------------------------------------------------------------------------------

enum_QvStatus QvgSurfFromCurves::AnalyticBoundingBox(const QvgDomain& adomain,
                                                     QvgOrientedBox& box) const {
  if (!IsComplete()) return QvReported(kStatusNullPointer);
  QvgBoundingBox a, b;
  QV_RETURN_IF_FAILED(m_curves[0]->GetAABox(adomain.Range(0), a));
  QV_RETURN_IF_FAILED(m_curves[1]->GetAABox(adomain.Range(1), b));
  box.Destroy();
  // u and v are independent, so the extremes of the sum are the sums of the extremes. With x from
  // 0 to 2 on one curve, from 1 to 4 on the other and 1 at the origin, the box reaches from 0 to
  // 5.
  box.Set(a.Min() + b.Min() - m_origin);
  box.Set(a.Max() + b.Max() - m_origin);
  return kStatusOk;
}

// ---- New geometry ----------------------------------------------------------------------------

enum_QvStatus QvgSurfFromCurves::CreateAnalyticIsoParametricCurve(bool isAnalyticU, double value,
                                                                  double, QvgCurve*& out) const {
  if (!IsComplete()) return kStatusSevere;
  // With u held, the first curve gives one fixed point and the second runs, and the other way
  // round.
  const QvgCurve &held = *m_curves[isAnalyticU ? 0 : 1], &running = *m_curves[isAnalyticU ? 1 : 0];
  QvgVector3d point;
  QvgAxis2Placement place;
  QvPtr<QvgCurve> moved;
  QV_RETURN_IF_FAILED(
      held.EvaluatePoint(value, QvgMath::TolEvalPt(), /*onExtension=*/false, point));
  // At a fixed u the sum is second(v) + (first(u) - origin), which is the second curve moved by a
  // constant. A copy is moved, since the surface's own curves must stay where they are.
  QV_RETURN_IF_FAILED(place.Translate(point - m_origin));
  QV_RETURN_IF_FAILED(running.Copy(QvOut(moved)));
  QV_RETURN_IF_FAILED(moved->Transform(place, nullptr));
  out = moved.Release();
  return kStatusOk;
}

enum_QvStatus QvgSurfFromCurves::MakeAnalyticNurb(const QvgDomain& adomain,
                                                  const QvgApproxParameters& params,
                                                  QvgBSplineSurface*& out,
                                                  double& deviation) const {
  if (!IsComplete()) return QvReported(kStatusNullPointer);
  QvPtr<QvgBSplineCurve> splines[2];
  double deviations[2] = {0.0, 0.0};
  // Wide enough for the product of two large counts: 100000 control points on each curve make
  // 10^10, which overflows 32 bits.
  unsigned long long poles = 1;
  // The deviations of both curves add up in the sum, and so each may use half of the tolerance.
  QvgApproxParameters half = params;
  half.Tolerance /= 2.0;
  for (int i = 0; i < 2; ++i) {
    QV_RETURN_IF_FAILED(QvgMakeSplineOfPart(*m_curves[i], adomain.Range(i), half, deviations[i],
                                            QvOut(splines[i])));
    poles *= splines[i]->NbCtrlPt();
  }
  // Checked before the sum is built, because building it is what would cost the time and memory.
  if (poles > params.CtrlPointsOfSurface()) return kStatusUndefinedFunction;
  QvPtr<QvgBSplineSurface> sum;
  QV_RETURN_IF_FAILED(QvApproximateSurfFormCurves(m_origin, splines[0], splines[1], QvOut(sum)));
  QV_RETURN_IF_FAILED(sum->Reparameterize(adomain));
  deviation = deviations[0] + deviations[1];
  out = sum.Release();
  return kStatusOk;
}

// ---- Changes ---------------------------------------------------------------------------------

enum_QvStatus QvgSurfFromCurves::AnalyticExtendTo(const QvgDomain& adomain, bool& changed) {
  changed = false;
  if (!IsComplete()) return QvReported(kStatusNullPointer);
  QvCstPtr<QvgCurve> longer[] = {m_curves[0], m_curves[1]};
  for (int i = 0; i < 2; ++i) {
    // A range that just touches the curve's ends counts as included, and such a curve stays as it
    // is.
    if (longer[i]->GetInterval().IncludesStrict(adomain.Range(i), /*strict=*/false)) continue;
    QV_RETURN_IF_FAILED(QvgExtendPart(longer[i], adomain.Range(i), *this));
    changed = true;
  }
  // Only after a change, as SetData would otherwise throw away a spline that still fits.
  if (changed) SetData(longer[0], longer[1], m_origin);
  return kStatusOk;
}

enum_QvStatus QvgSurfFromCurves::AnalyticScaleCanonique(double factor) {
  QvCstPtr<QvgCurve> scaled[] = {m_curves[0], m_curves[1]};
  for (auto& curve : scaled) QV_RETURN_IF_FAILED(QvgScalePart(curve, factor));
  // The origin has to grow with the curves: left alone, it would shift the surface by (factor - 1)
  // * origin.
  SetData(scaled[0], scaled[1], m_origin * factor);
  return kStatusOk;
}
