/*
 * Checks the functions for lines, segments, planes, circles and curve frames. Random input is held
 * against a slow grid search, or against the equations that a right answer must satisfy. Fixed
 * input covers segments on one line and degenerate positions, where the status and the untouched
 * outputs count as well. A helix gives curvature and frame from known formulas.
 */
#include "geometry/shape/QvgGeom.h"

#include <gtest/gtest.h>

#include "tests/support/FormulaShapes.h"
#include "tests/support/Random.h"

// Of two segments, the distance of the nearest points, over a grid that closes in on them.
static double NearestOf(const QvgVector3d& a, const QvgVector3d& b, const QvgVector3d& c,
                        const QvgVector3d& d) {
  // The first grid steps by 0.125 around 0.5 and so reaches both ends of each segment. The reach
  // then shrinks by 0.6 a round, about 40 times, until it is below 1e-9. That is slower than the
  // grid's spacing of a quarter, so a later round can still move the best place.
  double s = 0.5, t = 0.5, nearest = HUGE_VAL;
  for (double reach = 0.5; reach > 1e-9; reach *= 0.6) {
    const double s0 = s, t0 = t;
    for (int i = -4; i <= 4; ++i) {
      for (int j = -4; j <= 4; ++j) {
        const double p = QvgInterval(0, 1).ClosestPoint(s0 + i * reach / 4);
        const double q = QvgInterval(0, 1).ClosestPoint(t0 + j * reach / 4);
        const double distance = (a + p * (b - a)).Distance(c + q * (d - c));
        if (distance < nearest) nearest = distance, s = p, t = q;
      }
    }
  }
  return nearest;
}

TEST(QvgGeom, SegmentsTouchWhereTheirNearestPointsDo) {
  Random random;
  const double tol = 0.2;
  for (int i = 0; i < 3000; ++i) {
    const QvgVector3d a = random.Vector(0, 1), b = random.Vector(0, 1), c = random.Vector(0, 1);
    // Every third pair runs nearly side by side.
    const QvgVector3d beside = c + random(-1, 1) * (b - a) + random.Vector(-0.05, 0.05);
    const QvgVector3d d = i % 3 ? random.Vector(0, 1) : beside;
    const double nearest = NearestOf(a, b, c, d);
    // So close to the tolerance, rounding in the search or in the function could decide either
    // way.
    if (std::fabs(nearest - tol) < 1e-6) continue;
    QvTStructArray<QvgVector3d> points;
    ASSERT_EQ(kStatusOk, QvgGeomIntersect_SegmentSegment(a, b, c, d, tol, points));
    ASSERT_EQ(nearest < tol, points.GetSize() > 0) << i << ": " << nearest;
    for (const QvgVector3d& point : points) {
      double distance = 0, t = 0;
      for (const auto& [from, to] : {std::pair(a, b), std::pair(c, d)}) {
        QvgGeomClosestPoint_SegmentPoint(from, to, point, distance, t);
        ASSERT_LT(distance, tol + 1e-12) << i;
      }
    }
  }
}

TEST(QvgGeom, SegmentsOnOneLineShareTheirEnds) {
  const struct {
    const char* what;
    double c, d;
    // In the order of the answer, since they are compared one by one: for 2 to 5, the end of the
    // first segment at 3 comes before the start of the second at 2.
    std::vector<double> shared;
  } cases[] = {
      {"overlapping", 2, 5, {3, 2}},
      {"end to end", 3, 5, {3}},
      {"inside", 1, 2, {1, 2}},
      {"around", -1, 4, {0, 3}},
      {"apart", 4, 5, {}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvTStructArray<QvgVector3d> points;
    ASSERT_EQ(kStatusOk, QvgGeomIntersect_SegmentSegment({0, 1, 0}, {3, 1, 0}, {c.c, 1, 0},
                                                         {c.d, 1, 0}, 1e-6, points));
    ASSERT_EQ(c.shared.size(), points.GetSize());
    for (unsigned int i = 0; i < points.GetSize(); ++i) {
      EXPECT_EQ(QvgVector3d(c.shared[i], 1, 0), points[i]);
    }
  }
}

TEST(QvgGeom, IntersectionsLieOnBothObjects) {
  Random random;
  for (int i = 0; i < 1000; ++i) {
    const QvgVector3d p[3] = {random.Vector(), random.Vector(), random.Vector()};
    const QvgVector3d n[3] = {random.Vector(), random.Vector(), random.Vector()};
    double t = 0, t2 = 0, distance = 0;
    ASSERT_EQ(kStatusOk, QvgGeomIntersect_LinePlane(p[0], n[0], p[1], n[1], t));
    // The rounding error of the point grows with its way along the line, and so does the bound.
    EXPECT_NEAR(0, (p[0] + t * n[0] - p[1]).dot(n[1]), 1e-9 * (1 + std::fabs(t)));

    ASSERT_EQ(kStatusOk, QvgGeomClosestPoint_LineLine(p[0], n[0], p[1], n[1], t, t2));
    // The link between the two nearest points stands at right angles to both lines, which is what
    // makes it the shortest.
    const QvgVector3d way = p[0] + t * n[0] - p[1] - t2 * n[1];
    const double size = 1 + std::fabs(t) + std::fabs(t2);
    EXPECT_NEAR(0, way.dot(n[0]), 1e-9 * size);
    EXPECT_NEAR(0, way.dot(n[1]), 1e-9 * size);
    ASSERT_EQ(kStatusOk, QvgGeomDistance_LineLine(p[0], n[0], p[1], n[1], distance));
    EXPECT_NEAR(way.length(), distance, 1e-12 * size);

    QvgVector3d point, direction;
    ASSERT_EQ(kStatusOk, QvgGeomIntersect_PlanePlane(p[0], n[0], p[1], n[1], point, direction));
    // This overwrites the point that the call before gave, so that call is repeated below for the
    // checks of the line.
    ASSERT_EQ(kStatusOk, QvgGeomIntersect_3Planes(p[0], n[0], p[1], n[1], p[2], n[2], point));
    for (int j = 0; j < 3; ++j) {
      EXPECT_NEAR(0, (point - p[j]).dot(n[j]), 1e-8 * (1 + point.length()));
    }
    double off = 0;
    ASSERT_EQ(kStatusOk, QvgGeomIntersect_PlanePlane(p[0], n[0], p[1], n[1], point, direction));
    for (int j = 0; j < 2; ++j) {
      // One step along the direction from the point must still lie in both planes, which tests the
      // two outputs together.
      ASSERT_EQ(kStatusOk, QvgGeomDistance_PlanePoint(p[j], n[j], point + direction, off));
      EXPECT_NEAR(0, off, 1e-8 * (1 + point.length()));
    }

    // A circle of radius 2 about p0, and a plane that may miss it.
    QvgVector3d axis = n[0];
    axis.normalize();
    bool coplanar = true;
    QvTStructArray<QvgVector3d> points;
    ASSERT_EQ(kStatusOk, QvgGeomIntersect_CirclePlane(p[0], axis, 2, p[1], n[1], 1e-9, coplanar,
                                                      points));
    EXPECT_FALSE(coplanar);
    for (const QvgVector3d& on : points) {
      EXPECT_NEAR(2, on.Distance(p[0]), 1e-7);
      EXPECT_NEAR(0, (on - p[0]).dot(axis), 1e-7);
      EXPECT_NEAR(0, (on - p[1]).dot(n[1]), 1e-7);
    }
    // The line where the two planes meet lies in the plane of the circle, so it cuts the circle
    // twice when it passes the centre at less than the radius 2.
    QvgGeomDistance_LinePoint(point, direction, p[0], distance);
    EXPECT_EQ(distance < 2 ? 2u : 0u, points.GetSize());
  }
}

TEST(QvgGeom, SpecialPositionsAnswerAStatus) {
  const QvgVector3d o, x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  // An arbitrary mark: the calls that find no single answer must leave it as it is.
  double t = 77, t2 = 77;
  QvgVector3d point, direction;
  QvTArray<double> params;
  QvTStructArray<QvgVector3d> points;
  bool coplanar = false;

  EXPECT_EQ(kStatusFullSolution, QvgGeomIntersect_LinePlane(z, x, o, z, t));
  EXPECT_EQ(kStatusInvalidInput, QvgGeomClosestPoint_LinePoint(o, o, x, t));
  EXPECT_EQ(kStatusInvalidInput, QvgGeomClosestPoint_SegmentPoint(x, x, o, t, t2));
  EXPECT_EQ(kStatusSevere, QvgGeomDistance_PlanePoint(o, o, x, t));
  EXPECT_EQ(kStatusNoSolution, QvgGeomClosestPoint_LineLine(o, x, y, -x, t, t2));
  EXPECT_EQ(kStatusSevere, QvgGeomIntersect_PlanePlane(o, z, z, z, point, direction));
  EXPECT_EQ(kStatusSevere, QvgGeomIntersect_PlanePlane(o, z, z, -z, point, direction));
  EXPECT_EQ(kStatusSevere, QvgGeomIntersect_3Planes(o, x, o, y, o, x + y, point));
  EXPECT_EQ(77, t);
  EXPECT_EQ(77, t2);

  // The lines are parallel and 3 apart, but the given points (0, 0, 0) and (1, 3, 0) are sqrt(1 +
  // 9) apart, and that is the answer.
  EXPECT_EQ(kStatusOk, QvgGeomDistance_LineLine(o, x, 3 * y + x, -x, t));
  EXPECT_DOUBLE_EQ(std::sqrt(10), t);  // between the two given points
  EXPECT_EQ(kStatusOk, QvgGeomIntersect_CirclePlane(z, z, 1, z, z, 1e-9, coplanar, points));
  EXPECT_TRUE(coplanar);
  EXPECT_EQ(kStatusOk, QvgGeomIntersect_CirclePlane(z, z, 1, o, z, 1e-9, coplanar, points));
  EXPECT_FALSE(coplanar);
  EXPECT_EQ(0u, points.GetSize());
  // The line y = 1 touches the unit circle at (0, 1, 0), and a touch counts once.
  EXPECT_EQ(kStatusOk, QvgGeomIntersect_LineCoPlanarCircle(y, x, o, z, 1, 1e-9, params));
  EXPECT_EQ(1u, params.GetSize());
}

TEST(QvgGeom, AHelixBendsEverywhereAlike) {
  const QvPtr<QvgCurve> helix = FormulaCurve::Helix();
  const double r = 2, slope = 0.5;
  for (const double t : {0.0, 1.0, 5.0}) {
    QvgVector3d point, tangent, normal, binormal;
    double curvature = 0;
    ASSERT_EQ(kStatusOk, QvgGeomEvalCurve_FrenetAndCurvature(*helix, t, 1e-9, false, point, tangent,
                                                             normal, binormal, curvature));
    EXPECT_NEAR(r / (r * r + slope * slope), curvature, 1e-14);
    // The tangent keeps the length of the derivative, here sqrt(4.25), so the check of the
    // binormal divides by it.
    EXPECT_LT(tangent.Distance({-r * std::sin(t), r * std::cos(t), slope}), 1e-14);
    EXPECT_LT(normal.Distance({-std::cos(t), -std::sin(t), 0}), 1e-14);
    EXPECT_NEAR(0, binormal.dot(tangent), 1e-14);
    EXPECT_LT(binormal.Distance(normal * tangent / tangent.length()), 1e-14);
  }
}
