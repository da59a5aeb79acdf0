/*
 * Checks the products, normalizing, derivatives and angles of the vectors. The derivative formulas
 * are compared with central differences of the same motion, at + t * d1 + t * t / 2 * d2, so that
 * an error in a formula can't hide in its own expectation. Where a call must fail, the result
 * starts at 7, which shows that it was left untouched.
 */
#include "foundation/QvgVector.h"

#include <gtest/gtest.h>

#include <limits>

TEST(QvgVector, HasThreeProductsOfVectors) {
  const QvgVector3d a(1, 2, 3), b(4, 5, 7);
  // By coordinates: 2*7 - 3*5 = -1, 3*4 - 1*7 = 5, 1*5 - 2*4 = -3.
  EXPECT_TRUE(a * b == QvgVector3d(-1, 5, -3));
  EXPECT_TRUE(a.Scale(b) == QvgVector3d(4, 10, 21));
  EXPECT_EQ(35, a.dot(b));
}

TEST(QvgVector, RefusesToNormalizeWhatHasNoDirection) {
  const double inf = std::numeric_limits<double>::infinity();
  // The limit applies to the squared length: 1.1e-12 gives 1.21e-24, above 1e-24, while 1e-12
  // doesn't exceed it. 1e200 squared is infinite, and inf - inf fails every comparison.
  const struct {
    const char* what;
    QvgVector3d in;
    enum_QvStatus status;
    QvgVector3d out;
  } cases[] = {
      {"ordinary", {0, 3, 4}, kStatusOk, {0, 0.6, 0.8}},
      {"just long enough", {0, 1.1e-12, 0}, kStatusOk, {0, 1, 0}},
      {"1e-12 long", {1e-12, 0, 0}, kStatusSevere, {}},
      {"squared length overflows", {1e200, 0, 0}, kStatusSevere, {}},
      {"no number", {0, inf - inf, 0}, kStatusSevere, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvgVector3d v = c.in;
    EXPECT_EQ(c.status, v.normalize());
    // Also holds for the refused vectors, which must have become zero.
    EXPECT_LT(v.Distance(c.out), 1e-15);
  }
}

TEST(QvgVector, DerivesItsDirection) {
  // A vector that moves on a curve with the derivatives d1 and d2, beside differences of small
  // steps.
  const QvgVector3d at(1, 2, -2), d1(3, -1, 0.5), d2(-2, 4, 1);
  // Small enough for a truncation error near 1e-8, large enough that dividing rounding errors by
  // step * step stays below 1e-6.
  const double step = 1e-4;
  const auto directionAt = [&](double t) {
    QvgVector3d v = at + t * d1 + t * t / 2 * d2;
    v.normalize();
    return v;
  };
  const QvgVector3d before = directionAt(-step), here = directionAt(0), after = directionAt(step);
  EXPECT_LT(at.NormalizedDerivative(d1).Distance((after - before) / (2 * step)), 1e-6);
  EXPECT_LT(at.NormalizedDerivative2(d1, d2).Distance((after - 2 * here + before) / (step * step)),
            1e-6);
  EXPECT_TRUE(QvgVector3d().NormalizedDerivative2(d1, d2) == QvgVector3d());

  // Along a second way e, and on both ways at once.
  const QvgVector3d e(-1, 2, 0.5), de(0.3, 1, -2);
  // The first derivative along d1, seen while the place moves along e. d1 itself changes by `de`
  // on the way, which makes `de` the mixed derivative in the call below.
  const auto derivativeAt = [&](double t) {
    return (at + t * e).NormalizedDerivative(d1 + t * de);
  };
  EXPECT_LT(at.NormalizedCrossDerivative(d1, e, de)
                .Distance((derivativeAt(step) - derivativeAt(-step)) / (2 * step)),
            1e-6);
}

TEST(QvgVector, DerivesItsLength) {
  const QvgVector3d at(1, 2, -2), d1(3, -1, 0.5), d2(-2, 4, 1);
  const auto lengthAt = [&](double t) { return (at + t * d1 + t * t / 2 * d2).length(); };
  const double step = 1e-4;
  double first = 7, second = 7;
  EXPECT_EQ(kStatusSevere, QvgVector3d(1e-13, 0, 0).LengthDeriv(d1, first));
  // The second derivative compares the squared length with 1e-12: 1e-7 squared is 1e-14 and is
  // refused, although the first derivative would accept that length.
  EXPECT_EQ(kStatusSevere, QvgVector3d(1e-7, 0, 0).LengthDeriv2(d1, d2, second));
  EXPECT_EQ(7, first);
  EXPECT_EQ(7, second);
  // `at` is 3 long and perpendicular to d1, so the first derivative is 0 and the second (10.25 +
  // 4) / 3 = 4.75.
  ASSERT_EQ(kStatusOk, at.LengthDeriv(d1, first));
  ASSERT_EQ(kStatusOk, at.LengthDeriv2(d1, d2, second));
  EXPECT_NEAR((lengthAt(step) - lengthAt(-step)) / (2 * step), first, 1e-6);
  EXPECT_NEAR((lengthAt(step) - 2 * lengthAt(0) + lengthAt(-step)) / (step * step), second, 1e-6);
}

TEST(QvgVector, MeasuresAngles) {
  double angle = 7;
  EXPECT_EQ(kStatusSevere, QvgVector3d(1, 0, 0).Angle(QvgVector3d(), angle));
  EXPECT_EQ(7, angle);
  // Rounding alone would give 1.5e-8 for some of these.
  for (double t = 0.1; t < 10; t += 0.1) {
    const QvgVector3d v(t, 1 / t, 0.3);
    ASSERT_EQ(kStatusOk, v.Angle(v * 0.7, angle));
    EXPECT_EQ(0, angle);
    ASSERT_EQ(kStatusOk, v.Angle(v * -0.7, angle));
    EXPECT_EQ(std::acos(-1.0), angle);
  }
  EXPECT_EQ(kStatusOk, QvgVector2d(1, 0).Angle(QvgVector2d(-1, -1), angle));
  EXPECT_NEAR(2.356194490192345, angle, 1e-15);

  // The axis is z, and what lies along it doesn't count: (1, 0, 7) turns like (1, 0, 0). A half
  // turn must give pi and not -pi, and (0, 0, 5) has nothing across the axis, hence 0.
  const struct {
    QvgVector3d to;
    double angle;
  } turns[] = {{{0, 1, 0}, M_PI / 2}, {{0, -1, 3}, -M_PI / 2}, {{-2, 0, 0}, M_PI}, {{0, 0, 5}, 0}};
  for (const auto& turn : turns) {
    EXPECT_EQ(kStatusOk, QvgVector3d(0, 0, 2).CCWAngle({1, 0, 7}, turn.to, angle));
    EXPECT_NEAR(turn.angle, angle, 1e-15);
  }

  // The slope 0.01 / 5 = 0.002 is within the angle 0.01; 0.1 / 5 = 0.02 below is not.
  EXPECT_EQ(1, QvgVector3d(1, 0, 0).IsParallelTo(QvgVector3d(5, 0.01, 0), 0.01));
  EXPECT_EQ(-1, QvgVector3d(1, 0, 0).IsParallelTo(QvgVector3d(-5, 0.01, 0), 0.01));
  EXPECT_EQ(0, QvgVector3d(1, 0, 0).IsParallelTo(QvgVector3d(5, 0.1, 0), 0.01));
  EXPECT_EQ(0, QvgVector3d(1, 0, 0).IsParallelTo(QvgVector3d(), 0.01));
}
