/*
 * Checks ellipses, and circles as a kind of them, against answers found in another way: Open
 * CASCADE for points and derivatives, dense sampling for projections, hand-made extremes for
 * boxes. Project asks a curve for its feet, while AlongAt tells independently whether a place is
 * one. Where sizes vary, many bounds grow with the radii, so that they measure relative rounding.
 */
#include "geometry/analytic/QvgEllipse.h"

#include <Geom_Ellipse.hxx>
#include <gtest/gtest.h>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/core/QvgOcc.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "tests/support/PointOf.h"
#include "tests/support/Random.h"

namespace {

constexpr double kTol = 1e-9;

// The way from the curve to the point, along the curve: it changes its sign at each foot.
double AlongAt(const QvgCurve& curve, const QvgVector3d& point, double t) {
  // Order 1 fills two entries: the point and the first derivative, along which the way to the
  // point is measured.
  QvgVector3d at[2];
  EXPECT_EQ(kStatusOk, curve.Evaluate(t, 1, kTol, /*onExtension=*/false, at));
  return (point - at[0]).dot(at[1]);
}

QvTStructArray<QvgProjPtOnCrv> Project(const QvgCurve& curve, const QvgVector3d& point,
                                       bool closestOnly) {
  QvTStructArray<QvgProjPtOnCrv> found;
  EXPECT_EQ(kStatusOk, curve.ProjectPoint(curve.GetInterval(), point, closestOnly, nullptr, kTol,
                                          /*onExtension=*/false, found));
  return found;
}

}  // namespace

TEST(QvgEllipse, PointsAndDerivativesAgreeWithOpenCascade) {
  Random random;
  for (int i = 0; i < 200; ++i) {
    const QvgAxis2Placement place = random.Placement();
    // Geom_Ellipse refuses a major radius below the minor one, so r1 is built on top of r2.
    const double r2 = random(0.1, 3), r1 = r2 + random(0, 30);
    QvgEllipse* made = nullptr;
    ASSERT_EQ(kStatusOk, QvgEllipse::CreateDeg(place, r1, r2, made));
    const QvPtr<QvgEllipse> ellipse = made;
    EXPECT_EQ(360, ellipse->GetInterval().Max());
    const double degrees = random(0, 360), a = QvgMath::Pi() / 180;
    const Geom_Ellipse expected(place.Ax2(), r1, r2);
    QvgVector3d at[4];
    ASSERT_EQ(kStatusOk, ellipse->Evaluate(degrees, 3, kTol, /*onExtension=*/false, at));
    const gp_Pnt point = expected.Value(degrees * a);
    EXPECT_LT(at[0].Distance(QvgFromOcc(point)), 1e-13 * r1);
    for (int n = 1; n <= 3; ++n) {
      // The ellipse runs in degrees and Geom_Ellipse in radians, so by the chain rule the n-th
      // derivative gains (pi / 180)^n: about 0.01745 for the first, 0.000305 for the second. The
      // bound below shrinks alike.
      const gp_Vec d = expected.DN(degrees * a, n) * std::pow(a, n);
      EXPECT_LT(at[n].Distance(QvgFromOcc(d)), 1e-13 * r1 * std::pow(a, n));
    }
    // The array has room for orders 0 to 3, so a fourth derivative must be refused, not written.
    EXPECT_EQ(kStatusInvalidInput, ellipse->Evaluate(degrees, 4, kTol, false, at));
  }
}

// Round and flat ones, whole and as arcs, also squeezed by their transform; points anywhere, near
// the curve, and on both axes.
TEST(QvgEllipse, NoPointIsNearerThanTheFirstAnswer) {
  Random random;
  for (int i = 0; i < 1500; ++i) {
    const double r1 = std::pow(10, random(-1, 2)), r2 = r1 * std::pow(10, random(-3, 0));
    // One in three is a whole turn from 0. The others start as far as 7, beyond a turn, so that
    // arcs across the seam at 2 pi occur too. Swapping the radii by i puts the longer one along X
    // or along Y.
    const double from = i % 3 ? random(0, 7) : 0, length = i % 3 ? random(0.1, 6) : QvgMath::Pi2();
    QvgEllipse ellipse({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {from, from + length}, i % 2 ? r1 : r2,
                       i % 2 ? r2 : r1, 3);
    QvgVector3d scale(1, 1, 1);
    if (i % 5 == 0) {
      // Uneven factors change which foot is nearest, and the negative one mirrors the curve, so
      // the choice has to be made in the model and not on the canonical shape.
      scale = {random(0.2, 2), -random(0.2, 2), 1};
      ASSERT_EQ(kStatusOk, ellipse.Transform(QvgAxis2Placement(), &scale));
    }
    QvgVector3d point = random.Vector(-1.5, 1.5) * r1;
    if (i % 7 == 0) point.x = 0;
    if (i % 11 == 0) point.y = 0;
    if (i % 13 == 0) point = PointOf(ellipse, from + random(0, 1) * length);

    // Samples can only overestimate the least distance. The answer must therefore not exceed the
    // best sample, but may well be smaller.
    double nearest = HUGE_VAL;
    for (int j = 0; j <= 400; ++j) {
      const double t = ellipse.GetInterval().ParameterAt(j / 400.0);
      nearest = std::min(nearest, PointOf(ellipse, t).Distance(point));
    }
    const auto found = Project(ellipse, point, /*closestOnly=*/true);
    ASSERT_GT(found.GetSize(), 0u) << i;
    EXPECT_LE(found[0].distance, nearest + 1e-12 * r1) << i;
    // The parameter and the point of an answer must belong together.
    EXPECT_LT(PointOf(ellipse, found[0].parameter).Distance(found[0].Point()), 1e-12 * r1) << i;
  }
}

TEST(QvgEllipse, EveryFootIsFound) {
  Random random;
  for (int i = 0; i < 500; ++i) {
    const double r1 = 1, r2 = std::pow(10, random(-1.7, 1.7));
    const double from = random(0, 7), length = i % 2 ? random(0.1, 6) : QvgMath::Pi2();
    const QvgEllipse ellipse({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {from, from + length}, r1, r2, 3);
    const QvgVector3d point = random.Vector(-1.5, 1.5) * std::max(r1, r2);
    // Steps are at most 0.18 degrees, because two feet within one step would cancel out and go
    // uncounted.
    constexpr int kSteps = 2000;
    unsigned int changes = 0;
    double before = AlongAt(ellipse, point, from);
    for (int j = 1; j <= kSteps; ++j) {
      const double now = AlongAt(ellipse, point, from + length * j / kSteps);
      if ((before < 0) != (now < 0)) ++changes;
      before = now;
    }
    const auto found = Project(ellipse, point, /*closestOnly=*/false);
    EXPECT_EQ(changes, found.GetSize()) << i;
    for (const QvgProjPtOnCrv& foot : found) {
      // AlongAt multiplies a distance by a speed, and both grow with the radii, hence the square
      // in the bound.
      EXPECT_NEAR(0, AlongAt(ellipse, point, foot.parameter), 1e-12 * (1 + r2 * r2)) << i;
    }
  }
}

TEST(QvgEllipse, TheCentreHasAFootAtEachVertex) {
  // Starting at 0.1 keeps all four vertices inside the interval, away from its ends, where one
  // could be counted twice or not at all.
  const QvgEllipse ellipse({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0.1, 0.1 + QvgMath::Pi2()}, 3, 1, 3);
  const auto found = Project(ellipse, {0, 0, 0}, /*closestOnly=*/false);
  ASSERT_EQ(4u, found.GetSize());
  // Sorted by distance the four feet read 1, 1, 3, 3, so these two entries sit on either side of
  // the jump. Sorted by parameter they would read 1, 3, 1, 3.
  EXPECT_DOUBLE_EQ(1, found[1].distance);
  EXPECT_DOUBLE_EQ(3, found[2].distance);
}

TEST(QvgEllipse, BecomesABSplineOfTheSameShape) {
  Random random;
  for (int i = 0; i < 120; ++i) {
    // A negative r2 makes the curve run the other way round, and Reverse below turns every second
    // one again, so both senses meet both signs.
    const double r1 = random(0.5, 5), r2 = i % 3 ? random(-5, -0.5) : random(0.5, 5);
    const double from = random(-7, 7), length = i % 4 ? random(0.1, 6) : QvgMath::Pi2();
    QvgEllipse ellipse({1, 2, 3}, {0, 1, 0}, {0, 0, 1}, {from, from + length}, r1, r2, 3);
    if (i % 2) ellipse.Reverse();
    QvgApproxParameters settings;
    settings.NonRational = i % 5 == 0;
    settings.Tolerance = 1e-5;
    QvPtr<QvgBSplineCurve> spline;
    // An absurd start value, so that an error which is never written fails the check below.
    double error = 77;
    ASSERT_EQ(kStatusOk, ellipse.MakeQvNurb(nullptr, settings, error, QvOut(spline))) << i;
    EXPECT_EQ(!settings.NonRational, spline->IsRational());
    EXPECT_LE(error, 1e-5) << i;
    for (int j = 0; j <= 60; ++j) {
      const double t = ellipse.GetInterval().ParameterAt(j / 60.0);
      const QvgVector3d point = PointOf(*spline, t);
      // Projecting compares the shapes alone, since equal parameters do not give equal points. The
      // spline may stray by the error it reports, plus rounding.
      EXPECT_LE(Project(ellipse, point, /*closestOnly=*/true)[0].distance, error + 1e-12) << i;
      // It runs with another speed, but never far from the same place.
      EXPECT_LT(PointOf(ellipse, t).Distance(point), 0.02 * 5) << i;
    }
  }
  // A little more than half a turn may become half a turn, but only within the tolerance.
  const QvgEllipse large({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, QvgMath::Pi() + 0.005}, 100, 50, 3);
  QvgApproxParameters plain;
  plain.NonRational = true;
  plain.Tolerance = 0.01;
  QvPtr<QvgBSplineCurve> half;
  double deviation = 77;
  ASSERT_EQ(kStatusOk, large.MakeQvNurb(nullptr, plain, deviation, QvOut(half)));
  EXPECT_LE(deviation, plain.Tolerance);
  const double end = large.GetInterval().Max();
  // Near half a turn the curve moves at a speed of 50, so the extra 0.005 radians shift its end by
  // about 0.25. Cutting them off would miss the tolerance 25 times over.
  EXPECT_LT(PointOf(*half, end).Distance(PointOf(large, end)), plain.Tolerance);
  // Four arcs, each with a point between its ends.
  QvPtr<QvgCircle> circle;
  QvPtr<QvgBSplineCurve> spline;
  double error = 77;
  ASSERT_EQ(kStatusOk, QvgCircle::CreateRad(QvgAxis2Placement(), 2, QvOut(circle)));
  ASSERT_EQ(kStatusOk, circle->MakeQvNurb(nullptr, QvgApproxParameters(), error, QvOut(spline)));
  // Five ends, with the closing one counted, and four points between them make 9.
  EXPECT_EQ(9u, spline->NbCtrlPt());
  EXPECT_EQ(0, error);
}

TEST(QvgEllipse, BoxesOfArcsReachTheirVertices) {
  const QvgEllipse ellipse({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, 1}, 3, 2, 3);
  // The arc 0.1 to 3 holds only the vertex at pi / 2, so y reaches 2 there and the other limits
  // come from the ends: sin 0.1 is below sin 3. The arc 1 to 9 is longer than a turn. At 1e17
  // neighbouring doubles are 16 apart, so adding a quarter turn changes nothing.
  const struct {
    const char* what;
    QvgInterval arc;
    QvgVector3d min, max;
  } cases[] = {
      {"one vertex", {0.1, 3}, {3 * std::cos(3), 2 * std::sin(0.1), 0}, {3 * std::cos(0.1), 2, 0}},
      {"all", {1, 9}, {-3, -2, 0}, {3, 2, 0}},
      {"far away", {1e17, 1e17 + 1000}, {-3, -2, 0}, {3, 2, 0}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvgOrientedBox box;
    ASSERT_EQ(kStatusOk, ellipse.AnalyticBoundingBox(c.arc, box));
    EXPECT_LT(box.Corner(0, 0, 0).Distance(c.min), 1e-14);
    EXPECT_LT(box.Corner(1, 1, 1).Distance(c.max), 1e-14);
  }
}

TEST(QvgCircle, ItsDataAreThoseItWasMadeFrom) {
  const QvgAxis2Placement place({1, 2, 3}, {0, 1, 0}, {1, 0, 0});
  QvgCircle* made = nullptr;
  ASSERT_EQ(kStatusOk, QvgCircle::CreateDeg(place, 5, made));
  const QvPtr<QvgCircle> circle = made;
  QvgAxis2Placement read;
  QvgVector3d scale;
  double radius = 0;
  circle->GetData(read, radius, scale);
  EXPECT_EQ(5, radius);
  EXPECT_EQ(place.GetLocation(), read.GetLocation());
  // The end of a whole turn passes as 0 or as 360, which are the same direction.
  EXPECT_DOUBLE_EQ(360, circle->GetEndAngleDeg() == 0 ? 360 : circle->GetEndAngleDeg());
  EXPECT_TRUE(circle->IsKindOf(kTypeGeomEllipse) && circle->IsKindOf(kTypeGeomCurve));
}
