/*
 * Checks line and circle recognition, the comparison of curves and the regression line on small
 * shapes with known answers. Exact curves and their spline forms run through the same table, once
 * judged by shape alone and once with the kind of curve required as well. The other tests pin down
 * the placement found for an arc, the reach of a comparison up to the last point and the sense of
 * a fitted line.
 */
#include "prc/compact/XKGeomUtils.h"

#include <gtest/gtest.h>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgEllipse.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "tests/support/EvenSpline.h"

static constexpr double kTolerance = 0.001;

static QvPtr<QvgCurve> Spline(const QvgCurve& curve) {
  QvPtr<QvgBSplineCurve> spline;
  double error = 0.0;
  EXPECT_EQ(kStatusOk, curve.MakeQvNurb(nullptr, QvgApproxParameters(), error, QvOut(spline)));
  return spline;
}

// The arc begins at 10 degrees, not on the X direction of its own circle, so a test can tell
// whether a found X really points to the start.
static QvPtr<QvgCurve> Arc(double radius, double degrees) {
  const QvgAxis2Placement placement({1, 2, 3}, {0, 1, 1}, {1, 0, 0});
  QvPtr<QvgCircle> circle;
  EXPECT_EQ(kStatusOk, QvgCircle::CreateDeg(placement, radius, QvOut(circle)));
  EXPECT_EQ(kStatusOk, circle->Trim({10, 10 + degrees}));
  return circle;
}

static QvPtr<QvgCurve> Polygon(const std::vector<QvgVector3d>& points) {
  return EvenSpline(points, /*degree=*/1);
}

TEST(XKGeomUtils, KnowsLinesAndArcs) {
  const QvPtr<QvgCurve> line = QvgLine::Create({1, 1, 1}, {0, 0, 1}, {0, 5}, 3);
  // The radii differ by 0.01. Even a circle of radius 1.005 misses by 0.005, five times the
  // tolerance.
  const QvPtr<QvgCurve> ellipse =
      new QvgEllipse({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 6}, 1, 1.01, 3);
  const struct {
    const char* what;
    QvPtr<QvgCurve> curve;
    bool isLine, isCircle;          // when looked for
    bool isLineThere, isCircleThere;  // in what comes from a file
  } cases[] = {
      {"a line", line, true, false, true, false},
      {"a line as a spline", Spline(*line), true, false, false, false},
      {"an arc", Arc(5, 100), false, true, false, true},
      {"an arc as a spline", Spline(*Arc(5, 100)), false, true, false, false},
      {"a whole circle as a spline", Spline(*Arc(5, 350)), false, true, false, false},
      {"an ellipse that is nearly round", ellipse, false, false, false, false},
      {"there and half the way back", Polygon({{0, 0, 0}, {4, 0, 0}, {2, 0, 0}}), false, false,
       false, false},
      {"back behind its start", Polygon({{0, 0, 0}, {-1, 0, 0}, {4, 0, 0}}), false, false, false,
       false},
      {"a corner", Polygon({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}}), false, false, false, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvgVector3d origin, direction;
    QvgAxis2Placement placement;
    double radius = 0.0;
    for (const bool fromPrc : {false, true}) {
      // With fromPrc a spline fails both checks whatever its shape, hence the differing columns.
      EXPECT_EQ(fromPrc ? c.isLineThere : c.isLine,
                XKGeomUtils::IsLine(*c.curve, kTolerance, 50, fromPrc, origin, direction));
      EXPECT_EQ(fromPrc ? c.isCircleThere : c.isCircle,
                XKGeomUtils::IsCircle(*c.curve, kTolerance, 30, fromPrc, placement, radius, true));
    }
  }
}

TEST(XKGeomUtils, TellsWhereTheCircleLies) {
  const QvPtr<QvgCurve> arc = Arc(5, 100);
  QvgAxis2Placement placement;
  double radius = 0.0;
  QvgVector3d start, end;
  // Has to stop the test on failure, because the lines below read what it fills in.
  ASSERT_TRUE(XKGeomUtils::IsCircle(*Spline(*arc), kTolerance, 30, false, placement, radius, true));
  arc->GetEnds(start, end);
  EXPECT_NEAR(5, radius, 1e-6);
  EXPECT_LT(placement.GetLocation().Distance({1, 2, 3}), 1e-6);
  EXPECT_LT((placement.GetLocation() + 5 * placement.GetXDirection()).Distance(start), 1e-6);
  // (0, 1, 1) has length 1.414, so this allows some 4 degrees of tilt and fails for an axis of
  // opposite sense.
  EXPECT_GT(placement.GetZDirection().dot({0, 1, 1}), 1.41);
}

TEST(XKGeomUtils, ComparesCurvesUpToTheirEnds) {
  // An arc that goes on straight leaves the circle only at its very end.
  const QvPtr<QvgCurve> line = QvgLine::Create({0, 0, 0}, {1, 0, 0}, {0, 10}, 3);
  const QvPtr<QvgCurve> bent = Polygon({{0, 0, 0}, {9.7, 0, 0}, {10, 0.1, 0}});
  // Second derivatives of a line are zero on both sides, and two missing directions count as
  // equal.
  EXPECT_TRUE(XKGeomUtils::CompareTwoCurves(10, true, true, kTolerance, *line, *line));
  // The end of `bent` is 0.1 off the line, a hundred times the tolerance.
  EXPECT_FALSE(XKGeomUtils::CompareTwoCurves(2, false, false, kTolerance, *bent, *line));
}

TEST(XKGeomUtils, PointsTellALine) {
  QvTStructArray<QvgVector3d> points;
  // The mean of x is 4 / 4 = 1, and the order runs towards smaller x, hence the direction -1. The
  // deviation starts at 1 to show that it is written.
  for (const double x : {3.0, 2.0, 0.0, -1.0}) points.Add({x, 1, 0});
  QvgVector3d origin, direction;
  double deviation = 1.0;
  XKGeomUtils::LinearRegression(points, origin, direction, &deviation);
  EXPECT_LT(direction.Distance({-1, 0, 0}), 1e-12);
  EXPECT_LT(origin.Distance({1, 1, 0}), 1e-12);
  EXPECT_NEAR(0, deviation, 1e-12);
}
