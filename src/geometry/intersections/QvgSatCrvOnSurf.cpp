/*
 * Evaluates a space curve by composing a 2D curve with a surface: c(s) gives (u, v), and the
 * surface gives the point there. The creation functions build the object, then initialise or check
 * it, and hand it out only when that succeeds. Initialize cuts an endless line first, because the
 * parameter range and the derived tolerance are both read from the interval that is left. Once
 * UseApprox() is on, points and derivatives come from the spline approximation that the base class
 * holds; a third derivative comes from it in either case.
 */
#include "geometry/intersections/QvgSatCrvOnSurf.h"

#include <algorithm>

#include "foundation/QvBudget.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgGuarded.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgSurface.h"
#include "geometry/shape/QvgSurfaceBreaks.h"

// ---- Creation ----------------------------------------------------------------------------------

QvgSatCrvOnSurf::QvgSatCrvOnSurf(const QvCstPtr<QvgSurface>& surface,
                                 const QvCstPtr<QvgCurve>& curve2d)
    : QvgSatCrvOnSurf(surface, nullptr, nullptr, nullptr, nullptr, curve2d, 0.0, 0, {},
                      /*onFirstSurface=*/true) {}

QvgSatCrvOnSurf::QvgSatCrvOnSurf(
    const QvCstPtr<QvgSurface>& surface0, const QvCstPtr<QvgSurface>& surface1,
    const QvCstPtr<QvgBSplineCurve>& approximation, const QvCstPtr<QvgBSplineCurve>& pCurve0,
    const QvCstPtr<QvgBSplineCurve>& pCurve1, const QvCstPtr<QvgCurve>& curve2d, double tolerance,
    unsigned int parameterKind, const QvTArray<double>& parameters, bool onFirstSurface)
    : QvgShapeKind(surface0, surface1, approximation, pCurve0, pCurve1, tolerance, parameterKind,
                   parameters),
      m_onFirstSurface(onFirstSurface),
      m_curve2d(curve2d) {
  // Settled before its interval is read below. It stays null if there is no p-curve either.
  if (!m_curve2d) m_curve2d = PCurve(onFirstSurface ? 0 : 1);
  // The base constructor has already set a parameter if it got an approximation or a parameter
  // list, and that one must stay. Otherwise t runs over the 2D curve's interval, with s = t.
  if (!GetParam() && m_curve2d) SetParam(QvgParam1d(m_curve2d->GetInterval(), 1.0, 0.0));
}

enum_QvStatus QvgSatCrvOnSurf::Create(
    const QvCstPtr<QvgSurface>& surface0, const QvCstPtr<QvgSurface>& surface1,
    const QvCstPtr<QvgBSplineCurve>& approximation, const QvCstPtr<QvgBSplineCurve>& pCurve0,
    const QvCstPtr<QvgBSplineCurve>& pCurve1, const QvCstPtr<QvgCurve>& curve2d, double tolerance,
    unsigned int parameterKind, const QvTArray<double>& parameters, bool onFirstSurface,
    QvgSatCrvOnSurf*& out) {
  out = nullptr;
  // A single parameter is no shape, since a spline needs two points. Nor is a p-curve alone,
  // although the constructor would draw with it.
  const bool hasShape = approximation || curve2d || parameters.GetSize() > 1;
  if (!hasShape || !(onFirstSurface ? surface0 : surface1)) return QvReported(kStatusSevere);
  QvPtr<QvgSatCrvOnSurf> made;
  QV_RETURN_IF_FAILED(QvgGuarded([&] {
    made = new QvgSatCrvOnSurf(surface0, surface1, approximation, pCurve0, pCurve1, curve2d,
                               tolerance, parameterKind, parameters, onFirstSurface);
  }));
  // The qualified call skips the override, which would go on to approximate the whole shape.
  // Without a parameter list this builds nothing, and GetCurve() makes the spline on first use.
  QV_RETURN_IF_FAILED(made->QvgSatIntCur::Init());
  // Comes last, so that a failing parameter list is answered first. A `curve2d` does not make up
  // for the missing p-curve.
  if (!(onFirstSurface ? pCurve0 : pCurve1)) return QvReported(kStatusNullPointer);
  out = made.Release();
  return kStatusOk;
}

enum_QvStatus QvgSatCrvOnSurf::CreateSimple(const QvCstPtr<QvgSurface>& surface,
                                            const QvCstPtr<QvgCurve>& curve2d,
                                            QvgSatCrvOnSurf*& out, const double* tolerance) {
  out = nullptr;
  QvPtr<QvgSatCrvOnSurf> made;
  QV_RETURN_IF_FAILED(QvgGuarded([&] { made = new QvgSatCrvOnSurf(surface, curve2d); }));
  QV_RETURN_IF_FAILED(
      made->Initialize(tolerance ? *tolerance : 0.0, /*setParameterMapping=*/true));
  out = made.Release();
  return kStatusOk;
}

enum_QvStatus QvgSatCrvOnSurf::Initialize(double tolerance, bool setParameterMapping) {
  if (!Support() || !m_curve2d) return QvReported(kStatusNullPointer);
  QV_RETURN_IF_FAILED(CutEndlessLine());
  if (setParameterMapping) {
    QV_RETURN_IF_FAILED(SetParam(QvgParam1d(m_curve2d->GetInterval(), 1.0, 0.0)));
  }
  // Written as a negation so that NaN is caught along with zero, negative and infinite values.
  if (!(tolerance > 0.0 && std::isfinite(tolerance))) {
    QV_RETURN_IF_FAILED(DeriveTolerance(tolerance));
  }
  SetTolerance(std::fmax(tolerance, QvgMath::TolEvalPt()));  // no curve is evaluated more exactly
  return kStatusOk;
}

enum_QvStatus QvgSatCrvOnSurf::CutEndlessLine() {
  const QvgInterval given = m_curve2d->GetInterval();
  // Both ends must be infinite. A line with one finite end keeps its interval.
  if (!QvCast<QvgLine>(m_curve2d.Value()) || !QvgMath::IsZero(given.Min() + QvgMath::Infinite()) ||
      !QvgMath::IsZero(given.Max() - QvgMath::Infinite())) {
    return kStatusOk;
  }
  // Point and direction at parameter 0 describe the whole line, and `from` and `to` then come out
  // in the line's own parameter. With u in [-2, 7], a line u = 20 - 0.001 s is inside from s =
  // 13000 to s = 22000.
  QvgVector3d at[2];
  QV_RETURN_IF_FAILED(
      m_curve2d->Evaluate(0.0, 1, QvgMath::ZeroTol(), /*onExtension=*/true, at));
  double from = 0.0, to = 0.0;
  if (!Support()->GetDomain().Intersection({at[0].x, at[0].y}, {at[1].x, at[1].y}, &from, &to) ||
      !(from < to) || !std::isfinite(to - from)) {
    return kStatusOk;
  }
  // The caller may still hold the same line and must keep it endless, so the interval is set on
  // what this call gives, not through the const pointer.
  QvgCurve* const line = MakeQvCstPtrMutable(m_curve2d);
  return line ? line->SetInterval({from, to}) : QvReported(kStatusNullPointer);
}

enum_QvStatus QvgSatCrvOnSurf::DeriveTolerance(double& tolerance) const {
  const QvgDomain all = Support()->GetDomain();
  QvgBoundingBox inPlane, inSpace;
  QV_RETURN_IF_FAILED(m_curve2d->GetAABox(m_curve2d->GetInterval(), inPlane));
  QvgVector2d min(inPlane.Min().x, inPlane.Min().y), max(inPlane.Max().x, inPlane.Max().y);
  // Example: on a cylinder with u in [0, 360], a line from u = 350 to 370 leaves the range, so its
  // box becomes [0, 360] in u and keeps its own v.
  for (int i = 0; i < 2; ++i) {
    // Over the seam of a closed surface: the whole turn counts.
    if (!all.Range(i).IncludesStrict({min[i], max[i]}, /*strict=*/false) &&
        Support()->IsClosed(/*inU=*/i == 0)) {
      min[i] = all.Min()[i];
      max[i] = all.Max()[i];
    }
  }
  if (QvFailed(Support()->GetAABox({min, max}, inSpace))) {
    QV_RETURN_IF_FAILED(Support()->GetAABox(all, inSpace));
  }
  // A quarter of a cylinder of radius 4 at constant height has a box of 4 x 4 x 0, whose diagonal
  // is 5.657, and so a tolerance of 0.005657.
  tolerance = 0.001 * inSpace.Diagonal().length();
  return kStatusOk;
}

// ---- Points ------------------------------------------------------------------------------------

enum_QvStatus QvgSatCrvOnSurf::AnalyticEvaluatePoint(double s, double tol, bool onExtension,
                                                     QvgVector3d& point) const {
  // GetCurve() is not tested for null: SetUseApprox refuses without an approximation, and
  // SetTolerance switches the flag off when it drops one.
  if (UseApprox()) return GetCurve()->EvaluatePoint(s, tol, onExtension, point);
  if (!Support() || !m_curve2d) return QvReported(kStatusNullPointer);
  QvgVector3d c;
  QV_RETURN_IF_FAILED(m_curve2d->EvaluatePoint(s, QvgMath::ZeroTol(), onExtension, c));
  return Support()->Evaluate({c.x, c.y}, /*order=*/0, tol, onExtension, &point);
}

// The chain rule: with c = (u, v), the derivatives of S(u(s), v(s)) are
//
//     Su u' + Sv v'    and    Su u'' + Sv v'' + Suu u'^2 + 2 Suv u' v' + Svv v'^2
enum_QvStatus QvgSatCrvOnSurf::AnalyticEvaluate(double s, unsigned int order, bool, double tol,
                                                bool onExtension, QvgVector3d* out) const {
  if (UseApprox()) return GetCurve()->Evaluate(s, order, tol, onExtension, out, true, false);
  if (order > 3) return QvReported(kStatusSevere);
  if (!Support() || !m_curve2d) return QvReported(kStatusNullPointer);
  // A third derivative needs no third order here, because it is taken from the approximation
  // below. This also keeps c and d within their sizes.
  const int exact = order < 2 ? static_cast<int>(order) : 2;
  QvgVector3d c[3], d[QvgDerivatives::Count(2, 2)];
  QV_RETURN_IF_FAILED(m_curve2d->Evaluate(s, exact, tol / 2, onExtension, c, true, false));
  QV_RETURN_IF_FAILED(Support()->Evaluate({c[0].x, c[0].y}, exact, tol / 2, onExtension, d));
  // The place of a derivative in d depends on the order evaluated, so the index must use the same
  // `exact` as the call above.
  const auto by = [&](int i, int j) -> const QvgVector3d& {
    return d[QvgDerivatives::Index(i, j, exact)];
  };

  out[0] = d[0];
  if (order > 0) out[1] = by(1, 0) * c[1].x + by(0, 1) * c[1].y;
  if (order > 1) {
    // For a straight 2D line c'' is zero and the first two terms vanish. With c' = (90, 0.5) there
    // remains 8100 Suu + 90 Suv + 0.25 Svv.
    out[2] = by(1, 0) * c[2].x + by(0, 1) * c[2].y + by(2, 0) * (c[1].x * c[1].x) +
             by(1, 1) * (2 * c[1].x * c[1].y) + by(0, 2) * (c[1].y * c[1].y);
  }
  if (order < 3) return kStatusOk;
  // The lower orders are already in `out` at this point and stay valid if the approximation cannot
  // be made.
  QvgVector3d near[4];
  if (!GetCurve()) return QvReported(kStatusSevere);
  QV_RETURN_IF_FAILED(GetCurve()->Evaluate(s, 3, tol, onExtension, near));
  out[3] = near[3];
  return kStatusOk;
}

// Whether the surface has kinks where the curve runs.  Most have none, and the places at which the
// curve passes smooth breaks take far longer to find than a nearest point.
static bool stMayPassKinks(const QvgSurface& surface, const QvgCurve& curve2d,
                           const QvgInterval& interval) {
  QvgBoundingBox box;
  // When in doubt the answer is yes: a needless search costs time, a missed kink gives a wrong
  // result. The same holds for kinks that lie in the box but off the curve.
  if (QvFailed(curve2d.GetAABox(interval, box))) return true;
  QvgBreaks breaks;
  for (const int axis : {0, 1}) {
    const double from = box.Min()[axis], to = box.Max()[axis];
    // A bound of the surface, where many curves end, is no kink.
    const double rounding = QvgMath::ToleranceZero(std::max(std::fabs(from), std::fabs(to)));
    QvgFindBreaks(surface, axis, {from + rounding, to - rounding}, breaks);
  }
  return breaks.kinks.GetSize() > 0;
}

enum_QvStatus QvgSatCrvOnSurf::AnalyticGetBreaks(const QvgInterval& interval, bool kinksOnly,
                                                 QvTArray<double>& breaks) const {
  // Breaks of the 2D curve are breaks in space too. Those of the surface are appended after them,
  // unless the approximation is in use.
  QV_RETURN_IF_FAILED(AddBreaksOf(m_curve2d.Value(), interval, kinksOnly, breaks));
  if (!Support() || UseApprox()) return kStatusOk;
  // The surface may follow further curves on surfaces, and each of them asks its own some times.
  if (!theEvaluations.Spend(10)) return kStatusSevere;
  if (kinksOnly && !stMayPassKinks(*Support(), *m_curve2d, interval)) return kStatusOk;
  QvgBreaks ofSurface;
  QvgFindBreaksAlong(*Support(), *m_curve2d, interval, ofSurface, kinksOnly);
  breaks.Append(kinksOnly ? ofSurface.kinks : ofSurface.all);
  return kStatusOk;
}
