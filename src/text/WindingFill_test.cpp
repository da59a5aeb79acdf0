#include "text/WindingFill.h"

#include <gtest/gtest.h>

#include <cmath>

// The halves of the star cross on the same levels.  A list of levels that had ended early, before
// the triangle, once passed for a whole one.
TEST(WindingFill, CountsAllLevelsOfThousandsOfCrossings) {
  const double kPi = 3.14159265358979, radius = 1000;
  const int count = 101, step = 50;
  std::vector<yx_Point2D> star;
  for (int i = 0; i < count; ++i) {
    const double angle = 2 * kPi * (i * step % count) / count;
    star.push_back({static_cast<float>(radius * std::sin(angle)),
                    static_cast<float>(radius * std::cos(angle))});
  }
  std::vector<yx_Point2D> points;
  std::vector<int> indices;
  FillByWinding({star, {{3000, -1700}, {4000, -1700}, {3000, 1700}}}, points, indices);
  double area = 0;
  for (std::size_t i = 0; i < indices.size(); i += 3) {
    const yx_Point2D &a = points[indices[i]], &b = points[indices[i + 1]];
    const yx_Point2D& c = points[indices[i + 2]];
    area += ((b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x)) / 2;
  }
  // The outer corners, and between them the inner ones, where neighbouring sides cross.
  const double inner = radius * std::cos(kPi * step / count) / std::cos(kPi * (step - 1) / count);
  const double expected = count * radius * inner * std::sin(kPi / count) + 1000 * 3400 / 2;
  EXPECT_NEAR(expected, area, 1e-4 * expected);
}
