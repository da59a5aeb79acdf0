#include "geometry/analytic/QvgHyperbola.h"

#include "geometry/analytic/QvgConicArc.h"
#include "geometry/analytic/QvgFeet.h"
#include "geometry/core/QvgOrientedBox.h"

QvgHyperbola::QvgHyperbola(const QvgVector3d& origin, const QvgVector3d& xDirection,
                           const QvgVector3d& yDirection, const QvgInterval& interval, double a,
                           double b, EHyperbolaType type, unsigned int dim)
    : QvgShapeKind(origin, xDirection, yDirection, dim), m_a(a), m_b(b), m_type(type) {
  SetParam(QvgParam1d(interval, 1.0, 0.0));
}

enum_QvStatus QvgHyperbola::Create(const QvgAxis2Placement& placement, double a, double b,
                                   EHyperbolaType type, QvgHyperbola*& out) {
  const double reach = type == kHyperbolaByHeight ? QvgMath::Infinite() : 21.0;
  return QvgGuarded([&] {
    out = new QvgHyperbola(placement.GetLocation(), placement.GetXDirection(),
                           placement.GetYDirection(), {-reach, reach}, a, b, type, 3);
  });
}

enum_QvStatus QvgHyperbola::GetData(QvgAxis2Placement& placement, double& a, double& b,
                                    QvgVector3d& scale) const {
  placement = GetTransform().GetAxis2Placement();
  scale = GetTransform().GetScale();
  a = m_a;
  b = m_b;
  return kStatusOk;
}

void QvgHyperbola::SetData(double a, double b, EHyperbolaType type) {
  m_a = a;
  m_b = b;
  m_type = type;
}

enum_QvStatus QvgHyperbola::AnalyticEvaluatePoint(double s, double tol, bool onExtension,
                                                  QvgVector3d& point) const {
  return AnalyticEvaluate(s, 0, /*side=*/true, tol, onExtension, &point);
}

enum_QvStatus QvgHyperbola::AnalyticEvaluate(double s, unsigned int order, bool, double, bool,
                                             QvgVector3d* out) const {
  if (order > 3) return kStatusSevere;
  if (m_type == kHyperbolaByAngle) {
    const double c = std::cosh(s), h = std::sinh(s);
    for (unsigned int i = 0; i <= order; ++i) {
      out[i].set(m_a * (i % 2 ? h : c), m_b * (i % 2 ? c : h), 0);
    }
    return kStatusOk;
  }

  // With w = sqrt((s / b)^2 + 1), dw/ds = s / (b^2 w).
  if (m_b == 0.0) return QvReported(kStatusInvalidInput);
  const double bb = m_b * m_b, w = std::sqrt(s / m_b * (s / m_b) + 1);
  out[0].set(m_a * w, s, 0);
  if (order > 0) out[1].set(m_a * s / (bb * w), 1, 0);
  if (order > 1) out[2].set(m_a / (bb * w * w * w), 0, 0);
  if (order > 2) out[3].set(-3 * m_a * s / (bb * bb * std::pow(w, 5)), 0, 0);
  return kStatusOk;
}

enum_QvStatus QvgHyperbola::AnalyticBoundingBox(const QvgInterval& interval,
                                                QvgOrientedBox& box) const {
  box.Destroy();
  for (const double s : {interval.Min(), interval.Max()}) {
    QvgVector3d point;
    QV_RETURN_IF_FAILED(AnalyticEvaluatePoint(s, 0.0, /*onExtension=*/true, point));
    box.Set(point);
  }
  if (interval.IsPointIn(0.0, /*strict=*/true)) box.Set({m_a, 0, 0});
  return kStatusOk;
}

enum_QvStatus QvgHyperbola::MakeAnalyticNurb(const QvgInterval& interval,
                                             const QvgApproxParameters& settings, double& error,
                                             QvgBSplineCurve*& out) const {
  return QvgMakeConicArc(*this, interval, settings, error, out);
}

enum_QvStatus QvgHyperbola::AnalyticScaleCanonique(double scale) {
  m_a *= scale;
  m_b *= scale;
  return kStatusOk;
}

// The way from (x, y) to the point (a cosh u, b sinh u) leaves the hyperbola at a right angle where
//
//     f(u) = e sinh u - p tanh u - q = 0,    e = a^2 + b^2,  p = a x,  q = b y.
//
// f rises everywhere for p up to e.  Beyond, it falls between the two places where
// cosh^3 u = p / e.  Past sinh u = (|p| + |q|) / e there is no zero.
enum_QvStatus QvgHyperbola::AnalyticPointSolve(bool closestOnly, const QvgVector3d& point,
                                               double tol, bool onExtension,
                                               QvTArray<double>& solutions, const double* distance,
                                               const double*) const {
  if (!GetParam()) return QvReported(kStatusNullPointer);
  // In the model it is a hyperbola with the same u, whatever the factors of the transform are.
  const QvgVector3d scale = GetTransform().GetScale();
  const double a = m_a * scale.x, b = m_b * scale.y, e = a * a + b * b;
  const double p = a * point.x * scale.x, q = b * point.y * scale.y;
  const auto f = [&](double u) { return e * std::sinh(u) - p * std::tanh(u) - q; };
  const auto slope = [&](double u) {
    const double c = std::cosh(u);
    return e * c - p / (c * c);
  };
  const double reach = std::asinh((std::fabs(p) + std::fabs(q)) / e) + 1;
  const double turn = p > e ? std::acosh(std::cbrt(p / e)) : 0.0;
  const double places[] = {-reach, -turn, turn, reach};

  double feet[3];
  const unsigned int n = QvgZerosBetween(f, slope, places, 4, feet);
  if (m_type == kHyperbolaByHeight) {
    for (unsigned int i = 0; i < n; ++i) feet[i] = m_b * std::sinh(feet[i]);
  }
  return QvgChooseFeet(*this, feet, n, closestOnly, point, tol, onExtension, distance, solutions);
}
