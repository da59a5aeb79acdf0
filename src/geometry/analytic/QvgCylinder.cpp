/*
 * Evaluates, projects onto, bounds and offsets a cylinder without ends. The Analytic methods work
 * in its own frame, where the axis is Z, u is an angle in radians and v is the height; the
 * transform and the parameter mappings lead from there to the model and to the user's parameters.
 * Nearest points go through SolveOnCylinder, which needs only a radius and an angle mapping, so
 * that a cone with no slope can use it too. The radius may be zero or negative, and several steps
 * depend on allowing for that.
 */
#include "geometry/analytic/QvgCylinder.h"

#include <cmath>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgExtremeAngles.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/core/QvgAngleParam1d.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgShapeParts.h"

QvgCylinder::QvgCylinder(const QvgAxis2Placement& placement, double radius)
    : QvgShapeKind(placement.GetLocation(), placement.GetXDirection(), placement.GetYDirection()),
      m_radius(radius) {
  // The angle starts out in radians, the height as it is. Create changes this to degrees
  // afterwards, CreateRad does not.
  GetParam()->SetParam(QvgAngleRadParam1d(), QvgParam1d());
}

enum_QvStatus QvgCylinder::CreateRad(const QvgAxis2Placement& placement, double radius,
                                     QvgCylinder*& out) {
  return QvgGuarded([&] { out = new QvgCylinder(placement, radius); });
}

enum_QvStatus QvgCylinder::Create(const QvgAxis2Placement& placement, double radius,
                                  QvgCylinder*& out) {
  // Owns the new object until both steps have succeeded, so a failed ConvToDeg leaves out
  // untouched.
  QvPtr<QvgCylinder> cylinder;
  QV_RETURN_IF_FAILED(CreateRad(placement, radius, QvOut(cylinder)));
  QV_RETURN_IF_FAILED(cylinder->ConvToDeg());
  out = cylinder.Release();
  return kStatusOk;
}

enum_QvStatus QvgCylinder::GetData(QvgAxis2Placement& placement, double& radius,
                                   QvgVector3d& scale) const {
  placement = GetTransform().GetAxis2Placement();
  // The radius of the simple frame, without the scale, which is handed out beside it.
  radius = m_radius;
  scale = GetTransform().GetScale();
  return kStatusOk;
}

enum_QvStatus QvgCylinder::CreateOffset(const double& distance, QvgSurface*& out) const {
  QvPtr<QvgCylinder> offset;
  QV_RETURN_IF_FAILED(QvgGuarded([&] { offset = new QvgCylinder(*this); }));
  offset->SetRadius(m_radius + QvgOffsetOfShape(*this, distance));
  if (offset->m_radius < 0.0) {
    // Past the axis: half a turn brings every parameter back to its point.
    const QvgTransform& place = GetTransform();
    const QvgVector3d scale = place.GetScale();
    // With a radius of 2 and a change of -5 the result is -3. It becomes 3, and since -3 cos(u) X
    // equals 3 cos(u) (-X), turning X and Y keeps each point at its u. With both turned, their
    // cross product, the axis, stays as it was.
    offset->m_radius = -offset->m_radius;
    QV_RETURN_IF_FAILED(offset->SetTransform(QvgTransform(
        place.GetLocation(), -place.GetXDirection(), -place.GetYDirection(), &scale)));
  }
  out = offset.Release();
  return kStatusOk;
}

// ---- Points ----------------------------------------------------------------------------------

enum_QvStatus QvgCylinder::AnalyticEvaluatePoint(const QvgVector2d& auv, double, bool,
                                                 QvgVector3d& point) const {
  point.set(m_radius * std::cos(auv.x), m_radius * std::sin(auv.x), auv.y);
  return kStatusOk;
}

enum_QvStatus QvgCylinder::AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool,
                                            bool, bool, double, bool, QvgVector3d* out) const {
  // Each further derivative along u turns the one before by a quarter: (x, y), (-y, x), (-x, -y),
  // (y, -x). Mixed terms, and those along v past the first, are zero on a cylinder; they are not
  // written, so out keeps what it held there.
  const double x = m_radius * std::cos(auv.x);
  const double y = m_radius * std::sin(auv.x);
  out[0].set(x, y, auv.y);
  if (uOrder >= 1) out[QvgDerivatives::Index(1, 0, vOrder)].set(-y, x, 0.0);
  if (vOrder >= 1) out[QvgDerivatives::Index(0, 1, vOrder)].set(0.0, 0.0, 1.0);
  if (uOrder >= 2) out[QvgDerivatives::Index(2, 0, vOrder)].set(-x, -y, 0.0);
  if (uOrder >= 3) out[QvgDerivatives::Index(3, 0, vOrder)].set(y, -x, 0.0);
  return kStatusOk;
}

enum_QvStatus QvgCylinder::AnalyticEvaluateNormal(const QvgVector2d& auv, bool, bool, double, bool,
                                                  QvgVector3d& normal) const {
  // The radius plays no part, so there is a normal even where it is 0 and the derivative along u
  // vanishes.
  normal.set(std::cos(auv.x), std::sin(auv.x), 0.0);
  return kStatusOk;
}

enum_QvStatus QvgCylinder::AnalyticIsSingularity(const QvgVector2d&, double, bool&,
                                                 bool& singular) const {
  singular = false;
  return kStatusOk;
}

// ---- The nearest points ----------------------------------------------------------------------

void QvgCylinder::SolveOnCylinder(double radius, const QvgPeriodicParam1d& mapping,
                                  bool nearestOnly, const QvgVector3d& apoint, double tol,
                                  QvTStructArray<QvgVector2d>& solutions) {
  // A negative radius turns the angle by half a turn; without one any angle will do.
  const double sense = radius < 0.0 ? -1.0 : 1.0;
  // For a radius of -1 and a point at (3, 0) this gives half a turn, and the surface at that angle
  // is indeed at (1, 0).
  const double angle = QvgMath::Atan2(sense * apoint.y, sense * apoint.x);
  const double u = mapping.AnalyticClampValue(angle, /*fromPeriodStart=*/true);
  const double v = apoint.z;
  solutions.Add({u, v});

  // At the seam its other end counts too, kept just inside the turn.
  const double start =
      mapping.AnalyticClampValue(mapping.GetAnalValMin(), /*fromPeriodStart=*/true);
  // Both ends come from the clamped start, so that they can be compared with u, which was clamped
  // the same way.
  const double end = start + mapping.GetAnalPeriod();
  if (radius != 0.0) {
    // An angle times the radius is a length on the surface. The step inside is at most tol / 2 in
    // that measure, so the second answer still counts as the same point. A radius of 0 would
    // divide by zero here and is kept out above.
    const double inside = std::fmin(tol / 2.0 / std::fabs(radius), QvgMath::ZeroTol());
    if (tol > std::fabs((u - start) * radius)) {
      solutions.Add({end - inside, v});
    } else if (tol > std::fabs((u - end) * radius)) {
      solutions.Add({start + inside, v});
    }
  }
  if (!nearestOnly) {
    // The opposite foot goes last: callers find the nearest one at index 0, followed by its twin
    // at the seam if there is one.
    solutions.Add({mapping.AnalyticClampValue(angle + QvgMath::Pi(), /*fromPeriodStart=*/true), v});
  }
}

enum_QvStatus QvgCylinder::AnalyticPointSolve(const QvgDomain&, bool nearestOnly,
                                              const QvgVector3d& apoint, double, double tol, bool,
                                              QvTStructArray<QvgVector2d>& solutions, const double*,
                                              const double*) const {
  // SolveOnCylinder only appends, so earlier answers must go first. The domain is not consulted:
  // feet are given wherever they lie on the endless cylinder.
  solutions.ReSet();
  const QvgPeriodicParam1d* mapping = AngleMapping();
  if (!mapping) return QvReported(kStatusNullPointer);
  SolveOnCylinder(m_radius, *mapping, nearestOnly, apoint, tol, solutions);
  return kStatusOk;
}

const QvgVector2d* QvgCylinder::GetAnalyticTolUV(double tol, QvgVector2d& tolUV,
                                                 const QvgVector2d*) const {
  // A length of tol spans the angle tol / radius, so 0.01 on a radius of 2 is 0.005. Without a
  // radius the angle does not move the point at all.
  tolUV.set(m_radius == 0.0 ? QvgMath::Pi2() : tol / std::fabs(m_radius), tol);
  return &tolUV;
}

enum_QvStatus QvgCylinder::DropPointPerpendicularToAxis(const QvgVector3d& point,
                                                        QvgVector2d& uv) const {
  const QvgPeriodicParam1d* mapping = AngleMapping();
  if (!mapping) return QvReported(kStatusNullPointer);
  QvgVector3d p;
  GetTransform().InvTransformAnalyticPoint(point, p);
  // Angle and height are read straight off the point in the cylinder's frame; its distance from
  // the axis does not matter.
  const double u = mapping->AnalyticClampValue(QvgMath::Atan2(p.y, p.x), /*fromPeriodStart=*/true);
  uv = ConvAnalyticParamToParam({u, p.z}, /*analyticOrder=*/true);
  return kStatusOk;
}

// ---- Extent ----------------------------------------------------------------------------------

enum_QvStatus QvgCylinder::AnalyticBoundingBox(const QvgDomain& adomain,
                                               QvgOrientedBox& box) const {
  box.Destroy();
  // The ends of the range are not enough: from 45 to 135 degrees y peaks at 90 with the full
  // radius, while both ends reach only 0.707 of it. Along v the surface is straight, so there the
  // two ends do.
  for (const double u : QvgExtremeAngles(adomain.Range(0))) {
    for (const double v : {adomain.Min().y, adomain.Max().y}) {
      box.Set({m_radius * std::cos(u), m_radius * std::sin(u), v});
    }
  }
  return kStatusOk;
}

enum_QvStatus QvgCylinder::AnalyticFindDependantLengthParameters(bool& u, bool& v) const {
  // An angle does not grow with the size of the shape, a height does.
  u = false;
  v = true;
  return kStatusOk;
}

enum_QvStatus QvgCylinder::AnalyticScaleCanonique(double factor) {
  SetRadius(m_radius * factor);
  // v = a t + b: the caller stretches t.
  if (QvgParam1d* height = GetParam()->GetVParam(/*analyticOrder=*/true)) {
    // With a factor of 2, v = 3t + 1 has to become v = 6t + 2. Only the 1 is doubled here;
    // doubling the 3 as well would stretch it twice.
    height->GetCoeffB() *= factor;
  }
  return kStatusOk;
}

enum_QvStatus QvgCylinder::AnalyticExtendTo(const QvgDomain&, bool& changed) {
  changed = true;  // it reaches everywhere
  return kStatusOk;
}

// ---- Beyond 12345 ----------------------------------------------------------------------------

enum_QvStatus QvgCylinder::HasQvgInfiniteIntervalOverflowNearLocation(
    const QvgVector3d& point, bool& has, const double* distance) const {
  QvgVector3d p;
  GetTransform().InvTransformAnalyticPoint(point, p);
  // A stretched or shifted parameter can pass the limit while the height itself does not, so both
  // are tested.
  const double height = ConvAnalyticParamToParam({0.0, p.z}, /*analyticOrder=*/false).y;
  const double around = distance ? *distance : 0.0;
  const double scaled = HaveTransform() ? around / GetTransform().GetScale().length() : around;
  const auto reaches = [](double x, double d) {
    // Asked as "not inside", so that a NaN, which fails both comparisons, counts as reaching the
    // limit. With the limit at 12345, a height of 12300 and a distance of 50 reach it.
    return !(x - d > -QvgMath::Infinite() && x + d < QvgMath::Infinite());
  };
  has = reaches(p.z, scaled) || reaches(height, around);
  return kStatusOk;
}

enum_QvStatus QvgCylinder::RemoveQvgInfiniteIntervalOverflowNearLocation(const QvgVector3d& point,
                                                                         QvgVector2d* factor,
                                                                         QvgVector2d* offset) {
  // Only moving the surface is supported; a caller that asks for a factor or offset of the
  // parameters is refused before anything changes.
  if (factor || offset) return kStatusUndefinedFunction;
  bool has = false;
  QV_RETURN_IF_FAILED(HasQvgInfiniteIntervalOverflowNearLocation(point, has, nullptr));
  if (!has) return kStatusOk;
  // Moved along itself, it starts at the height of the point.
  QvgVector3d p, to, from;
  GetTransform().InvTransformAnalyticPoint(point, p);
  GetTransform().TransformAnalyticPoint({0.0, 0.0, p.z}, to);
  GetTransform().TransformAnalyticPoint({0.0, 0.0, 0.0}, from);
  QvgAxis2Placement move;
  // Both points went through the transform, so their difference is a move in the model, along the
  // axis. The endless cylinder covers the same points afterwards, but their v changes: what lay at
  // 20000, the height of the point, is then at 0. Parameters computed earlier no longer fit.
  QV_RETURN_IF_FAILED(move.Translate(to - from));
  return Transform(move, nullptr);
}

// ---- Lines and circles -----------------------------------------------------------------------

enum_QvStatus QvgCylinder::CreateAnalyticIsoParametricCurve(bool isAnalyticU, double value, double,
                                                            QvgCurve*& out) const {
  if (isAnalyticU) {
    QvPtr<QvgLine> line;
    // The line starts at v = 0 and climbs by 1 per unit, so its parameter is v.
    QV_RETURN_IF_FAILED(QvgLine::Create({m_radius * std::cos(value), m_radius * std::sin(value), 0},
                                        {0, 0, 1}, QvOut(line)));
    const QvgDomain whole = AnalyticGetMaxUVDomain();
    // The line's interval is replaced only where it falls short of the surface's greatest range.
    if (whole.IsValid() && !line->GetInterval().IncludesStrict(whole.Range(1), /*strict=*/false)) {
      QV_RETURN_IF_FAILED(line->SetInterval(whole.Range(1)));
    }
    out = line.Release();
    return kStatusOk;
  }
  QvgAxis2Placement place;
  QV_RETURN_IF_FAILED(place.Translate({0, 0, value}));
  QvPtr<QvgCircle> circle;
  // Made in radians, to match the analytic u.
  QV_RETURN_IF_FAILED(QvgCircle::CreateRad(place, m_radius, QvOut(circle)));
  out = circle.Release();
  return kStatusOk;
}
