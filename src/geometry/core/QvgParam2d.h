#pragma once

#include <memory>

#include "geometry/core/QvgDomain.h"
#include "geometry/core/QvgParam1d.h"

/// The parameter mappings of a surface, one for each direction (see QvgParam1d), and the domain
/// that their trim intervals make up.
///
/// The user's u and v may be exchanged against those of the geometry beneath.  Points and domains
/// are in the user's order, unless a flag asks for the analytic one.
///
///     const QvgVector2d uv = param.ConvParamToAnalyticParam({t0, t1}, /*analyticOrder=*/true);
class QvgParam2d {
 public:
  /// Has no mappings yet.
  QvgParam2d() = default;
  QvgParam2d(const QvgParam1d& u, const QvgParam1d& v) { SetParam(u, v); }
  /// Both parameters are the same in each direction.
  explicit QvgParam2d(const QvgDomain& domain);
  QvgParam2d(const QvgParam2d& other);
  QvgParam2d(QvgParam2d&&) = default;
  QvgParam2d& operator=(QvgParam2d other);

  /// The code of the class, which has no bases.
  unsigned int GetType() const { return kTypeParam2d; }
  bool IsKindOf(unsigned int type) const { return type == kTypeParam2d; }

  /// Stores copies of both.  When that fails the former mappings stay.
  enum_QvStatus SetParam(const QvgParam1d& u, const QvgParam1d& v);

  /// The mapping of one direction, or null; it belongs to this object.
  const QvgParam1d* GetUParam(bool analyticOrder) const {
    return analyticOrder && m_isSwapUV ? m_v.get() : m_u.get();
  }
  const QvgParam1d* GetVParam(bool analyticOrder) const {
    return analyticOrder && m_isSwapUV ? m_u.get() : m_v.get();
  }
  QvgParam1d* GetUParam(bool analyticOrder) {
    return const_cast<QvgParam1d*>(std::as_const(*this).GetUParam(analyticOrder));
  }
  QvgParam1d* GetVParam(bool analyticOrder) {
    return const_cast<QvgParam1d*>(std::as_const(*this).GetVParam(analyticOrder));
  }
  bool IsSwapUV() const { return m_isSwapUV; }
  const QvgDomain& GetNaturalUVDomain() const { return m_domain; }
  /// How long a turn is in the user's u (`axis` 0) or v (1): the surface may have a part of it, or
  /// several.  0 where the direction does not repeat.
  double Turn(int axis) const;
  /// Whether the domain goes round more than once in the user's u (`axis` 0) or v (1), as that of a
  /// thread does.
  bool HasSeveralTurns(int axis) const { return PeriodOfSeveralTurns(axis) > 0.0; }

  /// The coefficients of both mappings (see QvgParam1d); -1 when one is missing.
  enum_QvStatus GetCoeffA(QvgVector2d& out, bool analyticOrder) const;
  enum_QvStatus GetCoeffB(QvgVector2d& out, bool analyticOrder) const;
  /// The analytic values of half a turn; -1 when a mapping is missing.
  enum_QvStatus GetCorresPi(QvgVector2d& out) const;

  /// With `periodic`, a direction that repeats has every value.
  bool ContainsPoint2d(const QvgVector2d& p, bool periodic) const;
  QvgVector2d ClampPoint2d(const QvgVector2d& p, bool periodic) const;

  /// A direction without mapping keeps its value.
  QvgVector2d ConvParamToAnalyticParam(const QvgVector2d& p, bool analyticOrder) const;
  /// See QvgParam1d.  `reference` is always in the user's order, `tolerance` in that of p.
  QvgVector2d ConvAnalyticParamToParam(const QvgVector2d& p, bool analyticOrder,
                                       const QvgVector2d* reference = nullptr,
                                       const QvgVector2d* tolerance = nullptr) const;
  /// The same place in the turn that is nearest to `reference`, where the domain has several turns;
  /// elsewhere `p`.  Both are in the user's order.
  QvgVector2d InNearestTurn(const QvgVector2d& p, const QvgVector2d& reference) const;

  /// The analytic domains that a domain covers, in analytic order: more than one where a
  /// direction starts again inside it.  `splitFlags`, if given, is appended to: false for a split
  /// in v, then true for one in u.  Without `followSwap`, the domain is in analytic order too.
  enum_QvStatus ConvDomainToAnalyticDomain(const QvgDomain& domain,
                                           QvTStructArray<QvgDomain>& out, bool followSwap,
                                           QvTArray<bool>* splitFlags = nullptr,
                                           bool keepWhole = false) const;
  /// The smallest analytic domain that holds all of these, for a domain in the user's order;
  /// `isSplit` tells that there are several.
  enum_QvStatus ConvDomainToAnalyticHull(const QvgDomain& domain, QvgDomain& out,
                                         bool& isSplit) const;
  /// The reverse.  Without `followSwap`, the results stay in analytic order.
  enum_QvStatus ConvAnalyticDomainToDomain(const QvgDomain& domain,
                                           QvTStructArray<QvgDomain>& out, bool followSwap) const;

  // Each of these changes both directions, or neither when it fails.

  /// Makes half a turn measure `newPi`; see QvgParam1d.
  enum_QvStatus ConvAngleTo(double newPi, QvgVector2d* factors = nullptr);
  enum_QvStatus ConvToDeg(QvgVector2d* factors = nullptr) { return ConvAngleTo(180.0, factors); }
  enum_QvStatus ConvToRad(QvgVector2d* factors = nullptr) {
    return ConvAngleTo(QvgMath::Pi(), factors);
  }
  /// Stretches the parameters so that `domain` covers what the present one covers.
  enum_QvStatus Reparameterize(const QvgDomain& domain) {
    return ChangeBoth(domain, &QvgParam1d::Reparametrize);
  }
  /// Cuts the surface down to `domain`, which lies inside the present one.
  enum_QvStatus TrimWithDomain(const QvgDomain& domain) {
    return ChangeBoth(domain, &QvgParam1d::Trim);
  }
  /// The same without that test: the surface may also grow.
  enum_QvStatus TrimOrExtend(const QvgDomain& domain) {
    return ChangeBoth(domain, &QvgParam1d::SetTrimInterval);
  }
  /// Exchanges the user's u and v.
  enum_QvStatus SwapUV();
  /// Files store plain mappings.  Makes each the kind that the surface needs: `type` is a type
  /// code, `value` where an angle's period starts.  U and V are the analytic directions.
  enum_QvStatus ReconstructFromType(unsigned int typeU, double valueU, unsigned int typeV,
                                    double valueV);
  /// The same for one analytic direction, which repeats as `like` does: the mapping of the curve or
  /// surface that the surface is made from.
  enum_QvStatus ReconstructLike(bool analyticU, const QvgParam1d& like);

  /// Lets the analytic u direction, or else v, run backwards.
  enum_QvStatus Reverse(bool analyticU);
  bool IsReversed(bool analyticU) const;

 private:
  enum_QvStatus ChangeBoth(const QvgDomain& domain,
                           enum_QvStatus (QvgParam1d::*change)(const QvgInterval&));
  void UpdateDomain();
  double PeriodOfSeveralTurns(int axis) const;

  std::unique_ptr<QvgParam1d> m_u;
  std::unique_ptr<QvgParam1d> m_v;
  bool m_isSwapUV = false;
  QvgDomain m_domain;
};
