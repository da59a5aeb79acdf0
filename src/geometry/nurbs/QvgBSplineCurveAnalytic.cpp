// Finds out whether a B-spline curve is a line or an arc.
#include <vector>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgRegressionTools.h"
#include "geometry/core/QvgAxis2Placement.h"
#include "geometry/nurbs/QvgBSplineCurve.h"

namespace {

/// Points of the whole curve in their order, and how far along its interval each one lies, from 0
/// to 1.
struct Samples {
  QvTStructArray<QvgVector3d> points;
  std::vector<double> parts;
};

struct Arc {
  QvgAxis2Placement placement;  // X leads to the start
  double radius = 0.0;
  double sweep = 0.0;  // in degrees
};

// Within a knot span the squared distance from any centre is a polynomial of twice the curve's
// degree (over that of the weights), so that one place more tells whether it is the same all along.
enum_QvStatus stSample(const QvgBSplineCurve& curve, Samples& samples) {
  QvTArray<double> knots;
  QV_RETURN_IF_FAILED(curve.GetKnots(knots));
  const int steps = 2 * static_cast<int>(curve.GetDegree());
  const QvgInterval whole = curve.GetInterval();
  for (unsigned int span = 0; span + 1 < knots.GetSize(); ++span) {
    for (int i = span == 0 ? 0 : 1; i <= steps; ++i) {
      const double t = QvgInterval(knots[span], knots[span + 1]).ParameterAt(double(i) / steps);
      QvgVector3d point;
      QV_RETURN_IF_FAILED(curve.EvaluatePoint(t, QvgMath::ZeroTol(), /*onExtension=*/true, point));
      samples.points.Add(point);
      samples.parts.push_back(whole.NormalizedParameterAt(t));
    }
  }
  return kStatusOk;
}

// `ways` are the lengths from the start of the shape to each sample.  They only grow, or the curve
// turns back; and evenly, where that is asked for.
bool stRunsOn(const Samples& samples, const std::vector<double>& ways, double tol, bool evenly) {
  const double start = ways.front(), length = ways.back() - start;
  double farthest = start;
  for (std::size_t i = 0; i < ways.size(); ++i) {
    farthest = std::max(farthest, ways[i]);
    if (farthest - ways[i] > tol) return false;
    if (evenly && std::fabs(ways[i] - start - samples.parts[i] * length) > tol) return false;
  }
  return true;
}

// Where the control points lie on a line, all of the curve does.
bool stRecogniseLine(const QvgBSplineCurve& curve, const Samples& samples, double tol, bool evenly,
                     QvgVector3d& origin, QvgVector3d& direction) {
  QvTStructArray<QvgVector3d> poles;
  double deviation = 0.0;
  if (QvFailed(curve.GetCtrlPt(poles)) ||
      QvFailed(QvgRegressionTools::LinearRegression(poles, origin, direction, &deviation)) ||
      !(deviation <= tol)) {
    return false;
  }
  std::vector<double> ways;
  for (const QvgVector3d& point : samples.points) ways.push_back(direction.dot(point - origin));
  return stRunsOn(samples, ways, tol, evenly);
}

// The lengths along the circle, counterclockwise from the first sample.  Between two samples the
// curve makes less than half a turn.
std::vector<double> stWaysRound(const Samples& samples, const QvgAxis2Placement& placement,
                                double radius) {
  const QvgVector3d x = placement.GetXDirection(), y = placement.GetYDirection();
  std::vector<double> ways;
  double way = 0.0, last = 0.0;
  for (const QvgVector3d& point : samples.points) {
    const QvgVector3d spoke = point - placement.GetLocation();
    const double angle = std::atan2(y.dot(spoke), x.dot(spoke));
    way += radius * std::remainder(angle - last, QvgMath::Pi2());
    last = angle;
    ways.push_back(way);
  }
  return ways;
}

bool stRecogniseCircle(const Samples& samples, double tol, bool evenly, Arc& arc) {
  QvgVector3d centre, normal;
  double deviation = 0.0;
  if (!QvgRegressionTools::CircularRegression(samples.points, centre, normal, arc.radius,
                                              &deviation) ||
      !(deviation <= tol)) {
    return false;
  }
  std::vector<double> ways;
  for (int attempt = 0; attempt < 2; ++attempt) {
    const QvgVector3d start = samples.points[0] - centre;
    if (QvFailed(arc.placement.Init(centre, start, normal, /*fromZ=*/true))) return false;
    ways = stWaysRound(samples, arc.placement, arc.radius);
    if (ways.back() >= 0.0) break;
    normal = -normal;  // the curve runs clockwise
  }
  const double turn = QvgMath::Pi2() * arc.radius;
  if (ways.back() > turn + tol || !stRunsOn(samples, ways, tol, evenly)) return false;
  // Ends that are nearer than the tolerance meet.
  arc.sweep = ways.back() > turn - tol ? 360.0 : ways.back() / turn * 360.0;
  return true;
}

// The part of the arc's circle along which the samples run.  To fit a circle anew would fail for a
// short part, which is all but straight.
enum_QvStatus stCutArc(const Samples& samples, Arc& arc) {
  const QvgVector3d centre = arc.placement.GetLocation(), normal = arc.placement.GetZDirection();
  QV_RETURN_IF_FAILED(
      arc.placement.Init(centre, samples.points[0] - centre, normal, /*fromZ=*/true));
  const double way = stWaysRound(samples, arc.placement, arc.radius).back();
  arc.sweep = std::max(0.0, way) / (QvgMath::Pi2() * arc.radius) * 360.0;
  return kStatusOk;
}

enum_QvStatus stMakeArc(const Arc& arc, QvPtr<QvgCurve>& out) {
  QvPtr<QvgCircle> circle;
  QV_RETURN_IF_FAILED(QvgCircle::CreateDeg(arc.placement, arc.radius, QvOut(circle)));
  if (arc.sweep < 360.0) QV_RETURN_IF_FAILED(circle->Trim({0.0, arc.sweep}));
  out = circle;
  return kStatusOk;
}

}  // namespace

enum_QvStatus QvgBSplineCurve::CreateAnalytic(const QvgInterval& range, bool uniformOnly,
                                              const double* tol, QvgCurve*& out) const {
  out = nullptr;
  const auto at = [&](double t, QvgVector3d& point) {
    return EvaluatePoint(t, QvgMath::ZeroTol(), /*onExtension=*/true, point);
  };
  QvgVector3d inside, start, end, origin, direction;
  QV_RETURN_IF_FAILED(at(range.ParameterAt(0.456789), inside));
  const double tolerance = tol ? *tol : QvgMath::ToleranceZero(inside.length());
  Samples samples;
  if (IsDegenerate() || QvFailed(stSample(*this, samples))) return kStatusOk;

  QvPtr<QvgCurve> made;
  Arc arc;
  if (stRecogniseLine(*this, samples, tolerance, uniformOnly, origin, direction)) {
    QV_RETURN_IF_FAILED(at(range.Min(), start));
    QV_RETURN_IF_FAILED(at(range.Max(), end));
    made = QvgLine::Create(
        origin, direction, {direction.dot(start - origin), direction.dot(end - origin)}, GetDim());
  } else if (stRecogniseCircle(samples, tolerance,
                               uniformOnly && !(GetDegree() == 2 && IsRational()), arc)) {
    if (!range.IncludesStrict(GetInterval(), /*strict=*/false)) {
      QvPtr<QvgCurve> piece;
      QV_RETURN_IF_FAILED(Copy(QvOut(piece)));
      QV_RETURN_IF_FAILED(piece->Trim(range));
      Samples ofPiece;
      QV_RETURN_IF_FAILED(stSample(*QvCast<QvgBSplineCurve>(piece.Value()), ofPiece));
      QV_RETURN_IF_FAILED(stCutArc(ofPiece, arc));
    }
    QV_RETURN_IF_FAILED(stMakeArc(arc, made));
  }
  if (made && GetDim() == 2) QV_RETURN_IF_FAILED(made->ConvertTo2D());
  out = made.Release();
  return kStatusOk;
}
