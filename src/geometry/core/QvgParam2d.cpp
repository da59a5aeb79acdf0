/*
 * Keeps the two one-directional mappings of a surface together with the domain of their trim
 * intervals, and converts points and domains between the user's parameters and the analytic ones.
 * Members and domain stay in the user's order; the swap flag matters where something is asked for
 * or delivered in analytic order. Conversions of points treat a missing mapping as the identity,
 * while those of domains need both. Operations that can fail build or save what they need before
 * they store anything. The domain may hold several turns of a direction although its mapping holds
 * one, so it cannot always be rebuilt from the mappings.
 */
#include "geometry/core/QvgParam2d.h"

#include "geometry/core/QvgAngleParam1d.h"

using stParam = std::unique_ptr<QvgParam1d>;

// A null `param` counts as success and leaves `copy` empty, so that an object without mappings can
// be copied too.
static enum_QvStatus stCopy(const QvgParam1d* param, stParam& copy) {
  QvgParam1d* made = nullptr;
  const enum_QvStatus status = param ? param->Copy(made) : kStatusOk;
  copy.reset(made);
  return status;
}

static QvgVector2d stSwapped(const QvgVector2d& p) { return {p.y, p.x}; }

QvgParam2d::QvgParam2d(const QvgDomain& domain)
    : QvgParam2d(QvgParam1d(domain.Range(0), 1.0, 0.0), QvgParam1d(domain.Range(1), 1.0, 0.0)) {}

QvgParam2d::QvgParam2d(const QvgParam2d& other)
    : m_isSwapUV(other.m_isSwapUV), m_domain(other.m_domain) {
  // Without memory for the copies there is no object either.
  if (QvFailed(stCopy(other.m_u.get(), m_u)) || QvFailed(stCopy(other.m_v.get(), m_v))) {
    throw QvgMallocException();
  }
}

// `other` is already a copy or a moved object when the body starts, so running out of memory
// leaves this object as it was. The former mappings are swapped into `other` and go away with it.
QvgParam2d& QvgParam2d::operator=(QvgParam2d other) {
  std::swap(m_u, other.m_u);
  std::swap(m_v, other.m_v);
  m_isSwapUV = other.m_isSwapUV;
  m_domain = other.m_domain;
  return *this;
}

// u and v are meant in the user's order, and the swap flag stays as it is: after SwapUV the first
// argument becomes the analytic v. Both copies exist before a member changes, and storing them
// cannot fail.
enum_QvStatus QvgParam2d::SetParam(const QvgParam1d& u, const QvgParam1d& v) {
  stParam newU, newV;
  QV_RETURN_IF_FAILED(stCopy(&u, newU));
  QV_RETURN_IF_FAILED(stCopy(&v, newV));
  m_u = std::move(newU);
  m_v = std::move(newV);
  UpdateDomain();
  return kStatusOk;
}

// Needs both mappings, so callers check them first. It also replaces a domain of several turns by
// the one turn that the mappings hold.
void QvgParam2d::UpdateDomain() {
  m_domain.Init({m_u->GetMin(), m_v->GetMin()}, {m_u->GetMax(), m_v->GetMax()});
}

enum_QvStatus QvgParam2d::GetCoeffA(QvgVector2d& out, bool analyticOrder) const {
  if (!m_u || !m_v) return kStatusSevere;
  out.set(GetUParam(analyticOrder)->GetCoeffA(), GetVParam(analyticOrder)->GetCoeffA());
  return kStatusOk;
}

enum_QvStatus QvgParam2d::GetCoeffB(QvgVector2d& out, bool analyticOrder) const {
  if (!m_u || !m_v) return kStatusSevere;
  out.set(GetUParam(analyticOrder)->GetCoeffB(), GetVParam(analyticOrder)->GetCoeffB());
  return kStatusOk;
}

enum_QvStatus QvgParam2d::GetCorresPi(QvgVector2d& out) const {
  if (!m_u || !m_v) return kStatusSevere;
  out.set(m_u->GetCorresPi(), m_v->GetCorresPi());
  return kStatusOk;
}

bool QvgParam2d::ContainsPoint2d(const QvgVector2d& p, bool periodic) const {
  // With one mapping missing, even a periodic question goes to the plain domain, for both
  // directions.
  if (!periodic || !m_u || !m_v) return m_domain.IsPointIn(p, false);
  return m_u->ContainsValue(p.x, true) && m_v->ContainsValue(p.y, true);
}

QvgVector2d QvgParam2d::ClampPoint2d(const QvgVector2d& p, bool periodic) const {
  if (!periodic || !m_u || !m_v) return m_domain.ClosestPoint(p);
  return {m_u->ClampValue(p.x, true), m_v->ClampValue(p.y, true)};
}

// The mappings are stored in the user's order, so they are applied before the coordinates change
// places. With plain mappings and the swap on, (3, 0.5) becomes (0.5, 3) in analytic order and
// stays (3, 0.5) otherwise.
QvgVector2d QvgParam2d::ConvParamToAnalyticParam(const QvgVector2d& p, bool analyticOrder) const {
  const QvgVector2d analytic(m_u ? m_u->ConvParamToAnalyticParam(p.x) : p.x,
                             m_v ? m_v->ConvParamToAnalyticParam(p.y) : p.y);
  return analyticOrder && m_isSwapUV ? stSwapped(analytic) : analytic;
}

// The t that stands for the same place, and is no farther than half a turn from `near`.
static double stInTurnOf(double near, double t, double period) {
  // With near = 10, t = 1 and a period of 4, 9 / 4 rounds to 2 turns, which gives 9. The period
  // must not be 0.
  return t + std::round((near - t) / period) * period;
}

// The mirror image of ConvParamToAnalyticParam: here the exchange comes first, so that s[0]
// belongs to m_u and s[1] to m_v.
QvgVector2d QvgParam2d::ConvAnalyticParamToParam(const QvgVector2d& p, bool analyticOrder,
                                                 const QvgVector2d* reference,
                                                 const QvgVector2d* tolerance) const {
  const bool swap = analyticOrder && m_isSwapUV;
  const QvgVector2d s = swap ? stSwapped(p) : p;
  const auto convert = [&](const stParam& param, int i) {
    if (!param) return s[i];
    const double* const near = reference ? &(*reference)[i] : nullptr;
    const double period = near ? PeriodOfSeveralTurns(i) : 0.0;
    // The mapping knows a single turn and would pull the result into it. It therefore converts
    // without the reference, and the turn is chosen afterwards; the tolerance plays no part here.
    if (period > 0.0) {
      return stInTurnOf(*near, param->ConvAnalyticParamToParam(s[i]), period);
    }
    // The reference is indexed by the user's axis as it stands, but the tolerance came in the
    // order of p and has to be exchanged like p.
    return param->ConvAnalyticParamToParam(s[i], near,
                                           tolerance ? &(*tolerance)[swap ? 1 - i : i] : nullptr);
  };
  return {convert(m_u, 0), convert(m_v, 1)};
}

double QvgParam2d::Turn(int axis) const {
  const stParam& param = axis == 0 ? m_u : m_v;
  double turn = 0.0;
  return param && !QvFailed(param->GetPeriod(turn)) ? turn : 0.0;
}

// 0 where the domain has one turn at most, which may be rounded: then the mapping has all of it.
double QvgParam2d::PeriodOfSeveralTurns(int axis) const {
  // The factor leaves the same slack as QvgPeriodicParam1d::SetTrimInterval. For a turn of 360, a
  // domain of 360.2 still counts as one turn and one of 720 as several. A direction that does not
  // repeat has turn 0, so both branches give 0.
  const double turn = Turn(axis);
  return m_domain.Range(axis).Length() > 1.001 * turn ? turn : 0.0;
}

// For a domain 0 to 720 with turns of 360, p = 10 and a reference of 400 give 370. The result is
// not clamped to the domain.
QvgVector2d QvgParam2d::InNearestTurn(const QvgVector2d& p, const QvgVector2d& reference) const {
  QvgVector2d moved = p;
  for (const int axis : {0, 1}) {
    const double period = PeriodOfSeveralTurns(axis);
    if (period > 0.0) moved[axis] = stInTurnOf(reference[axis], p[axis], period);
  }
  return moved;
}

// Every combination of an interval of u with one of v.
static void stCombine(const QvTStructArray<QvgInterval>& u, const QvTStructArray<QvgInterval>& v,
                      bool swap, QvTStructArray<QvgDomain>& out) {
  out.ReSet();
  // The intervals of v run fastest: u1v1, u1v2, u2v1, u2v2. Exchanging the coordinates of both
  // corners keeps min below max on either axis.
  for (const QvgInterval& a : u) {
    for (const QvgInterval& b : v) {
      const QvgVector2d min(a.Min(), b.Min()), max(a.Max(), b.Max());
      out.Add(swap ? QvgDomain(stSwapped(min), stSwapped(max)) : QvgDomain(min, max));
    }
  }
}

enum_QvStatus QvgParam2d::ConvDomainToAnalyticDomain(const QvgDomain& domain,
                                                     QvTStructArray<QvgDomain>& out,
                                                     bool followSwap, QvTArray<bool>* splitFlags,
                                                     bool keepWhole) const {
  if (!m_u || !m_v) return QvReported(kStatusNullPointer);
  const bool swap = followSwap && m_isSwapUV;
  QvTStructArray<QvgInterval> u, v;
  // In the user's order the analytic u lies on axis 1 once the directions are exchanged. Without
  // `followSwap` the domain is analytic already, yet the mappings must still be fetched in
  // analytic order.
  const QvgInterval uRange = domain.Range(swap ? 1 : 0), vRange = domain.Range(swap ? 0 : 1);
  QV_RETURN_IF_FAILED(GetUParam(true)->ConvIntervalToAnalyticInterval(uRange, u, keepWhole));
  QV_RETURN_IF_FAILED(GetVParam(true)->ConvIntervalToAnalyticInterval(vRange, v, keepWhole));
  stCombine(u, v, /*swap=*/false, out);
  // The flags are appended without clearing the array. When both directions split, the result is
  // four domains with the flags false, true.
  if (splitFlags && v.GetSize() > 1) splitFlags->Add(false);
  if (splitFlags && u.GetSize() > 1) splitFlags->Add(true);
  return kStatusOk;
}

enum_QvStatus QvgParam2d::ConvDomainToAnalyticHull(const QvgDomain& domain, QvgDomain& out,
                                                   bool& isSplit) const {
  if (!m_u || !m_v) return QvReported(kStatusNullPointer);
  QvgInterval u, v;
  bool isUSplit = false, isVSplit = false;
  QV_RETURN_IF_FAILED(
      GetUParam(true)->ConvIntervalToAnalyticHull(domain.Range(m_isSwapUV ? 1 : 0), u, isUSplit));
  QV_RETURN_IF_FAILED(
      GetVParam(true)->ConvIntervalToAnalyticHull(domain.Range(m_isSwapUV ? 0 : 1), v, isVSplit));
  // `out` is one box around both hulls, so it can cover much more than the given domain when a
  // direction wraps; this flag is the caller's hint to look at the pieces.
  isSplit = isUSplit || isVSplit;
  return out.Init({u.Min(), v.Min()}, {u.Max(), v.Max()});
}

enum_QvStatus QvgParam2d::ConvAnalyticDomainToDomain(const QvgDomain& domain,
                                                     QvTStructArray<QvgDomain>& out,
                                                     bool followSwap) const {
  if (!m_u || !m_v) return QvReported(kStatusNullPointer);
  QvTStructArray<QvgInterval> u, v;
  QV_RETURN_IF_FAILED(GetUParam(true)->ConvAnalyticIntervalToInterval(domain.Range(0), u));
  QV_RETURN_IF_FAILED(GetVParam(true)->ConvAnalyticIntervalToInterval(domain.Range(1), v));
  // The intervals were found in analytic order, so the exchange into the user's order happens
  // while they are combined.
  stCombine(u, v, followSwap && m_isSwapUV, out);
  return kStatusOk;
}

// The factors are in the user's order, whatever the swap flag says.
enum_QvStatus QvgParam2d::ConvAngleTo(double newPi, QvgVector2d* factors) {
  if (!m_u || !m_v) return QvReported(kStatusNullPointer);
  QvgVector2d stretched;
  m_u->ConvAngleTo(newPi, &stretched.x);
  m_v->ConvAngleTo(newPi, &stretched.y);
  UpdateDomain();
  if (factors) *factors = stretched;
  return kStatusOk;
}

// `domain` is in the user's order, and `change` must leave its mapping alone when it fails,
// because just the u mapping is saved and put back. The copy is made first, so lack of memory is
// noticed before anything changes.
enum_QvStatus QvgParam2d::ChangeBoth(const QvgDomain& domain,
                                     enum_QvStatus (QvgParam1d::*change)(const QvgInterval&)) {
  if (!m_u || !m_v) return kStatusSevere;
  stParam before;
  if (QvFailed(stCopy(m_u.get(), before))) return kStatusSevere;
  if (QvFailed((m_u.get()->*change)(domain.Range(0)))) return kStatusSevere;
  // Trimming the unit square to u 0.5 to 1 and v 0.5 to 2 changes u and is then refused for v, so
  // u goes back to 0 to 1.
  if (QvFailed((m_v.get()->*change)(domain.Range(1)))) {
    m_u->Restore(before.get());
    return kStatusSevere;
  }
  UpdateDomain();  // a turn that is a hair too long was cut
  return kStatusOk;
}

// Flag and mappings change together, so GetUParam(true) returns the same mapping before and after.
// The domain is exchanged, not recomputed, which keeps its several turns and works without
// mappings.
enum_QvStatus QvgParam2d::SwapUV() {
  m_isSwapUV = !m_isSwapUV;
  std::swap(m_u, m_v);
  return m_domain.Init(stSwapped(m_domain.Min()), stSwapped(m_domain.Max()));
}

// `fits` turns false for an interval of several turns, of which the mapping keeps the first.
static void stTakeOver(const QvgParam1d& current, QvgParam1d& param, bool& fits) {
  // The coefficients must be in place before the interval is set: a periodic mapping uses them to
  // count the turns and to find its analytic start.
  param.GetCoeffA() = current.GetCoeffA();
  param.GetCoeffB() = current.GetCoeffB();
  if (!QvFailed(param.SetTrimInterval(current.GetInterval()))) return;
  fits = false;
  double period = 0.0;
  param.GetPeriod(period);
  // With a period of 360, an interval 0 to 720 is kept as 0 to 360. `fits` is never set back to
  // true, so one flag can serve both directions.
  param.SetTrimInterval({current.GetMin(), current.GetMin() + period});
}

// `out` stays null where the plain mapping is the right one.
static enum_QvStatus st_ReconstructParam1dFromType(const QvgParam1d* current, unsigned int type,
                                                   double value, stParam& out, bool& fits) {
  // A mapping that is no longer plain is refused, even when the plain type is asked for.
  if (!current || current->GetType() != kTypeParam1d || !std::isfinite(value)) {
    return kStatusSevere;
  }
  switch (type) {
    case kTypeParam1d:
      return kStatusOk;
    case kTypeAngleDegParam1d:
      out = std::make_unique<QvgAngleDegParam1d>(QvgInterval(value, value + 360.0));
      break;
    case kTypeAngleRadParam1d:
      out = std::make_unique<QvgAngleRadParam1d>(QvgInterval(value, value + QvgMath::Pi2()));
      break;
    default:
      return kStatusSevere;
  }
  stTakeOver(*current, *out, fits);
  return kStatusOk;
}

enum_QvStatus QvgParam2d::ReconstructFromType(unsigned int typeU, double valueU,
                                              unsigned int typeV, double valueV) {
  stParam u, v;
  bool fits = true;
  QV_RETURN_IF_FAILED(st_ReconstructParam1dFromType(GetUParam(true), typeU, valueU, u, fits));
  QV_RETURN_IF_FAILED(st_ReconstructParam1dFromType(GetVParam(true), typeV, valueV, v, fits));
  // Reached when both directions succeeded, so an unknown type for v leaves u plain. The analytic
  // u is stored in m_v once the directions are exchanged.
  if (u) (m_isSwapUV ? m_v : m_u) = std::move(u);
  if (v) (m_isSwapUV ? m_u : m_v) = std::move(v);
  if (fits) UpdateDomain();  // else it stays as given
  return kStatusOk;
}

enum_QvStatus QvgParam2d::ReconstructLike(bool analyticU, const QvgParam1d& like) {
  const QvgParam1d* const current = analyticU ? GetUParam(true) : GetVParam(true);
  if (!current || current->GetType() != kTypeParam1d) return QvReported(kStatusSevere);
  QvgParam1d* made = nullptr;
  QV_RETURN_IF_FAILED(like.MakeStick(made));
  bool fits = true;
  stTakeOver(*current, *made, fits);
  // The analytic u is axis 0 without exchange and 1 with it; for the analytic v it is the other
  // way round.
  const int axis = analyticU != m_isSwapUV ? 0 : 1;
  (axis == 0 ? m_u : m_v).reset(made);
  if (!fits) return kStatusOk;
  // The other direction may have several turns, of which its mapping knows one.
  QvgVector2d min = m_domain.Min(), max = m_domain.Max();
  min[axis] = made->GetMin();
  max[axis] = made->GetMax();
  return m_domain.Init(min, max);
}

enum_QvStatus QvgParam2d::Reverse(bool analyticU) {
  QvgParam1d* param = analyticU ? GetUParam(true) : GetVParam(true);
  return param ? param->Reverse() : QvReported(kStatusNullPointer);
}

bool QvgParam2d::IsReversed(bool analyticU) const {
  const QvgParam1d* param = analyticU ? GetUParam(true) : GetVParam(true);
  return param && param->IsReversed();
}
