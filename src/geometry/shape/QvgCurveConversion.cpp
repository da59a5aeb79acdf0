/*
 * Changes a curve in place or makes another curve from it. A curve here is a canonical shape with
 * its own parameter s, a mapping from the outer parameter t to s, and an optional transform that
 * places the shape in the model. Reversing rewrites the mapping alone and moving rewrites the
 * transform alone, while trimming and extending also involve the canonical shape. The B-spline
 * conversion works on the canonical pieces first, then applies sense, range and placement, and
 * approximates the placed curve when that way fails.
 */
#include <cmath>

#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgApproximate.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgCurve.h"

// What turns a curve into another one, and what changes it; see QvgCurve.h.

double QvgCurve::ToCanonicalLength(double length) const {
  // Divides by the root mean square of the three factors, which for equal factors is a plain
  // division: 0.01 under the scale (2, 2, 2) becomes 0.01 * 1.732 / 3.464 = 0.005.
  return length * std::sqrt(3.0) / GetTransform().GetScale().length();
}

// The size that all three factors have, whatever their signs; 0 when they differ.
static double stCommonSize(const QvgVector3d& scale) {
  // The rounding is relative to the size of x. (-2, 2, 2) gives 2 and (2, 3, 2) gives 0; a scale
  // of three zeros gives 0 as well, so a flat curve is treated like an uneven one.
  const double size = std::fabs(scale.x), rounding = QvgMath::ZeroTol() * size;
  const bool isCommon = std::fabs(std::fabs(scale.y) - size) <= rounding &&
                        std::fabs(std::fabs(scale.z) - size) <= rounding;
  return isCommon ? size : 0.0;
}

// `scale` is written only when the shape could grow, and otherwise keeps the caller's value, so it
// has a meaning only while `scaled` is true. `out` stays null on every failure.
enum_QvStatus QvgCurve::CreateUnscaledCanonique(QvgCurve*& out, bool& scaled, double& scale) const {
  out = nullptr;
  scaled = false;
  QvPtr<QvgCurve> copy;
  QV_RETURN_IF_FAILED(Copy(QvOut(copy)));
  const QvgVector3d factors = GetTransform().GetScale();
  const double size = stCommonSize(factors);
  if (size != 0.0 && size != 1.0) {
    const enum_QvStatus status = copy->AnalyticScaleCanonique(size);
    // This status means that the kind cannot grow. The copy is then handed out with its factors as
    // they were; any other failure ends the call.
    if (status != kStatusUndefinedFunction) {
      QV_RETURN_IF_FAILED(status);
      QV_RETURN_IF_FAILED(copy->TakeUpScale(size));
      // `scaled` is about the parameter, not the shape: the point at t here is at t * scale on the
      // copy. Where s is no length the shape has grown too, but t stays as it is.
      scaled = IsParameterLengthDependant();
      scale = scaled ? size : 1.0;
    }
  }
  out = copy.Release();
  return kStatusOk;
}

// After the canonical shape has grown: the transform keeps the signs alone, and where s is a length
// t grows with it.
enum_QvStatus QvgCurve::TakeUpScale(double size) {
  const QvgVector3d factors = GetTransform().GetScale();
  QvgTransform transform = GetTransform();
  transform.SetScale({std::copysign(1.0, factors.x), std::copysign(1.0, factors.y),
                      std::copysign(1.0, factors.z)});
  QV_RETURN_IF_FAILED(SetTransform(transform));
  if (!m_param || !IsParameterLengthDependant()) return kStatusOk;
  // With s = a * t + b, growing b and the interval makes s grow while a stays. For s = t + 1 on
  // [0, 2] and the size 2, it becomes s = t + 2 on [0, 4], and the end moves from s = 3 to s = 6.
  m_param->GetCoeffB() *= size;
  const QvgInterval interval = GetInterval();
  return SetInterval({interval.Min() * size, interval.Max() * size});
}

// The exact B-spline of the canonical pieces, one after the other, by s.
enum_QvStatus QvgCurve::JoinAnalyticNurbs(const QvgInterval& interval,
                                          const QvgApproxParameters& settings, double& error,
                                          QvPtr<QvgBSplineCurve>& out) const {
  QvTStructArray<QvgInterval> pieces;
  QV_RETURN_IF_FAILED(m_param->ConvIntervalToAnalyticPieces(interval, pieces, /*keepWhole=*/true));
  QvgApproxParameters canonical = settings;
  // The pieces are built before the transform is applied, so the model tolerance has to be brought
  // to their size.
  canonical.Tolerance = ToCanonicalLength(settings.Tolerance);
  for (const QvgInterval& piece : pieces) {
    QvPtr<QvgBSplineCurve> next;
    const enum_QvStatus status = MakeAnalyticNurb(piece, canonical, error, QvOut(next));
    if (QvFailed(status)) return status;
    // `out` has to arrive empty, because the first piece starts the spline and each later one is
    // appended to what is there.
    if (out) {
      QV_RETURN_IF_FAILED(out->ConcatenateWith(next, nullptr));
    } else {
      out = next;
    }
  }
  return out ? kStatusOk : QvReported(kStatusNullPointer);
}

enum_QvStatus QvgCurve::MakeQvNurb(const QvgInterval* interval, const QvgApproxParameters& settings,
                                   double& error, QvgBSplineCurve*& out) const {
  if (!m_param) return QvReported(kStatusNullPointer);
  const QvgInterval wanted = interval ? *interval : GetInterval();
  const QvgVector3d scale = GetTransform().GetScale();
  QvPtr<QvgBSplineCurve> spline;
  double deviation = 0.0;
  // Any failure of the exact way leads to the approximation, also when the interval yields no
  // pieces.
  if (QvFailed(JoinAnalyticNurbs(wanted, settings, deviation, spline))) {
    // No exact form serves.  This one is made in the model, with the tolerance as it is there.
    QV_RETURN_IF_FAILED(Approximate(&wanted, settings.Tolerance, QvOut(spline)));
    error = std::max(settings.Tolerance, QvgMath::TolEvalPt());
  } else {
    // The joined spline runs by rising s, so a reversed curve has to be turned round before its
    // range is set to the wanted t.
    if (IsReversed()) QV_RETURN_IF_FAILED(spline->Reverse());
    QV_RETURN_IF_FAILED(spline->Reparametrize(wanted));
    if (m_transform) {
      QV_RETURN_IF_FAILED(spline->Transform(m_transform->GetAxis2Placement(), &scale));
    }
    // The deviation was measured on the canonical shape, and the largest factor bounds its growth:
    // 0.001 under (-3, 2, 1) is at most 0.003.
    error = deviation * std::fmax(std::fabs(scale.x),
                                  std::fmax(std::fabs(scale.y), std::fabs(scale.z)));
  }
  if (m_dim == 2) QV_RETURN_IF_FAILED(spline->ConvertTo2D());
  out = spline.Release();
  return kStatusOk;
}

enum_QvStatus QvgCurve::Approximate(const QvgInterval* interval, double tol,
                                    QvgBSplineCurve*& out) const {
  return QvApproximateCurve(*this, interval ? *interval : GetInterval(), tol, out);
}

enum_QvStatus QvgCurve::ConvertToNurbSubGeometry(const QvgApproxParameters&, double& error) {
  error = 0.0;
  return kStatusOk;
}

// Works on a copy of the transform, so a failure leaves the curve where it was.
enum_QvStatus QvgCurve::Transform(const QvgAxis2Placement& placement, const QvgVector3d* scale) {
  QvgTransform moved = GetTransform();
  QV_RETURN_IF_FAILED(moved.Transform(placement, scale));
  return SetTransform(moved);
}

enum_QvStatus QvgCurve::Trim(const QvgInterval& interval) {
  if (!m_param) return QvReported(kStatusNullPointer);
  QV_RETURN_IF_FAILED(m_param->Trim(interval));
  const enum_QvStatus status = AnalyticTrim(interval);
  // A kind with nothing to trim in its shape answers kStatusUndefinedFunction, which counts as
  // success.
  return QvFailed(status) && status != kStatusUndefinedFunction ? QvReported(kStatusSevere)
                                                                : kStatusOk;
}

enum_QvStatus QvgCurve::ExtendTo(const QvgInterval& interval, const EQvgExtendType* type) {
  if (!m_param) return QvReported(kStatusNullPointer);
  if (type) QV_RETURN_IF_FAILED(SetExtendType(*type));
  const QvgInterval present = GetInterval();
  if (present.IncludesTol(interval, /*strict=*/false)) return kStatusOk;

  QvgInterval wanted = interval;
  wanted.Union(present);
  if (m_param->IsPeriodic()) {
    double period = 0.0;
    QV_RETURN_IF_FAILED(m_param->GetPeriod(period));
    // More than a turn: what was asked for has to do, or a whole turn from its start.
    if (!QvgMath::IsLess(wanted.Length(), period)) {
      // For an arc on [0, 1] asked for [3, 7], the union [0, 7] is longer than 2 * pi. The request
      // alone has the length 4, so it is filled up to [3, 3 + 2 * pi].
      wanted = interval;
      if (!QvgMath::IsEqual(wanted.Length(), period)) {
        wanted.Set(interval.Min() + period, /*extend=*/true);
      }
    }
  }

  QvTStructArray<QvgInterval> pieces;
  QV_RETURN_IF_FAILED(ConvParamIntervalToAnalyticParamInterval(wanted, pieces, /*keepWhole=*/true));
  QvgInterval analytic;
  for (const QvgInterval& piece : pieces) analytic.Union(piece);
  // The shape is extended before the interval is set, so if the kind refuses, the old interval
  // still stands.
  QV_RETURN_IF_FAILED(AnalyticExtendTo(analytic));
  return QvReported(m_param->SetTrimInterval(wanted));
}

enum_QvStatus QvgCurve::Reverse() {
  return m_param ? m_param->Reverse() : QvReported(kStatusNullPointer);
}

enum_QvStatus QvgCurve::Reparametrize(const QvgInterval& interval) {
  return m_param ? m_param->Reparametrize(interval) : QvReported(kStatusNullPointer);
}

// `halfTurn` is what half a turn measures in the new unit: 180 for degrees, pi for radians.
enum_QvStatus QvgCurve::ConvAngleTo(double halfTurn, double* factor) {
  return m_param ? m_param->ConvAngleTo(halfTurn, factor) : QvReported(kStatusNullPointer);
}

enum_QvStatus QvgCurve::ConvToDeg(double* factor) { return ConvAngleTo(180.0, factor); }

enum_QvStatus QvgCurve::ConvToRad(double* factor) { return ConvAngleTo(QvgMath::Pi(), factor); }

// Reports the identity, a factor of 1 and an offset of 0, since nothing is moved here. Either
// pointer may be null.
enum_QvStatus QvgCurve::RemoveQvgInfiniteIntervalOverflowNearLocation(const QvgVector3d&,
                                                                      double* scale,
                                                                      double* offset) {
  if (scale) *scale = 1.0;
  if (offset) *offset = 0.0;
  return kStatusOk;
}

// Sets the dimension alone; shape and transform stay. MakeQvNurb reads it to decide whether its
// spline is flattened at the end.
enum_QvStatus QvgCurve::ConvertTo2D() {
  m_dim = 2;
  return kStatusOk;
}

enum_QvStatus QvgCurve::ConvertTo3D() {
  m_dim = 3;
  return kStatusOk;
}
