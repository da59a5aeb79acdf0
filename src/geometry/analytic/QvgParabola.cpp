#include "geometry/analytic/QvgParabola.h"

#include "geometry/analytic/QvgConicArc.h"
#include "geometry/analytic/QvgFeet.h"
#include "geometry/core/QvgOrientedBox.h"

QvgParabola::QvgParabola(const QvgVector3d& origin, const QvgVector3d& xDirection,
                         const QvgVector3d& yDirection, const QvgInterval& interval,
                         double focalLength, EParabolaType type, unsigned int dim)
    : QvgShapeKind(origin, xDirection, yDirection, dim), m_focalLength(focalLength), m_type(type) {
  SetParam(QvgParam1d(interval, 1.0, 0.0));
}

enum_QvStatus QvgParabola::Create(const QvgAxis2Placement& placement, double focalLength,
                                  EParabolaType type, QvgParabola*& out) {
  return QvgGuarded([&] {
    out = new QvgParabola(placement.GetLocation(), placement.GetXDirection(),
                          placement.GetYDirection(), {-QvgMath::Infinite(), QvgMath::Infinite()},
                          focalLength, type, 3);
  });
}

enum_QvStatus QvgParabola::GetData(QvgAxis2Placement& placement, double& focalLength,
                                   QvgVector3d& scale) const {
  placement = GetTransform().GetAxis2Placement();
  scale = GetTransform().GetScale();
  focalLength = m_focalLength;
  return kStatusOk;
}

void QvgParabola::SetData(double focalLength, EParabolaType type) {
  m_focalLength = focalLength;
  m_type = type;
}

enum_QvStatus QvgParabola::AnalyticEvaluatePoint(double s, double tol, bool onExtension,
                                                 QvgVector3d& point) const {
  return AnalyticEvaluate(s, 0, /*side=*/true, tol, onExtension, &point);
}

enum_QvStatus QvgParabola::AnalyticEvaluate(double s, unsigned int order, bool, double, bool,
                                            QvgVector3d* out) const {
  const double f = m_focalLength, ss = s * s;
  if (m_type == kParabolaByHeight) {
    std::fill(out, out + order + 1, QvgVector3d());
    out[0].set(f * ss, 2 * f * s, 0);
    if (order > 0) out[1].set(2 * f * s, 2 * f, 0);
    if (order > 1) out[2].set(2 * f, 0, 0);
    return kStatusOk;
  }

  // x = s^2 / r and y = 2 sqrt(f) s / sqrt(r), with r = sqrt(s^2 + 16 f^2) and dr/ds = s / r.
  if (!(f > 0.0)) return QvReported(kStatusInvalidInput);
  if (order > 3) return kStatusSevere;
  const double ff = f * f, r = std::sqrt(ss + 16 * ff), root = std::sqrt(f);
  out[0].set(ss / r, 2 * root * s / std::sqrt(r), 0);
  if (order > 0) {
    const double sum = ss + 32 * ff;
    out[1].set(s * sum / std::pow(r, 3), root * sum / std::pow(r, 2.5), 0);
  }
  if (order > 1) {
    out[2].set(16 * ff * (32 * ff - ss) / std::pow(r, 5),
               -root * s * (ss + 96 * ff) / (2 * std::pow(r, 4.5)), 0);
  }
  if (order > 2) {
    out[3].set(48 * ff * s * (ss - 64 * ff) / std::pow(r, 7),
               0.75 * root * (ss * ss + 192 * ff * ss - 1024 * ff * ff) / std::pow(r, 6.5), 0);
  }
  return kStatusOk;
}

enum_QvStatus QvgParabola::AnalyticBoundingBox(const QvgInterval& interval,
                                               QvgOrientedBox& box) const {
  box.Destroy();
  for (const double s : {interval.Min(), interval.Max()}) {
    QvgVector3d point;
    QV_RETURN_IF_FAILED(AnalyticEvaluatePoint(s, 0.0, /*onExtension=*/true, point));
    box.Set(point);
  }
  if (interval.IsPointIn(0.0, /*strict=*/true)) box.Set({0, 0, 0});
  return kStatusOk;
}

enum_QvStatus QvgParabola::MakeAnalyticNurb(const QvgInterval& interval,
                                            const QvgApproxParameters& settings, double& error,
                                            QvgBSplineCurve*& out) const {
  return QvgMakeConicArc(*this, interval, settings, error, out);
}

enum_QvStatus QvgParabola::AnalyticScaleCanonique(double scale) {
  m_focalLength *= scale;
  return kStatusOk;
}

// The way from (x, y) to the point (a u^2, b u) leaves the parabola at a right angle where
//
//     g(u) = u^3 + p u - q = 0,    p = (b^2 - 2 a x) / (2 a^2),  q = b y / (2 a^2).
//
// g rises everywhere for a positive p.  Otherwise it falls between the two places where
// 3 u^2 = -p.  No zero is larger than both sqrt(2 |p|) and cbrt(2 |q|).
enum_QvStatus QvgParabola::AnalyticPointSolve(bool closestOnly, const QvgVector3d& point,
                                              double tol, bool onExtension,
                                              QvTArray<double>& solutions, const double* distance,
                                              const double*) const {
  if (!GetParam()) return QvReported(kStatusNullPointer);
  // In the model it is a parabola with the same u, whatever the factors of the transform are.
  const QvgVector3d scale = GetTransform().GetScale();
  const double f = m_focalLength, a = f * scale.x, b = 2 * f * scale.y;
  const double p = (b * b - 2 * a * point.x * scale.x) / (2 * a * a);
  const double q = b * point.y * scale.y / (2 * a * a);
  const auto g = [&](double u) { return (u * u + p) * u - q; };
  const auto slope = [&](double u) { return 3 * u * u + p; };
  const double reach = std::max(std::sqrt(2 * std::fabs(p)), std::cbrt(2 * std::fabs(q))) + 1;
  const double turn = p < 0.0 ? std::sqrt(-p / 3) : 0.0;
  const double places[] = {-reach, -turn, turn, reach};

  double feet[3];
  const unsigned int n = QvgZerosBetween(g, slope, places, 4, feet);
  if (m_type == kParabolaByLength) {
    // x = s^2 / sqrt(s^2 + 16 f^2), solved for s^2.
    for (unsigned int i = 0; i < n; ++i) {
      const double x = f * feet[i] * feet[i];
      const double ss = x * x / 2 + std::sqrt(x * x * x * x / 4 + 16 * x * x * f * f);
      feet[i] = std::copysign(std::sqrt(ss), feet[i]);
    }
  }
  return QvgChooseFeet(*this, feet, n, closestOnly, point, tol, onExtension, distance, solutions);
}
