/*
 * Checks the overflow tests for signed and unsigned numbers, then that the checked arithmetic
 * throws where the result does not fit.
 */
#include "foundation/QvStrongAssertFailed.h"

#include <gtest/gtest.h>

#include <climits>
#include <cstdint>

// Every pair of the values where signs, halves and limits meet, against 64-bit arithmetic.
TEST(QvStrongAssertFailed, OverflowsAreFoundExactly) {
  const int values[] = {INT_MIN, INT_MIN + 1, -65536, -2, -1, 0, 1, 2, 32768, 65536, 0x3FFFFFFF,
                        0x40000000, INT_MAX};
  for (int a : values) {
    for (int b : values) {
      SCOPED_TRACE(testing::Message() << a << ", " << b);
      const std::int64_t sum = std::int64_t(a) + b, product = std::int64_t(a) * b;
      // Narrowing to int changes the value exactly when the 64-bit result does not fit.
      EXPECT_EQ(sum != int(sum), IntAdditionOverflow(a, b));
      EXPECT_EQ(product != int(product), IntMultiplicationOverflow(a, b));
      // Negative values turn into large unsigned ones, -1 into 0xFFFFFFFF, so the same list
      // reaches the upper unsigned limit.
      const unsigned int ua = a, ub = b;
      EXPECT_EQ(std::uint64_t(ua) + ub > UINT_MAX, UIntAdditionOverflow(ua, ub));
      EXPECT_EQ(std::uint64_t(ua) * ub > UINT_MAX, UIntMultiplicationOverflow(ua, ub));
    }
  }
}

TEST(QvStrongAssertFailed, IsThrownInsteadOfAWrongResult) {
  EXPECT_EQ(4000u, UIntMultiplication(1000, 4));
  // The product is 2 to the power of 32, which would wrap to 0.
  EXPECT_THROW(UIntMultiplication(0x40000000, 4), QvStrongAssertFailed);
  EXPECT_THROW(UIntAddition(0xFFFFFFFF, 1), QvStrongAssertFailed);
  EXPECT_THROW(IntAddition(INT_MAX, 1), QvStrongAssertFailed);
  // The exact result is one more than INT_MAX.
  EXPECT_THROW(IntMultiplication(INT_MIN, -1), QvStrongAssertFailed);
}
