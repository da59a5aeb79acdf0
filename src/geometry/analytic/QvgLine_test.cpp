/*
 * Checks where a line puts its points, inside its bounds and beyond them, for plain, segment,
 * mirrored and restarted lines. The expected points follow by hand from origin + s * direction,
 * with the scale of the transform applied to both the direction and the parameters of a box hit.
 * Refusals are compared with their exact status, so a changed code fails here too.
 */
#include "geometry/analytic/QvgLine.h"

#include <gtest/gtest.h>

#include "geometry/core/QvgBoundingBox.h"
#include "tests/support/PointOf.h"

TEST(QvgLine, RunsFromItsOriginAtTheSpeedOfItsDirection) {
  const QvgLine line({1, 2, 3}, {0, 0, 2}, 3);
  EXPECT_EQ(QvgVector3d(1, 2, 3), PointOf(line, 0));
  EXPECT_EQ(QvgVector3d(1, 2, 23), PointOf(line, 10));
  // Without the extension s stops at the bound 12345; with it z goes on to 3 + 2 * 20000 = 40003.
  EXPECT_EQ(PointOf(line, 12345), PointOf(line, 20000));
  EXPECT_EQ(QvgVector3d(1, 2, 40003), PointOf(line, 20000, /*onExtension=*/true));
  double radius = 0;
  EXPECT_EQ(kStatusOk, line.QvCurvatureRadiusApprox(5, false, radius));
  EXPECT_EQ(10000, radius);

  QvgLine* none = nullptr;
  EXPECT_EQ(kStatusInvalidInput, QvgLine::Create({1, 2, 3}, {0, 0, 0}, none));
  EXPECT_EQ(nullptr, none);
}

TEST(QvgLine, SegmentsRunFromZeroToOne) {
  const QvgVector3d a(1, 2, 3), b(4, -2, 3);
  QvgLine* made = nullptr;
  ASSERT_EQ(kStatusOk, QvgLine::CreateSegment(a, b, 3, made));
  const QvPtr<QvgLine> line = made;
  EXPECT_LT(PointOf(*line, 0).Distance(a), 1e-15);
  EXPECT_LT(PointOf(*line, 1).Distance(b), 1e-14);
  EXPECT_LT(PointOf(*line, 0.5).Distance((a + b) / 2), 1e-14);
  double length = 0;
  EXPECT_EQ(kStatusOk, line->Length(line->GetInterval(), 1e-9, length));
  // The way from a to b is (3, -4, 0), so its length is 5.
  EXPECT_NEAR(5, length, 1e-14);
  EXPECT_EQ(kStatusSevere, QvgLine::CreateSegment(a, a, 3, made));
}

// After a mirror and after a move the sign stands in different factors.
TEST(QvgLine, MirroredLinesTellTheirDirectionAndMeetBoxes) {
  const QvgBoundingBox box({-3, 0, -1}, {-2, 1, 1});
  for (const bool isMoved : {false, true}) {
    SCOPED_TRACE(isMoved);
    QvgLine line({2, 0.5, 0}, {1, 0, 0}, 3);
    QvgTransform transform = line.GetTransform();
    transform.SetScale({-2, 2, 2});
    ASSERT_EQ(kStatusOk, line.SetTransform(transform));
    const QvgVector3d mirror(1, -1, 1);
    if (isMoved) {
      // Together with the mirror this takes y to 1 - y, which leaves 0.5 in place, so both rounds
      // share the expectations below.
      const QvgAxis2Placement up({0, 1, 0}, {0, 0, 1}, {1, 0, 0});
      ASSERT_EQ(kStatusOk, line.Transform(up, &mirror));
    }

    QvgVector3d origin, direction;
    line.GetData(origin, direction);
    EXPECT_LT(direction.Distance(PointOf(line, 1) - PointOf(line, 0)), 1e-14);
    EXPECT_LT(direction.Distance({-2, 0, 0}), 1e-14);
    double from = 0, to = 0;
    EXPECT_EQ(kStatusOk, line.Intersection(box, &from, &to));
    // x = 2 - 2t enters the box at x = -2, where t = 2, and leaves it at x = -3, where t = 2.5.
    EXPECT_NEAR(2, from, 1e-14);
    EXPECT_NEAR(2.5, to, 1e-14);
    EXPECT_EQ(kStatusSevere, line.Intersection(QvgBoundingBox({0, 2, 0}, {1, 3, 1})));
  }
}

TEST(QvgLine, StartsAgainNearAPointBeyondItsReach) {
  QvgLine line({0, 0, 7}, {0, 1, 0}, 3);
  for (const double far : {100.0, 50000.0}) {
    const QvgVector3d point(3, far, 0);
    bool overflow = false;
    EXPECT_EQ(kStatusOk, line.HasQvgInfiniteIntervalOverflowNearLocation(point, overflow));
    EXPECT_EQ(far > 12345, overflow);
    EXPECT_EQ(kStatusOk, line.RemoveQvgInfiniteIntervalOverflowNearLocation(point));
    // At 100 nothing overflows and the line must keep its start; at 50000 the start moves to the
    // foot of the point.
    EXPECT_LT(PointOf(line, 0).Distance({0, overflow ? far : 0, 7}), 1e-9);
  }
  double scale = 0;
  EXPECT_EQ(kStatusUndefinedFunction,
            line.RemoveQvgInfiniteIntervalOverflowNearLocation({}, &scale));
}
