/*
 * Fixes the edges of the tolerant comparisons and of the trigonometric functions that accept
 * arguments slightly out of range.
 */
#include "foundation/QvgMath.h"

#include <gtest/gtest.h>

TEST(QvgMath, ComparesWithinATolerance) {
  EXPECT_TRUE(QvgMath::IsZero(9.9e-13));
  EXPECT_FALSE(QvgMath::IsZero(1e-12));
  // The tolerance grows with the values: about 1e-6 at 1e6, but 1e-12 near zero.
  EXPECT_TRUE(QvgMath::IsEqual(1e6, 1e6 + 1e-7));
  EXPECT_FALSE(QvgMath::IsEqual(0.0, 2e-12));
  EXPECT_TRUE(QvgMath::IsLess(1.0, 1.0) && QvgMath::IsMore(1.0, 1.0));
  EXPECT_FALSE(QvgMath::IsLess(1.0, 0.9) || QvgMath::IsMore(0.9, 1.0));
}

TEST(QvgMath, ForgivesRoundingInTrigonometry) {
  EXPECT_EQ(0.0, QvgMath::ACos(1.0000001));
  EXPECT_EQ(-QvgMath::Pi_2(), QvgMath::ASin(-2.0));
  EXPECT_EQ(0.0, QvgMath::Atan2(0.0, -0.0));
  EXPECT_EQ(QvgMath::Pi(), QvgMath::Atan2(0.0, -1.0));
  EXPECT_TRUE(std::signbit(QvgMath::Max(0.0, -0.0))) << "of equal values, the second";
}
