/*
 * Sweeps a profile curve C along a unit direction d, so that a point is C(u) + v d and v is a
 * length. Points, boxes, splines and changes are asked of the profile and completed with the
 * direction. Nearest points are found in a plane across d, on the profile itself or on its shadow
 * there, and the height v follows from the foot. What this needs is kept in m_prepared, which
 * PrepareProfile fills at the first search. Each method that changes the profile or the direction
 * has to reset it, or later searches would use the old shape.
 */
#include "geometry/analytic/QvgSurfOfExtrusion.h"

#include <algorithm>
#include <cmath>

#include "geometry/analytic/QvgLine.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgGuarded.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/core/QvgPeriodicParam1d.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/shape/QvgShapeParts.h"

// The highest derivative that a profile is asked for.
constexpr int kMaxOrderInU = 3;

// ---- Creation --------------------------------------------------------------------------------

QvgSurfOfExtrusion::QvgSurfOfExtrusion(const QvCstPtr<QvgCurve>& profile,
                                       const QvgVector3d& direction)
    : m_direction(direction), m_profile(profile) {
  QvPtr<QvgParam1d> u;
  // Without a profile or its mapping the surface is left without parameters, and the direction
  // keeps its length.
  if (!profile || QvFailed(QvgMappingLike(*profile, u))) return;
  const QvgInterval endless(-QvgMath::Infinite(), QvgMath::Infinite());
  // The length given becomes the factor of v, so that v = 1 reaches the end of the given vector:
  // for (0, 0, 5) it maps to the height 5 along (0, 0, 1). It has to be read before the direction
  // is normalized.
  GetParam()->SetParam(*u, QvgParam1d(endless, direction.length(), 0.0));
  m_direction.normalize();
}

enum_QvStatus QvgSurfOfExtrusion::Create(const QvCstPtr<QvgCurve>& profile,
                                         const QvgVector3d& direction, QvgSurfOfExtrusion*& out) {
  // This copy only serves to find a direction without length. The constructor, which cannot report
  // a failure, gets the original, because its length scales v.
  QvgVector3d unit = direction;
  if (!profile) return QvReported(kStatusNullPointer);
  if (QvFailed(unit.normalize())) return QvReported(kStatusInvalidInput);
  return QvgGuarded([&] { out = new QvgSurfOfExtrusion(profile, direction); });
}

// The mapping of u is not adapted to the new profile; ConvertToNurbSubGeometry does that itself
// where it is needed.
void QvgSurfOfExtrusion::SetGenCurve(const QvCstPtr<QvgCurve>& profile) {
  m_profile = profile;
  m_prepared = Prepared();
}

// Unlike in the constructor, the length of the vector is dropped and does not reach the mapping of
// v.
void QvgSurfOfExtrusion::SetVectSweep(const QvgVector3d& direction) {
  m_direction = direction;
  m_direction.normalize();
  m_prepared = Prepared();
}

enum_QvStatus QvgSurfOfExtrusion::GetData(QvgCurve*& profile, QvgVector3d& direction) const {
  profile = nullptr;
  direction = m_direction;
  // The caller owns the copy. A missing profile is no failure here: the answer is a null pointer
  // and kStatusOk.
  return m_profile ? QvReported(m_profile->Copy(profile)) : kStatusOk;
}

enum_QvStatus QvgSurfOfExtrusion::GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const {
  if (m_profile) parts.Add(m_profile);
  return kStatusOk;
}

// ---- Points ----------------------------------------------------------------------------------

enum_QvStatus QvgSurfOfExtrusion::AnalyticEvaluatePoint(const QvgVector2d& auv, double tol,
                                                        bool onExtension,
                                                        QvgVector3d& point) const {
  if (!m_profile) return QvReported(kStatusNullPointer);
  QvgVector3d start;
  QV_RETURN_IF_FAILED(m_profile->EvaluatePoint(auv.x, tol, onExtension, start));
  // The profile may use the whole tolerance, as the straight part adds no approximation of its
  // own.
  point = start + auv.y * m_direction;
  return kStatusOk;
}

enum_QvStatus QvgSurfOfExtrusion::AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder,
                                                   bool uSide, bool, bool, double tol,
                                                   bool onExtension, QvgVector3d* out) const {
  if (uOrder > kMaxOrderInU) return QvReported(kStatusInvalidInput);
  if (!m_profile) return QvReported(kStatusNullPointer);
  QvgVector3d profile[kMaxOrderInU + 1];
  QV_RETURN_IF_FAILED(m_profile->Evaluate(auv.x, uOrder, tol, onExtension, profile, uSide));
  // Mixed derivatives and those beyond the first in v are really 0, so out needs no preparation by
  // the caller and vOrder has no upper limit.
  std::fill_n(out, QvgDerivatives::Count(uOrder, vOrder), QvgVector3d());
  for (int i = 0; i <= uOrder; ++i) out[QvgDerivatives::Index(i, 0, vOrder)] = profile[i];
  out[0] += auv.y * m_direction;
  if (vOrder >= 1) out[QvgDerivatives::Index(0, 1, vOrder)] = m_direction;
  return kStatusOk;
}

enum_QvStatus QvgSurfOfExtrusion::AnalyticIsSingularity(const QvgVector2d&, double, bool&,
                                                        bool& singular) const {
  // The direction is not written and keeps the caller's value.
  singular = false;
  return m_profile ? kStatusOk : QvReported(kStatusNullPointer);
}

enum_QvStatus QvgSurfOfExtrusion::AnalyticBoundingBox(const QvgDomain& adomain,
                                                      QvgOrientedBox& box) const {
  if (!m_profile) return QvReported(kStatusNullPointer);
  QvgOrientedBox profileBox;
  QV_RETURN_IF_FAILED(m_profile->GetAOBox(adomain.Range(0), profileBox));
  QvgVector3d axes[3];
  QvgInterval ranges[3];
  profileBox.Axis(axes[0], axes[1], axes[2]);
  profileBox.Intervals(ranges[0], ranges[1], ranges[2]);
  for (int i = 0; i < 3; ++i) {
    // The sweep moves the profile's box by v * step along this axis. The step may be negative,
    // hence the min and max: with step -1 and v from 2 to 5, a range from 0 to 1 becomes -5 to -1.
    const double step = m_direction.dot(axes[i]);
    const double a = adomain.Min().y * step, b = adomain.Max().y * step;
    ranges[i].Init(ranges[i].Min() + std::min(a, b), ranges[i].Max() + std::max(a, b));
  }
  QV_RETURN_IF_FAILED(box.SetAxis(axes[0], axes[1], axes[2]));
  return box.SetIntervals(ranges[0], ranges[1], ranges[2]);
}

// ---- The nearest points ----------------------------------------------------------------------

// Seen along the direction d, the surface is a curve: the profile itself when that lies across d,
// otherwise its shadow.  The foot of P is where the foot of P's shadow is, at the height
//
//     v = (P - C(u)) . d

enum_QvStatus QvgSurfOfExtrusion::PrepareProfile() const {
  if (m_prepared.isKnown) return kStatusOk;
  // Filled locally and stored at the end, so that after a failure nothing counts as known and the
  // next search tries again.
  Prepared prepared;
  QV_RETURN_IF_FAILED(m_profile->EvaluatePoint(m_profile->GetInterval().ParameterAt(0.5),
                                               QvgMath::TolEvalPt(), /*onExtension=*/false,
                                               prepared.middle));
  // The plane through the middle point is the one in which feet are searched. A profile within the
  // tolerance of it needs no shadow.
  QV_RETURN_IF_FAILED(m_profile->IsOnPlane(prepared.middle, m_direction, 2.0 * QvgMath::TolEvalPt(),
                                           prepared.isAcross));
  if (!prepared.isAcross) QV_RETURN_IF_FAILED(MakeShadow(prepared));
  prepared.isKnown = true;
  m_prepared = prepared;
  return kStatusOk;
}

enum_QvStatus QvgSurfOfExtrusion::MakeShadow(Prepared& prepared) const {
  QvPtr<QvgBSplineCurve> made;
  // A profile that is a B-spline already is projected as it is, and the parameters of the feet
  // need no correction. For other kinds isExact turns false, and SolveOnProfile sends each foot
  // through FindFootNear.
  const auto* spline = QvCast<QvgBSplineCurve>(m_profile.Value());
  if (!spline) {
    QvgApproxParameters settings;
    QV_RETURN_IF_FAILED(QvgSettingsForStarts(*this, settings));
    // The exact B-splines of conics run with another speed, and would tell another u.
    QV_RETURN_IF_FAILED(m_profile->Approximate(nullptr, settings.Tolerance, QvOut(made)));
    spline = made;
    prepared.isExact = false;
  }
  return QvReported(spline->ProjectOnPlane(prepared.middle, m_direction, QvOut(prepared.shadow)));
}

// The B-spline form lies a little beside the profile.  From its foot, a few of Newton's steps lead
// to that of the profile itself; next to a centre of curvature, where they would lead anywhere, the
// distance hardly depends on u.
double QvgSurfOfExtrusion::FindFootNear(double u, const QvgVector3d& apoint, double tol) const {
  const QvgInterval range = m_profile->GetInterval();
  const bool isPeriodic = m_profile->GetParam() && m_profile->GetParam()->IsPeriodic();
  // How far the steps may lead from the start, a hundredth of the range: 0.1 for a range from 0 to
  // 10.
  const double farthest = range.Length() / 100.0;
  double x = u;
  for (int i = 0; i < 10; ++i) {
    QvgVector3d c[3];
    if (QvFailed(m_profile->Evaluate(x, /*order=*/2, tol, /*onExtension=*/true, c))) return u;
    const QvgVector3d way = apoint - c[0], flat = way - way.dot(m_direction) * m_direction;
    const QvgVector3d tangent = c[1] - c[1].dot(m_direction) * m_direction;
    // Newton's step for the zero of flat . C'(u). The second derivative needs no flattening, as
    // flat has no part along the direction. For C(u) = (2u, 0, 0), the point (6.02, 1, 0) and u =
    // 3 it is 0.02 * 2 / 4 = 0.01, which leads straight to the foot at 3.01.
    const double step = flat.dot(tangent) / (tangent.lengthSqr() - flat.dot(c[2]));
    // Written with a negation so that a NaN, as from 0 / 0, also ends here and gives back the
    // start.
    if (!(std::fabs(x + step - u) < farthest)) return u;
    // A periodic profile may be followed past its ends; on others the foot stays within the range.
    x = isPeriodic ? x + step : range.ClosestPoint(x + step);
    // The step times the speed is about the length moved in space, which can be compared with the
    // tolerance.
    if (std::fabs(step) * c[1].length() < tol) break;
  }
  return x;
}

// Reads m_prepared, so PrepareProfile must have succeeded before. With the direction (0, 0, 1), a
// profile point at the height 1 and apoint at 4, v is 3.
enum_QvStatus QvgSurfOfExtrusion::AddAt(double u, const QvgVector3d& apoint, double tol,
                                        QvTStructArray<QvgVector2d>& solutions) const {
  QvgVector3d start = m_prepared.middle;  // as high as any other point of a profile across d
  if (!m_prepared.isAcross) {
    QV_RETURN_IF_FAILED(m_profile->EvaluatePoint(u, tol, /*onExtension=*/true, start));
  }
  solutions.Add({u, (apoint - start).dot(m_direction)});
  return kStatusOk;
}

enum_QvStatus QvgSurfOfExtrusion::SolveOnProfile(const QvgDomain& adomain, bool nearestOnly,
                                                 const QvgVector3d& apoint, double tol,
                                                 bool onExtension,
                                                 QvTStructArray<QvgVector2d>& solutions) const {
  const QvgCurve& shadow = m_prepared.isAcross ? *m_profile : *m_prepared.shadow;
  // On the whole curve, feet may also turn up outside the range of adomain, and they are not
  // removed here.
  const bool isWhole = nearestOnly || onExtension || !m_prepared.isAcross;
  const QvgInterval range = isWhole ? shadow.GetInterval() : adomain.Range(0);
  const double height = (apoint - m_prepared.middle).dot(m_direction);
  QvTStructArray<QvgProjPtOnCrv> feet;
  // The point is first moved along the direction into the plane of the shadow, so that only
  // distances across the direction count. With the middle at the height 1 and apoint at 4, it goes
  // down by 3.
  QV_RETURN_IF_FAILED(shadow.ProjectPoint(range, apoint - height * m_direction, nearestOnly,
                                          nullptr, tol, onExtension, feet, nullptr));
  for (const QvgProjPtOnCrv& foot : feet) {
    const double u =
        m_prepared.isExact ? foot.parameter : FindFootNear(foot.parameter, apoint, tol);
    QV_RETURN_IF_FAILED(AddAt(u, apoint, tol, solutions));
  }
  return kStatusOk;
}

enum_QvStatus QvgSurfOfExtrusion::AnalyticPointSolve(const QvgDomain& adomain, bool nearestOnly,
                                                     const QvgVector3d& apoint, double halfTol,
                                                     double, bool onExtension,
                                                     QvTStructArray<QvgVector2d>& solutions,
                                                     const double*, const double*) const {
  solutions.ReSet();
  if (!m_profile) return QvReported(kStatusNullPointer);
  // Without a direction there is neither a plane to search in nor a height to measure.
  if (m_direction == QvgVector3d()) return QvReported(kStatusSevere);
  // Comes first, as SolveOnProfile and AddAt both read what it stores.
  QV_RETURN_IF_FAILED(PrepareProfile());
  QV_RETURN_IF_FAILED(
      SolveOnProfile(adomain, nearestOnly, apoint, halfTol, onExtension, solutions));
  // When all feet are wanted, or the surface may be left at its ends, the face's limits do not
  // matter.
  if (!nearestOnly || onExtension) return kStatusOk;

  // The nearest foot on all the surface may lie outside the face, and a farther one inside: then it
  // is the nearest of all feet and of the face's ends.
  QvTStructArray<QvgDomain> domains;
  QvgDomain whole;
  bool isSplit = false;
  QV_RETURN_IF_FAILED(GetParam()->ConvDomainToAnalyticHull(GetDomain(), whole, isSplit));
  if (isSplit) {
    QV_RETURN_IF_FAILED(GetAnalyticUVDomain(domains));
  } else {
    domains.Add(whole);  // also that of a thread, which has no pieces
  }
  // One foot inside any piece is enough: it is the nearest on the whole surface, and so on the
  // face too.
  for (const QvgVector2d& solution : solutions) {
    for (const QvgDomain& domain : domains) {
      if (domain.IsPointIn(solution, /*strict=*/false)) return kStatusOk;
    }
  }
  // Starts again with all feet and adds both ends of each piece in u. On a face with u from 0 to 1
  // and the nearest foot at 3, a farther foot at 0.4 is listed together with 0 and 1. The list is
  // not sorted by distance.
  solutions.ReSet();
  QV_RETURN_IF_FAILED(
      SolveOnProfile(adomain, /*nearestOnly=*/false, apoint, halfTol, onExtension, solutions));
  for (const QvgDomain& domain : domains) {
    QV_RETURN_IF_FAILED(AddAt(domain.Min().x, apoint, halfTol, solutions));
    QV_RETURN_IF_FAILED(AddAt(domain.Max().x, apoint, halfTol, solutions));
  }
  return kStatusOk;
}

enum_QvStatus QvgSurfOfExtrusion::AnalyticLocalPointSolve(
    const QvgVector3d& apoint, const QvgVector2d& astart, const QvgDomain& adomain, double halfTol,
    double tol, bool onExtension, bool& found, QvgVector2d& result, bool seamCrossing) const {
  if (!m_profile) return QvReported(kStatusNullPointer);
  return AnalyticLocalPointSolveIteratif(apoint, astart, adomain, halfTol, tol, onExtension, found,
                                         result, seamCrossing);
}

enum_QvStatus QvgSurfOfExtrusion::ComputeUVBoxFrom3DBox(const QvgBoundingBox& box,
                                                        QvgBoundingBox& uvBox) const {
  if (!m_profile) return QvReported(kStatusNullPointer);
  const QvgInterval range = m_profile->GetInterval();
  QvgVector3d start, corners[8], profileCorners[8];
  QvgBoundingBox profileBox;
  QV_RETURN_IF_FAILED(m_profile->EvaluatePoint(range.Min(), QvgMath::TolEvalPt(),
                                               /*onExtension=*/false, start));
  QV_RETURN_IF_FAILED(m_profile->GetAABox(range, profileBox));
  QV_RETURN_IF_FAILED(profileBox.GetCorners(profileCorners));
  QV_RETURN_IF_FAILED(box.GetCorners(corners));

  // The heights of the box, and as much more as the profile itself reaches up and down.
  QvgInterval heights, profileHeights;
  for (int i = 0; i < 8; ++i) {
    // The corners come in the model and are taken back to the simple frame, where the profile and
    // the direction are.
    GetTransform().InvTransformAnalyticPoint(corners[i], corners[i]);
    heights.Set((corners[i] - start).dot(m_direction), /*extend=*/true);
    profileHeights.Set((profileCorners[i] - start).dot(m_direction), /*extend=*/true);
  }
  // Heights are measured from the profile's start, but v counts from the profile at each u. If the
  // box spans 2 to 5 and the profile rises by 1, v can be anything from 1 to 5.
  heights.Enlarge(profileHeights.Length());
  // The box does not narrow u: its whole range is taken, and only v follows from the heights.
  QvgVector2d a = ConvAnalyticParamToParam({range.Min(), heights.Min()}, true);
  QvgVector2d b = ConvAnalyticParamToParam({range.Max(), heights.Max()}, true);
  // Where a closed profile starts again tells nothing of a part of it.
  const QvgParam1d* const along = GetParam()->GetUParam(true);
  if (along && along->IsPeriodic()) {
    // The converted points have their coordinates in the surface's order, so with swapped
    // parameters the profile's one is the second.
    const int u = IsSwapUV() ? 1 : 0;
    a[u] = along->GetMin();
    b[u] = along->GetMax();
  }
  QvgDomain domain;
  domain.Set(a, /*extend=*/false);
  // Grows the domain from a to b, whichever of them is larger in each coordinate.
  domain.Set(b, /*extend=*/true);
  domain.Intersection(GetDomain());
  return uvBox.Init(QvgVector3d(domain.Min()), QvgVector3d(domain.Max()));
}

// ---- New geometry ----------------------------------------------------------------------------

enum_QvStatus QvgSurfOfExtrusion::CreateAnalyticIsoParametricCurve(bool isAnalyticU, double value,
                                                                   double, QvgCurve*& out) const {
  if (!m_profile) return QvReported(kStatusNullPointer);
  if (isAnalyticU) {
    QvgVector3d start;
    QV_RETURN_IF_FAILED(
        m_profile->EvaluatePoint(value, QvgMath::TolEvalPt(), /*onExtension=*/false, start));
    // The line starts on the profile, where v is 0.
    QvPtr<QvgLine> line;
    QV_RETURN_IF_FAILED(QvgLine::Create(start, m_direction, QvOut(line)));
    out = line.Release();
    return kStatusOk;
  }
  QvPtr<QvgCurve> moved;
  QvgAxis2Placement place;
  QV_RETURN_IF_FAILED(m_profile->Copy(QvOut(moved)));
  // With v held, the curve is the profile moved by v along the direction. The copy keeps the
  // surface's own profile in place.
  QV_RETURN_IF_FAILED(place.Translate(value * m_direction));
  QV_RETURN_IF_FAILED(moved->Transform(place, nullptr));
  out = moved.Release();
  return kStatusOk;
}

enum_QvStatus QvgSurfOfExtrusion::MakeAnalyticNurb(const QvgDomain& adomain,
                                                   const QvgApproxParameters& params,
                                                   QvgBSplineSurface*& out,
                                                   double& deviation) const {
  if (!m_profile) return QvReported(kStatusNullPointer);
  const QvgInterval range = adomain.Range(0);
  QvPtr<QvgBSplineCurve> profile;
  // The profile gets the full tolerance and its deviation is that of the surface, since a straight
  // sweep is exact in a B-spline.
  QV_RETURN_IF_FAILED(m_profile->MakeQvNurb(&range, params, deviation, QvOut(profile)));
  return QvReported(
      QvgBSplineSurface::CreateExtrudeSurface(profile, m_direction, adomain.Range(1), out));
}

// ---- Changes ---------------------------------------------------------------------------------

enum_QvStatus QvgSurfOfExtrusion::ConvertToNurbSubGeometry(const QvgApproxParameters& params,
                                                           double& deviation) {
  deviation = 0.0;
  if (!m_profile) return QvReported(kStatusNullPointer);
  // Kinds that the parameters allow to stay are not converted, and the deviation is 0.
  if (params.Keeps(m_profile->GetType())) return kStatusOk;
  const QvgInterval range = AnalyticGetMaxUVDomain().Range(0);
  QvPtr<QvgBSplineCurve> profile;
  QV_RETURN_IF_FAILED(QvgMakeSplineOfPart(*m_profile, range, params, deviation, QvOut(profile)));
  SetGenCurve(QvPtr<QvgCurve>(profile));

  // A B-spline of less than a period has no more of it.
  const QvgPeriodicParam1d* u = QvCast<QvgPeriodicParam1d>(GetParam()->GetUParam(true));
  if (!u || u->GetAnalPeriod() - QvgMath::ZeroTol() <= range.Length()) return kStatusOk;
  const double middle = u->GetCoeffA() * u->GetInterval().Mid() + u->GetCoeffB();
  // The spline exists over one range only, so the mapping must lead there without help from the
  // period. If t from 0 to 1 maps to itself but the range is 2π to 2π + 1, this gives one turn,
  // and the new offset 2π sends t = 0 to the start of the spline.
  const double turns = std::round((range.Mid() - middle) / u->GetAnalPeriod());
  const QvgParam1d plain(u->GetInterval(), u->GetCoeffA(),
                         u->GetCoeffB() + turns * u->GetAnalPeriod());
  const QvgParam1d& v = *GetParam()->GetVParam(true);
  return IsSwapUV() ? GetParam()->SetParam(v, plain) : GetParam()->SetParam(plain, v);
}

enum_QvStatus QvgSurfOfExtrusion::AnalyticFindDependantLengthParameters(bool& u, bool& v) const {
  // v is a length because the direction is a unit vector. u is one only if the profile says so,
  // and for a B-spline it never counts as one.
  v = true;
  u = m_profile && !m_profile->IsKindOf(kTypeGeomBSplineCurve) &&
      m_profile->IsParameterLengthDependant();
  return kStatusOk;
}

enum_QvStatus QvgSurfOfExtrusion::AnalyticScaleCanonique(double factor) {
  if (factor == 1.0) return kStatusOk;
  QV_RETURN_IF_FAILED(QvgScalePartAndParameter(m_profile, factor));
  m_prepared = Prepared();

  // With s = A t + B, the caller stretches t where s is a length.
  bool isLength[2] = {false, false};
  QV_RETURN_IF_FAILED(AnalyticFindDependantLengthParameters(isLength[0], isLength[1]));
  // Both sides must grow alike. With A = 1, B = 2 and the factor 3, t = 4 gave s = 6; afterwards t
  // = 12 has to give 18, which needs B = 6.
  if (isLength[0]) GetParam()->GetUParam(true)->GetCoeffB() *= factor;
  if (isLength[1]) GetParam()->GetVParam(true)->GetCoeffB() *= factor;
  return kStatusOk;
}

enum_QvStatus QvgSurfOfExtrusion::AnalyticTrimSubGeometryWithDomain(
    const QvTStructArray<QvgDomain>& adomains) {
  if (!m_profile) return QvReported(kStatusNullPointer);
  // One profile can be cut to one range only; separate pieces would need a curve each.
  if (adomains.GetSize() != 1) return QvReported(kStatusSevere);
  QV_RETURN_IF_FAILED(QvgChangePart(
      m_profile, [&](QvgCurve& own) { return own.Trim(adomains[0].Range(0)); }));
  m_prepared = Prepared();
  return kStatusOk;
}

enum_QvStatus QvgSurfOfExtrusion::AnalyticExtendTo(const QvgDomain& adomain, bool& changed) {
  changed = false;
  if (!m_profile) return QvReported(kStatusNullPointer);
  const QvgInterval range = adomain.Range(0);
  if (m_profile->GetInterval().IncludesStrict(range, /*strict=*/false)) return kStatusOk;
  // Read before the profile is replaced, as it is needed again for the answer.
  const bool isPeriodic = m_profile->IsPeriodic();
  QV_RETURN_IF_FAILED(
      isPeriodic ? QvgChangePart(m_profile, [&](QvgCurve& own) { return own.Trim(range); })
                 : QvgExtendPart(m_profile, range, *this));
  changed = !isPeriodic;
  m_prepared = Prepared();
  return kStatusOk;
}
