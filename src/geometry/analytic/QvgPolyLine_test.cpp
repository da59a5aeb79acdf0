/*
 * Checks the polyline's projection, point lists, lengths, simplification and the cost of its
 * copies. Projection is held against a plain search over the segments of random lines, and against
 * parameters worked out by hand on an L-shaped one. The tables of cases carry a text that
 * SCOPED_TRACE adds to a failure, and sizes are asserted before results are indexed, so that a
 * wrong count ends the test instead of reading past the end.
 */
#include "geometry/analytic/QvgPolyLine.h"

#include <gtest/gtest.h>

#include "foundation/QvBudget.h"
#include "foundation/QvScopedValue.h"
#include "geometry/shape/QvgGeom.h"
#include "tests/support/Random.h"

static QvTStructArray<QvgVector3d> Points(std::initializer_list<QvgVector3d> points) {
  return QvTStructArray<QvgVector3d>(static_cast<unsigned int>(points.size()), points.begin());
}

// An ASSERT needs a function without a result, so a failed projection is only noted here and the
// list is still returned. Callers therefore check its size first.
static QvTStructArray<QvgProjPtOnCrv> Project(const QvgPolyLine& line, const QvgVector3d& point,
                                              bool closestOnly, bool onExtension = false) {
  QvTStructArray<QvgProjPtOnCrv> found;
  EXPECT_EQ(kStatusOk, line.ProjectPoint(line.GetInterval(), point, closestOnly, nullptr, 1e-9,
                                         onExtension, found));
  return found;
}

TEST(QvgPolyLine, TheNearestPointMayBeACornerOrAnEnd) {
  Random random;
  for (int i = 0; i < 300; ++i) {
    QvTStructArray<QvgVector3d> points;
    for (int j = random.Whole(1, 8); j >= 0; --j) points.Add(random.Vector());
    // Every third line is closed, and every fifth ends in a segment of no length. The point is
    // copied first, because Add may move the storage that a reference into the array points to.
    if (i % 3 == 0) points.Add(QvgVector3d(points[0]));
    if (i % 5 == 0) points.Add(QvgVector3d(points[points.GetSize() - 1]));
    QvgPolyLine line(3, points);
    if (i % 4 == 0) {
      // The ranges do not overlap, so that at least the part from 0.4 to 0.6 is left.
      ASSERT_EQ(kStatusOk, line.Trim({random(0, 0.4), random(0.6, points.GetSize() - 1)}));
    }
    QvTStructArray<QvgVector3d> seen;
    ASSERT_EQ(kStatusOk, line.ComputePoints(nullptr, seen));
    for (int k = 0; k < 20; ++k) {
      // The first round asks for a point on the line itself, where the distance is 0.
      const QvgVector3d point = k ? random.Vector(-4, 4) : QvgVector3d(seen[0]);
      // Starting from the first point gives a finite distance even if the search fails on a
      // segment, which is then passed over.
      double nearest = point.Distance(seen[0]), distance = 0, t = 0;
      for (unsigned int j = 1; j < seen.GetSize(); ++j) {
        if (!QvFailed(QvgGeomClosestPoint_SegmentPoint(seen[j - 1], seen[j], point, distance, t))) {
          nearest = std::min(nearest, distance);
        }
      }
      const auto found = Project(line, point, /*closestOnly=*/true);
      ASSERT_GT(found.GetSize(), 0u) << i;
      EXPECT_NEAR(nearest, found[0].distance, 1e-13) << i;
    }
  }
}

TEST(QvgPolyLine, EveryFootIsListedOnce) {
  const QvgPolyLine line(3, Points({{0, 0, 0}, {2, 0, 0}, {2, 2, 0}}));
  const struct {
    const char* what;
    QvgVector3d point;
    bool closestOnly, onExtension;
    std::vector<double> parameters;
  } cases[] = {
      {"on both segments", {1, 1, 0}, false, false, {0.5, 1.5}},
      {"above the corner", {2, 0, 5}, false, false, {1}},
      {"off the corner", {3, -1, 0}, false, false, {}},
      {"the corner", {3, -1, 0}, true, false, {1}},
      {"before the start, among others", {-1, 0.5, 0}, true, true, {-0.5, 1.25, 1.25}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const auto found = Project(line, c.point, c.closestOnly, c.onExtension);
    ASSERT_EQ(c.parameters.size(), found.GetSize());
    for (unsigned int i = 0; i < found.GetSize(); ++i) {
      EXPECT_DOUBLE_EQ(c.parameters[i], found[i].parameter);
    }
  }
}

TEST(QvgPolyLine, HandsOutItsOwnPoints) {
  const QvTStructArray<QvgVector3d> corners = Points({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}});
  // Corners are compared exactly, so they have to come out as stored. In the last case s = 1e12
  // lies 1e12 - 1 beyond the corner at s = 1, yet only five points result: their number follows
  // the corners, not the length of the interval.
  const struct {
    const char* what;
    QvgInterval interval;
    std::vector<QvgVector3d> points;
  } cases[] = {
      {"all", {0, 2}, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}},
      {"cut at the start", {0.5, 2}, {{0.5, 0, 0}, {1, 0, 0}, {1, 1, 0}}},
      {"from a corner", {1, 2}, {{1, 0, 0}, {1, 1, 0}}},
      {"within a segment", {0.25, 0.75}, {{0.25, 0, 0}, {0.75, 0, 0}}},
      {"far beyond the ends",
       {-1, 1e12},
       {{-1, 0, 0}, {0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {1, 1e12 - 1, 0}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvgPolyLine line(3, corners);
    QvTStructArray<QvgVector3d> points;
    ASSERT_EQ(kStatusOk, line.ComputePoints(&c.interval, points));
    ASSERT_EQ(c.points.size(), points.GetSize());
    double expected = 0, length = 0;
    for (unsigned int i = 0; i < points.GetSize(); ++i) {
      EXPECT_EQ(c.points[i], points[i]);
      if (i) expected += c.points[i].Distance(c.points[i - 1]);
    }
    EXPECT_EQ(kStatusOk, line.Length(c.interval, 1e-9, length));
    EXPECT_DOUBLE_EQ(expected, length);

    // The same interval stored in the curve itself, and the same points placed in the model.
    ASSERT_EQ(kStatusOk, line.SetInterval(c.interval));
    // The negative factor makes this a mirroring as well, which must not change which point comes
    // first.
    const QvgVector3d twice(2, 2, -2);
    ASSERT_EQ(kStatusOk, line.Transform(QvgAxis2Placement(), &twice));
    ASSERT_EQ(kStatusOk, line.ComputePoints(nullptr, points));
    EXPECT_EQ(c.points[0].Scale(twice), points[0]);
  }

  QvgPolyLine line(3, corners);
  QvTStructArray<QvgVector3d> points;
  // Comparisons with NaN are false, so a plain test for reversed ends would let this interval
  // through.
  ASSERT_EQ(kStatusOk, line.SetInterval({NAN, NAN}));
  EXPECT_EQ(kStatusSevere, line.ComputePoints(nullptr, points));
  QvgVector3d point;
  // This parameter is far too large for an int, and converting it to find its segment would be
  // undefined.
  EXPECT_EQ(kStatusOk, line.EvaluatePoint(1e300, 1e-9, true, point));
  EXPECT_EQ(kStatusSevere, QvgPolyLine().AnalyticEvaluatePoint(0, 1e-9, true, point));
  QvgPolyLine* none = nullptr;
  EXPECT_EQ(kStatusInvalidInput, QvgPolyLine::Create(Points({{0, 0, 0}}), 3, none));
}

// Simplify(0.01) drops a point whose triangle has an area below 0.005. The one 0.001 off the line
// makes 0.001 and goes; the real corner makes 1 and stays.
TEST(QvgPolyLine, LeavesOutPointsOnItsWay) {
  const struct {
    const char* what;
    QvTStructArray<QvgVector3d> points, left;
  } cases[] = {
      {"one nearly between", Points({{0, 0, 0}, {1, 0.001, 0}, {2, 0, 0}}),
       Points({{0, 0, 0}, {2, 0, 0}})},
      {"several in a row", Points({{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {3, 0, 0}, {3, 1, 0}}),
       Points({{0, 0, 0}, {3, 0, 0}, {3, 1, 0}})},
      {"a real corner", Points({{0, 0, 0}, {1, 1, 0}, {2, 0, 0}}),
       Points({{0, 0, 0}, {1, 1, 0}, {2, 0, 0}})},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvgPolyLine line(3, c.points);
    ASSERT_EQ(kStatusOk, line.Simplify(0.01));
    ASSERT_EQ(c.left.GetSize(), line.GetPoints().GetSize());
    for (unsigned int i = 0; i < c.left.GetSize(); ++i) {
      EXPECT_EQ(c.left[i], line.GetPoints()[i]);
    }
    // The parameter counts the remaining points: two of them give an interval that ends at 1.
    EXPECT_EQ(c.left.GetSize() - 1, line.GetInterval().Max());
  }
}

// Surfaces copy their profile for each line on them, and thousands may have the same one.
TEST(QvgPolyLine, PaysForItsCopies) {
  QvTStructArray<QvgVector3d> points;
  points.SetSize(1000);
  const QvgPolyLine line(3, points);
  const QvScopedValue evaluations(theEvaluations.left, 100);
  int copies = 0;
  // The limit of 100 ends the loop even if copies cost nothing. A charge of 1 for each copy would
  // also let all 100 through, so fewer than 10 means that the charge reflects the 1000 points.
  for (QvPtr<QvgCurve> copy; copies < 100 && !QvFailed(line.Copy(QvOut(copy)));) ++copies;
  EXPECT_GT(copies, 0);
  EXPECT_LT(copies, 10);
}
