/*
 * Keeps a line as a transform that lays the x axis along the unit direction, and puts the length
 * of the direction into the parameterisation. The analytic methods therefore work on the x axis
 * alone, where s is the coordinate x, while callers count in t. FootOf joins the two: it takes a
 * model point to the x axis and answers in t, which the two overflow methods compare with the
 * reach of an endless line.
 */
#include "geometry/analytic/QvgLine.h"

#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/nurbs/QvgBSplineCurve.h"

// Drops the status of normalize, so a direction without length must be caught earlier, as
// CreateSegment and the Create that answers a status do.
static QvgVector3d stUnit(QvgVector3d direction) {
  direction.normalize();
  return direction;
}

// A direction at a right angle to `x`: level, unless x stands upright.
static QvgVector3d stPerpendicular(const QvgVector3d& x) {
  // Between vectors, * is the cross product. Z x (1, 0, 0) gives (0, 1, 0), and a line in the
  // plane z = 0 gets a Y in that plane too. For an upright x this product vanishes; then (x * Y) *
  // x gives the part of Y at a right angle to x.
  const QvgVector3d level = QvgVector3d(0, 0, 1) * x;
  return stUnit(level.length() < QvgMath::ZeroTol() ? x * QvgVector3d(0, 1, 0) * x : level);
}

static QvgInterval stEndless() { return {-QvgMath::Infinite(), QvgMath::Infinite()}; }

QvgLine::QvgLine(const QvgVector3d& origin, const QvgVector3d& direction,
                 const QvgInterval& interval, unsigned int dim)
    : QvgShapeKind(origin, stUnit(direction), stPerpendicular(stUnit(direction)), dim) {
  // The length becomes the factor from t to s: with a direction of length 2, t = 3 is s = 6.
  SetParam(QvgParam1d(interval, direction.length(), 0.0));
}

QvgLine::QvgLine(const QvgVector3d& origin, const QvgVector3d& direction, unsigned int dim)
    : QvgLine(origin, direction, stEndless(), dim) {}

// Tests nothing, so the direction must have a length.
QvgLine* QvgLine::Create(const QvgVector3d& origin, const QvgVector3d& direction,
                         const QvgInterval& interval, unsigned int dim) {
  return new QvgLine(origin, direction, interval, dim);
}

enum_QvStatus QvgLine::Create(const QvgVector3d& origin, const QvgVector3d& direction,
                              QvgLine*& line) {
  line = nullptr;
  // Written as a negation so that a NaN length is refused as well.
  if (!(direction.length() > QvgMath::ZeroTol())) return QvReported(kStatusInvalidInput);
  return QvgGuarded([&] { line = new QvgLine(origin, direction, 3); });
}

enum_QvStatus QvgLine::CreateSegment(const QvgVector3d& start, const QvgVector3d& end,
                                     unsigned int dim, QvgLine*& line) {
  // First built with a unit direction over [0, length], then renamed to [0, 1]. From (0, 0, 0) to
  // (0, 3, 4) the direction is (0, 0.6, 0.8) over [0, 5], and t = 0.5 ends up at s = 2.5. Points
  // too close together return before `line` is touched.
  const QvgVector3d way = end - start;
  QvgVector3d direction = way;
  QV_RETURN_IF_FAILED(direction.normalize());
  return QvgGuarded([&] {
    line = new QvgLine(start, direction, {0.0, way.length()}, dim);
    line->Reparametrize({0.0, 1.0});
  });
}

// --- The line's data ----------------------------------------------------------------------------

enum_QvStatus QvgLine::GetData(QvgVector3d& origin, QvgVector3d& direction) const {
  // In s, not t: a line made with direction (0, 0, 2) gives (0, 0, 1) back while its scale is 1,
  // since the 2 sits in the parameterisation.
  const QvgTransform& transform = GetTransform();
  origin = transform.GetLocation();
  direction = transform.GetXDirection() * transform.GetScale().x;
  return kStatusOk;
}

enum_QvStatus QvgLine::GetData(QvgAxis2Placement& placement, QvgVector3d& scale) const {
  placement = GetTransform().GetAxis2Placement();
  scale = GetTransform().GetScale();
  return kStatusOk;
}

double QvgLine::FootOf(const QvgVector3d& point, QvgVector3d& foot) const {
  QvgVector3d canonical;
  // Dropping y and z in the canonical frame is the projection at a right angle, and the x left
  // over is s.
  GetTransform().InvTransformAnalyticPoint(point, canonical);
  GetTransform().TransformAnalyticPoint({canonical.x, 0, 0}, foot);
  return ConvAnalyticParamToParam(canonical.x);
}

// Strict, so a foot exactly at the limit counts as beyond it.
static bool stIsWithinReach(double t) { return std::fabs(t) < QvgMath::Infinite(); }

enum_QvStatus QvgLine::HasQvgInfiniteIntervalOverflowNearLocation(const QvgVector3d& point,
                                                                  bool& overflow) const {
  QvgVector3d foot;
  overflow = !stIsWithinReach(FootOf(point, foot));
  return kStatusOk;
}

enum_QvStatus QvgLine::RemoveQvgInfiniteIntervalOverflowNearLocation(const QvgVector3d& point,
                                                                     double* scale,
                                                                     double* offset) {
  // Refused before anything changes.
  if (scale || offset) return QvReported(kStatusUndefinedFunction);
  QvgVector3d foot;
  if (stIsWithinReach(FootOf(point, foot))) return kStatusOk;
  // Slides the origin along the line to the foot, so the shape stays but the same t now means
  // another point. With a unit direction from 0, a foot at x = 20000 is past 12345; afterwards s =
  // 0 lies there. Working on a copy leaves the line as it was if Init fails.
  QvgTransform moved = GetTransform();
  QV_RETURN_IF_FAILED(moved.Init(foot, moved.GetXDirection(), moved.GetYDirection(),
                                 /*fromZ=*/false));
  return SetTransform(moved);
}

// The line's own interval plays no part, so a hit may lie outside a segment.
enum_QvStatus QvgLine::Intersection(const QvgBoundingBox& box, double* sMin, double* sMax) const {
  QvgVector3d origin, direction;
  GetData(origin, direction);
  bool hit = false;
  QV_RETURN_IF_FAILED(box.Intersection(origin, direction, hit, sMin, sMax));
  return hit ? kStatusOk : kStatusSevere;
}

// --- The x axis ---------------------------------------------------------------------------------

enum_QvStatus QvgLine::AnalyticEvaluatePoint(double s, double, bool, QvgVector3d& point) const {
  point.set(s, 0, 0);
  return kStatusOk;
}

enum_QvStatus QvgLine::AnalyticEvaluate(double s, unsigned int order, bool, double, bool,
                                        QvgVector3d* out) const {
  // `out` needs room for order + 1 vectors; those past the first derivative stay as filled.
  std::fill(out, out + order + 1, QvgVector3d());
  out[0].x = s;
  if (order > 0) out[1].x = 1.0;
  return kStatusOk;
}

enum_QvStatus QvgLine::AnalyticBoundingBox(const QvgInterval& interval, QvgOrientedBox& box) const {
  box.Destroy();
  return box.SetIntervals(interval, {0, 0}, {0, 0});
}

enum_QvStatus QvgLine::AnalyticPointSolve(bool, const QvgVector3d& point, double, bool,
                                          QvTArray<double>& solutions, const double*,
                                          const double*) const {
  // The one foot has s = x, so there is nothing to choose between; ends and limits are not looked
  // at here.
  solutions.ReSet();
  solutions.Add(point.x);
  return kStatusOk;
}

enum_QvStatus QvgLine::MakeAnalyticNurb(const QvgInterval& interval, const QvgApproxParameters&,
                                        double& error, QvgBSplineCurve*& out) const {
  const QvgVector3d start(interval.Min(), 0, 0), end(interval.Max(), 0, 0);
  QvPtr<QvgBSplineCurve> curve;
  // An interval shorter than the tolerance has no direction and becomes a curve at one point.
  // `out` is set only at the end, so a failure leaves it alone.
  QV_RETURN_IF_FAILED(start.Distance(end) < QvgMath::ZeroTol()
                          ? QvgBSplineCurve::CreateDegenerate(start, 3, QvOut(curve))
                          : QvgBSplineCurve::CreateLineSegment(start, end, 3, QvOut(curve)));
  // Makes the spline's parameter agree with s.
  curve->Reparametrize(interval);  // not for a single point
  error = 0.0;
  out = curve.Release();
  return kStatusOk;
}

enum_QvStatus QvgLine::ProjectPointWithGuess(const QvgInterval& interval, const QvgVector3d& point,
                                             double, bool closestOnly, double tol, bool onExtension,
                                             bool& found, QvgProjPtOnCrv& result, bool) const {
  QvTStructArray<QvgProjPtOnCrv> results;
  QV_RETURN_IF_FAILED(
      ProjectPoint(interval, point, closestOnly, nullptr, tol, onExtension, results));
  // `result` is written only when something was found.
  found = results.GetSize() != 0;
  if (found) result = results[0];
  return kStatusOk;
}
