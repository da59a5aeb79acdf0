/*
 * Tests the interval against plain sets of points: for each pair of small intervals, sampled
 * membership predicts what intersection, union and inclusion must answer. Separate cases pin down
 * tolerance, strictness and intervals that are empty or have no length.
 */
#include "geometry/core/QvgInterval.h"

#include <gtest/gtest.h>

static void ExpectInterval(double min, double max, const QvgInterval& i) {
  EXPECT_EQ(min, i.Min());
  EXPECT_EQ(max, i.Max());
}

// All intervals with ends from 0 to 5, and the empty one.
static std::vector<QvgInterval> SmallIntervals() {
  std::vector<QvgInterval> all = {QvgInterval()};
  for (int a = 0; a <= 5; ++a) {
    for (int b = a; b <= 5; ++b) all.emplace_back(a, b);
  }
  return all;
}

TEST(QvgInterval, AgreesWithTheSetsOfItsPoints) {
  for (const QvgInterval& a : SmallIntervals()) {
    for (const QvgInterval& b : SmallIntervals()) {
      QvgInterval both = a, either = a, gathered;
      const bool common = !QvFailed(both.Intersection(b));
      EXPECT_EQ(a.IsValid() || b.IsValid(), !QvFailed(either.Union(b)));
      EXPECT_EQ(common, both.IsValid());
      EXPECT_EQ(common, !a.IsDisjoint(b));
      bool inside = a.IsValid();
      // Half steps from beyond both ends also sample the gaps between whole numbers, so 0 to 1 and
      // 2 to 3 show 1.5 as a point of neither.
      for (double x = -0.5; x <= 5.5; x += 0.5) {
        const bool inA = a.IsPointIn(x, false), inB = b.IsPointIn(x, false);
        EXPECT_EQ(inA && inB, both.IsPointIn(x, false));
        if (inA || inB) gathered.Set(x, true);
        inside = inside && (inA || !inB);
      }
      ExpectInterval(gathered.Min(), gathered.Max(), either);
      // IncludesStrict looks only at the two ends, and those of an empty interval, 1 and -1, say
      // nothing about its points.
      if (b.IsValid()) {
        EXPECT_EQ(inside, a.IncludesStrict(b, false));
        EXPECT_EQ(inside, a.IncludesTol(b, false));
      }
    }
  }
}

TEST(QvgInterval, KeepsItsSmallPrint) {
  const QvgInterval unit(0, 1);
  EXPECT_TRUE(unit.IncludesTol({-1e-13, 1}, false));
  EXPECT_FALSE(unit.IncludesTol({-1e-11, 1}, false));
  // Strict: one end inside is enough.
  EXPECT_TRUE(unit.IncludesStrict({0, 0.5}, true));
  EXPECT_FALSE(unit.IncludesStrict({0, 1}, true));

  EXPECT_EQ(7, QvgInterval(7, 7).NormalizedParameterAt(7));
  EXPECT_EQ(1, QvgInterval(0.1, 0.7).NormalizedParameterAt(0.7));
  // The ends cross and become 1 and 0, which counts as empty.
  EXPECT_FALSE(QvgInterval(0, 1).Enlarge(-1).IsValid());
  EXPECT_EQ(0, QvgInterval().Length());
}
