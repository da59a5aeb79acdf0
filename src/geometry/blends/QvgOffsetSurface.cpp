/*
 * Evaluates a surface at a fixed distance from another one by going along the unit normal of that
 * other surface. The ways to set the base or the distance end in Take, which stores both and has
 * InitializeFastData find the basis: the base itself, or what lies below a chain of offsets, with
 * one summed distance and one joined placement and parameter. Points, derivatives, projections and
 * boxes are then worked out on the basis and brought back. Where the basis runs on through a
 * collapsed side its normal turns round, and remembered flags correct the sign. After a change of
 * the base the fast data are out of date until Take has run again.
 */
#include "geometry/blends/QvgOffsetSurface.h"

#include <algorithm>
#include <cmath>

#include "foundation/QvBudget.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgGuarded.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/shape/QvgShapeParts.h"

// ---- Creation --------------------------------------------------------------------------------

static enum_QvStatus stCheck(const QvgSurface* base, double distance) {
  if (!base) return QvReported(kStatusNullPointer);
  // Zero and negative distances are valid; infinities and NaN are refused before anything is
  // stored.
  return std::isfinite(distance) ? kStatusOk : QvReported(kStatusInvalidInput);
}

enum_QvStatus QvgOffsetSurface::Create(double distance, const QvPtr<const QvgSurface>& base,
                                       QvgOffsetSurface*& out) {
  // A caller sees null for each failure, since the new surface is handed over at the very end.
  out = nullptr;
  QV_RETURN_IF_FAILED(stCheck(base, distance));
  QvPtr<QvgOffsetSurface> surface;
  QV_RETURN_IF_FAILED(QvgGuarded([&] { surface = new QvgOffsetSurface; }));
  // The distance has to be there before the base, because SetBaseSurface passes m_offsetDistance
  // on to Take.
  surface->m_offsetDistance = distance;
  QV_RETURN_IF_FAILED(surface->SetBaseSurface(base));
  out = surface.Release();
  return kStatusOk;
}

enum_QvStatus QvgOffsetSurface::SetData(const QvPtr<const QvgSurface>& base, double distance) {
  QV_RETURN_IF_FAILED(stCheck(base, distance));
  // What the base offers outwards as its parameters is what this surface uses as its analytic
  // ones; hence the outer parameters are read here and matched to the own analytic ones below.
  const QvgParam1d *u = base->GetParam()->GetUParam(false), *v = base->GetParam()->GetVParam(false);
  if (!u || !v) return QvReported(kStatusNullPointer);
  // The work is done on a copy, so a failure in either direction leaves the old parameters in
  // place. Unlike SetBaseSurface, this starts from the parameters the surface already has.
  QvgParam2d param = *GetParam();
  QV_RETURN_IF_FAILED(param.ReconstructLike(/*analyticU=*/true, *u));
  QV_RETURN_IF_FAILED(param.ReconstructLike(/*analyticU=*/false, *v));
  SetParam(param);
  return Take(base, distance);
}

enum_QvStatus QvgOffsetSurface::SetBaseSurface(const QvPtr<const QvgSurface>& base) {
  // The same base again leaves the own parameters alone and just renews the fast data, which may
  // be out of date if the base was changed in place. A null base goes on to the check and is
  // refused there.
  if (base && base.Value() == m_baseSurface.Value()) return Take(m_baseSurface, m_offsetDistance);
  QV_RETURN_IF_FAILED(stCheck(base, m_offsetDistance));
  const QvgParam1d *u = base->GetParam()->GetUParam(false), *v = base->GetParam()->GetVParam(false);
  if (!u || !v) return QvReported(kStatusNullPointer);
  QvPtr<QvgParam1d> ownU, ownV;
  QV_RETURN_IF_FAILED(u->MakeStick(QvOut(ownU)));
  QV_RETURN_IF_FAILED(v->MakeStick(QvOut(ownV)));
  // Fresh parameters replace whatever stretch, swap or reversal this surface had before.
  SetParam(QvgParam2d(*ownU, *ownV));
  return Take(base, m_offsetDistance);
}

enum_QvStatus QvgOffsetSurface::SetOffsetDistance(double distance) {
  // Without a base Take answers 200 and the old distance stays.
  return Take(m_baseSurface, distance);
}

enum_QvStatus QvgOffsetSurface::DuplicateIfNeedBaseSurface(QvgSurface*& out) {
  out = nullptr;
  if (!m_baseSurface) return QvReported(kStatusNullPointer);
  // The fast basis is often the base itself, and then this surface holds it twice. The second hold
  // is let go, so that it doesn't count as another user when a base of its own is asked for.
  if (m_fastBasisSurface.Value() == m_baseSurface.Value()) m_fastBasisSurface = nullptr;
  QvgSurface* const own = MakeQvCstPtrMutable(m_baseSurface);
  // m_baseSurface may now point to a copy. Until this call the fast basis is null or belongs to
  // the old base.
  QV_RETURN_IF_FAILED(Take(m_baseSurface, m_offsetDistance));
  out = own;
  return own ? kStatusOk : QvReported(kStatusNullPointer);
}

enum_QvStatus QvgOffsetSurface::GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const {
  // This is the base as it was set, even where the evaluation goes past it to a deeper basis.
  if (m_baseSurface) parts.Add(m_baseSurface);
  return kStatusOk;
}

// ---- The basis -------------------------------------------------------------------------------

// The parameter that goes through `first` and then through `second`.
static enum_QvStatus stJoin(const QvgParam1d& first, const QvgParam1d& second,
                            QvPtr<QvgParam1d>& out) {
  // A copy of the second parameter keeps its kind; its coefficients are then replaced by those of
  // the chain. With first(t) = 2t + 1 and second(t) = 3t + 4 the result is 3(2t + 1) + 4 = 6t + 7.
  QV_RETURN_IF_FAILED(second.Copy(QvOut(out)));
  out->GetCoeffA() = second.GetCoeffA() * first.GetCoeffA();
  out->GetCoeffB() = second.GetCoeffA() * first.GetCoeffB() + second.GetCoeffB();
  // The joined parameter is fed with values of the first one, so the first one's interval bounds
  // it.
  return out->SetTrimInterval(first.GetInterval());
}
static enum_QvStatus stJoin(const QvgParam2d& first, const QvgParam2d& second, QvgParam2d& out) {
  const QvgParam1d *u = first.GetUParam(true), *v = first.GetVParam(true);
  // The second step takes the result of the first as its input. If it swaps, its u is fed by the
  // first one's v, and the partners must change places before they are joined.
  if (second.IsSwapUV()) std::swap(u, v);
  QvPtr<QvgParam1d> joinedU, joinedV;
  QV_RETURN_IF_FAILED(stJoin(*u, *second.GetUParam(true), joinedU));
  QV_RETURN_IF_FAILED(stJoin(*v, *second.GetVParam(true), joinedV));
  QvgParam2d joined(*joinedU, *joinedV);
  // Two swaps cancel each other, so the result is swapped when exactly one of the two is.
  if (first.IsSwapUV() != second.IsSwapUV()) QV_RETURN_IF_FAILED(joined.SwapUV());
  out = joined;
  return kStatusOk;
}

enum_QvStatus QvgOffsetSurface::Take(const QvPtr<const QvgSurface>& base, double distance) {
  // Nothing is changed before the check, so a refused base or distance leaves the surface as it
  // was.
  QV_RETURN_IF_FAILED(stCheck(base, distance));
  m_baseSurface = base;
  m_offsetDistance = distance;
  InitializeFastData();
  return kStatusOk;
}

// An offset below this one, B = T(S + e n), has its own placement T and its own parameters.  With
// the factor f of T, and the normal N that B has in the end,
//
//     B + d N = T(S) + (d + e f) N,
//
// and d - e f where T mirrors or the parameters turn the normal round.
void QvgOffsetSurface::InitializeFastData() {
  // The plain case comes first: the base is the basis, with the own distance and no way between
  // them. It is complete in itself, so each early return below leaves a surface that works, if by
  // a longer path.
  m_fastBasisSurface = m_baseSurface;
  m_fastOffsetDistance = m_offsetDistance;
  m_way.reset();
  SetDegenerationFlags();
  const auto* below = QvCast<QvgOffsetSurface>(m_baseSurface.Value());
  // The offset below has already been resolved down to its own basis, so one step is enough
  // however long the chain is.
  if (!below || !below->m_fastBasisSurface) return;

  const QvgVector3d scale = below->GetTransform().GetScale();
  const double factor = std::fabs(scale.x);
  // A placement that stretches unevenly doesn't keep a constant distance or upright normals, so
  // such an offset can't be merged. With the scale (1, 1, 2) it stays the basis itself. Mirrors
  // pass, because the sizes are compared without signs.
  if (!QvgMath::IsEqual(factor, std::fabs(scale.y)) ||
      !QvgMath::IsEqual(factor, std::fabs(scale.z)) || !(factor > 0.0)) {
    return;
  }
  Way way;
  way.param = *below->GetParam();
  if (below->m_way) {
    way.transform = below->m_way->transform;
    // A value passes through the parameters of the offset below first and through its way second.
    // The placements follow the opposite path: the inner one is applied first and that of the
    // offset below on top of it.
    if (QvFailed(stJoin(*below->GetParam(), below->m_way->param, way.param))) return;
  }
  if (QvFailed(way.transform.Transform(below->GetTransform(), &scale))) return;
  way.isPlaced = !way.transform.IsIdentity();
  // A mirror, a swap and a reversal in either direction each turn the normal round, and two of
  // them cancel.
  const int turns = (scale.x * scale.y * scale.z < 0.0) + below->IsSwapUV() +
                    below->IsReversed(true) + below->IsReversed(false);
  // The distance below already holds the sum of what lies under it, in the units of that surface.
  // With a distance of 3 here, 1 below and a factor of 2 the sum is 5, or 1 after an odd number of
  // turns.
  const double belowThis = factor * below->m_fastOffsetDistance;
  m_fastOffsetDistance += turns % 2 != 0 ? -belowThis : belowThis;
  m_fastBasisSurface = below->m_fastBasisSurface;
  // The flags are taken over and not looked up again: an extended offset keeps flags that its
  // spline's new sides no longer show. They and the domain refer to the basis, which both surfaces
  // share.
  m_degenerationFlags = below->m_degenerationFlags;
  m_regularDomain = below->m_regularDomain;
  m_way = way;
}

// The poles along one side of a spline's net, or along the row beside it.
struct stPoleRow {
  // The net is stored with v running fastest. With 4 by 3 poles the upper u side is 9, 10, 11, and
  // the upper v side starts at 2 and takes steps of 3: 2, 5, 8, 11.
  stPoleRow(const QvgBSplineSurface& spline, bool isU, bool isMax, unsigned int inside = 0) {
    const unsigned int nu = spline.NbCtrlPt(true), nv = spline.NbCtrlPt(false);
    const unsigned int across = isMax ? (isU ? nu : nv) - 1 - inside : inside;
    first = isU ? across * nv : across;
    step = isU ? 1 : nv;
    count = isU ? nv : nu;
  }
  template <class Poles>
  auto& Of(Poles& poles, unsigned int i) const {
    return poles[first + i * step];
  }
  unsigned int first, step, count;
};

// Poles with weights were divided by them, so that equal ones differ in their last digits.
static bool stIsOnePoint(const QvTStructArray<QvgVector3d>& poles, const stPoleRow& row) {
  constexpr double kRounding = 1e-12;
  const QvgVector3d& first = row.Of(poles, 0);
  for (unsigned int i = 1; i < row.count; ++i) {
    // The bound grows with the distance from the origin: 1000 away, poles may differ by 1e-9. At
    // the origin itself they must be equal. A NaN fails the comparison and counts as no single
    // point.
    if (!(row.Of(poles, i).Distance(first) <= kRounding * first.length())) return false;
  }
  return true;
}

void QvgOffsetSurface::SetDegenerationFlags() {
  m_degenerationFlags = 0;
  const auto* spline = QvCast<QvgBSplineSurface>(m_fastBasisSurface.Value());
  QvTStructArray<QvgVector3d> poles;
  // For a basis that is no spline the flags stay 0, and then IsTurnedAt doesn't look at the
  // domain.
  if (!spline || QvFailed(spline->GetCtrlPt(poles))) return;
  m_regularDomain = spline->GetDomain();
  for (const bool isU : {true, false}) {
    for (const bool isMax : {false, true}) {
      if (stIsOnePoint(poles, stPoleRow(*spline, isU, isMax))) {
        m_degenerationFlags |= SideFlag(isU, isMax);
      }
    }
  }
}

// ---- Points ----------------------------------------------------------------------------------

QvgVector2d QvgOffsetSurface::ToBasis(const QvgVector2d& auv) const {
  // Without a way the basis is the base, whose parameters are the analytic ones here, and nothing
  // is to be converted.
  return m_way ? m_way->param.ConvParamToAnalyticParam(auv, /*analyticOrder=*/true) : auv;
}

// Where the basis runs through a collapsed side, its normal turns round.
bool QvgOffsetSurface::IsTurnedAt(const QvgVector2d& auv) const {
  if (m_degenerationFlags == 0) return false;
  const QvgVector2d uv = ToBasis(auv), min = m_regularDomain.Min(), max = m_regularDomain.Max();
  bool isTurned = false;
  for (const bool isU : {true, false}) {
    const int axis = isU ? 0 : 1;
    if ((uv[axis] < min[axis] && IsBasisDegenerated(isU, /*isMax=*/false)) ||
        (uv[axis] > max[axis] && IsBasisDegenerated(isU, /*isMax=*/true))) {
      // Being beyond a collapsed side in both directions turns the normal twice, which leaves it
      // as it was. On the side itself it isn't turned: with a collapsed lower side at u = 0, u =
      // -0.1 is turned and u = 0 is not.
      isTurned = !isTurned;
    }
  }
  return isTurned;
}

enum_QvStatus QvgOffsetSurface::EvaluateBasis(const QvgVector2d& auv, int order, double tol,
                                              bool uSide, bool vSide, QvgVector3d* out) const {
  if (!m_fastBasisSurface) return QvReported(kStatusNullPointer);
  // Evaluations draw on a shared budget; once that is spent they end here with a failure.
  if (!theEvaluations.Spend(1)) return kStatusSevere;
  const QvgVector2d uv = ToBasis(auv);
  if (order > 1 && m_fastBasisSurface->IsKindOf(kTypeGeomBSplineSurface)) {
    // Below its lower bounds a spline goes on straight.  How it bends inside makes the tangents
    // here.
    const QvgVector2d min = m_fastBasisSurface->GetDomain().Min();
    // Exactly on the lower bound the side beyond it is given up, in each direction separately. The
    // tangents of the offset contain the second derivatives of the basis, and those of the
    // straight part would lose the bend.
    uSide = uSide && uv.x != min.x;
    vSide = vSide && uv.y != min.y;
  }
  QV_RETURN_IF_FAILED(m_fastBasisSurface->Evaluate(uv, order, tol, /*onExtension=*/true, out, uSide,
                                                   vSide));
  // The derivatives come out in the parameters and the frame of the basis; with a way they are
  // turned into those of this surface.
  return m_way ? DerivativesToModel(m_way->param, m_way->Transform(), order, out) : kStatusOk;
}

enum_QvStatus QvgOffsetSurface::EvaluateBasisNormal(const QvgVector2d& auv, double tol,
                                                    QvgVector3d& normal) const {
  if (!m_fastBasisSurface) return QvReported(kStatusNullPointer);
  if (!theEvaluations.Spend(1)) return kStatusSevere;
  QV_RETURN_IF_FAILED(
      m_fastBasisSurface->EvaluateNormal(ToBasis(auv), tol, /*onExtension=*/true, normal));
  // The summed distance counts on the normal as the base has it, with mirrors and swaps included.
  // How it is brought back here and how InitializeFastData counts turns have to agree.
  return m_way ? NormalToModel(m_way->param, m_way->Transform(), normal) : kStatusOk;
}

enum_QvStatus QvgOffsetSurface::AnalyticEvaluatePoint(const QvgVector2d& auv, double tol, bool,
                                                      QvgVector3d& point) const {
  QvgVector3d onBasis, normal;
  QV_RETURN_IF_FAILED(EvaluateBasis(auv, /*order=*/0, tol / 5.0, true, true, &onBasis));
  // At distance 0 no normal is asked for, so a place without one still has its point; `normal`
  // then adds nothing. The distance can also be 0 because two offsets cancel.
  if (m_fastOffsetDistance != 0.0) {
    QV_RETURN_IF_FAILED(EvaluateBasisNormal(auv, tol / 5.0, normal));
    normal *= IsTurnedAt(auv) ? -m_fastOffsetDistance : m_fastOffsetDistance;
  }
  point = onBasis + normal;
  return kStatusOk;
}

enum_QvStatus QvgOffsetSurface::AnalyticEvaluateNormal(const QvgVector2d& auv, bool, bool,
                                                       double tol, bool,
                                                       QvgVector3d& normal) const {
  // The offset has the normal of its basis, whatever the distance is and whichever sign it has.
  QV_RETURN_IF_FAILED(EvaluateBasisNormal(auv, tol, normal));
  if (IsTurnedAt(auv)) normal = -normal;
  return kStatusOk;
}

namespace {

// A surface S at one place, and the vector N = Su x Sv with its derivatives.  What lies above the
// order that was evaluated is zero.
struct BasisJet {
  static constexpr int kMaxOrder = 3;

  const QvgVector3d& S(int i, int j) const {
    static const QvgVector3d none;
    return i > order || j > order ? none : s[QvgDerivatives::Index(i, j, order)];
  }
  void FindNormal() {
    // The product of two vectors is the cross product here, and the derivatives follow from the
    // product rule. In the mixed one the term Suv x Suv is zero and left out.
    const QvgVector3d &su = S(1, 0), &sv = S(0, 1);
    n = su * sv;
    nu = nv = nuu = nvv = nuv = QvgVector3d();
    // An evaluation of order k gives the derivatives of N up to k - 1, because N itself is made of
    // first derivatives. With order 1 there is N alone.
    if (order < 2) return;
    nu = su * S(1, 1) + S(2, 0) * sv;
    nv = su * S(0, 2) + S(1, 1) * sv;
    nuu = su * S(2, 1) + 2.0 * S(2, 0) * S(1, 1) + S(3, 0) * sv;
    nvv = su * S(0, 3) + 2.0 * S(1, 1) * S(0, 2) + S(1, 2) * sv;
    nuv = su * S(1, 2) + S(2, 0) * S(0, 2) + S(2, 1) * sv;
  }
  bool HasNormal() const {
    const double size = std::max({std::fabs(s[0].x), std::fabs(s[0].y), std::fabs(s[0].z)});
    const double none = QvgMath::ToleranceZero(size) * QvgMath::ToleranceZero(size);
    const double su = S(1, 0).lengthSqr(), sv = S(0, 1).lengthSqr();
    // The squared length of N is su * sv times the squared sine of the angle between the tangents,
    // so this refuses tangents that are almost parallel, whatever their lengths. The first two
    // conditions refuse a tangent that is lost in the rounding of the coordinates.
    return su >= none && sv >= none && n.lengthSqr() > QvgMath::ZeroTolSq() * su * sv;
  }
  // Where a side of the surface is a single point, Su vanishes along it.  A step h away from it N
  // is h Nv + h^2/2 Nvv: the same direction as Nv, which changes by Nvv / 2 and Nuv.  `normal`
  // tells on which side; it alone is left where Nv vanishes too.
  void FindNormalAtPole(const QvgVector3d& normal) {
    // The shorter tangent is the one that vanished, and the step away from the pole goes along the
    // other parameter.
    const bool isAlongU = S(1, 0).length() < S(0, 1).length();
    const QvgVector3d across = isAlongU ? nv : nu;
    const bool isKnown = across.length() > QvgMath::ZeroTol();
    // Nv may point against the true normal, as it depends on which end of the parameter the pole
    // is. Its sign is taken from `normal`. When nothing is known the 0 also clears the
    // derivatives, and the offset keeps the tangents of the basis.
    const double side = !isKnown ? 0.0 : across.dot(normal) < 0.0 ? -1.0 : 1.0;
    n = isKnown ? side * across : normal;
    nu = side * (isAlongU ? nuv : 0.5 * nuu);
    nv = side * (isAlongU ? 0.5 * nvv : nuv);
    // The second derivatives would need a higher order than is evaluated, so they count as zero at
    // a pole.
    nuu = nvv = nuv = QvgVector3d();
  }

  int order = 0;
  QvgVector3d s[QvgDerivatives::Count(kMaxOrder, kMaxOrder)];
  QvgVector3d n, nu, nv, nuu, nvv, nuv;
};

}  // namespace

enum_QvStatus QvgOffsetSurface::AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder,
                                                 bool uSide, bool vSide, bool third, double tol,
                                                 bool onExtension, QvgVector3d* out) const {
  // Equal orders are required because the places in `out` depend on the order of v, and the basis
  // writes a square table.
  if (m_fastOffsetDistance == 0.0 && uOrder == vOrder) {
    return EvaluateBasis(auv, uOrder, tol, uSide, vSide, out);
  }
  return AnalyticEvaluateDerAndNormal(auv, uOrder, vOrder, uSide, vSide, third, tol, onExtension,
                                      out, nullptr);
}

// O = S + d n, where n is N made a unit vector.
enum_QvStatus QvgOffsetSurface::AnalyticEvaluateDerAndNormal(const QvgVector2d& auv, int uOrder,
                                                             int vOrder, bool uSide, bool vSide,
                                                             bool, double tol, bool,
                                                             QvgVector3d* out,
                                                             QvgVector3d* normals) const {
  const int highest = std::max(uOrder, vOrder);
  // Each order of the offset needs one more of the basis, so second derivatives are the highest
  // that three orders can give.
  if (highest >= BasisJet::kMaxOrder) return kStatusSevere;
  BasisJet basis;
  // A new order also moves the places within `s`, so the order is set, the whole table is read
  // again and N is made anew, in this sequence.
  const auto evaluate = [&](int order) {
    basis.order = order;
    QV_RETURN_IF_FAILED(EvaluateBasis(auv, order, tol / 100.0, uSide, vSide, basis.s));
    basis.FindNormal();
    return kStatusOk;
  };
  QV_RETURN_IF_FAILED(evaluate(highest + 1));
  if (!basis.HasNormal()) {
    QvgVector3d normal;
    // The cross product says nothing here, so the basis is asked for its normal, which gives the
    // side or, where nothing else is known, the direction.
    QV_RETURN_IF_FAILED(EvaluateBasisNormal(auv, QvgMath::TolEvalPt(), normal));
    // Blends don't have that order, and keep what there is.
    if (highest > 0 && QvFailed(evaluate(BasisJet::kMaxOrder))) {
      QV_RETURN_IF_FAILED(evaluate(highest + 1));
    }
    basis.FindNormalAtPole(normal);
  }

  const double distance = IsTurnedAt(auv) ? -m_fastOffsetDistance : m_fastOffsetDistance;
  const auto write = [&](int i, int j, const QvgVector3d& ofNormal) {
    // The steps below work for the higher of the two orders; what the caller didn't ask for is
    // dropped here. With the orders 1 and 0 the v derivative has no place in `out`.
    if (i > uOrder || j > vOrder) return;
    const int place = QvgDerivatives::Index(i, j, vOrder);
    out[place] = basis.S(i, j) + distance * ofNormal;
    if (normals) normals[place] = ofNormal;
  };
  // Once N has been scaled to a unit vector, the derivatives of its direction need no roots.
  const double scale = 1.0 / basis.n.length();
  const QvgVector3d n = scale * basis.n;
  write(0, 0, n);
  if (highest == 0) return kStatusOk;
  const QvgVector3d nu = scale * basis.nu, nv = scale * basis.nv;
  // `a` and `b` tell how fast N grows in length. Taking that part away leaves the turning of the
  // direction, upright on n: n = (1, 0, 0) and nu = (2, 3, 0) give a = 2 and the derivative (0, 3,
  // 0).
  const double a = n.dot(nu), b = n.dot(nv);
  write(1, 0, nu - a * n);
  write(0, 1, nv - b * n);
  if (highest == 1) return kStatusOk;
  const QvgVector3d nuu = scale * basis.nuu, nvv = scale * basis.nvv, nuv = scale * basis.nuv;
  // This is the second derivative of N / |N| where |N| is 1. The length has the second derivative
  // |nu|^2 + n.nuu - a^2, and its inverse 2a^2 less that, which makes the factor of n.
  write(2, 0, nuu - 2.0 * a * nu + (3.0 * a * a - nu.lengthSqr() - n.dot(nuu)) * n);
  write(0, 2, nvv - 2.0 * b * nv + (3.0 * b * b - nv.lengthSqr() - n.dot(nvv)) * n);
  write(1, 1, nuv - b * nu - a * nv + (3.0 * a * b - nu.dot(nv) - n.dot(nuv)) * n);
  return kStatusOk;
}

// ---- The nearest points ----------------------------------------------------------------------

// A way that stands upright on the offset stands upright on the basis too.

// What a length of this surface's own frame is multiplied by to be one of the basis.
double QvgOffsetSurface::LengthFactorToBasis() const {
  return m_way ? m_way->transform.GetCanonicalLengthFactor() : 1.0;
}

QvgVector3d QvgOffsetSurface::PointToBasis(QvgVector3d point) const {
  if (m_way) m_way->transform.InvTransformAnalyticPoint(point, point);
  return point;
}

QvgVector2d QvgOffsetSurface::FromBasis(const QvgVector2d& uv) const {
  // This undoes ToBasis with the same parameter, so a foot found on the basis can be used here
  // directly.
  return m_way ? m_way->param.ConvAnalyticParamToParam(uv, /*analyticOrder=*/true) : uv;
}

// All of the basis where the domain is longer than a turn.
QvgDomain QvgOffsetSurface::DomainToBasis(const QvgDomain& adomain) const {
  QvgDomain domain;
  bool isSplit = false;
  if (!m_way) return adomain;
  return QvFailed(m_way->param.ConvDomainToAnalyticHull(adomain, domain, isSplit))
             ? m_fastBasisSurface->GetDomain()
             : domain;
}

enum_QvStatus QvgOffsetSurface::AnalyticPointSolve(const QvgDomain& adomain, bool nearestOnly,
                                                   const QvgVector3d& apoint, double halfTol,
                                                   double tol, bool onExtension,
                                                   QvTStructArray<QvgVector2d>& solutions,
                                                   const double* expected,
                                                   const double* maxDistance) const {
  solutions.ReSet();
  if (!m_fastBasisSurface) return QvReported(kStatusNullPointer);
  const QvgVector3d point = PointToBasis(apoint);
  const double basisTol = halfTol * LengthFactorToBasis();
  const double distance = std::fabs(m_fastOffsetDistance) * LengthFactorToBasis();
  // A point known to lie on the offset is at the offset's distance from the basis, which narrows
  // the search there. Other expected distances don't carry over.
  const bool isOnSurface = expected && *expected == 0.0;
  QvTStructArray<QvgProjPtOnSurf> feet;
  // All feet are needed, as the order can change. Take a circle of radius 5, an offset of -8 along
  // its outward normal and a point at x = 1. The foot at 5 is 4 away and the one at -5 is 6 away,
  // but their offset points, -3 and 3, are 4 and 2 away.
  QV_RETURN_IF_FAILED(m_fastBasisSurface->ProjectPoint(point, /*nearestOnly=*/false,
                                                       isOnSurface ? &distance : nullptr, basisTol,
                                                       /*onExtension=*/true, feet, maxDistance));
  // When the narrowed search finds nothing, the nearest foot is looked for without an expected or
  // a greatest distance.
  if (nearestOnly && feet.GetSize() == 0) {
    QV_RETURN_IF_FAILED(m_fastBasisSurface->ProjectPoint(point, /*nearestOnly=*/true, nullptr,
                                                         basisTol, /*onExtension=*/true, feet));
  }
  for (const QvgProjPtOnSurf& foot : feet) {
    QvgVector2d found = FromBasis(foot.uv);
    // The foot was found with the tolerance of the basis; the iteration improves it on the offset
    // itself. If that brings nothing better the foot stays.
    if (theOffsetSurfaceLocalAdjust) {
      QvgVector2d better;
      bool isBetter = false;
      QV_RETURN_IF_FAILED(AnalyticLocalPointSolveIteratif(apoint, found, adomain, halfTol, tol,
                                                          onExtension, isBetter, better,
                                                          /*seamCrossing=*/true));
      if (isBetter) found = better;
    }
    // Each foot is handed on, even when just the nearest is wanted; which one that is isn't
    // decided here.
    solutions.Add(found);
  }
  return kStatusOk;
}

enum_QvStatus QvgOffsetSurface::AnalyticLocalPointSolve(
    const QvgVector3d& apoint, const QvgVector2d& astart, const QvgDomain& adomain, double halfTol,
    double tol, bool, bool& found, QvgVector2d& result, bool seamCrossing) const {
  if (!m_fastBasisSurface) return QvReported(kStatusNullPointer);
  const QvgSurface& basis = *m_fastBasisSurface;
  const QvgVector2d start = ToBasis(astart);
  // The foot on the basis is sought ten times more finely than asked, in the units of the basis.
  const double basisTol = halfTol / 10.0 * LengthFactorToBasis();
  QvgProjPtOnSurf foot;
  QV_RETURN_IF_FAILED(basis.ProjectPointWithGuess(
      DomainToBasis(adomain), PointToBasis(apoint), start, basisTol, /*withinTolOnly=*/false,
      /*onExtension=*/true, found, foot, seamCrossing));
  // Where the basis finds no foot near the start, the iteration works on the offset directly,
  // again from the caller's start.
  if (!found) {
    return AnalyticLocalPointSolveIteratif(apoint, astart, adomain, halfTol, tol,
                                           /*onExtension=*/true, found, result, seamCrossing);
  }
  // At a pole every u will do.  That of the start lies on its side of the seam, wherever it is
  // here.
  bool isAlongU = false, isPole = false;
  if (!basis.DoIterativeLocalPointSolve() &&
      !QvFailed(basis.IsSingularity(foot.uv, basisTol, isAlongU, isPole)) && isPole) {
    // The parameter that runs along the collapsed side is free and comes from the start; the other
    // one stays as found. A foot (3.1, 0) with the start (-3.1, 0.2) becomes (-3.1, 0) if u is the
    // free one.
    const int axis = isAlongU ? 0 : 1;
    foot.uv[axis] = start[axis];
  }
  result = FromBasis(foot.uv);
  return kStatusOk;
}

// ---- Extent ----------------------------------------------------------------------------------

enum_QvStatus QvgOffsetSurface::AnalyticBoundingBox(const QvgDomain& adomain,
                                                    QvgOrientedBox& box) const {
  if (!m_fastBasisSurface) return QvReported(kStatusNullPointer);
  QvgBoundingBox ofBasis;
  QV_RETURN_IF_FAILED(m_fastBasisSurface->GetAABox(DomainToBasis(adomain), ofBasis));
  // No point of the offset is farther from the basis than the distance, so widening each side by
  // it is enough: [0, 10] with -2 becomes [-2, 12]. It happens in the frame of the basis, hence
  // the factor, and before the box is placed.
  ofBasis.Enlarge(std::fabs(m_fastOffsetDistance) * LengthFactorToBasis());
  QvgOrientedBox inFrame;
  QV_RETURN_IF_FAILED(inFrame.SetIntervals(ofBasis.Range(0), ofBasis.Range(1), ofBasis.Range(2)));
  if (m_way) return m_way->transform.TransformAnalyticBox(inFrame, nullptr, &box);
  box = inFrame;
  return kStatusOk;
}

enum_QvStatus QvgOffsetSurface::AnalyticFindDependantLengthParameters(bool& u, bool& v) const {
  if (!m_baseSurface) return QvReported(kStatusNullPointer);
  // The base is asked and not the deeper basis, because the analytic parameters here are those of
  // the base.
  return m_baseSurface->FindDependantLengthParameters(u, v);
}

// ---- Changes ---------------------------------------------------------------------------------

// The base keeps its parameters.  Those that count as lengths the caller stretches here, all the
// same.
enum_QvStatus QvgOffsetSurface::AnalyticScaleCanonique(double factor) {
  // A local pointer is scaled, and Take puts it in place together with the scaled distance. Until
  // then m_baseSurface is not replaced.
  QvPtr<const QvgSurface> base = m_baseSurface;
  bool isLength[2] = {false, false};
  QV_RETURN_IF_FAILED(QvgScalePart(base, factor));
  QV_RETURN_IF_FAILED(AnalyticFindDependantLengthParameters(isLength[0], isLength[1]));
  QV_RETURN_IF_FAILED(Take(base, m_offsetDistance * factor));
  // A length parameter of 5 becomes 10 under a factor of 2; with half the coefficient it still
  // leads to the same place on the base.
  if (isLength[0]) GetParam()->GetUParam(true)->GetCoeffA() /= factor;
  if (isLength[1]) GetParam()->GetVParam(true)->GetCoeffA() /= factor;
  return kStatusOk;
}

enum_QvStatus QvgOffsetSurface::AnalyticExtendTo(const QvgDomain& adomain, bool& changed) {
  changed = false;
  QvPtr<const QvgSurface> base = m_baseSurface;
  if (!base) return QvReported(kStatusNullPointer);
  // A base that already reaches far enough is left alone, and `changed` stays false although the
  // call succeeds.
  if (base->GetDomain().IncludesTol(adomain, /*strict=*/false)) return kStatusOk;
  const QvgGeometry& goesOnLike = base->CanBeExtended() ? *base : *this;
  QV_RETURN_IF_FAILED(QvgExtendPart(base, adomain, goesOnLike));
  // A side that was collapsed now lies inside the basis, whose normal still turns round there.
  const unsigned char flags = m_degenerationFlags;
  // The flags name sides of this domain, so the two are kept and restored together. Take would
  // look at the outer sides of the extended spline, which needn't be collapsed.
  const QvgDomain regular = m_regularDomain;
  QV_RETURN_IF_FAILED(Take(base, m_offsetDistance));
  // Without earlier flags, what Take has just found stands.
  if (flags != 0) {
    m_degenerationFlags = flags;
    m_regularDomain = regular;
  }
  // The extension may end short of what was asked. The status is still OK then, and `changed`
  // tells the caller.
  changed = base->GetDomain().IncludesTol(adomain, /*strict=*/false);
  return kStatusOk;
}

// ---- Pointed splines -------------------------------------------------------------------------

// The middle of a row of poles, and how far the row reaches from it.
static void stMeasure(const QvTStructArray<QvgVector3d>& poles, const stPoleRow& row,
                      QvgVector3d& middle, double& radius) {
  middle = QvgVector3d();
  radius = 0.0;
  // The middle is the plain mean of the poles, without weights, and has to be complete before
  // distances from it are taken.
  for (unsigned int i = 0; i < row.count; ++i) middle += row.Of(poles, i) / row.count;
  for (unsigned int i = 0; i < row.count; ++i) {
    radius = std::max(radius, middle.Distance(row.Of(poles, i)));
  }
}

// Opens the collapsed sides of a spline into tiny rings, so that a normal can be found there. A
// base of another kind is left as it is, with success.
enum_QvStatus QvgOffsetSurface::ValidatePointedNurbsSurface(double tolerance) {
  if (!m_baseSurface) return QvReported(kStatusNullPointer);
  const auto* spline = QvCast<QvgBSplineSurface>(m_baseSurface.Value());
  if (!spline) return kStatusOk;
  QvTStructArray<QvgVector3d> poles;
  QvTArray<double> weights, uKnots, vKnots;
  QvTArray<unsigned int> uMults, vMults;
  unsigned int uDegree = 0, vDegree = 0;
  QV_RETURN_IF_FAILED(
      spline->GetData(poles, weights, uKnots, vKnots, uMults, vMults, uDegree, vDegree));

  bool isChanged = false;
  for (const bool isU : {true, false}) {
    for (const bool isMax : {false, true}) {
      // Corner poles belong to two sides, and changes go straight into `poles`, so a later side is
      // measured with what an earlier one has left.
      const stPoleRow side(*spline, isU, isMax), beside(*spline, isU, isMax, /*inside=*/1);
      QvgVector3d middle, middleBeside;
      double radius = 0.0, radiusBeside = 0.0;
      stMeasure(poles, side, middle, radius);
      stMeasure(poles, beside, middleBeside, radiusBeside);
      // A side is opened if it is narrower than the tolerance while the row beside it is not. The
      // second condition also keeps the division below away from zero.
      if (!(tolerance > radius) || tolerance > radiusBeside) continue;
      const double factor = tolerance / (4.0 * radiusBeside);
      for (unsigned int i = 0; i < side.count; ++i) {
        // The new side is a small copy of the row beside it about the old middle. With a tolerance
        // of 0.01 and a row that reaches 5, the factor is 0.0005 and the ring reaches 0.0025, a
        // quarter of the tolerance.
        side.Of(poles, i) = middle + factor * (beside.Of(poles, i) - middleBeside);
      }
      isChanged = true;
    }
  }
  if (!isChanged) return kStatusOk;
  const bool isPeriodic[2] = {spline->IsPeriodic(true), spline->IsPeriodic(false)};
  QvPtr<QvgBSplineSurface> opened;
  QV_RETURN_IF_FAILED(QvgBSplineSurface::Create(poles, &weights, uKnots, vKnots, uMults, vMults,
                                                uDegree, vDegree, &isPeriodic[0], &isPeriodic[1],
                                                QvOut(opened)));
  // The opened spline is a new base, so the parameters of this surface are made anew along with
  // the flags and the rest of the fast data.
  return SetBaseSurface(opened);
}
