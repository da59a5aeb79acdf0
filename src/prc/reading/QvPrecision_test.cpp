/*
 * Checks both directions of the conversion, with NaN and the smallest double among the values.
 */
#include "prc/reading/QvPrecision.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(QvPrecision, CountsDecimalPlaces) {
  const struct {
    double value;
    unsigned int places;
  } cases[] = {{0.001, 3}, {0.5, 1}, {1, 0}, {5, 0}, {0, 0}, {-0.1, 0}, {NAN, 0}, {5e-324, 324}};
  for (const auto& c : cases) EXPECT_EQ(c.places, get_precision(c.value)) << c.value;
  EXPECT_EQ(1, compute_precision(0));
  EXPECT_DOUBLE_EQ(0.001, compute_precision(3));
  // Returns quickly only because the loop stops once the precision has sunk to 0.
  EXPECT_EQ(0, compute_precision(4000000000));
}
