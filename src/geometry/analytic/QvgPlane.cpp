/*
 * Answers the questions of a surface for a plane in closed form, in a frame where it is z = 0 and
 * the analytic parameters are x and y themselves. User parameters reach that frame through a
 * linear mapping x = a t + b for each direction, and the transform then places and scales the
 * result. Projection runs the same way backwards and drops z. Operations that change the scale or
 * the origin therefore have to keep mapping and transform in step, or existing parameters would
 * name other points.
 */
#include "geometry/analytic/QvgPlane.h"

#include <cmath>

#include "geometry/analytic/QvgLine.h"
#include "geometry/core/QvgGuarded.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgDerivatives.h"

static QvgInterval stEndless() { return {-QvgMath::Infinite(), QvgMath::Infinite()}; }

QvgPlane::QvgPlane(const QvgVector3d& origin, const QvgVector3d& xDirection,
                   const QvgVector3d& yDirection)
    : QvgShapeKind(origin, xDirection, yDirection) {
  // With a = 1 and b = 0 a user parameter is the coordinate itself, until a caller sets another
  // mapping.
  const QvgParam1d lengths(stEndless(), 1.0, 0.0);
  GetParam()->SetParam(lengths, lengths);
}

enum_QvStatus QvgPlane::Create(const QvgAxis2Placement& placement, QvgPlane*& out) {
  return QvgGuarded([&] {
    out =
        new QvgPlane(placement.GetLocation(), placement.GetXDirection(), placement.GetYDirection());
  });
}

enum_QvStatus QvgPlane::GetClosestUVPoint(const QvgVector3d& point, QvgVector2d& uv,
                                          bool unclamped) const {
  QvgVector3d p;
  // The inverse takes out placement and scale together, so dropping p.z gives the foot even where
  // the factors of x and y differ.
  GetTransform().InvTransformAnalyticPoint(point, p);
  uv = ConvAnalyticParamToParam({p.x, p.y}, /*analyticOrder=*/true);
  if (!unclamped) uv = GetDomain().ClosestPoint(uv);
  return kStatusOk;
}

enum_QvStatus QvgPlane::AnalyticEvaluatePoint(const QvgVector2d& auv, double, bool,
                                              QvgVector3d& point) const {
  point = QvgVector3d(auv);
  return kStatusOk;
}

enum_QvStatus QvgPlane::AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool, bool,
                                         bool, double, bool, QvgVector3d* out) const {
  // Just the entries that are not zero are written. Second and mixed derivatives of a plane
  // vanish, and their places keep what the array held on entry.
  out[0] = QvgVector3d(auv);
  if (uOrder >= 1) out[QvgDerivatives::Index(1, 0, vOrder)].set(1, 0, 0);
  if (vOrder >= 1) out[QvgDerivatives::Index(0, 1, vOrder)].set(0, 1, 0);
  return kStatusOk;
}

enum_QvStatus QvgPlane::AnalyticEvaluateNormal(const QvgVector2d&, bool, bool, double, bool,
                                               QvgVector3d& normal) const {
  normal.set(0, 0, 1);
  return kStatusOk;
}

enum_QvStatus QvgPlane::AnalyticIsSingularity(const QvgVector2d&, double, bool&,
                                              bool& singular) const {
  singular = false;
  return kStatusOk;
}

enum_QvStatus QvgPlane::AnalyticPointSolve(const QvgDomain& adomain, bool,
                                           const QvgVector3d& apoint, double, double,
                                           bool onExtension, QvTStructArray<QvgVector2d>& solutions,
                                           const double*, const double*) const {
  const QvgVector2d foot(apoint.x, apoint.y);
  solutions.ReSet();
  // There is exactly one foot, so the list has one entry whatever distance is expected. Clamping
  // each coordinate to the domain gives the nearest point in this frame.
  solutions.Add(onExtension ? foot : adomain.ClosestPoint(foot));
  return kStatusOk;
}

enum_QvStatus QvgPlane::AnalyticLocalPointSolve(const QvgVector3d& apoint, const QvgVector2d&,
                                                const QvgDomain& adomain, double, double,
                                                bool onExtension, bool& found, QvgVector2d& result,
                                                bool) const {
  const QvgVector2d foot(apoint.x, apoint.y);
  result = onExtension ? foot : adomain.ClosestPoint(foot);
  found = true;
  return kStatusOk;
}

enum_QvStatus QvgPlane::AnalyticBoundingBox(const QvgDomain& adomain, QvgOrientedBox& box) const {
  box.Destroy();
  return box.SetIntervals(adomain.Range(0), adomain.Range(1), QvgInterval(0.0, 0.0));
}

enum_QvStatus QvgPlane::AnalyticFindDependantLengthParameters(bool& u, bool& v) const {
  u = v = true;
  return kStatusOk;
}

enum_QvStatus QvgPlane::AnalyticScaleCanonique(double factor) {
  // x = a t + b: the caller stretches t.
  for (QvgParam1d* param : {GetParam()->GetUParam(false), GetParam()->GetVParam(false)}) {
    if (param) param->GetCoeffB() *= factor;
  }
  return kStatusOk;
}

enum_QvStatus QvgPlane::AnalyticExtendTo(const QvgDomain&, bool& changed) {
  changed = true;  // it reaches everywhere
  return kStatusOk;
}

// The mapping of one direction, x = a t + b, for the parameter t' = (scale a) t of the unscaled
// plane, where x' = scale x: so x' = t' + scale b.  Bounds beyond the endless ones become these.
static QvgParam1d stUnscaled(const QvgParam1d& param, double scale) {
  constexpr double kInfinite = QvgMath::Infinite();
  const auto clamped = [](double t) { return std::fmin(std::fmax(t, -kInfinite), kInfinite); };
  const double a = param.GetCoeffA(), b = param.GetCoeffB();
  // A negative scale or a turns the interval round, hence the swap. For [-2, 3] with a = 2, b = 1
  // and scale -2 the ends become 8 and -12, so the interval is [-12, 8] and the new b is -2.
  // Check: t = 3 was x = 7, and -12 - 2 = -14 = -2 * 7.
  double min = clamped(param.GetMin() * scale) * a, max = clamped(param.GetMax() * scale) * a;
  if (min > max) std::swap(min, max);
  // One end beyond the limit is enough to open both ends.
  const bool isInside = min >= -kInfinite && max <= kInfinite;
  return QvgParam1d(isInside ? QvgInterval(min, max) : stEndless(), 1.0, scale * b);
}

enum_QvStatus QvgPlane::CreateUnscaledCanonique(QvgSurface*& out, bool& changed, double& uFactor,
                                                double& vFactor) const {
  out = nullptr;
  QvgVector2d a;
  QV_RETURN_IF_FAILED(GetCoeffA(a));
  const QvgVector3d s = GetTransform().GetScale();
  // After a swap u runs along y, so the factors change places to match the user's u and v.
  const QvgVector2d scale = IsSwapUV() ? QvgVector2d(s.y, s.x) : QvgVector2d(s.x, s.y);
  changed = scale != QvgVector2d(1, 1) || a != QvgVector2d(1, 1);
  // Here out stays null and the two factors are not written; a caller has to look at changed
  // first.
  if (!changed) return kStatusOk;

  uFactor = scale.x * a.x;
  vFactor = scale.y * a.y;
  // The copy is held here until each step has succeeded, so a failure frees it and leaves out
  // null.
  QvPtr<QvgSurface> unscaled;
  QV_RETURN_IF_FAILED(Copy(QvOut(unscaled)));
  // The new transform takes the placement without its scale, which the two mappings below take
  // over.
  QV_RETURN_IF_FAILED(unscaled->SetTransform(QvgTransform(GetTransform().GetAxis2Placement())));
  QV_RETURN_IF_FAILED(
      unscaled->GetParam()->SetParam(stUnscaled(*GetParam()->GetUParam(false), scale.x),
                                     stUnscaled(*GetParam()->GetVParam(false), scale.y)));
  out = unscaled.Release();
  return kStatusOk;
}

enum_QvStatus QvgPlane::HasQvgInfiniteIntervalOverflowNearLocation(const QvgVector3d& point,
                                                                   bool& has,
                                                                   const double* distance) const {
  QvgVector2d a, uv;
  QV_RETURN_IF_FAILED(GetCoeffA(a));
  GetClosestUVPoint(point, uv, /*unclamped=*/true);
  has = false;
  for (int i = 0; i < 2; ++i) {
    // A distance along x covers distance / |a| of the parameter.
    const double reach = distance ? *distance / std::fabs(a[i]) : 0.0;
    // Written as a negation so that a value that is not a number also counts as an overflow.
    if (!(std::fabs(uv[i]) + reach < QvgMath::Infinite())) has = true;
  }
  return kStatusOk;
}

enum_QvStatus QvgPlane::RemoveQvgInfiniteIntervalOverflowNearLocation(const QvgVector3d& point,
                                                                      QvgVector2d* factor,
                                                                      QvgVector2d* offset) {
  QvgTransform moved = GetTransform();
  const QvgVector3d x = moved.GetXDirection(), y = moved.GetYDirection(), z = moved.GetZDirection(),
                    way = point - moved.GetLocation();
  QvgVector2d before, after;
  // Must be read before the transform changes, since the offset compares both numberings of the
  // same point.
  GetClosestUVPoint(point, before, /*unclamped=*/true);
  // Taking away the height along z puts the new origin on the plane, at the foot of the point, and
  // the kept axes leave the surface where it was.
  QV_RETURN_IF_FAILED(moved.Init(point - way.dot(z) * z, x, y, /*fromZ=*/false));
  QV_RETURN_IF_FAILED(SetTransform(moved));
  GetClosestUVPoint(point, after, /*unclamped=*/true);
  if (factor) factor->set(1.0, 1.0);
  // An old parameter is the new one plus this offset. It is measured in parameters, not lengths,
  // because both values went through the mapping.
  if (offset) *offset = before - after;
  return kStatusOk;
}

enum_QvStatus QvgPlane::CreateAnalyticIsoParametricCurve(bool isAnalyticU, double value, double,
                                                         QvgCurve*& out) const {
  QvPtr<QvgLine> line;
  // A fixed x leaves y running, and the other way round. The directions have length 1, so the
  // parameter of the line is the running coordinate.
  QV_RETURN_IF_FAILED(isAnalyticU ? QvgLine::Create({value, 0, 0}, {0, 1, 0}, QvOut(line))
                                  : QvgLine::Create({0, value, 0}, {1, 0, 0}, QvOut(line)));
  out = line.Release();
  return kStatusOk;
}

enum_QvStatus QvgPlane::MakeAnalyticNurb(const QvgDomain& adomain, const QvgApproxParameters&,
                                         QvgBSplineSurface*& out, double& deviation) const {
  QvTStructArray<QvgVector3d> poles;
  QvTArray<double> uKnots, vKnots;
  QvTArray<unsigned int> mults;
  for (int i = 0; i < 2; ++i) {
    // The poles go along v first: (0, 0), (0, 1), (1, 0), (1, 1).
    for (int j = 0; j < 2; ++j) poles.Add(QvgVector3d(adomain.Corner(i, j)));
    // The corner (i, i) holds the lower bounds of both directions for i = 0 and the upper ones for
    // i = 1.
    uKnots.Add(adomain.Corner(i, i).x);
    vKnots.Add(adomain.Corner(i, i).y);
    // Degree 1 needs each end knot twice. The patch then repeats x and y exactly, which is why the
    // deviation is 0.
    mults.Add(2);
  }
  deviation = 0.0;
  return QvReported(QvgBSplineSurface::Create(poles, /*weights=*/nullptr, uKnots, vKnots, mults,
                                              mults, /*uDegree=*/1, /*vDegree=*/1, nullptr, nullptr,
                                              out));
}
