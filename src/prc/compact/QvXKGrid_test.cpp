/*
 * Pins down rounding to the grid and the bit widths of unsigned numbers.
 */
#include "prc/compact/QvXKGrid.h"

#include <gtest/gtest.h>

#include "prc/reading/QvXKDeserialization.h"

TEST(QvXKGrid, HalvesRoundAwayFromZero) {
  const struct {
    double value, step, nearest;
  } cases[] = {{2.5, 1, 3},       {-2.5, 1, -3},
               {0.4, 1, 0},       {-0.74, 0.5, -0.5},
               {5e12, 1, 5e12},   {5e12 + 0.5, 1, 5e12 + 0.5},  // too many steps
               {3, 0, 3}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.value);
    EXPECT_EQ(c.nearest, XKFindNearestDouble(c.value, c.step));
    // With step 0 the two zero coordinates become 0 / 0, so this covers NaN too.
    EXPECT_EQ(QvgVector3d(c.nearest, 0, 0), GetCompactPt({c.value, 0, 0}, c.step));
  }
  EXPECT_EQ(3.0f, XKFindNearestFloat(2.5f, 1.0f));
}

// The width is the least w from 1 up with 2^(w-1) >= value: 4 takes 3, 5 takes 4, and the largest
// takes 33.
TEST(QvXKGrid, WidthsHoldTheirNumbers) {
  const struct {
    unsigned value, width;
  } cases[] = {{0, 1}, {1, 1}, {2, 2}, {3, 3}, {4, 3}, {5, 4}, {8, 4}, {0xFFFFFFFF, 33}};
  for (const auto& c : cases) {
    EXPECT_EQ(c.width, QvXKDeserialization::GetNbBitToSetBinaryOfUlong(c.value)) << c.value;
  }
}
