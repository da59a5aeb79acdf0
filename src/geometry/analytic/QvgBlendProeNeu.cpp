/*
 * Evaluates, and solves for the nearest points on, a surface swept by ellipses about a centre
 * curve. At each v MakeSection reads the curves and forms D, from the centre C to the point curve,
 * and X = T x D; the surface point is C + cos(u) D + sin(u) X. The other methods get their
 * sections through EvaluateSection and m_lastSection. Point solving starts from the feet on the
 * centre curve, refines them unless the surface is a pipe, and turns to a spline where that is not
 * enough. SetData replaces the curves and drops what was derived from them.
 */
#include "geometry/analytic/QvgBlendProeNeu.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "geometry/analytic/QvgEllipse.h"
#include "geometry/core/QvgAngleParam1d.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgShapeParts.h"

// ---- Creation --------------------------------------------------------------------------------

QvgBlendProeNeu::QvgBlendProeNeu(const QvCstPtr<QvgCurve>& point, const QvCstPtr<QvgCurve>& centre,
                                 const QvCstPtr<QvgCurve>& tangent)
    : m_point(point), m_centre(centre), m_tangent(tangent) {
  // v goes to the curves as their own parameter, so its mapping follows that of the centre curve,
  // while u is an angle in radians. Without a centre, or where no such mapping is found, the
  // parameters keep their defaults.
  QvPtr<QvgParam1d> v;
  if (centre && !QvFailed(QvgMappingLike(*centre, v))) {
    GetParam()->SetParam(QvgAngleRadParam1d(), *v);
  }
}

enum_QvStatus QvgBlendProeNeu::Create(const QvCstPtr<QvgCurve>& point,
                                      const QvCstPtr<QvgCurve>& centre,
                                      const QvCstPtr<QvgCurve>& tangent, QvgBlendProeNeu*& out) {
  // The tangent curve may be null: MakeSection then takes T from the derivative of the centre
  // curve.
  if (!point || !centre) return QvReported(kStatusNullPointer);
  return QvgGuarded([&] { out = new QvgBlendProeNeu(point, centre, tangent); });
}

void QvgBlendProeNeu::SetData(const QvCstPtr<QvgCurve>& point, const QvCstPtr<QvgCurve>& centre,
                              const QvCstPtr<QvgCurve>& tangent) {
  m_point = point;
  m_centre = centre;
  m_tangent = tangent;
  // These three were worked out from the old curves. A remembered kPipe, for instance, would make
  // AnalyticPointSolve skip the refinement that the new curves may need. The mapping of v is not
  // touched here.
  m_approximation = nullptr;
  m_isPipe = kNotKnown;
  m_lastSection.Forget();
}

enum_QvStatus QvgBlendProeNeu::GetData(QvgCurve*& point, QvgCurve*& centre,
                                       QvgCurve*& tangent) const {
  point = centre = tangent = nullptr;
  // The copies stay in smart pointers until all three are made, so a failure hands out nothing and
  // leaks nothing. A curve that is not there comes out as null, with kStatusOk.
  QvPtr<QvgCurve> copies[3];
  const QvCstPtr<QvgCurve>* const held[] = {&m_point, &m_centre, &m_tangent};
  for (int i = 0; i < 3; ++i) {
    if (*held[i] && QvFailed((*held[i])->Copy(QvOut(copies[i])))) return kStatusSevere;
  }
  point = copies[0].Release();
  centre = copies[1].Release();
  tangent = copies[2].Release();
  return kStatusOk;
}

enum_QvStatus QvgBlendProeNeu::GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const {
  for (const QvgCurve* curve : {m_point.Value(), m_centre.Value(), m_tangent.Value()}) {
    // These are the held curves themselves, not copies, and they are added to whatever `parts`
    // already contains.
    if (curve) parts.Add(curve);
  }
  return kStatusOk;
}

// ---- Points ----------------------------------------------------------------------------------

enum_QvStatus QvgBlendProeNeu::EvaluateSection(double v, int order, bool side, double tol,
                                               bool onExtension, Section& section) const {
  // The key has to name everything a section depends on. An argument added to MakeSection must
  // join it, or a section made for other settings could be taken for the right one.
  return m_lastSection.Find({v, order, tol, onExtension, side}, section, [&] {
    return MakeSection(v, order, side, tol, onExtension, section);
  });
}

enum_QvStatus QvgBlendProeNeu::MakeSection(double v, int order, bool side, double tol,
                                           bool onExtension, Section& section) const {
  if (!IsComplete()) return QvReported(kStatusNullPointer);
  // The centre has room for one derivative more than the point curve, for the case without a
  // tangent curve.
  QvgVector3d point[kMostOrders + 1], centre[kMostOrders + 2];
  QV_RETURN_IF_FAILED(m_point->Evaluate(v, order, tol, onExtension, point, side));
  // Without a tangent curve T is the direction of C', so each derivative of T needs one more of C:
  // order 2 reads up to C'''.
  QV_RETURN_IF_FAILED(
      m_centre->Evaluate(v, m_tangent ? order : order + 1, tol, onExtension, centre, side));
  QvgVector3d* const t = section.tangent;
  if (m_tangent) {
    QV_RETURN_IF_FAILED(m_tangent->Evaluate(v, order, tol, onExtension, t, side));
  } else {
    t[0] = centre[1];
    // A centre that stands still has no direction. Order 0 goes on all the same, but the
    // derivatives of T cannot be formed without one, so higher orders fail.
    const enum_QvStatus status = t[0].normalize();
    if (order > 0) QV_RETURN_IF_FAILED(status);
    if (order >= 1) t[1] = centre[1].NormalizedDerivative(centre[2]);
    if (order >= 2) t[2] = centre[1].NormalizedDerivative2(centre[2], centre[3]);
  }
  QvgVector3d *const d = section.out, *const x = section.across;
  for (int i = 0; i <= order; ++i) {
    section.centre[i] = centre[i];
    d[i] = point[i] - centre[i];
  }
  // Between vectors * is the cross product, and these lines are its product rule. The order of the
  // factors fixes the way u turns: T = (0, 0, 1) and D = (1, 0, 0) give X = (0, 1, 0), so u runs
  // from D towards X.
  x[0] = t[0] * d[0];
  if (order >= 1) x[1] = t[1] * d[0] + t[0] * d[1];
  if (order >= 2) x[2] = t[2] * d[0] + 2.0 * (t[1] * d[1]) + t[0] * d[2];
  return kStatusOk;
}

enum_QvStatus QvgBlendProeNeu::AnalyticEvaluatePoint(const QvgVector2d& auv, double tol,
                                                     bool onExtension, QvgVector3d& point) const {
  Section section;
  QV_RETURN_IF_FAILED(EvaluateSection(auv.y, 0, /*side=*/true, tol, onExtension, section));
  point = section.centre[0] + section.Away(0, std::cos(auv.x), std::sin(auv.x));
  return kStatusOk;
}

enum_QvStatus QvgBlendProeNeu::AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder,
                                                bool, bool vSide, bool, double tol,
                                                bool onExtension, QvgVector3d* out) const {
  // The place of an entry in `out` depends on the order, and one order serves both directions
  // here, so the two must agree.
  if (uOrder != vOrder || uOrder > kMostOrders) return kStatusInvalidInput;
  Section section;
  QV_RETURN_IF_FAILED(EvaluateSection(auv.y, vOrder, vSide, tol, onExtension, section));
  const double cosU = std::cos(auv.x), sinU = std::sin(auv.x);
  for (int j = 0; j <= vOrder; ++j) {
    out[QvgDerivatives::Index(0, j, vOrder)] = section.centre[j] + section.Away(j, cosU, sinU);
  }
  // Each derivative by u is a quarter turn ahead.
  if (uOrder >= 1) out[QvgDerivatives::Index(1, 0, vOrder)] = section.Away(0, -sinU, cosU);
  // At u = 0 the second derivative by u is Away(0, -1, 0), which is -D, and the mixed one is
  // Away(1, 0, 1), which is X'.
  if (uOrder >= 2) {
    out[QvgDerivatives::Index(2, 0, vOrder)] = section.Away(0, -cosU, -sinU);
    out[QvgDerivatives::Index(1, 1, vOrder)] = section.Away(1, -sinU, cosU);
  }
  return kStatusOk;
}

enum_QvStatus QvgBlendProeNeu::AnalyticEvaluateNormal(const QvgVector2d& auv, bool uSide,
                                                      bool vSide, double tol, bool onExtension,
                                                      QvgVector3d& normal) const {
  QvgVector3d d[QvgDerivatives::Count(1, 1)];
  QV_RETURN_IF_FAILED(AnalyticEvaluate(auv, 1, 1, uSide, vSide, false, tol, onExtension, d));
  QvgVector3d found = d[QvgDerivatives::Index(1, 0, 1)] * d[QvgDerivatives::Index(0, 1, 1)];
  // Where one derivative vanishes or both run the same way, the product has no usable direction,
  // and the section alone has to give the normal.
  if (found.length() > 100.0 * QvgMath::ZeroTol() && !QvFailed(found.normalize())) {
    normal = found;
    return kStatusOk;
  }
  Section section;
  QV_RETURN_IF_FAILED(EvaluateSection(auv.y, 0, vSide, tol, onExtension, section));
  const double cosU = std::cos(auv.x), sinU = std::sin(auv.x);
  // T x S_u lies along the normal but may point inwards, so the last step turns it away from the
  // centre. With T = (0, 0, 1), D = (1, 0, 0) and u = 0, S_u is (0, 1, 0) and the product (-1, 0,
  // 0). Its dot product with D is -1, so the normal becomes (1, 0, 0).
  found = section.tangent[0] * section.Away(0, -sinU, cosU);
  QV_RETURN_IF_FAILED(found.normalize());
  normal = section.Away(0, cosU, sinU).dot(found) < 0.0 ? -found : found;
  return kStatusOk;
}

// ---- The nearest points ----------------------------------------------------------------------

// Whether all sections are circles of one size, square to the way of their centre.  Then the
// nearest point lies on one of those about the centre's feet; otherwise it may lie on any.
bool QvgBlendProeNeu::IsPipe() const {
  constexpr int kSections = 100;
  constexpr double kNear = 1e-6;
  // The answer is kept until SetData resets it. Below, m_centre is used without a check, so
  // callers must have seen IsComplete hold.
  if (m_isPipe != kNotKnown) return m_isPipe == kPipe;
  // Set ahead of the samples, so that every early return leaves the refusal remembered.
  m_isPipe = kNoPipe;
  double radius = 0.0;
  for (int i = 0; i <= kSections; ++i) {
    const double v = m_centre->GetInterval().ParameterAt(double(i) / kSections);
    Section s;
    if (QvFailed(EvaluateSection(v, 1, /*side=*/true, QvgMath::TolEvalPt(),
                                 /*onExtension=*/false, s))) {
      return false;
    }
    if (i == 0) radius = s.out[0].length();
    // Both half axes must match the first section to one part in a million: a radius of 5 allows
    // 4.999995 to 5.000005. |X| falls short of |D| where D leans towards a unit T, which makes the
    // section an ellipse.
    const bool isSame = std::fabs(s.out[0].length() - radius) <= kNear * radius &&
                        std::fabs(s.across[0].length() - radius) <= kNear * radius;
    const double aslant = std::max(std::fabs(s.out[0].dot(s.centre[1])),
                                   std::fabs(s.across[0].dot(s.centre[1])));
    // Divided by the radius and |C'|, the dot product is the cosine of the angle to the centre's
    // way, so this limit does not depend on the size of the model or the speed of the curve.
    if (!isSame || aslant > kNear * radius * s.centre[1].length()) return false;
  }
  m_isPipe = kPipe;
  return true;
}

// Newton's steps to the v whose section lies in one plane with the point Q:
//
//     f(v) = (Q - C) . N = 0,  N = D x X
//
// N is T where D stands square to it.  What leads nowhere leaves v as it is.
double QvgBlendProeNeu::FindSectionThrough(const QvgVector3d& apoint, double v, double tol) const {
  const QvgInterval range = m_centre->GetInterval();
  double t = v;
  for (int i = 0; i < 20; ++i) {
    Section s;
    if (QvFailed(EvaluateSection(t, 1, /*side=*/true, tol, /*onExtension=*/false, s))) return v;
    const QvgVector3d way = apoint - s.centre[0], normal = s.out[0] * s.across[0];
    const double f = way.dot(normal);
    // f / |N| is the distance of the point from the plane of the section, which makes this a test
    // of length. The product form also holds when N is zero, and no division is needed.
    if (std::fabs(f) <= tol * normal.length()) return t;
    // f' = (Q - C) . N' - C' . N, with N' = D' x X + D x X'. For C = (0, 0, v), a fixed N = (0, 0,
    // 1) and a point at height 5, t = 2 gives f = 3 and a slope of -1, so the next t is 2 + 3 = 5.
    const double slope = way.dot(s.out[1] * s.across[0] + s.out[0] * s.across[1]) -
                         s.centre[1].dot(normal);
    double next = t - f / slope;
    // A slope of zero ends here, as the division then gives no finite number.
    if (!std::isfinite(next)) return v;
    // A closed centre curve goes round: on 0..360 a step to 370 comes back as 10, and one to -10
    // as 350. An open one stops at its nearer end.
    if (!range.IsPointIn(next, /*strict=*/false)) {
      next = m_centre->IsPeriodic()
                 ? next - range.Length() * std::floor((next - range.Min()) / range.Length())
                 : range.ClosestPoint(next);
      // Already at that end and still pushed outwards: further steps would repeat this one, so the
      // end is the answer.
      if (next == t) return t;
    }
    t = next;
  }
  return v;
}

enum_QvStatus QvgBlendProeNeu::SolveInSection(const Section& section, bool nearestOnly,
                                              const QvgVector3d& apoint, double tol,
                                              QvTArray<double>& angles) const {
  const QvgVector3d d = section.out[0], x = section.across[0];
  const double radius = d.length();
  // X is zero where D is, or where D runs along T. In the second case the section shrinks to the
  // segment from C - D to C + D, whose ends lie at the angles pi and 0.
  if (std::min(radius, x.length()) < QvgMath::ZeroTol()) {  // a point or a segment
    for (const double angle : {0.0, QvgMath::Pi()}) angles.Add(angle);
    return kStatusOk;
  }
  // X is square to D by its making, so the two serve as the axes of an ellipse. With D along the
  // first, its parameter is u itself, and the feet need no conversion.
  const QvgEllipse ellipse(section.centre[0], d / radius, x / x.length(), {0.0, QvgMath::Pi2()},
                           radius, x.length(), 3);
  QvTStructArray<QvgProjPtOnCrv> feet;
  QV_RETURN_IF_FAILED(ellipse.ProjectPoint(ellipse.GetInterval(), apoint, nearestOnly, nullptr,
                                           tol, /*onExtension=*/false, feet));
  for (const QvgProjPtOnCrv& foot : feet) angles.Add(foot.parameter);
  return kStatusOk;
}

// At the seam its other end counts too.
void QvgBlendProeNeu::AddWithSeamTwin(const QvgVector2d& foot, double radius, double tol,
                                      QvTStructArray<QvgVector2d>& solutions) const {
  solutions.Add(foot);
  // Only a periodic u has a seam; otherwise the foot stays the single solution.
  const auto* mapping = QvCast<QvgPeriodicParam1d>(GetParam()->GetUParam(/*analyticOrder=*/true));
  if (!mapping) return;
  const double near = tol * 180.0 / QvgMath::Pi();
  const double start = mapping->AnalyticClampValue(mapping->GetAnalValMin(),
                                                   /*fromPeriodStart=*/true);
  const double end = start + mapping->GetAnalPeriod();
  const bool isAtStart = near > std::fabs(foot.x - start) * radius;
  if (!isAtStart && !(near > std::fabs(foot.x - end) * radius)) return;
  // The foot just added moves exactly onto its end, and the twin takes the other end at the same
  // v. For a seam at 0 with period p, this leaves one solution at u = 0 and one at u = p.
  solutions[solutions.GetSize() - 1].x = isAtStart ? start : end;
  solutions.Add({isAtStart ? end : start, foot.y});
}

// The feet on the centre curve, all of them: the circle about the nearest one need not be the
// nearest circle.
static enum_QvStatus stFindCentres(const QvgCurve& centre, const QvgVector3d& apoint, double tol,
                                   QvTStructArray<QvgProjPtOnCrv>& feet) {
  const QvgInterval all = centre.GetInterval();
  QvTStructArray<QvgProjPtOnCrv> nearest;
  // Both questions are asked, and the nearest feet are merged into the full list, so that neither
  // answer has to contain the other.
  QV_RETURN_IF_FAILED(centre.ProjectPoint(all, apoint, /*closestOnly=*/true, nullptr, tol,
                                          /*onExtension=*/false, nearest));
  QV_RETURN_IF_FAILED(centre.ProjectPoint(all, apoint, /*closestOnly=*/false, nullptr, tol,
                                          /*onExtension=*/false, feet));
  // A zigzag may have thousands of both.
  const double same = 1e-9 * all.Length();
  std::vector<double> known;
  for (const QvgProjPtOnCrv& foot : feet) known.push_back(foot.parameter);
  std::sort(known.begin(), known.end());
  for (const QvgProjPtOnCrv& foot : nearest) {
    // This finds the first known parameter above foot - same; the foot is new unless that one lies
    // below foot + same. On a range of length 10 `same` is 1e-8, so with 3 known, a nearest foot
    // at 3.000000000001 is left out. Sorting keeps each look-up logarithmic.
    const auto next = std::upper_bound(known.begin(), known.end(), foot.parameter - same);
    if (next == known.end() || !(*next < foot.parameter + same)) feet.Add(foot);
  }
  return kStatusOk;
}

enum_QvStatus QvgBlendProeNeu::AnalyticPointSolve(const QvgDomain& adomain, bool nearestOnly,
                                                  const QvgVector3d& apoint, double halfTol,
                                                  double tol, bool onExtension,
                                                  QvTStructArray<QvgVector2d>& solutions,
                                                  const double*, const double*) const {
  solutions.ReSet();
  if (!IsComplete()) return QvReported(kStatusNullPointer);
  // Must come after the check above, since IsPipe reads the centre curve unchecked.
  const bool isPipe = IsPipe();
  QvTStructArray<QvgProjPtOnCrv> centres;
  QV_RETURN_IF_FAILED(stFindCentres(*m_centre, apoint, halfTol, centres));
  for (const QvgProjPtOnCrv& centre : centres) {
    // In a pipe the plane square to the centre curve at a foot already contains the point.
    // Elsewhere the sections may lean, so v is moved until the plane of its section meets the
    // point.
    const double v = isPipe ? centre.parameter
                            : FindSectionThrough(apoint, centre.parameter, halfTol);
    Section section;
    QvTArray<double> angles;
    QV_RETURN_IF_FAILED(EvaluateSection(v, 0, /*side=*/true, halfTol, onExtension, section));
    QV_RETURN_IF_FAILED(SolveInSection(section, nearestOnly, apoint, halfTol, angles));
    // Each foot on the centre curve adds its own angles, also with nearestOnly, so several
    // solutions may come out. Where the refinement fails or finds nothing, the foot on the section
    // is kept.
    for (const double u : angles) {
      QvgVector2d foot(u, v), refined;
      bool found = false;
      // Where the radius changes, the foot on the circle is none on the surface.
      if (!isPipe && !QvFailed(AnalyticLocalPointSolve(apoint, foot, adomain, halfTol, tol,
                                                       nearestOnly || onExtension, found, refined,
                                                       /*seamCrossing=*/true)) &&
          found) {
        foot = refined;
      }
      AddWithSeamTwin(foot, section.out[0].length(), tol, solutions);
    }
  }
  // A pipe is fully answered by its circles. For other shapes the feet suffice only when the
  // nearest one is wanted and QvgIsFootAt confirms it; a request for all feet goes on to the
  // spline, since some may lie on sections that no centre foot led to.
  if (isPipe || (nearestOnly && QvgIsFootAt(*this, apoint, tol, solutions))) return kStatusOk;
  QV_RETURN_IF_FAILED(QvgPrepareSpline(*this, adomain, m_approximation));
  return QvgSolveFromSpline(*this, *m_approximation, adomain, nearestOnly, apoint, halfTol, tol,
                            onExtension, solutions);
}

// ---- Extent ----------------------------------------------------------------------------------

// No point of a section is farther from its centre than |D|, or |T| |D| where the tangent is longer
// than 1.  A few pieces of v keep that close.
enum_QvStatus QvgBlendProeNeu::AnalyticBoundingBox(const QvgDomain& adomain,
                                                   QvgOrientedBox& box) const {
  constexpr int kPieces = 16;
  if (!IsComplete()) return QvReported(kStatusNullPointer);
  QvgBoundingBox all;
  for (int i = 0; i < kPieces; ++i) {
    const QvgInterval v = {adomain.Range(1).ParameterAt(double(i) / kPieces),
                           adomain.Range(1).ParameterAt(double(i + 1) / kPieces)};
    QvgBoundingBox centres, points, tangents;
    QV_RETURN_IF_FAILED(m_centre->GetAABox(v, centres));
    QV_RETURN_IF_FAILED(m_point->GetAABox(v, points));
    // This never drops below 1, because D itself reaches its full length at u = 0 however short T
    // is. Without a tangent curve T has length 1, and the value stays.
    double longest = 1.0;
    if (m_tangent) {
      QV_RETURN_IF_FAILED(m_tangent->GetAABox(v, tangents));
      longest = std::max(longest, tangents.MaximumDistanceTo(QvgVector3d()));
    }
    // The greatest distance between the two boxes bounds |D|: 2, with tangents up to 1.5 long,
    // gives a margin of 3. It grows with the length of a piece, which is why v is split: a
    // straight centre of length 100 with radius 1 would get a margin of about 100 in one piece,
    // but about 6.3 in sixteen.
    centres.Enlarge(longest * centres.MaximumDistanceTo(points));
    all.Union(centres);
  }
  // Emptied first, so that nothing the caller had in the box widens the result.
  box.Destroy();
  box.Set(all.Min());
  box.Set(all.Max());
  return kStatusOk;
}

// ---- Changes ---------------------------------------------------------------------------------

enum_QvStatus QvgBlendProeNeu::AnalyticExtendTo(const QvgDomain& adomain, bool& changed) {
  changed = false;
  if (!IsComplete()) return QvReported(kStatusNullPointer);
  const QvgInterval v = adomain.Range(1);
  if (adomain.Range(0).Length() > 360.0) return kStatusInvalidInput;
  if (m_centre->GetInterval().IncludesStrict(v, /*strict=*/false)) return kStatusOk;
  // The work is done on local pointers, and SetData takes them over only when every part has
  // succeeded, so a failure leaves the surface with its old curves. All parts are extended over
  // the same v, because a section reads them at one parameter.
  QvCstPtr<QvgCurve> point = m_point, centre = m_centre, tangent = m_tangent;
  QV_RETURN_IF_FAILED(QvgExtendPart(centre, v, *this));
  QV_RETURN_IF_FAILED(QvgExtendPart(point, v, *this));
  if (tangent) QV_RETURN_IF_FAILED(QvgExtendPart(tangent, v, *this));
  SetData(point, centre, tangent);
  changed = true;
  return kStatusOk;
}

enum_QvStatus QvgBlendProeNeu::AnalyticScaleCanonique(double factor) {
  // The tangent curve keeps its size. X = T x D already grows with D: a factor of 2 doubles both D
  // and X, while a scaled T would make X four times as long and turn circles into ellipses.
  QvCstPtr<QvgCurve> point = m_point, centre = m_centre;
  QV_RETURN_IF_FAILED(QvgScalePart(point, factor));
  QV_RETURN_IF_FAILED(QvgScalePart(centre, factor));
  SetData(point, centre, m_tangent);
  return kStatusOk;
}
