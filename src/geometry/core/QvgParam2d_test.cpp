/*
 * Checks the pair of mappings through its public methods: order of the directions, changes that
 * affect both or neither, splitting of periodic domains, the rebuilding of plain mappings, and an
 * object without mappings. Several cases end with the second direction failing, which is where the
 * first has to be undone.
 */
#include "geometry/core/QvgParam2d.h"

#include <gtest/gtest.h>

#include "geometry/core/QvgAngleParam1d.h"

static void ExpectDomain(const QvgVector2d& min, const QvgVector2d& max, const QvgDomain& d) {
  EXPECT_TRUE(d.Min() == min && d.Max() == max)
      << d.Min().x << ' ' << d.Min().y << ", " << d.Max().x << ' ' << d.Max().y;
}

TEST(QvgParam2d, ExchangesItsDirections) {
  // u covers 0 to 1 and v 2 to 5, so that a mixed-up direction shows in the numbers.
  QvgParam2d param(QvgDomain({0, 2}, {1, 5}));
  ASSERT_EQ(kStatusOk, param.SwapUV());
  ExpectDomain({2, 0}, {5, 1}, param.GetNaturalUVDomain());
  // The analytic u keeps its interval 0 to 1 through the exchange, while the user's u now has 2 to
  // 5.
  EXPECT_EQ(1, param.GetUParam(true)->GetMax());
  EXPECT_EQ(5, param.GetUParam(false)->GetMax());
  EXPECT_TRUE(param.ConvParamToAnalyticParam({3, 0.5}, true) == QvgVector2d(0.5, 3));
  EXPECT_TRUE(param.ConvParamToAnalyticParam({3, 0.5}, false) == QvgVector2d(3, 0.5));
  EXPECT_TRUE(param.ConvAnalyticParamToParam({0.5, 3}, true) == QvgVector2d(3, 0.5));

  ASSERT_EQ(kStatusOk, param.Reverse(/*analyticU=*/true));
  // The analytic u is the user's v by now.
  EXPECT_TRUE(param.GetVParam(false)->IsReversed());
  QvgVector2d a;
  ASSERT_EQ(kStatusOk, param.GetCoeffA(a, /*analyticOrder=*/true));
  EXPECT_TRUE(a == QvgVector2d(-1, 1));
}

TEST(QvgParam2d, ChangesBothDirectionsOrNeither) {
  const QvgDomain domain({0, 0}, {1, 1});
  QvgParam2d param(domain);
  const auto expectUntouched = [&] {
    ExpectDomain({0, 0}, {1, 1}, param.GetNaturalUVDomain());
    EXPECT_EQ(0, param.GetUParam(false)->GetMin());
    EXPECT_EQ(1, param.GetUParam(false)->GetCoeffA());
    EXPECT_EQ(1, param.GetVParam(false)->GetMax());
  };
  // u would accept 0.5 to 1, but v cannot be trimmed to 2 when it ends at 1.
  EXPECT_EQ(kStatusSevere, param.TrimWithDomain({{0.5, 0.5}, {1, 2}}));
  expectUntouched();
  // Here v fails because its new interval, 3 to 3, has no length.
  EXPECT_EQ(kStatusSevere, param.Reparameterize({{0, 3}, {5, 3}}));
  expectUntouched();
  // The domain that TrimWithDomain refused is fine here, because growing is allowed.
  EXPECT_EQ(kStatusOk, param.TrimOrExtend({{0.5, 0.5}, {1, 2}}));
  EXPECT_EQ(2, param.GetVParam(false)->GetMax());

  // The copy has mappings of its own, so reversing the original must not show in it.
  const QvgParam2d copy = param;
  param.Reverse(true);
  EXPECT_FALSE(copy.IsReversed(true));
}

TEST(QvgParam2d, SplitsDomainsWhereADirectionStartsAgain) {
  QvgAngleRadParam1d turn;
  // The interval crosses a full turn at about 6.283, so it covers 4 to 6.283 and then 0 to about
  // 1.717.
  turn.SetTrimInterval({4, 8});
  for (const bool swap : {false, true}) {
    QvgParam2d param(turn, QvgParam1d({0, 1}, 1, 0));
    if (swap) param.SwapUV();
    QvTStructArray<QvgDomain> domains;
    QvTArray<bool> splits;
    ASSERT_EQ(kStatusOk, param.ConvDomainToAnalyticDomain(param.GetNaturalUVDomain(), domains,
                                                          /*followSwap=*/true, &splits));
    ASSERT_EQ(2u, domains.GetSize());
    ExpectDomain({4, 0}, {QvgMath::Pi2(), 1}, domains[0]);
    ExpectDomain({0, 0}, {8 - QvgMath::Pi2(), 1}, domains[1]);
    ASSERT_EQ(1u, splits.GetSize());
    // True stands for the analytic u, also when the user sees that direction as v.
    EXPECT_TRUE(splits[0]);

    // A copy is needed, because the next call refills `domains`.
    const QvgDomain analytic = domains[0];
    ASSERT_EQ(kStatusOk, param.ConvAnalyticDomainToDomain(analytic, domains, /*followSwap=*/true));
    ASSERT_EQ(1u, domains.GetSize());
    ExpectDomain(swap ? QvgVector2d(0, 4) : QvgVector2d(4, 0),
                 swap ? QvgVector2d(1, QvgMath::Pi2()) : QvgVector2d(QvgMath::Pi2(), 1),
                 domains[0]);
    ASSERT_EQ(kStatusOk, param.ConvDomainToAnalyticDomain(param.GetNaturalUVDomain(), domains, true,
                                                          nullptr, /*keepWhole=*/true));
    ASSERT_EQ(1u, domains.GetSize());
    // Kept whole, the interval runs on past the full turn to 8.
    ExpectDomain({4, 0}, {8, 1}, domains[0]);
  }
}

TEST(QvgParam2d, BecomesTheKindsThatASurfaceNeeds) {
  QvgParam2d param(QvgParam1d({0, 1}, 2, 0), QvgParam1d({0, 1}, 1, 0));
  EXPECT_EQ(kStatusSevere, param.ReconstructFromType(kTypeAngleRadParam1d, 1, 12345, 0));
  EXPECT_FALSE(param.GetUParam(true)->IsPeriodic()) << "neither, when one fails";
  ASSERT_EQ(kStatusOk, param.ReconstructFromType(kTypeAngleRadParam1d, 1, kTypeParam1d, 0));
  const auto* u = QvCast<QvgPeriodicParam1d>(param.GetUParam(true));
  ASSERT_TRUE(u);
  EXPECT_EQ(2, u->GetCoeffA());
  EXPECT_EQ(1, u->GetMax());
  EXPECT_EQ(1, u->GetAnalPeriodStart());
  // The coefficient 2 maps 0 to 1 onto analytic 0 to 2; the period start of 1 does not move that
  // minimum.
  EXPECT_EQ(0, u->GetAnalValMin());
  EXPECT_FALSE(param.GetVParam(true)->IsPeriodic());
}

TEST(QvgParam2d, DoesWithoutMappings) {
  QvgParam2d none;
  QvgVector2d out;
  QvTStructArray<QvgDomain> domains;
  EXPECT_TRUE(none.ConvParamToAnalyticParam({1, 2}, true) == QvgVector2d(1, 2));
  EXPECT_EQ(kStatusSevere, none.GetCoeffA(out, true));
  EXPECT_EQ(kStatusNullPointer, none.ConvToDeg());
  // Conversions of domains report a null pointer, whereas reading coefficients and trimming return
  // the severe status.
  EXPECT_EQ(kStatusNullPointer, none.ConvDomainToAnalyticDomain(QvgDomain(), domains, true));
  EXPECT_EQ(kStatusSevere, none.TrimOrExtend(QvgDomain()));
  EXPECT_FALSE(none.ContainsPoint2d({0, 0}, true));
}
