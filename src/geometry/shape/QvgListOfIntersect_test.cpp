/*
 * Compares the sweep with a plain test of all pairs of edges on 3000 random polygons. A table of
 * small cases then pins down what the polygons hardly reach: shared ends, upright edges, no
 * segments and a coordinate that is no number.
 */
#include "geometry/shape/QvgListOfIntersect.h"

#include <gtest/gtest.h>

#include "tests/support/Random.h"

namespace {

// Twice the signed area of the triangle a, b, p: positive when p lies left of the way from a to b.
// For (0, 0), (1, 0) and (0, 1) it is 1.
double Side(const QvgVector2d& a, const QvgVector2d& b, const QvgVector2d& p) {
  return (b.x - a.x) * (p.y - a.y) - (b.y - a.y) * (p.x - a.x);
}

}  // namespace

// 20,000 polygons were tried by hand.
TEST(QvgListOfIntersect, FindsACrossingExactlyWhereAllPairsDo) {
  Random random;
  int crossing = 0;
  for (int round = 0; round < 3000; ++round) {
    const int n = random.Whole(3, 9);
    std::vector<QvgVector2d> corners(n);
    for (int i = 0; i < n; ++i) {
      // Half of them run round a centre, so that many cross nowhere.
      const double angle = 6.28 * i / n, size = random(0.2, 2);
      corners[i] = round % 2 ? QvgVector2d(size * std::cos(angle), size * std::sin(angle))
                             : QvgVector2d(random(), random());
    }
    const auto corner = [&](int i) { return corners[i % n]; };
    bool expected = false;
    QvgListOfIntersect edges;
    for (int i = 0; i < n; ++i) {
      edges.AddSegment(corner(i), corner(i + 1));
      for (int j = i + 2; j < n; ++j) {
        // The last edge ends where the first begins, so these two share a corner.
        if ((j + 1) % n == i) continue;
        // Two edges cross when each has the ends of the other strictly on opposite sides.
        expected |= Side(corner(i), corner(i + 1), corner(j)) *
                            Side(corner(i), corner(i + 1), corner(j + 1)) <
                        0 &&
                    Side(corner(j), corner(j + 1), corner(i)) *
                            Side(corner(j), corner(j + 1), corner(i + 1)) <
                        0;
      }
    }
    crossing += expected;
    ASSERT_EQ(expected, edges.IsIntersection()) << round;
  }
  // Both answers must come up often, or the comparison would show little.
  EXPECT_GT(crossing, 500);
  EXPECT_LT(crossing, 2500);
}

TEST(QvgListOfIntersect, TellsTouchingFromCrossing) {
  const struct {
    const char* what;
    std::vector<QvgVector2d> ends;  // two for each segment
    int answer;
  } cases[] = {
      {"nothing", {}, 0},
      {"an X", {{0, 0}, {2, 2}, {0, 2}, {2, 0}}, 1},
      {"a V", {{0, 0}, {2, 2}, {0, 0}, {2, 0}}, 0},
      {"a square with upright edges",
       {{0, 0}, {1, 0}, {1, 0}, {1, 1}, {1, 1}, {0, 1}, {0, 1}, {0, 0}},
       0},
      {"no number", {{0, 0}, {std::nan(""), 2}}, -1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvgListOfIntersect segments;
    for (std::size_t i = 0; i < c.ends.size(); i += 2)
      segments.AddSegment(c.ends[i], c.ends[i + 1]);
    EXPECT_EQ(c.answer, segments.IsIntersection());
  }
}
