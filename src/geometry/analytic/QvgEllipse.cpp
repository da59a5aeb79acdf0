#include "geometry/analytic/QvgEllipse.h"

#include "geometry/analytic/QvgExtremeAngles.h"
#include "geometry/analytic/QvgFeet.h"
#include "geometry/core/QvgAngleParam1d.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgApproximate.h"
#include "geometry/nurbs/QvgBSplineCurve.h"

QvgEllipse::QvgEllipse(const QvgVector3d& origin, const QvgVector3d& xDirection,
                       const QvgVector3d& yDirection, const QvgInterval& interval, double radius1,
                       double radius2, unsigned int dim)
    : QvgShapeKind(origin, xDirection, yDirection, dim), m_radius1(radius1), m_radius2(radius2) {
  SetParam(QvgAngleRadParam1d(interval));
}

enum_QvStatus QvgEllipse::CreateRad(const QvgAxis2Placement& placement, double radius1,
                                    double radius2, QvgEllipse*& out) {
  return QvgGuarded([&] {
    out = new QvgEllipse(placement.GetLocation(), placement.GetXDirection(),
                         placement.GetYDirection(), {0.0, QvgMath::Pi2()}, radius1, radius2, 3);
  });
}

enum_QvStatus QvgEllipse::CreateDeg(const QvgAxis2Placement& placement, double radius1,
                                    double radius2, QvgEllipse*& out) {
  QV_RETURN_IF_FAILED(CreateRad(placement, radius1, radius2, out));
  return out->ConvToDeg();
}

enum_QvStatus QvgEllipse::GetData(QvgAxis2Placement& placement, double& radius1, double& radius2,
                                  QvgVector3d& scale) const {
  placement = GetTransform().GetAxis2Placement();
  scale = GetTransform().GetScale();
  radius1 = m_radius1;
  radius2 = m_radius2;
  return kStatusOk;
}

void QvgEllipse::SetRadii(double radius1, double radius2) {
  m_radius1 = radius1;
  m_radius2 = radius2;
}

static double stToDegrees(double radians) { return radians * 180 / QvgMath::Pi(); }

double QvgEllipse::GetStartAngleDeg() const {
  return stToDegrees(ConvParamToAnalyticParam(GetInterval().Min()));
}

double QvgEllipse::GetEndAngleDeg() const {
  return stToDegrees(ConvParamToAnalyticParam(GetInterval().Max()));
}

// --- The canonical shape ------------------------------------------------------------------------

enum_QvStatus QvgEllipse::AnalyticEvaluatePoint(double s, double, bool, QvgVector3d& point) const {
  point.set(m_radius1 * std::cos(s), m_radius2 * std::sin(s), 0);
  return kStatusOk;
}

enum_QvStatus QvgEllipse::AnalyticEvaluate(double s, unsigned int order, bool, double, bool,
                                           QvgVector3d* out) const {
  if (order > 3) return QvReported(kStatusInvalidInput);
  const double x = m_radius1 * std::cos(s), y = m_radius2 * std::sin(s);
  const double dx = -m_radius1 * std::sin(s), dy = m_radius2 * std::cos(s);
  out[0].set(x, y, 0);
  if (order > 0) out[1].set(dx, dy, 0);
  if (order > 1) out[2].set(-x, -y, 0);
  if (order > 2) out[3].set(-dx, -dy, 0);
  return kStatusOk;
}

enum_QvStatus QvgEllipse::AnalyticBoundingBox(const QvgInterval& interval,
                                              QvgOrientedBox& box) const {
  box.Destroy();
  for (const double s : QvgExtremeAngles(interval)) {
    QvgVector3d point;
    AnalyticEvaluatePoint(s, 0.0, /*onExtension=*/true, point);
    box.Set(point);
  }
  return kStatusOk;
}

// An arc of the unit circle, turned to its place and then squeezed.
enum_QvStatus QvgEllipse::MakeAnalyticNurb(const QvgInterval& interval,
                                           const QvgApproxParameters& settings, double& error,
                                           QvgBSplineCurve*& out) const {
  // The arc without weights has degree 9.  The caller then approximates as for any other curve.
  if (settings.NonRational && settings.MaxDegree < 9) return kStatusSevere;
  const double turn = QvgMath::Pi2(), sweep = std::min(interval.Length(), turn);
  double start = interval.Min() - turn * std::floor(interval.Min() / turn);
  if (QvgMath::IsZero(start)) start = 0.0;

  QvPtr<QvgBSplineCurve> arc;
  double deviation = 0.0;
  // What the arc is off grows with the radii, and its end may move by twice the tolerance.
  const double size = std::max(std::fabs(m_radius1), std::fabs(m_radius2));
  QvgApproxParameters ofUnit = settings;
  if (size > 0.0) ofUnit.Tolerance /= 2.0 * size;
  QV_RETURN_IF_FAILED(
      settings.NonRational || settings.PiecewiseBezier
          ? QvApproximateCircle(1.0, 0.0, stToDegrees(sweep), ofUnit, deviation, QvOut(arc))
          : QvgBSplineCurve::CreateQuadraticCircleSegment(QvgAxis2Placement(), 1.0, 0.0, sweep, 3,
                                                          QvOut(arc)));
  QvgAxis2Placement turned;
  QV_RETURN_IF_FAILED(turned.Rotate({0, 0, 0}, {0, 0, 1}, start));
  QV_RETURN_IF_FAILED(arc->Transform(turned, nullptr));
  const QvgVector3d radii(m_radius1, m_radius2, 1);
  QV_RETURN_IF_FAILED(arc->Transform(QvgAxis2Placement(), &radii));
  QV_RETURN_IF_FAILED(arc->Reparametrize(interval));
  error = size * deviation;
  out = arc.Release();
  return kStatusOk;
}

enum_QvStatus QvgEllipse::AnalyticScaleCanonique(double scale) {
  m_radius1 *= scale;
  m_radius2 *= scale;
  return kStatusOk;
}

enum_QvStatus QvgEllipse::AnalyticExtendTo(const QvgInterval& interval) {
  const double oneTurn = QvgMath::Pi2() * (1 + QvgMath::ZeroTol());
  return interval.Length() > oneTurn ? QvReported(kStatusSevere) : kStatusOk;
}

// --- Feet of perpendiculars ---------------------------------------------------------------------
//
// The way from (x, y) to the point (a cos s, b sin s) leaves the ellipse at a right angle where
//
//     f(s) = e sin s cos s - p sin s + q cos s = 0,    e = a^2 - b^2,  p = a x,  q = b y.
//
// Mirroring s makes p and q positive.  At the quarters f is then q, -p, -q and p, so that the first
// quarter has a foot, the nearest one, and the third has one, the farthest.  Within a quarter,
// f / (sin s cos s) = e - p / cos s + q / sin s.  In the first and third quarter this only falls
// or only rises.  In the fourth one (for e > 0) it rises and then falls, turning where
// tan^3 s = -q / p, so that there are two more feet, one on either side, or none; for e < 0 all
// this happens in the second quarter.

namespace {

struct FootEquation {
  double e, p, q;

  double operator()(double s) const {
    return e * std::sin(s) * std::cos(s) - p * std::sin(s) + q * std::cos(s);
  }
  double Slope(double s) const {
    return e * std::cos(2 * s) - p * std::cos(s) - q * std::sin(s);
  }

  double Between(double below, double above) const {
    return QvgZeroBetween(*this, [this](double s) { return Slope(s); }, below, above);
  }
};

}  // namespace

// All feet for p and q that are not negative: 2 or 4.
static unsigned int stFeet(const FootEquation& f, double feet[4]) {
  const double quarter = QvgMath::Pi_2();
  unsigned int n = 0;
  if (f.p == 0.0 || f.q == 0.0) {
    // The point lies on an axis: both vertices there, and perhaps a pair of feet beside it, where
    // cos s = p / e or sin s = -q / e.
    const bool isOnX = f.q == 0.0;
    const double sum = isOnX ? f.p : -f.q, beside = sum == 0.0 ? 0.0 : sum / f.e;
    if (std::fabs(beside) < 1.0) {
      const double s = isOnX ? std::acos(beside) : std::asin(beside);
      feet[n++] = s;
      feet[n++] = isOnX ? -s : 2 * quarter - s;
    }
    feet[n++] = isOnX ? 0.0 : quarter;
    feet[n++] = isOnX ? 2 * quarter : 3 * quarter;
    return n;
  }

  feet[n++] = f.Between(0.0, quarter);
  feet[n++] = f.Between(2 * quarter, 3 * quarter);
  const double start = f.e > 0.0 ? -quarter : quarter;
  const double turn = (f.e > 0.0 ? 0.0 : 2 * quarter) - std::atan(std::cbrt(f.q / f.p));
  if (f.e * f(turn) < 0.0) {
    feet[n++] = f.Between(start, turn);
    feet[n++] = f.Between(turn, start + quarter);
  }
  return n;
}

enum_QvStatus QvgEllipse::AnalyticPointSolve(bool closestOnly, const QvgVector3d& point, double tol,
                                             bool onExtension, QvTArray<double>& solutions,
                                             const double* distance, const double*) const {
  const QvgParam1d* param = GetParam();
  if (!param) return QvReported(kStatusNullPointer);
  const QvgPeriodicParam1d* periodic = QvCast<QvgPeriodicParam1d>(param);

  // Whatever the factors of the transform are, the curve is an ellipse in the model too, along the
  // same axes and with the same s.
  const QvgVector3d scale = GetTransform().GetScale(), p = point.Scale(scale);
  const double a = m_radius1 * scale.x, b = m_radius2 * scale.y, alongX = a * p.x, alongY = b * p.y;
  double feet[4];
  const unsigned int n = stFeet({a * a - b * b, std::fabs(alongX), std::fabs(alongY)}, feet);
  for (unsigned int i = 0; i < n; ++i) {
    if (alongX < 0.0) feet[i] = QvgMath::Pi() - feet[i];
    if (alongY < 0.0) feet[i] = -feet[i];
    if (periodic) feet[i] = periodic->AnalyticClampValue(feet[i], /*fromPeriodStart=*/true);
  }
  return QvgChooseFeet(*this, feet, n, closestOnly, point, tol, onExtension, distance, solutions);
}
