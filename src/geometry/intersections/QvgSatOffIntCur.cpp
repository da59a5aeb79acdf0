/*
 * Turns the derivatives of a base curve into points of the curve beside it. Creation stores base,
 * distance and plane normal; Initialize then unifies the normal, takes over the base's parameter
 * and sets a tolerance, and new laws run it again. Evaluation asks the base for one order more
 * than is wanted, builds two directions at right angles to the tangent, and adds the distance
 * along them, split by the twist. Orders up to 2 come from this exact way, higher ones from the
 * approximation that QvgSatIntCur keeps.
 */
#include "geometry/intersections/QvgSatOffIntCur.h"

#include <algorithm>
#include <cmath>

#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgGuarded.h"
#include "geometry/core/QvgPeriodicParam1d.h"
#include "geometry/laws/QvgLawEvaluator.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgSurface.h"

// ---- Creation ----------------------------------------------------------------------------------

QvgSatOffIntCur::QvgSatOffIntCur(const QvCstPtr<QvgCurve>& base, double distance,
                                 const QvgVector3d& planeNormal)
    : m_distance(distance), m_curvePlane(planeNormal), m_base(base) {}

QvgSatOffIntCur::QvgSatOffIntCur(
    const QvCstPtr<QvgSurface>& surface0, const QvCstPtr<QvgSurface>& surface1,
    const QvCstPtr<QvgBSplineCurve>& approximation, const QvCstPtr<QvgBSplineCurve>& pCurve0,
    const QvCstPtr<QvgBSplineCurve>& pCurve1, double tolerance, unsigned int parameterKind,
    const QvTArray<double>& parameters, const QvCstPtr<QvgCurve>& base, double distance,
    double twist, const QvgVector3d& planeNormal)
    : QvgShapeKind(surface0, surface1, approximation, pCurve0, pCurve1, tolerance, parameterKind,
                   parameters),
      m_distance(distance),
      m_twist(twist),
      m_curvePlane(planeNormal),
      m_base(base) {}

enum_QvStatus QvgSatOffIntCur::Create(
    const QvCstPtr<QvgSurface>& surface0, const QvCstPtr<QvgSurface>& surface1,
    const QvCstPtr<QvgBSplineCurve>& approximation, const QvCstPtr<QvgBSplineCurve>& pCurve0,
    const QvCstPtr<QvgBSplineCurve>& pCurve1, double tolerance, unsigned int parameterKind,
    const QvTArray<double>& parameters, const QvCstPtr<QvgCurve>& base, double distance,
    const double* twist, const QvgVector3d& planeNormal, QvgSatOffIntCur*& out) {
  out = nullptr;
  // The surfaces and p-curves may be null, these two not. Initialize is not run here, so the
  // tolerance is kept as the base class took it and no parameter is copied from the base.
  if (!approximation || !base) return QvReported(kStatusNullPointer);
  QvPtr<QvgSatOffIntCur> made;
  QV_RETURN_IF_FAILED(QvgGuarded([&] {
    made = new QvgSatOffIntCur(surface0, surface1, approximation, pCurve0, pCurve1, tolerance,
                               parameterKind, parameters, base, distance, twist ? *twist : 0.0,
                               planeNormal);
  }));
  // The directions in AnalyticEvaluate need only a normal with some length, but GetCurvePlane
  // hands it out, so it is stored with length 1. On failure `made` drops the curve and `out` stays
  // null.
  QV_RETURN_IF_FAILED(made->m_curvePlane.normalize());
  out = made.Release();
  return kStatusOk;
}

enum_QvStatus QvgSatOffIntCur::CreateOffsetCurve(const QvCstPtr<QvgCurve>& base, double distance,
                                                 const QvgVector3d& planeNormal,
                                                 QvgSatOffIntCur*& out, const double* tolerance) {
  out = nullptr;
  QvPtr<QvgSatOffIntCur> made;
  QV_RETURN_IF_FAILED(
      QvgGuarded([&] { made = new QvgSatOffIntCur(base, distance, planeNormal); }));
  // A tolerance of 0 makes Initialize derive one from the size of the curve.
  QV_RETURN_IF_FAILED(made->Initialize(tolerance ? *tolerance : 0.0));
  out = made.Release();
  return kStatusOk;
}

enum_QvStatus QvgSatOffIntCur::SetLaws(const QvCstPtr<QvgLawEvaluator>& offsetLaw,
                                       const QvCstPtr<QvgLawEvaluator>& twistLaw) {
  // True when just one of the two is empty. All checks come before the first assignment, so a
  // refused call leaves the former laws in place.
  if (!offsetLaw != !twistLaw) return QvReported(kStatusNullPointer);
  for (const QvCstPtr<QvgLawEvaluator>& law : {offsetLaw, twistLaw})
    if (law && (law->GetNbParam() > 1 || law->GetDimension() != 1))
      return QvReported(kStatusInvalidInput);
  m_offsetLaw = offsetLaw;
  m_twistLaw = twistLaw;
  // A positive tolerance is kept as it is and not measured again for the new distances. A curve
  // without a base yet only stores the laws, as Initialize would refuse it.
  return m_base ? Initialize(GetTolerance()) : kStatusOk;  // the approximation is of another shape
}

// A law has no box: 11 places tell its size well enough for a tolerance.
enum_QvStatus QvgSatOffIntCur::LargestDistance(const QvgInterval& range, double& out) const {
  out = 0.0;
  for (int i = 0; i <= 10; ++i) {
    double distance = 0.0;
    // For a range from 0 to 360 the places are 0, 36, 72 and so on up to 360. The size counts
    // without its sign, so a distance of -2 gives 2.
    QV_RETURN_IF_FAILED(EvalOffsetDist(range.Min() + 0.1 * i * range.Length(), 0, &distance));
    out = std::max(out, std::fabs(distance));
  }
  return kStatusOk;
}

enum_QvStatus QvgSatOffIntCur::Initialize(double tolerance) {
  if (!m_base) return QvReported(kStatusNullPointer);
  if (!std::isfinite(m_distance)) return QvReported(kStatusInvalidInput);
  QV_RETURN_IF_FAILED(m_curvePlane.normalize());
  const QvgInterval range = m_base->GetInterval();
  // A parameter that was set before stays. Otherwise it covers the base's own interval, with that
  // length as the period if the base is periodic, so that EvaluateBase can hand s on unchanged.
  if (!GetParam()) {
    QV_RETURN_IF_FAILED(m_base->IsPeriodic()
                            ? SetParam(QvgPeriodicParam1d(range, range.Min(), range.Length()))
                            : SetParam(QvgParam1d(range, 1.0, 0.0)));
  }
  // Written as a negation so that NaN is caught too, together with zero, negative and infinite
  // values.
  if (!(tolerance > 0.0 && std::isfinite(tolerance))) {
    QvgBoundingBox box;
    // The curve is nowhere farther from its base than the distance, so the base's box, enlarged by
    // it, stands for the curve's size without evaluating the curve itself.
    QV_RETURN_IF_FAILED(m_base->GetAABox(range, box));
    double distance = 0.0;
    QV_RETURN_IF_FAILED(LargestDistance(range, distance));
    tolerance = 0.001 * box.Enlarge(distance).Diagonal().length();
  }
  // A base that is a single point, at distance 0, has a size of 0 and ends up with this lower
  // limit. If one argument is NaN, fmax answers the other.
  SetTolerance(std::fmax(tolerance, QvgMath::TolEvalPt()));  // no curve is evaluated more exactly
  return kStatusOk;
}

// ---- Points ------------------------------------------------------------------------------------

enum_QvStatus QvgSatOffIntCur::EvaluateBase(double s, unsigned int order, double tol,
                                            bool onExtension, QvgVector3d* out) const {
  // These kinds know their third derivative only roughly.
  const bool isRough = order == 3 && m_base->IsKindOf(kTypeGeomSatIntCur);
  QV_RETURN_IF_FAILED(m_base->Evaluate(s, isRough ? 2 : order, tol, onExtension, out, true, false));
  if (!isRough) return kStatusOk;
  const QvgInterval range = m_base->GetInterval();
  // The third derivative is the slope of the second over a millionth of the range, 0.00036 for one
  // of 360. Near the upper end the step goes backwards to stay within the range; the division by
  // the negative step keeps the sign right.
  double step = range.Length() > 0.0 ? 1e-6 * range.Length() : 1e-6;
  if (s + step > range.Max()) step = -step;
  QvgVector3d next[3];
  QV_RETURN_IF_FAILED(m_base->Evaluate(s + step, 2, tol, onExtension, next, true, false));
  out[3] = (next[2] - out[2]) / step;
  return kStatusOk;
}

static enum_QvStatus stEvalLaw(const QvgLawEvaluator* law, double constant, double s,
                               unsigned int order, double* out) {
  // `out` needs room for order + 1 values in either case. A constant has zeros for all its
  // derivatives.
  if (law) return law->Evaluate(&s, 1, order, out);
  out[0] = constant;
  std::fill_n(out + 1, order, 0.0);
  return kStatusOk;
}

enum_QvStatus QvgSatOffIntCur::EvalOffsetDist(double s, unsigned int order, double* out) const {
  return stEvalLaw(m_offsetLaw, m_distance, s, order, out);
}

enum_QvStatus QvgSatOffIntCur::EvalTwist(double s, unsigned int order, double* out) const {
  return stEvalLaw(m_twistLaw, m_twist, s, order, out);
}

// Adds `length` times the direction of v to a point, and likewise to its derivatives.  Where the
// base stands still there is no direction, and nothing to add.
static void stAddAlong(const QvgVector3d (&v)[3], const double (&length)[3], unsigned int order,
                       QvgVector3d* out) {
  QvgVector3d direction = v[0];
  // Without a twist the sine is 0, and so are all lengths out of the plane; that second call then
  // ends here.
  const bool isNothing = length[0] == 0.0 && length[1] == 0.0 && length[2] == 0.0;
  if (isNothing || QvFailed(direction.normalize())) return;
  out[0] += length[0] * direction;
  if (order == 0) return;
  // The direction has length 1 while v has not, so its change is that of v divided by its length.
  // The rest is the product rule, whose second order has the middle term twice.
  const QvgVector3d turning = v[0].NormalizedDerivative(v[1]);
  out[1] += length[1] * direction + length[0] * turning;
  if (order == 1) return;
  out[2] += length[2] * direction + 2.0 * length[1] * turning +
            length[0] * v[0].NormalizedDerivative2(v[1], v[2]);
}

enum_QvStatus QvgSatOffIntCur::AnalyticEvaluatePoint(double s, double tol, bool onExtension,
                                                     QvgVector3d& point) const {
  return AnalyticEvaluate(s, /*order=*/0, /*side=*/false, tol, onExtension, &point);
}

enum_QvStatus QvgSatOffIntCur::AnalyticEvaluate(double s, unsigned int order, bool, double tol,
                                                bool onExtension, QvgVector3d* out) const {
  // This comes before the other checks: with the switch on, neither a missing base nor the limit
  // of nine orders matters here.
  if (UseApprox()) return GetCurve()->Evaluate(s, order, tol, onExtension, out, true, false);
  constexpr unsigned int kExactOrders = 2, kMostOrders = 9;
  if (!m_base) return QvReported(kStatusNullPointer);
  if (order > kMostOrders) return QvReported(kStatusSevere);
  const unsigned int exact = std::min(order, kExactOrders);
  QvgVector3d b[kExactOrders + 2];  // some kinds leave the third derivative as it is
  // Both directions are built from B', so a point needs the first derivative of the base and a
  // second derivative needs its third.
  QV_RETURN_IF_FAILED(EvaluateBase(s, exact + 1, tol, onExtension, b));

  // Both ways that leave the tangent at a right angle: within the plane, and out of it.
  const QvgVector3d& normal = m_curvePlane;
  // N is constant, so deriving B' x N derives only B'. On a circle of radius 5 about the z axis,
  // in radians, B' is (0, 5, 0) at s = 0 and this gives (5, 0, 0), which points outwards.
  const QvgVector3d within[] = {b[1] * normal, b[2] * normal, b[3] * normal};
  // B' x (B' x N) with its derivatives by the product rule. The same circle gives (0, 0, -25),
  // which is the way along -N.
  const QvgVector3d outOf[] = {
      b[1] * within[0], b[2] * within[0] + b[1] * within[1],
      b[3] * within[0] + 2.0 * b[2] * within[1] + b[1] * within[2]};
  std::copy_n(b, exact + 1, out);

  // r cos(a) and r sin(a), derived twice.
  double r[kExactOrders + 1] = {};
  // Both arrays start as zeros because stAddAlong looks at all three lengths, even when fewer
  // orders are asked for.
  double a[kExactOrders + 1] = {};
  QV_RETURN_IF_FAILED(EvalOffsetDist(s, exact, r));
  QV_RETURN_IF_FAILED(EvalTwist(s, exact, a));
  const double cosine = std::cos(a[0]);
  const double sine = std::sin(a[0]);
  // The second derivatives of r cos(a) and r sin(a) share these two parts. With r = 2 + s / 10 and
  // a = s / 5 at s = 0, `along` is 0 - 2 * 0.04 = -0.08 and `across` is 0 + 2 * 0.1 * 0.2 = 0.04.
  const double along = r[2] - r[0] * a[1] * a[1];
  const double across = r[0] * a[2] + 2.0 * r[1] * a[1];
  stAddAlong(within,
             {r[0] * cosine, r[1] * cosine - r[0] * a[1] * sine, along * cosine - across * sine},
             exact, out);
  stAddAlong(outOf,
             {r[0] * sine, r[1] * sine + r[0] * a[1] * cosine, along * sine + across * cosine},
             exact, out);
  if (order <= kExactOrders) return kStatusOk;

  QvgVector3d near[kMostOrders + 1];
  // Only orders from 3 on get here, so plain points and tangents never cause an approximation to
  // be made by this call.
  if (!GetCurve()) return QvReported(kStatusSevere);
  QV_RETURN_IF_FAILED(GetCurve()->Evaluate(s, order, tol, onExtension, near));
  // The exact values in out[0] to out[2] stay. For order 4 only near[3] and near[4] are copied.
  std::copy(near + kExactOrders + 1, near + order + 1, out + kExactOrders + 1);
  return kStatusOk;
}

enum_QvStatus QvgSatOffIntCur::AnalyticGetBreaks(const QvgInterval& interval, bool kinksOnly,
                                                 QvTArray<double>& breaks) const {
  // Both curves share s, so the breaks of the base hold here without conversion.
  return AddBreaksOf(m_base.Value(), interval, kinksOnly, breaks);
}
