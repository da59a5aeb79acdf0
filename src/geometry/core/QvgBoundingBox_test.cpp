/*
 * Checks the box and the domain in two ways. Random boxes with small whole coordinates are
 * compared with brute force over their grid points, which gives the expected union, overlap,
 * inclusion and distances without using the code for them. Fixed cases then cover lines,
 * transforms, measures and the points where a domain behaves differently from a box.
 */
#include "geometry/core/QvgBoundingBox.h"

#include <gtest/gtest.h>

#include <cfloat>

#include "geometry/core/QvgAxis2Placement.h"
#include "geometry/core/QvgDomain.h"
#include "tests/support/Random.h"

namespace {

// Whole numbers, so that boxes often touch.
struct RandomBoxes : Random {
  double Coordinate() { return Whole(0, 6); }
  QvgVector3d Corner() {
    const double x = Coordinate(), y = Coordinate();
    return {x, y, Coordinate()};
  }
  QvgBoundingBox Next() {
    QvgBoundingBox box;
    // Now and then the box stays empty, so that the failing answers are exercised too.
    if (Whole(0, 6) == 0) return box;
    // Two calls of Set put the coordinates in order; the constructor would store the corners as
    // drawn, often inverted.
    box.Set(Corner(), true);
    box.Set(Corner(), true);
    return box;
  }
};

template <class Visit>
void ForEachGridPoint(const QvgBoundingBox& box, Visit visit) {
  // Steps of 1 reach both ends because the coordinates are whole. A new, empty box has min.x = 1
  // and max.x = -1, so nothing is visited.
  for (double x = box.Min().x; x <= box.Max().x; ++x) {
    for (double y = box.Min().y; y <= box.Max().y; ++y) {
      for (double z = box.Min().z; z <= box.Max().z; ++z) visit(QvgVector3d(x, y, z));
    }
  }
}

}  // namespace

TEST(QvgBoundingBox, AgreesWithTheSetsOfItsPoints) {
  RandomBoxes random;
  for (int round = 0; round < 300; ++round) {
    const QvgBoundingBox a = random.Next(), b = random.Next();
    // Intersection and Union change the box they are called on, so each gets its own copy of a.
    QvgBoundingBox both = a, either = a, gathered;
    double nearest = DBL_MAX, farthest = 0;
    bool common = false, inside = true;
    ForEachGridPoint(a, [&](const QvgVector3d& p) {
      gathered.Set(p, true);
      common = common || b.IsPointIn(p, 0, false);
      ForEachGridPoint(b, [&](const QvgVector3d& q) {
        nearest = std::min(nearest, p.Distance(q));
        farthest = std::max(farthest, p.Distance(q));
      });
    });
    ForEachGridPoint(b, [&](const QvgVector3d& q) {
      gathered.Set(q, true);
      inside = inside && a.IsPointIn(q, 0, false);
    });

    // Boxes that meet share at least one grid point, since the overlap's own corners are whole
    // numbers taken from a or b.
    EXPECT_EQ(common, !QvFailed(both.Intersection(b)));
    EXPECT_EQ(common, !a.IsDisjoint(b));
    EXPECT_EQ(a.IsValid() || b.IsValid(), !QvFailed(either.Union(b)));
    EXPECT_TRUE(gathered.Min() == either.Min() && gathered.Max() == either.Max());
    QvgVector3d p, q;
    if (QvFailed(a.GetClosestPoint(b, p, q))) {
      EXPECT_FALSE(a.IsValid() && b.IsValid());
      // With an empty box there are no pairs of points, so nearest and farthest still hold their
      // starting values.
      continue;
    }
    EXPECT_EQ(inside, a.IncludesStrict(b, false));
    // p and q need not be grid points: where the ranges 0 to 2 and 1 to 4 overlap, both get 1.5.
    // The distance still matches, because only the gaps between the boxes add to it.
    EXPECT_TRUE(a.IsPointIn(p, 0, false) && b.IsPointIn(q, 0, false));
    EXPECT_DOUBLE_EQ(nearest, p.Distance(q));
    EXPECT_DOUBLE_EQ(nearest, a.MinimumDistanceTo(b));
    EXPECT_DOUBLE_EQ(farthest, a.MaximumDistanceTo(b));
  }
}

TEST(QvgBoundingBox, MeetsLines) {
  const QvgBoundingBox unit({0, 0, 0}, {1, 1, 1});
  const struct {
    const char* what;
    QvgVector3d point, direction;
    enum_QvStatus status;
    bool hit;
    double tMin, tMax;
  } cases[] = {
      {"through", {-1, 0.5, 0.5}, {1, 0, 0}, kStatusOk, true, 1, 2},
      {"backwards and slanted", {2, 2, 0.5}, {-1, -1, 0}, kStatusOk, true, 1, 2},
      {"past", {-1, 2, 0.5}, {1, 0, 0}, kStatusOk, false, -DBL_MAX, DBL_MAX},
      {"past a corner", {-1, 0.5, 0.5}, {1, 1, 0}, kStatusOk, false, -DBL_MAX, DBL_MAX},
      {"along an edge's point", {1, 1, 0.5}, {1, -1, 0}, kStatusOk, true, 0, 0},
      {"direction too short", {-1, 0.5, 0.5}, {0.0001, 0, 0}, kStatusInvalidInput, false, 7, 7},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Starting values that differ from the expected ones show what gets written: a direction that
    // is too short sets hit to false but leaves both parameters at 7.
    bool hit = true;
    double tMin = 7, tMax = 7;
    EXPECT_EQ(c.status, unit.Intersection(c.point, c.direction, hit, &tMin, &tMax));
    EXPECT_EQ(c.hit, hit);
    EXPECT_EQ(c.tMin, tMin);
    EXPECT_EQ(c.tMax, tMax);
  }
}

TEST(QvgBoundingBox, MovesAndMeasures) {
  const QvgAxis2Placement quarterTurn({10, 0, 0}, {0, 0, 1}, {0, 1, 0});
  const QvgVector3d scale(2, 1, 1);
  QvgBoundingBox box({0, 0, 0}, {1, 2, 3}), empty;
  // Scaling makes the box 2 by 2 by 3. The turn then sends (x, y, z) to (10 - y, x, z), so x runs
  // from 8 to 10 and y from 0 to 2.
  box.Transform(quarterTurn, &scale);
  EXPECT_LT(box.Min().Distance({8, 0, 0}), 1e-15);
  EXPECT_LT(box.Max().Distance({10, 2, 3}), 1e-15);
  empty.Transform(quarterTurn, nullptr);
  EXPECT_FALSE(empty.IsValid());

  const QvgBoundingBox flat({0, 0, 0}, {2, 3, 0});
  EXPECT_EQ(0, flat.Volume());
  EXPECT_EQ(12, flat.Area());
  EXPECT_EQ(0, empty.Area());
  // The farthest corner is (11, 0, 0): 10.2 lies below the middle 10.5 and 0.75 above 0.5, which
  // leaves 0.8, 0.75 and 0.75.
  EXPECT_DOUBLE_EQ(std::sqrt(0.64 + 2 * 0.5625),
                   QvgBoundingBox({10, 0, 0}, {11, 1, 1}).MaximumDistanceTo({10.2, 0.75, 0.75}));
}

TEST(QvgDomain, KeepsItsSmallPrint) {
  QvgDomain unit({0, 0}, {1, 1});
  // The left side sticks out by less than the tolerance, and the top at 0.5 makes the two domains
  // differ, as strict demands.
  EXPECT_TRUE(unit.IncludesTol({{-1e-13, 0}, {1, 0.5}}, true));
  EXPECT_FALSE(unit.IncludesTol({{0, 0}, {1, 1}}, true));
  QvgVector2d corners[4];
  EXPECT_EQ(kStatusOk, unit.GetCorners(corners));
  EXPECT_TRUE(corners[1] == QvgVector2d(1, 0) && corners[2] == QvgVector2d(1, 1));

  double tMin = 0, tMax = 0;
  EXPECT_TRUE(unit.Intersection({-1, 0.5}, {1, 0}, &tMin, &tMax));
  EXPECT_EQ(1, tMin);
  EXPECT_EQ(2, tMax);
  EXPECT_FALSE(unit.Intersection({-1, 2}, {1, 0}, &tMin, &tMax));
  // x is inside for t from 1 to 2, but y only from -0.5 to 0.5, so the stretches never meet.
  EXPECT_FALSE(unit.Intersection({-1, 0.5}, {1, 1}, nullptr, nullptr));

  unit.Enlarge(-1);
  EXPECT_TRUE(unit.Min() == QvgVector2d(-1, -1) && unit.Max() == QvgVector2d(2, 2));
  EXPECT_EQ(kStatusSevere, QvgDomain().GetCorners(corners));
}
