/*
 * Checks the search on curves, and the intersection of a curve with a plane, on shapes where the
 * right answer follows from a formula. Some tests aim at one awkward place: swinging steps, a
 * seam, the end of a part, a curve that stands still. Others draw a thousand random cases, judge
 * the answers that were found and then ask for a least number of them.
 */
#include "geometry/solvers/QvgLocalPointSolve.h"

#include <gtest/gtest.h>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/core/QvgAxis2Placement.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/solvers/QvgLocalPlaneIntersect.h"
#include "tests/support/FormulaShapes.h"
#include "tests/support/Random.h"

// The straight way x = atan t: Newton's steps from 1.45 towards 0 swing to and fro, farther each
// time.
static FormulaCurve* SlowingDown() {
  return new FormulaCurve({-10, 10}, [](double t, int order) {
    const double speed = 1 / (1 + t * t);
    const double x = order == 0 ? std::atan(t) : order == 1 ? speed : -2 * t * speed * speed;
    return QvgVector3d(x, 0, 0);
  });
}

TEST(QvgLocalPointSolve, HalvesTheWayWhereStepsSwing) {
  const QvPtr<QvgCurve> curve = SlowingDown();
  // A step of -atan(t) * (1 + t * t) shrinks the distance to 0 from 1.3, which goes to about
  // -1.16. From 1.3917452 it lands almost exactly on the mirrored place and would go back and
  // forth, and from 1.45 it reaches -1.55. From -8 it would even go to about 86, far beyond the
  // end at 10.
  for (const double guess : {1.3, 1.3917452, 1.45, 3.0, -8.0}) {
    SCOPED_TRACE(guess);
    bool found = false;
    double t = 77;
    ASSERT_EQ(kStatusOk, QvgLocalPointSolve(*curve, {0, 1, 0}, guess, 1e-9, found, t,
                                            /*extend=*/false, /*overSeam=*/false));
    EXPECT_TRUE(found);
    EXPECT_NEAR(0, t, 1e-8);
  }
}

TEST(QvgLocalPointSolve, EveryAnswerIsAFootOrAnEnd) {
  Random random;
  const QvPtr<QvgCurve> helix = FormulaCurve::Helix();
  const QvgInterval all = helix->GetInterval();
  int found = 0;
  for (int i = 0; i < 1000; ++i) {
    const QvgVector3d point = random.Vector(-4, 4);
    bool isFound = false;
    double t = 0;
    QvgLocalPointSolve(*helix, point, all.ParameterAt(random(0, 1)), 1e-9, isFound, t, false,
                       false);
    if (!isFound) continue;
    ++found;
    QvgVector3d at[2];
    ASSERT_TRUE(all.IsPointIn(t, false));
    ASSERT_EQ(kStatusOk, helix->Evaluate(t, 1, 1e-9, false, at));
    const double along = (point - at[0]).dot(at[1]);
    // The sign tells which way the point pulls along the curve. At the start a negative value
    // means that the foot would lie before it, at the end a positive one that it would lie behind,
    // so only then may an end stand in for a foot.
    EXPECT_TRUE(std::fabs(along) < 1e-8 || (t == all.Min() && along < 0) ||
                (t == all.Max() && along > 0))
        << i << ": " << along << " at " << t;
  }
  EXPECT_GT(found, 990);
}

TEST(QvgLocalPointSolve, PassesTheSeamOnlyWhenAllowed) {
  const QvgCircle circle({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, QvgMath::Pi2()}, 1, 3);
  for (const bool overSeam : {false, true}) {
    bool found = false;
    double t = 0;
    EXPECT_EQ(kStatusOk, QvgLocalPointSolve(circle, {3, -0.3, 0}, 0.2, 1e-9, found, t,
                                            /*extend=*/false, overSeam));
    EXPECT_TRUE(found);
    // The foot is at -atan(0.1), about 0.1 before the start. Without the seam the answer is the
    // start itself; over the seam it is the same place one turn later, at about 6.18.
    EXPECT_NEAR(overSeam ? QvgMath::Pi2() - std::atan(0.1) : 0, t, 1e-9);
  }
}

// Steps can be long, from far points, and can swing over the seam.
TEST(QvgLocalPointSolve, StaysInTheTurnOfAClosedCurve) {
  Random random;
  const double turn = QvgMath::Pi2();
  const QvPtr<QvgCurve> circle = new QvgCircle({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, turn}, 1, 3);
  QvPtr<QvgBSplineCurve> spline;
  ASSERT_EQ(kStatusOk, QvgBSplineCurve::CreateQuadraticCircleSegment(QvgAxis2Placement(), 1, 0,
                                                                     turn, 3, QvOut(spline)));
  const QvgCurve* const curves[] = {circle, spline};
  for (const QvgCurve* const curve : curves) {
    const QvgInterval all = curve->GetInterval();
    int found = 0;
    for (int i = 0; i < 1000; ++i) {
      const double angle = random(0, turn), radius = random(0.1, 100);
      const QvgVector3d point(radius * cos(angle), radius * sin(angle), 0);
      const double guess = all.ParameterAt(random(0, 1));
      bool isFound = false;
      double t = 0;
      QvgLocalPointSolve(*curve, point, guess, 1e-9, isFound, t, /*extend=*/false,
                         /*overSeam=*/true);
      if (!isFound) continue;
      ++found;
      ASSERT_TRUE(all.IsPointIn(t, false)) << t << " for " << angle << " from " << guess;
      QvgVector3d at;
      ASSERT_EQ(kStatusOk, curve->EvaluatePoint(t, 1e-9, false, at));
      // The cross product vanishes when both lie on one line through the centre, so the near and
      // the far foot both pass. Its length grows with the radius of the point, and dividing that
      // out leaves a bound on the angle. The parameter can't be compared with the angle, as the
      // spline's doesn't run evenly with it.
      ASSERT_LT((at * point).length(), 1e-7 * radius) << t << " for " << angle;
    }
    EXPECT_GT(found, 950);
  }
}

// Steps that pass the end of a part don't go on at its start.
TEST(QvgLocalPointSolve, StaysOnAPartOfAClosedCurve) {
  const QvgCircle circle({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, QvgMath::Pi2()}, 1, 3);
  const QvgInterval part(1, 3);
  for (double guess = 1; guess < 3; guess += 0.1) {
    SCOPED_TRACE(guess);
    bool found = false;
    double t = 0;
    // The foot at 3.1 lies just behind the part, and the far one at 3.1 - pi, about -0.04, lies
    // before it, which leaves the end at 3 for each guess.
    EXPECT_EQ(kStatusOk, QvgLocalPointSolve(circle, {3 * cos(3.1), 3 * sin(3.1), 0}, guess, 1e-9,
                                            found, t, /*extend=*/false, /*overSeam=*/true, &part));
    EXPECT_TRUE(found);
    EXPECT_NEAR(3, t, 1e-9);
  }
}

// The curve (3 t^2 - 2 t^3, 0, 0), whose ends have two poles each, stands still there.
TEST(QvgLocalPointSolve, LeavesAPlaceWhereTheCurveStandsStill) {
  QvTStructArray<QvgVector3d> poles;
  QvTArray<double> knots;
  for (int i = 0; i < 4; ++i) poles.Add({i < 2 ? 0.0 : 1.0, 0, 0});
  // Four equal knots at each end make this a single cubic piece that starts and ends on its outer
  // poles.
  for (int i = 0; i < 8; ++i) knots.Add(i < 4 ? 0 : 1);
  QvPtr<QvgBSplineCurve> curve;
  ASSERT_EQ(kStatusOk,
            QvgBSplineCurve::Create(poles, nullptr, knots, 3, 3, nullptr, QvOut(curve)));
  for (const auto& [x, foot] : {std::pair(0.5, 0.5), {-1.0, 0.0}, {0.0, 0.0}, {2.0, 1.0}}) {
    // The derivative 6 t - 6 t^2 is zero at both guesses, so the way to the point looks upright
    // there even when the foot is elsewhere.
    for (const double guess : {0, 1}) {
      SCOPED_TRACE(testing::Message() << "to " << x << " from " << guess);
      bool found = false;
      double t = 77;
      EXPECT_EQ(kStatusOk, QvgLocalPointSolve(*curve, {x, 2, 0}, guess, 1e-9, found, t,
                                              /*extend=*/false, /*overSeam=*/false));
      EXPECT_TRUE(found);
      // Near 0 the curve is about 3 t^2, so a length of 1e-9 already allows t to be off by 1.8e-5.
      EXPECT_NEAR(foot, t, 1e-4);  // where the curve hardly moves
    }
  }
}

// A circle does not bend towards a plane through its centre, so that there the parabola through a
// place is all but a line.
TEST(QvgLocalPlaneIntersect, FindsWhereACircleMeetsAPlane) {
  Random random;
  const QvgCircle circle({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {0, QvgMath::Pi2()}, 5, 3);
  for (const double aside : {0.0, 0.3}) {
    int missed = 0;
    for (int i = 0; i < 1000; ++i) {
      const double t = random(1, 5);
      const QvgVector3d origin(5 * std::cos(t), 5 * std::sin(t), 0);
      // With aside = 0 the normal is the tangent at t and the plane holds the centre; 0.3 tilts it
      // away. The plane also meets the circle elsewhere, but at least 2.5 away in t, while the
      // guess is at most 0.5 off.
      const QvgVector3d normal(-std::sin(t) + aside * std::cos(t),
                               std::cos(t) + aside * std::sin(t), random(-1, 1));
      double found = 0;
      const enum_QvStatus status = QvgLocalPlaneIntersect(
          &circle, origin, normal, t + random(-0.5, 0.5), 1e-9, /*extend=*/false, found);
      missed += QvFailed(status) || std::fabs(found - t) > 1e-8;
    }
    EXPECT_EQ(0, missed) << aside;
  }
}
