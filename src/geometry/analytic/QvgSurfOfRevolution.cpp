/*
 * Turns a profile curve about an axis and answers for the resulting surface: points, derivatives,
 * normals, nearest points, boxes, isoparametric curves, B-splines and offsets. Analytic u is the
 * angle in radians and analytic v the profile's own parameter. Evaluation takes a point of the
 * profile, splits it into a part along the axis and a part away from it, and turns the latter.
 * Initialize samples the profile and records whether it lies in the XZ plane of the axis and
 * whether it reaches behind the axis; point solving and offsets rely on this. It therefore has to
 * run again after a change of profile or axis.
 */
#include "geometry/analytic/QvgSurfOfRevolution.h"

#include <cmath>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgExtremeAngles.h"
#include "geometry/core/QvgAngleParam1d.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/intersections/QvgSatOffIntCur.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgApproximate.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgShapeParts.h"
#include "geometry/solvers/QvgLocalPointSolve.h"

// The point at the angle u is along + cos u away + sin u (Z x away): only what stands away from the
// axis turns.
struct QvgSurfOfRevolution::Split {
  // For a point this is its foot on the axis, for a vector just the part parallel to the axis,
  // without a location.
  QvgVector3d along;
  QvgVector3d away;
  QvgVector3d turned;  // `away` by a quarter turn

  QvgVector3d At(double cosU, double sinU) const { return along + Circle(cosU, sinU); }
  QvgVector3d Circle(double cosU, double sinU) const { return cosU * away + sinU * turned; }
  /// The i-th derivative by u.
  QvgVector3d Derivative(int i, double cosU, double sinU) const {
    // `along` doesn't depend on u, so it drops out from the first derivative on. At u = 0 that one
    // is `turned` itself. Orders above 3 would get the third derivative here; AnalyticEvaluate
    // refuses them beforehand.
    switch (i) {
      case 0: return At(cosU, sinU);
      case 1: return Circle(-sinU, cosU);
      case 2: return Circle(-cosU, -sinU);
      default: return Circle(sinU, -cosU);
    }
  }
};

QvgSurfOfRevolution::Split QvgSurfOfRevolution::SplitVector(const QvgVector3d& vector) const {
  const QvgVector3d z = m_axis.GetZDirection();
  // The projection is right only for a z of unit length.
  const QvgVector3d along = vector.dot(z) * z;
  const QvgVector3d away = vector - along;
  // Between vectors * is the cross product. As z is a unit vector square to `away`, the result
  // keeps its length: z = (0, 0, 1) and away = (2, 0, 0) give (0, 2, 0).
  return {along, away, z * away};
}

QvgSurfOfRevolution::Split QvgSurfOfRevolution::SplitPoint(const QvgVector3d& point) const {
  // The axis need not pass through the origin. The split is made relative to its location, which
  // goes back into the part that doesn't turn.
  Split split = SplitVector(point - m_axis.GetLocation());
  split.along += m_axis.GetLocation();
  return split;
}

// ---- Creation --------------------------------------------------------------------------------

namespace {

constexpr int kSamples = 10;

// Where a whole curve is looked at, both ends included.
double stSample(const QvgInterval& interval, int i) {
  // Takes i from 0 to kSamples, which makes 11 places: over [0, 5] they are 0, 0.5, 1 and so on up
  // to 5.
  return interval.Min() + i * (interval.Length() / kSamples);
}

// The way from the axis to the sample that is farthest from it.
enum_QvStatus stFindFarthest(const QvgCurve& profile, const QvgVector3d& axisPoint,
                             const QvgVector3d& z, QvgVector3d& farthest) {
  // Stays zero when all samples lie on the axis. That still returns kStatusOk, so a caller who
  // needs a direction has to check the length, as CreateRad does with normalize.
  farthest = QvgVector3d();
  for (int i = 0; i <= kSamples; ++i) {
    QvgVector3d point;
    QV_RETURN_IF_FAILED(profile.EvaluatePoint(stSample(profile.GetInterval(), i),
                                              QvgMath::TolEvalPt(), /*onExtension=*/false, point));
    const QvgVector3d way = point - axisPoint;
    const QvgVector3d away = way - way.dot(z) * z;
    if (away.lengthSqr() > farthest.lengthSqr()) farthest = away;
  }
  return kStatusOk;
}

}  // namespace

enum_QvStatus QvgSurfOfRevolution::CreateRad(const QvPtr<const QvgCurve>& profile,
                                             const QvgVector3d& axisPoint,
                                             const QvgVector3d& axisDirection, double tolerance,
                                             QvgSurfOfRevolution*& out) {
  // `out` is written only at the very end, so a failure on the way leaves it as it was and the
  // half-made surface is released by its pointer.
  if (!profile) return QvReported(kStatusNullPointer);
  QvgVector3d z = axisDirection;
  QV_RETURN_IF_FAILED(z.normalize());

  QvgVector3d x;
  // X is taken towards the farthest sample because a point close to the axis would give a
  // direction spoilt by rounding. A flat profile then lies in the XZ plane, which is what
  // Initialize tests. A profile on the axis has no such direction and fails here.
  QV_RETURN_IF_FAILED(stFindFarthest(*profile, axisPoint, z, x));
  QV_RETURN_IF_FAILED(x.normalize());

  QvPtr<QvgSurfOfRevolution> surface;
  QV_RETURN_IF_FAILED(QvgGuarded([&] { surface = new QvgSurfOfRevolution; }));
  QV_RETURN_IF_FAILED(surface->m_axis.Init(axisPoint, x, z * x, /*fromZ=*/false));
  surface->m_genCurve = profile;
  surface->m_tolerance = tolerance;
  QvPtr<QvgParam1d> along;
  // The mapping of v follows that of the profile; a profile without one gets a mapping of scale 1
  // and shift 0 over its interval.
  if (profile->GetParam()) {
    QV_RETURN_IF_FAILED(profile->GetParam()->MakeStick(QvOut(along)));
  } else {
    along = new QvgParam1d(profile->GetInterval(), 1.0, 0.0);
  }
  QV_RETURN_IF_FAILED(surface->GetParam()->SetParam(QvgAngleRadParam1d(), *along));
  // Has to come after the axis, the profile and the tolerance are set, since it reads all three.
  QV_RETURN_IF_FAILED(surface->Initialize());
  out = surface.Release();
  return kStatusOk;
}

enum_QvStatus QvgSurfOfRevolution::Create(const QvPtr<const QvgCurve>& profile,
                                          const QvgVector3d& axisPoint,
                                          const QvgVector3d& axisDirection, double tolerance,
                                          QvgSurfOfRevolution*& out) {
  out = nullptr;
  QvPtr<QvgSurfOfRevolution> surface;
  QV_RETURN_IF_FAILED(CreateRad(profile, axisPoint, axisDirection, tolerance, QvOut(surface)));
  // The profile can't be null here, as CreateRad has refused that already.
  const QvgInterval range = profile->GetInterval();
  // Users of this surface give u in degrees: 90 stands for the analytic angle pi / 2. The range of
  // v stays that of the profile.
  QV_RETURN_IF_FAILED(surface->Reparameterize({{0.0, range.Min()}, {360.0, range.Max()}}));
  out = surface.Release();
  return kStatusOk;
}

enum_QvStatus QvgSurfOfRevolution::Initialize() {
  if (!m_genCurve) return QvReported(kStatusNullPointer);
  // The spline was made from the former profile; AnalyticPointSolve makes a new one when it needs
  // it.
  m_nurbSurface = nullptr;
  m_isOnPlane = true;
  m_reachesBehindAxis = false;
  // A tolerance of 0, as files have it, would take rounding for a bend.
  const double tolerance = std::fmax(m_tolerance, QvgMath::TolEvalPt());
  for (int i = 0; i <= kSamples; ++i) {
    QvgVector3d point;
    QV_RETURN_IF_FAILED(m_genCurve->EvaluatePoint(stSample(m_genCurve->GetInterval(), i),
                                                  QvgMath::TolEvalPt(), /*onExtension=*/false,
                                                  point));
    const QvgVector3d way = point - m_axis.GetLocation();
    // The distance from the XZ plane. One sample outside settles the matter, and the search for
    // places behind the axis may stop too, because AnalyticPointSolve asks about those only for a
    // flat profile.
    if (std::fabs(way.dot(m_axis.GetYDirection())) > tolerance) {
      m_isOnPlane = false;
      break;
    }
    // Behind means on the side of negative X. The small margin keeps a profile that merely touches
    // the axis from counting.
    if (way.dot(m_axis.GetXDirection()) < -QvgMath::ZeroTol()) m_reachesBehindAxis = true;
  }
  return kStatusOk;
}

// ---- The profile -----------------------------------------------------------------------------

const QvgCurve* QvgSurfOfRevolution::GetGenCurve() const {
  if (!m_genCurve) {
    QvPtr<QvgCurve> meridian;
    if (!QvFailed(CreateAnalyticIsoParametricCurve(/*isAnalyticU=*/true, 0.0, 0.0,
                                                   QvOut(meridian)))) {
      m_genCurve = meridian;
    }
  }
  return m_genCurve;
}

enum_QvStatus QvgSurfOfRevolution::GetData(QvgCurve*& profile, QvgVector3d& axisPoint,
                                           QvgVector3d& axisDirection) const {
  // GetGenCurve can come back with null, which is a failure here.
  if (!GetGenCurve()) return QvReported(kStatusSevere);
  QV_RETURN_IF_FAILED(m_genCurve->Copy(profile));
  axisPoint = m_axis.GetLocation();
  axisDirection = m_axis.GetZDirection();
  return kStatusOk;
}

enum_QvStatus QvgSurfOfRevolution::DropPointPerpendicularToAxis(const QvgVector3d&,
                                                                QvgVector2d&) const {
  return kStatusSevere;
}

enum_QvStatus QvgSurfOfRevolution::GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const {
  // A surface without a profile has no parts to list, which is no failure.
  if (m_genCurve) parts.Add(m_genCurve);
  return kStatusOk;
}

// ---- Points ----------------------------------------------------------------------------------

enum_QvStatus QvgSurfOfRevolution::AnalyticEvaluatePoint(const QvgVector2d& auv, double tol,
                                                         bool onExtension,
                                                         QvgVector3d& point) const {
  if (!m_genCurve) return kStatusNullPointer;
  QvgVector3d onProfile;
  // v goes to the profile unchanged, and u may be any angle. About the z axis through the origin,
  // a profile point (3, 0, 5) at u = pi / 2 becomes (0, 3, 5).
  QV_RETURN_IF_FAILED(m_genCurve->EvaluatePoint(auv.y, tol, onExtension, onProfile));
  point = SplitPoint(onProfile).At(std::cos(auv.x), std::sin(auv.x));
  return kStatusOk;
}

enum_QvStatus QvgSurfOfRevolution::AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder,
                                                    bool, bool, bool, double tol, bool onExtension,
                                                    QvgVector3d* out) const {
  if (!m_genCurve) return QvReported(kStatusNullPointer);
  constexpr int kMostOrders = 3;
  // The limit matches the size of `profile` and the orders that Split::Derivative knows.
  if (uOrder > kMostOrders || vOrder > kMostOrders) return kStatusSevere;
  QvgVector3d profile[kMostOrders + 1];
  QV_RETURN_IF_FAILED(m_genCurve->Evaluate(auv.y, vOrder, tol, onExtension, profile));
  const double cosU = std::cos(auv.x);
  const double sinU = std::sin(auv.x);
  // The mixed ones are asked for together with the pure ones of the same order.
  const int order = std::min(uOrder, vOrder);
  for (int j = 0; j <= vOrder; ++j) {
    // A turn is linear, so the derivatives by v turn just as the points do. Only the point itself
    // has a location; derivatives are split as vectors, or the axis location would be taken off
    // them.
    const Split split = j == 0 ? SplitPoint(profile[0]) : SplitVector(profile[j]);
    for (int i = 0; i <= uOrder; ++i) {
      // With orders 2 and 2 the mixed derivative (1, 1) is filled in, while (1, 2), (2, 1) and (2,
      // 2) are left out. With orders 1 and 1 not even (1, 1) is. Those places in `out` keep what
      // they held.
      if (i * j != 0 && i + j > order) continue;
      out[QvgDerivatives::Index(i, j, vOrder)] = split.Derivative(i, cosU, sinU);
    }
  }
  return kStatusOk;
}

// Where the profile meets the axis, Su vanishes.  The normal is then what the other tangent leaves
// of the axis direction; which way it points shows a little farther on, towards the far end.
enum_QvStatus QvgSurfOfRevolution::AnalyticEvaluateNormal(const QvgVector2d& auv, bool uSide,
                                                          bool vSide, double tol, bool onExtension,
                                                          QvgVector3d& normal) const {
  QvgVector3d d[QvgDerivatives::Count(1, 1)];
  QV_RETURN_IF_FAILED(AnalyticEvaluate(auv, 1, 1, uSide, vSide, true, tol, onExtension, d));
  QvgVector3d su = d[QvgDerivatives::Index(1, 0, 1)];
  QvgVector3d sv = d[QvgDerivatives::Index(0, 1, 1)];
  // Normalizing fails for a vector without length, which serves here as the test for a vanishing
  // tangent.
  const bool uStands = !QvFailed(su.normalize());
  const bool vStands = uStands && !QvFailed(sv.normalize());
  if (vStands) {
    const QvgVector3d upright = su * sv;
    normal = upright;
    if (!QvFailed(normal.normalize())) return kStatusOk;
  }

  // Takes Su when only Sv vanishes. In the other cases, Su vanishing or both being parallel, Sv is
  // used, and if that has no length either the normal fails.
  const bool alongU = uStands && !vStands;
  QvgVector3d tangent = alongU ? su : sv;
  QV_RETURN_IF_FAILED(tangent.normalize());
  // (t x z) x t equals z - (t . z) t for a unit t, the part of the axis direction square to the
  // tangent. A tangent across the axis gives the axis direction itself; one parallel to the axis
  // leaves nothing, and normalize fails.
  QvgVector3d found = (tangent * m_axis.GetZDirection()) * tangent;
  QV_RETURN_IF_FAILED(found.normalize());

  const QvgParam1d* mapping = alongU ? GetParam()->GetUParam(true) : GetParam()->GetVParam(true);
  if (!mapping) return QvReported(kStatusNullPointer);
  const double at = alongU ? auv.x : auv.y;
  // The mapping's limits are user parameters, turned here into analytic ones by A t + B. A
  // negative A exchanges them: A = -1, B = 0 over [0, 2] gives 0 and -2, hence the min and max
  // below.
  const double ends[] = {mapping->GetCoeffA() * mapping->GetMin() + mapping->GetCoeffB(),
                         mapping->GetCoeffA() * mapping->GetMax() + mapping->GetCoeffB()};
  const QvgInterval range(std::min(ends[0], ends[1]), std::max(ends[0], ends[1]));
  // Going to the farther end keeps the probe within the range. At 0 in [0, 2] it moves up, first
  // by 0.002 and, should that fail, by 0.02; at 2 it moves down.
  const double way = std::fabs(range.Min() - at) > std::fabs(range.Max() - at) ? -1.0 : 1.0;
  for (const double part : {0.001, 0.01}) {
    QvgVector2d beside = auv;
    (alongU ? beside.x : beside.y) += way * part * range.Length();
    QvgVector3d there;
    // Names the base class on purpose: a call of this override could end in the same search again.
    if (QvFailed(QvgSurface::AnalyticEvaluateNormal(beside, uSide, vSide, tol, onExtension,
                                                    there))) {
      continue;
    }
    normal = found.dot(there) < 0.0 ? -found : found;
    return kStatusOk;
  }
  return kStatusSevere;
}

enum_QvStatus QvgSurfOfRevolution::AnalyticIsSingularity(const QvgVector2d& auv, double tol,
                                                         bool& direction, bool& singular) const {
  direction = true;
  singular = false;
  if (!m_genCurve) return QvReported(kStatusNullPointer);
  QvgVector3d point;
  QV_RETURN_IF_FAILED(m_genCurve->EvaluatePoint(auv.y, QvgMath::TolEvalPt(), /*onExtension=*/false,
                                                point));
  // The angle plays no part: at this v the whole circle has the same radius, and it counts as a
  // point once that is below `tol`.
  singular = SplitPoint(point).away.length() < tol;
  return kStatusOk;
}

// ---- The nearest points ----------------------------------------------------------------------

const QvgPeriodicParam1d* QvgSurfOfRevolution::AngleMapping() const {
  // The result can be null, which AnalyticPointSolve tests before it uses the mapping.
  return QvCast<QvgPeriodicParam1d>(GetParam()->GetUParam(/*analyticOrder=*/true));
}

// Turned about the axis into the plane of the profile, the point comes to lie on one of its two
// halves.  On each of them the foot on the profile is one on the surface.
enum_QvStatus QvgSurfOfRevolution::AnalyticPointSolve(
    const QvgDomain& adomain, bool nearestOnly, const QvgVector3d& apoint, double halfTol,
    double tol, bool onExtension, QvTStructArray<QvgVector2d>& solutions, const double* expected,
    const double* maxDistance) const {
  // SolveHalfPlane appends, so the list has to be emptied once, before both halves are tried. Even
  // with `nearestOnly` it can hold several entries, such as one foot for each half or both ends of
  // the seam.
  solutions.ReSet();
  const QvgPeriodicParam1d* mapping = AngleMapping();
  if (!m_genCurve || !mapping) return QvReported(kStatusNullPointer);
  if (!m_isOnPlane) {
    // No turn brings the point into the plane of a profile that has none.
    QV_RETURN_IF_FAILED(QvgPrepareSpline(*this, adomain, m_nurbSurface));
    // The spline is kept in m_nurbSurface for later calls until Initialize drops it.
    return QvgSolveFromSpline(*this, *m_nurbSurface, adomain, nearestOnly, apoint, halfTol,
                              halfTol, onExtension, solutions);
  }
  // A known distance is a length of the model.  It tells which of all feet are wanted; the nearest
  // one is found without.
  const double factor = GetTransform().GetCanonicalLengthFactor();
  const double away = expected ? *expected * factor : 0.0;
  // Without a given distance `tol` itself is the limit. It is a canonical length already and isn't
  // multiplied by the factor.
  const double limit = maxDistance ? *maxDistance * factor : tol;
  const double* const wanted = expected && !nearestOnly ? &away : nullptr;
  for (const bool behindAxis : {false, true}) {
    // Marks where the feet of this half begin, so that the check below looks at the first of them
    // and not at one of the half before.
    const unsigned int first = solutions.GetSize();
    QV_RETURN_IF_FAILED(SolveHalfPlane(behindAxis, *mapping, nearestOnly, apoint, halfTol, tol,
                                       onExtension, solutions, wanted, &limit));
    // The shortcut and the refinement are for extensions only; otherwise both halves are simply
    // tried in turn.
    if (!onExtension || solutions.GetSize() == first) continue;
    // A foot that isn't perpendicular is improved by a local search. A perpendicular one in the
    // front half ends the solve, provided that the profile has no part behind the axis that could
    // give further feet.
    if (!IsUprightAt(solutions[first], apoint, halfTol)) {
      Refine(apoint, halfTol, solutions[first]);
    } else if (!m_reachesBehindAxis) {
      break;
    }
  }
  return kStatusOk;
}

enum_QvStatus QvgSurfOfRevolution::SolveHalfPlane(
    bool behindAxis, const QvgPeriodicParam1d& mapping, bool nearestOnly,
    const QvgVector3d& apoint, double halfTol, double tol, bool onExtension,
    QvTStructArray<QvgVector2d>& solutions, const double* expected,
    const double* maxDistance) const {
  // A turn about the axis changes no distance between point and surface, so a foot on the profile,
  // turned back by the angle, is a foot on the surface. About the z axis, (0, 3, 5) has the angle
  // pi / 2 and comes to (3, 0, 5) in front, or with 3 pi / 2 to (-3, 0, 5) behind.
  const Split split = SplitPoint(apoint);
  // On the axis every angle is as good as another, and atan2 would work on rounding errors, so 0
  // is taken.
  const double distance = split.away.length();
  double angle = distance < QvgMath::ZeroTol()
                     ? 0.0
                     : std::atan2(split.away.dot(m_axis.GetYDirection()),
                                  split.away.dot(m_axis.GetXDirection()));
  if (behindAxis) angle += QvgMath::Pi();
  // Adding pi may leave the period, so the angle is brought back into it.
  angle = mapping.AnalyticClampValue(angle, /*fromPeriodStart=*/false);

  const QvgVector3d inPlane =
      split.along + (behindAxis ? -distance : distance) * m_axis.GetXDirection();
  QvTStructArray<QvgProjPtOnCrv> feet;
  QV_RETURN_IF_FAILED(m_genCurve->ProjectPoint(m_genCurve->GetInterval(), inPlane, nearestOnly,
                                               expected, halfTol, onExtension, feet, maxDistance));
  // At the seam its other end counts too.
  const double start =
      mapping.AnalyticClampValue(mapping.GetAnalValMin(), /*fromPeriodStart=*/true);
  const double end = start + mapping.GetAnalPeriod();
  // An angle times the distance from the axis is a length along the arc, which can be compared
  // with `tol`. A point on the axis has distance 0 and thus counts as being at the start.
  const bool atStart = tol > std::fabs(angle - start) * distance;
  const bool atEnd = !atStart && tol > std::fabs(angle - end) * distance;
  for (const QvgProjPtOnCrv& foot : feet) {
    // Near the seam the angle is set exactly to the end it is close to, and the same foot follows
    // once more at the other end.
    solutions.Add({atStart ? start : atEnd ? end : angle, foot.parameter});
    if (atStart || atEnd) solutions.Add({atStart ? end : start, foot.parameter});
  }
  return kStatusOk;
}

bool QvgSurfOfRevolution::IsUprightAt(const QvgVector2d& auv, const QvgVector3d& apoint,
                                      double tol) const {
  QvgVector3d point, normal;
  // A place that can't be evaluated counts as not perpendicular, which sends the caller to Refine.
  if (QvFailed(AnalyticEvaluatePoint(auv, tol, /*onExtension=*/true, point)) ||
      QvFailed(AnalyticEvaluateNormal(auv, false, false, tol, /*onExtension=*/true, normal))) {
    return false;
  }
  const QvgVector3d way = apoint - point;
  // What is left of the way after its part along the unit normal: for the way (0, 0.003, 5) and
  // the normal (0, 0, 1) that is 0.003.
  return (way - way.dot(normal) * normal).length() < tol;
}

// A search that fails leaves the place as it is.
void QvgSurfOfRevolution::Refine(const QvgVector3d& apoint, double tol, QvgVector2d& auv) const {
  QvgVector3d point, foot;
  // The local search works with points of the model and user parameters, so the point and the
  // start are converted first and the result is converted back.
  GetTransform().TransformAnalyticPoint(apoint, point);
  bool found = false;
  QvgVector2d uv;
  const enum_QvStatus status = QvgLocalPointSolve(
      *this, point, ConvAnalyticParamToParam(auv, /*analyticOrder=*/true), tol, found, uv, foot,
      /*extend=*/true, /*overSeam=*/true);
  if (!QvFailed(status) && found) auv = ConvParamToAnalyticParam(uv, /*analyticOrder=*/true);
}

// ---- Extent ----------------------------------------------------------------------------------

enum_QvStatus QvgSurfOfRevolution::AnalyticBoundingBox(const QvgDomain& adomain,
                                                       QvgOrientedBox& box) const {
  if (!GetGenCurve()) return QvReported(kStatusNullPointer);
  QvgOrientedBox ofProfile;
  // Every point of the profile is a mixture of the corners of this box, and a turn keeps mixtures.
  // A box around the turned corners therefore holds the surface.
  QV_RETURN_IF_FAILED(m_genCurve->GetAOBox(adomain.Range(1), ofProfile));
  QvgVector3d corners[8];
  QV_RETURN_IF_FAILED(ofProfile.GetCorners(corners));

  const QvgVector3d x = m_axis.GetXDirection();
  const QvgVector3d y = m_axis.GetYDirection();
  QvgOrientedBox turned;
  // The axes have to stand before points are added, since the extent is measured along them.
  QV_RETURN_IF_FAILED(turned.SetAxis(x, y, m_axis.GetZDirection()));
  for (const QvgVector3d& corner : corners) {
    // A corner beside the plane of the profile reaches farthest at angles of its own.
    const Split split = SplitPoint(corner);
    const double distance = split.away.length();
    // The corner's own angle from X. One at 30 degrees, with u from 0 to 90, sweeps 30 to 120
    // degrees and so passes its greatest Y at 90, which neither end of the range would show.
    const double from = QvgMath::Atan2(split.away.dot(y), split.away.dot(x));
    const QvgInterval range(adomain.Min().x + from, adomain.Max().x + from);
    for (const double angle : QvgExtremeAngles(range)) {
      turned.Set(split.along + distance * (std::cos(angle) * x + std::sin(angle) * y));
    }
  }
  box = turned;
  return kStatusOk;
}

enum_QvStatus QvgSurfOfRevolution::AnalyticFindDependantLengthParameters(bool& u, bool& v) const {
  // u is an angle, which scaling leaves alone. A B-spline's parameter isn't taken for a length
  // either; AnalyticScaleCanonique builds on this answer.
  u = false;
  v = m_genCurve && !m_genCurve->IsKindOf(kTypeGeomBSplineCurve) &&
      m_genCurve->IsParameterLengthDependant();
  return kStatusOk;
}

enum_QvStatus QvgSurfOfRevolution::CreateAnalyticIsoParametricCurve(bool isAnalyticU, double value,
                                                                    double, QvgCurve*& out) const {
  if (!m_genCurve) return kStatusNullPointer;
  if (isAnalyticU) {
    QvPtr<QvgCurve> meridian;
    QvgAxis2Placement turn;
    // The profile itself is the meridian at u = 0, so a copy of it is turned by `value`, an angle
    // in radians.
    QV_RETURN_IF_FAILED(m_genCurve->Copy(QvOut(meridian)));
    QV_RETURN_IF_FAILED(turn.Rotate(m_axis.GetLocation(), m_axis.GetZDirection(), value));
    QV_RETURN_IF_FAILED(meridian->Transform(turn, nullptr));
    out = meridian.Release();
    return kStatusOk;
  }
  QvgVector3d point;
  QV_RETURN_IF_FAILED(m_genCurve->EvaluatePoint(value, QvgMath::TolEvalPt(), /*onExtension=*/false,
                                                point));
  const Split split = SplitPoint(point);
  QvgVector3d x = split.away;
  // Fails where the profile meets the axis, as the circle there would have no radius.
  QV_RETURN_IF_FAILED(x.normalize());
  QvgAxis2Placement place;
  // X points to the profile's point, so the circle's angle 0 agrees with u = 0 of the surface. The
  // circle is a full one, not cut to the range of u.
  QV_RETURN_IF_FAILED(place.Init(split.along, x, m_axis.GetZDirection(), /*fromZ=*/true));
  QvPtr<QvgCircle> circle;
  QV_RETURN_IF_FAILED(QvgCircle::CreateRad(place, split.away.length(), QvOut(circle)));
  out = circle.Release();
  return kStatusOk;
}

// ---- B-splines -------------------------------------------------------------------------------

enum_QvStatus QvgSurfOfRevolution::MakeAnalyticNurb(const QvgDomain& adomain,
                                                    const QvgApproxParameters& params,
                                                    QvgBSplineSurface*& out,
                                                    double& deviation) const {
  if (!GetGenCurve()) return QvReported(kStatusNullPointer);
  if (!params.NonRational) return kStatusUndefinedFunction;
  // Degree 9 is the lowest maximum accepted.
  if (params.MaxDegree <= 8) return kStatusSevere;
  const QvgInterval u = adomain.Range(0);
  const QvgInterval v = adomain.Range(1);
  double ofProfile = 0.0, ofArcs = 0.0;
  QvPtr<QvgBSplineCurve> profile;
  QvPtr<QvgBSplineSurface> turned;
  QV_RETURN_IF_FAILED(m_genCurve->MakeQvNurb(&v, params, ofProfile, QvOut(profile)));
  // This function takes the swept angle in degrees: a range of pi / 2 becomes 90.
  QV_RETURN_IF_FAILED(QvApproximateSurfOfRevolution(
      profile, m_axis.GetLocation(), m_axis.GetZDirection(), u.Length() * 180.0 / QvgMath::Pi(),
      params, QvOut(turned), ofArcs));
  // It begins at the profile, the surface at u.
  const double start = u.Min() - QvgMath::Pi2() * std::floor(u.Min() / QvgMath::Pi2());
  // `start` has been brought into one turn: -pi / 2 becomes 3 pi / 2. A start at a whole number of
  // turns needs no movement.
  if (std::fabs(start) > QvgMath::ZeroTol()) {
    QvgAxis2Placement turn;
    QV_RETURN_IF_FAILED(turn.Rotate(m_axis.GetLocation(), m_axis.GetZDirection(), start));
    QV_RETURN_IF_FAILED(turned->Transform(turn, nullptr));
  }
  // The spline comes with parameters of its own; it has to answer to the same analytic u and v as
  // this surface.
  QV_RETURN_IF_FAILED(turned->Reparameterize(adomain));
  // The spline departs once for the profile and once for the arcs, and both errors can fall
  // together, so the sum is given.
  deviation = ofProfile + ofArcs;
  out = turned.Release();
  return kStatusOk;
}

enum_QvStatus QvgSurfOfRevolution::ConvertToNurbSubGeometry(const QvgApproxParameters& params,
                                                            double& deviation) {
  if (!m_genCurve) return kStatusOk;
  deviation = 0.0;
  // A type of curve that the parameters allow stays as it is, with a deviation of 0.
  if (params.Keeps(m_genCurve->GetType())) return kStatusOk;
  QvPtr<QvgBSplineCurve> profile;
  QV_RETURN_IF_FAILED(QvgMakeSplineOfPart(*m_genCurve, m_genCurve->GetInterval(), params, deviation,
                                          QvOut(profile)));
  m_genCurve = QvPtr<QvgCurve>(profile);
  // The new profile differs slightly from the old one, so the flags and the kept spline have to be
  // made anew.
  return Initialize();
}

// ---- Changes ---------------------------------------------------------------------------------

// A closed profile whose range passes the place where its parameter starts again arrives in pieces,
// two for each piece in u.  An ellipse takes both as one range.
static bool stJoinRanges(const QvTStructArray<QvgDomain>& adomains, bool isEllipse,
                         QvgInterval& joined) {
  // The limits are compared exactly: pieces that were cut only in u carry the very same range in
  // v.
  const auto isSame = [&](int i, int j) {
    return adomains[i].Range(1).Min() == adomains[j].Range(1).Min() &&
           adomains[i].Range(1).Max() == adomains[j].Range(1).Max();
  };
  const int count = static_cast<int>(adomains.GetSize());
  // The list must not be empty; the caller sees to that.
  joined = adomains[0].Range(1);
  int other = 1;
  while (other < count && isSame(0, other)) ++other;
  // All pieces share one range of v, so it can be used as it is.
  if (other == count) return true;
  // Of four pieces, 0 and 2 have to share one range and 1 and 3 the other, the two alternating.
  const bool isPair = count == 2 || (count == 4 && isSame(0, 2) && isSame(1, 3));
  if (!isEllipse || !isPair) return false;
  // The second piece is laid on behind the first: [4, 6.28] and [0, 1.72] become [4, 8]. This
  // needs the piece before the seam to come first.
  joined = QvgInterval(joined.Min(), joined.Max() + adomains[1].Range(1).Length());
  return true;
}

enum_QvStatus QvgSurfOfRevolution::AnalyticTrimSubGeometryWithDomain(
    const QvTStructArray<QvgDomain>& adomains) {
  if (!m_genCurve || adomains.GetSize() == 0) return kStatusOk;
  QvgInterval range;
  if (!stJoinRanges(adomains, m_genCurve->IsKindOf(kTypeGeomEllipse), range)) {
    return QvReported(kStatusSevere);
  }
  // Only v reaches the profile, since cutting u leaves the curve as it is.
  QV_RETURN_IF_FAILED(QvgChangePart(m_genCurve, [&](QvgCurve& own) { return own.Trim(range); }));
  return Initialize();
}

enum_QvStatus QvgSurfOfRevolution::CreateOffset(const double& distance, QvgSurface*& out) const {
  // The offset is made by moving the profile within its plane, so one that doesn't lie in the XZ
  // plane is refused.
  if (!m_isOnPlane) return kStatusSevere;
  if (!m_genCurve) return kStatusUndefinedFunction;
  // The profile moves within its plane, to the side that the surface's normal points to.  Behind
  // the axis, seen along X, that is the other one.
  double canonical = QvgOffsetOfShape(*this, distance);
  QvgVector3d away;
  // The farthest sample tells on which side of the axis the profile lies; one near the axis would
  // say little.
  QV_RETURN_IF_FAILED(
      stFindFarthest(*m_genCurve, m_axis.GetLocation(), m_axis.GetZDirection(), away));
  if (away.dot(m_axis.GetXDirection()) < 0.0) canonical = -canonical;
  QvgBoundingBox box;
  QV_RETURN_IF_FAILED(m_genCurve->GetAABox(m_genCurve->GetInterval(), box));
  // The tolerance follows the size: a diagonal of 9 and a distance of 1 allow 0.01.
  const double tolerance = 0.001 * (box.Diagonal().length() + std::fabs(canonical));
  QvPtr<QvgSatOffIntCur> profile;
  QV_RETURN_IF_FAILED(QvgSatOffIntCur::CreateOffsetCurve(
      m_genCurve, canonical, -m_axis.GetYDirection(), QvOut(profile), &tolerance));
  QvPtr<QvgSurfOfRevolution> offset;
  QV_RETURN_IF_FAILED(QvgGuarded([&] { offset = new QvgSurfOfRevolution(*this); }));
  offset->m_genCurve = profile;
  // The copy still has the flags and the spline of this surface's profile, which don't fit the
  // offset one.
  QV_RETURN_IF_FAILED(offset->Initialize());
  out = offset.Release();
  return kStatusOk;
}

enum_QvStatus QvgSurfOfRevolution::AnalyticExtendTo(const QvgDomain& adomain, bool& changed) {
  changed = false;
  if (!m_genCurve) return QvReported(kStatusNullPointer);
  const QvgInterval range = adomain.Range(1);
  // Only v can ask for more profile. A range that just reaches the ends of the curve is covered
  // already.
  if (m_genCurve->GetInterval().IncludesStrict(range, /*strict=*/false)) return kStatusOk;
  // A profile that closes already reaches everywhere.
  const QvgParam1d* along = m_genCurve->GetParam();
  double period = 0.0;
  if (along && !QvFailed(along->GetPeriod(period)) &&
      QvgMath::IsEqual(along->GetLength(), period)) {
    return kStatusOk;
  }
  QV_RETURN_IF_FAILED(QvgExtendPart(m_genCurve, range, *this));
  // Set only after the profile has grown, so a refusal by QvgExtendPart reports no change.
  changed = true;
  return Initialize();
}

enum_QvStatus QvgSurfOfRevolution::AnalyticScaleCanonique(double factor) {
  if (factor == 1.0) return kStatusOk;
  QV_RETURN_IF_FAILED(QvgScalePartAndParameter(m_genCurve, factor));
  // The profile is scaled about the origin, so the axis has to move the same way or the radii
  // would be wrong. With factor 2 an axis through (1, 0, 0) goes to (2, 0, 0); its directions
  // stay.
  QV_RETURN_IF_FAILED(m_axis.Init(factor * m_axis.GetLocation(), m_axis.GetXDirection(),
                                  m_axis.GetYDirection(), /*fromZ=*/false));
  // With s = A t + B, the caller stretches t where s is a length.
  bool isLength[2] = {false, false};
  QV_RETURN_IF_FAILED(AnalyticFindDependantLengthParameters(isLength[0], isLength[1]));
  // With A = 1 and B = 3, t from 0 to 4 means s from 3 to 7. At factor 2 the caller stretches t to
  // 0 to 8, and B = 6 gives the wanted 6 to 14.
  if (isLength[1]) GetParam()->GetVParam(true)->GetCoeffB() *= factor;
  return Initialize();
}
