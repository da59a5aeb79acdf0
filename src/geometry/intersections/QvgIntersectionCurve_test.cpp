/*
 * Checks intersection curves against surfaces whose meeting line is known in closed form or can be
 * found by bisection. A shared list of surface pairs supplies both the chart points that make a
 * curve and the measure of how far its answers lie off, so many tests run over the same curves
 * with coarse and fine charts. From there the tests cover points and derivatives, sampling, feet
 * of points, marching beyond the ends until the curve closes, and charts that are misleading or
 * malformed. The later ones build their own pairs for touching, nearly touching and singular
 * places. Evaluating changes a curve, so a test that depends on a fresh chart makes its own.
 */
#include "geometry/intersections/QvgIntersectionCurve.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <functional>

#include "geometry/analytic/QvgCone.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/blends/QvgGenericFilletCatia.h"
#include "geometry/blends/QvgOffsetSurface.h"
#include "geometry/core/QvgOrientedBox.h"
#include "tests/support/FilletSamples.h"
#include "tests/support/Intersections.h"
#include "tests/support/Random.h"

namespace {

// Two surfaces that lie above the xy plane where they meet, and how high.
struct Meeting {
  // Also used to tell the kinds apart: the test of closing skips the pair named "patches", whose
  // curve is open.
  std::string name;
  QvCstPtr<QvgSurface> surfaces[2];
  // On the pairs with a cylinder, 0 and 1 are the same place up to rounding, so a chart over the
  // whole range closes.
  std::function<QvgVector3d(double part)> at;             // a point of the curve, from 0 to 1
  // The part measured along z is at least the true distance to that surface, since the point
  // straight above or below lies on it. A small value therefore proves that the point is near
  // both.
  std::function<double(const QvgVector3d& point)> offBy;  // from either surface, roughly
  // The cylinder's radius, or 10 for the patches. Tests multiply offsets and tolerances by it, so
  // that curves of size 2 and 2000 are held to the same relative demands.
  double size;
};

// Both stand at the origin; the second argument is the axis and the third a direction square to
// it.
const QvgAxis2Placement kAlongX({}, {1, 0, 0}, {0, 1, 0}), kAlongZ({}, {0, 0, 1}, {1, 0, 0});

// The way around a cylinder about z whose height depends on x and y.
Meeting AroundCylinder(const char* name, double radius, double shift,
                       const QvCstPtr<QvgSurface>& other,
                       const std::function<double(double x, double y)>& height) {
  const QvgAxis2Placement aside({shift, 0, 0}, {0, 0, 1}, {1, 0, 0});
  // Captures by value, as does the other function below: both outlive this call inside the
  // returned Meeting, and so need their own copies of the numbers and of the height function.
  const auto at = [=](double part) {
    const double angle = part * QvgMath::Pi2();
    const double x = shift + radius * std::cos(angle), y = radius * std::sin(angle);
    return QvgVector3d(x, y, height(x, y));
  };
  const auto offBy = [=](const QvgVector3d& p) {
    return std::max(std::fabs(std::hypot(p.x - shift, p.y) - radius),
                    std::fabs(p.z - height(p.x, p.y)));
  };
  return {name, {NewSurface<QvgCylinder>(aside, radius), other}, at, offBy, radius};
}

// No formula gives this curve, so its points are found numerically: for a given x, the y at which
// both patches are equally high.
Meeting OfPatches() {
  const QvCstPtr<QvgSurface> a = NewPatch(0.5, 0.7), b = NewPatch(-0.4, -0.5);
  const auto height = [](const QvCstPtr<QvgSurface>& surface, double x, double y) {
    // Takes x and y as the surface parameters and keeps z alone, which relies on patches whose
    // parameters are their x and y.
    QvgVector3d point;
    surface->EvaluatePoint({x, y}, point);
    return point.z;
  };
  const auto at = [=](double part) {
    // Runs from 1 to 9, which leaves a margin of 1 at either end of the range from 0 to 10.
    const double x = 1 + 8 * part;
    // Bisection that keeps patch a below patch b at the lower bound. It needs a to be the lower
    // one towards y = 0 and the higher one towards y = 10. Sixty halvings shrink 10 to about
    // 1e-17, so the result is as exact as a double allows.
    double low = 0, high = 10;
    for (int i = 0; i < 60; ++i) {
      const double y = (low + high) / 2;
      (height(a, x, y) < height(b, x, y) ? low : high) = y;
    }
    return QvgVector3d(x, low, height(a, x, low));
  };
  const auto offBy = [=](const QvgVector3d& p) {
    return std::max(std::fabs(p.z - height(a, p.x, p.y)), std::fabs(p.z - height(b, p.x, p.y)));
  };
  return {"patches", {a, b}, at, offBy, 10};
}

// Tests pick entries by index, so the order matters: 0 is the patches, 1 to 3 are the two
// cylinders, the plane and the sphere at size 2, and 4 to 6 the same at size 2000. Put new pairs
// at the end.
std::vector<Meeting> Meetings() {
  std::vector<Meeting> all = {OfPatches()};
  for (const double r : {2.0, 2000.0}) {
    // Wider than the first cylinder, so that the roots below stay real and the curve goes all the
    // way round without a gap.
    const double wide = 1.5 * r;
    // With r = 2 the height swings between 3 at y = 0 and the root of 5, about 2.24, at y = 2 and
    // y = -2, twice in one turn.
    all.push_back(AroundCylinder("cylinders", r, 0,
                                 NewSurface<QvgCylinder>(kAlongX, wide),
                                 [=](double, double y) { return std::sqrt(wide * wide - y * y); }));
    // The normal (-1, 0, 1) gives the plane z = x, so the curve is an ellipse with half axes r and
    // r times the root of 2.
    all.push_back(AroundCylinder("plane and cylinder", r, 0,
                                 NewSurface<QvgPlane>(QvgAxis2Placement({}, {-1, 0, 1}, {0, 1, 0})),
                                 [](double x, double) { return x; }));
    // The shift keeps the curve from being a flat circle. With x from -0.7 r to 1.3 r the height
    // runs from about 1.33 r down to 0.75 r.
    all.push_back(AroundCylinder(
        "sphere and cylinder", r, 0.3 * r,
        NewSurface<QvgSphere>(kAlongZ, wide),
        [=](double x, double y) { return std::sqrt(wide * wide - x * x - y * y); }));
  }
  return all;
}

// Spreads the chart points evenly from 0 to `part`, both included, hence the division by one less
// than their number; there must be at least two. With 9 points and a part of 0.5 they stand a
// sixteenth of a turn apart. The caller has to take the result into a QvPtr.
QvgIntersectionCurve* MakeCurve(const Meeting& meeting, int points, double part = 1) {
  std::vector<QvgVector3d> chart;
  for (int i = 0; i < points; ++i) chart.push_back(meeting.at(part * i / (points - 1)));
  return IntersectionThrough(meeting.surfaces[0], meeting.surfaces[1], chart);
}

// Calls `check` for each meeting, with coarse charts and fine ones.
void ForEachCurve(const std::function<void(const Meeting&, const QvgIntersectionCurve&)>& check) {
  // Seven pairs with four charts each make 28 curves. A failing ASSERT inside `check` leaves that
  // one call, and the loop goes on with the next curve.
  for (const Meeting& meeting : Meetings()) {
    for (const int points : {5, 9, 17, 33}) {
      SCOPED_TRACE(testing::Message() << meeting.name << " of size " << meeting.size << " with "
                                      << points << " chart points");
      const QvPtr<QvgIntersectionCurve> curve = MakeCurve(meeting, points);
      check(meeting, *curve);
    }
  }
}

// How far the cubics between the samples pass by the middles of the curve.
double OffFromCubics(const QvgIntersectionCurve& curve, const QvTArray<double>& params,
                     const QvTStructArray<QvgVector3d>& points,
                     const QvTStructArray<QvgVector3d>& derivatives) {
  // Rebuilds each piece as a Hermite cubic from the two samples at its ends, and returns the
  // largest distance between such a cubic and the curve's point at the middle parameter.
  double off = 0;
  for (int i = 1; i < static_cast<int>(params.GetSize()); ++i) {
    const double h = params[i] - params[i - 1];
    // Samples must rise strictly; two at the same parameter would give a piece without length.
    EXPECT_LT(0, h);
    // The derivatives are per unit of the curve's parameter, while the cubic runs over x from 0 to
    // 1, so they are scaled by the length of the piece.
    const QvgVector3d v0 = derivatives[i - 1] * h, v1 = derivatives[i] * h;
    QvgVector3d middle;
    // On a closed curve the samples may run past 1, where the middle can be reached only with
    // extension allowed.
    curve.EvaluatePoint(params[i] - h / 2, 1e-10, /*onExtension=*/curve.IsPeriodic(), middle);
    // At x = 1/2 this is the mean of both points plus an eighth of v0 - v1.
    const auto distance = [&](double x) {
      const double y = 1 - x;
      return middle.Distance(y * y * (1 + 2 * x) * points[i - 1] + x * x * (1 + 2 * y) * points[i] +
                             x * y * (y * v0 - x * v1));
    };
    // Ternary search for the place of the cubic nearest to the middle, which measures shape and
    // not agreement in parameter. It counts on one minimum within the piece. Each step keeps two
    // thirds, so sixty of them narrow x to about 3e-11.
    double low = 0, high = 1;
    for (int step = 0; step < 60; ++step) {
      const double third = (high - low) / 3;
      if (distance(low + third) < distance(high - third)) {
        high -= third;
      } else {
        low += third;
      }
    }
    off = std::max(off, distance(low));
  }
  return off;
}

}  // namespace

// Checks the two properties that define a point: it lies on both surfaces, and its projection on
// the chord moves evenly with the parameter.
TEST(QvgIntersectionCurve, HasItsPointsOnBothSurfacesWhereTheChordSays) {
  ForEachCurve([](const Meeting& meeting, const QvgIntersectionCurve& curve) {
    double off = 0, offOnSurface = 0, besideChord = 0;
    for (int i = 0; i < 1000; ++i) {
      const double t = (i + 0.5) / 1000;
      QvgVector3d point;
      ASSERT_EQ(kStatusOk, curve.EvaluatePoint(t, 1e-9, /*onExtension=*/false, point)) << t;
      off = std::max(off, meeting.offBy(point));
      // The last point belongs to the evaluation just made, so it has to be read before the curve
      // is asked again. Its two places are in the order in which the surfaces were given.
      for (int k = 0; k < 2; ++k) {
        QvgVector3d there;
        meeting.surfaces[k]->EvaluatePoint(curve.LastPoint().uv[k], there);
        offOnSurface = std::max(offOnSurface, there.Distance(point));
      }
      // With t below 1 this is a real segment, so the next chart point exists. At the end itself
      // the index would be that of the last point, with nothing behind it.
      const int segment = curve.GetChartInterval(t);
      const QvgChartPoint& from = curve.ChartPoint()[segment];
      const QvgChartPoint& to = curve.ChartPoint()[segment + 1];
      const QvgVector3d chord = to.point - from.point;
      const double part = (t - from.parameter) / (to.parameter - from.parameter);
      // The rule for the plane across the chord, divided by the squared chord length. A quarter of
      // the way through a segment the projection must be a quarter of the chord, whatever the
      // curve does sideways.
      besideChord = std::max(besideChord, std::fabs((point - from.point).dot(chord) -
                                                    part * chord.lengthSqr()) / chord.lengthSqr());
    }
    EXPECT_LT(off, 1e-8);
    EXPECT_LT(offOnSurface, 1e-8);
    EXPECT_LT(besideChord, 1e-12);
  });
}

// Compares each derivative with the central difference of the one below it: points against the
// first, first derivatives against the second.
TEST(QvgIntersectionCurve, HasTheDerivativesOfItsPoints) {
  ForEachCurve([](const Meeting&, const QvgIntersectionCurve& curve) {
    double off[2] = {0, 0};
    for (int i = 0; i < 100; ++i) {
      const double t = (i + 0.5) / 100, h = 1e-5;
      // The first derivative jumps at chart points, so a difference taken across one would say
      // nothing about either side.
      if (curve.GetChartInterval(t - h) != curve.GetChartInterval(t + h)) continue;
      QvgVector3d at[3], before[3], after[3];
      // The tight tolerance matters because errors are divided by 2h = 2e-5. Two points each off
      // by 1e-12 spoil the slope by up to 1e-7, while 1e-9 would spoil it by up to 1e-4.
      ASSERT_EQ(kStatusOk, curve.Evaluate(t, 2, 1e-12, /*onExtension=*/false, at));
      ASSERT_EQ(kStatusOk, curve.Evaluate(t - h, 2, 1e-12, /*onExtension=*/false, before));
      ASSERT_EQ(kStatusOk, curve.Evaluate(t + h, 2, 1e-12, /*onExtension=*/false, after));
      for (int k = 0; k < 2; ++k) {
        const QvgVector3d slope = (after[k] - before[k]) / (2 * h);
        // Relative to the derivative's length, so that one bound serves both sizes.
        off[k] = std::max(off[k], slope.Distance(at[k + 1]) / at[k + 1].length());
      }
    }
    EXPECT_LT(off[0], 1e-6);
    EXPECT_LT(off[1], 1e-6);
  });
}

// A plane cuts a cylinder in an ellipse.
TEST(QvgIntersectionCurve, BendsAsTheClosedFormDoes) {
  // The plane z = x through the cylinder of radius 2, hence half axes 2 and about 2.83.
  const Meeting meeting = Meetings()[2];
  const QvPtr<QvgIntersectionCurve> curve = MakeCurve(meeting, 9);
  const double b = meeting.size, a = b * std::sqrt(2.0);
  for (int i = 0; i < 50; ++i) {
    QvgVector3d at[3];
    ASSERT_EQ(kStatusOk, curve->Evaluate((i + 0.5) / 50, 2, 1e-12, /*onExtension=*/false, at));
    // Cosine and sine of the angle around the cylinder, read back from the point, so the test
    // needs no link between t and that angle.
    const double c = at[0].x / b, s = at[0].y / b;
    // Curvature does not depend on how fast the parameter runs, which makes the uneven speed
    // harmless here. Multiplying two vectors is the cross product. At x = 2 both sides are about
    // 0.707, and at x = 0 they are 0.25.
    EXPECT_NEAR(a * b / std::pow(a * a * s * s + b * b * c * c, 1.5),
                (at[1] * at[2]).length() / std::pow(at[1].length(), 3), 1e-6);
  }
}

// A quarter of a circle, with even parameters of either kind.
TEST(QvgIntersectionCurve, IsSampledOnlyAsFinelyAsItBends) {
  std::vector<QvgVector3d> points;
  for (int i = 0; i < 4; ++i) {
    const double angle = i * QvgMath::Pi() / 6;
    points.push_back({10 * std::cos(angle), 10 * std::sin(angle), 0});
  }
  const QvPtr<QvgIntersectionCurve> curve =
      IntersectionThrough(NewSurface<QvgCylinder>(kAlongZ, 10.0), NewSurface<QvgPlane>(kAlongZ),
                          points);
  // The chords add up to about 15.5, so the second interval gives a speed near 1 and the first one
  // near 15.5. The number of samples must suit both.
  for (const double end : {1.0, 15.5}) {
    curve->Reparametrize({0, end});
    // Spread over the three segments, the limits allow 2, 8 and 24 pieces each. The error of a
    // Hermite cubic falls with the fourth power of its step, so a hundredth of the tolerance costs
    // roughly three times as many pieces.
    for (const auto& [tol, most] : {std::pair(1e-3, 7u), {1e-5, 25u}, {1e-7, 73u}}) {
      for (const bool quick : {false, true}) {
        QvTArray<double> params;
        QvTStructArray<QvgVector3d> at, derivatives;
        ASSERT_EQ(kStatusOk, curve->FastApprox({0, end}, tol, quick, params, at, derivatives));
        EXPECT_GE(most, params.GetSize());
        EXPECT_LT(OffFromCubics(*curve, params, at, derivatives), 1.01 * tol);
      }
    }
  }
}

// Of these curves the patches alone are open and stay within 0.1 to 0.9. The others get intervals
// that pass 1, one with the seam well inside and one that starts just before it.
TEST(QvgIntersectionCurve, IsDrawnAgainFromItsSamples) {
  ForEachCurve([](const Meeting& meeting, const QvgIntersectionCurve& curve) {
    for (const double tol : {1e-3, 1e-5}) {
      for (const bool quick : {false, true}) {
        QvTArray<double> params;
        QvTStructArray<QvgVector3d> at, derivatives;
        // Across the seam, where there is one, and also from near it.
        const QvgInterval part = !curve.IsPeriodic() ? QvgInterval(0.1, 0.9)
                                 : tol == 1e-3       ? QvgInterval(0.7, 1.4)
                                                     : QvgInterval(0.98, 1.1);
        ASSERT_EQ(kStatusOk, curve.FastApprox(part, tol * meeting.size, quick, params, at,
                                              derivatives));
        // Compared exactly: the ends have to come back as they were given, without rounding from a
        // detour through other parameters.
        EXPECT_EQ(part.Min(), params[0]);
        EXPECT_EQ(part.Max(), params[params.GetSize() - 1]);
        EXPECT_LT(OffFromCubics(curve, params, at, derivatives), 1.01 * tol * meeting.size);
      }
    }
  });
}

// Feet of points that stand off at a right angle, also where the search has to pass the seam.
TEST(QvgIntersectionCurve, TakesPointsBackToWhereTheyStandUpright) {
  ForEachCurve([](const Meeting& meeting, const QvgIntersectionCurve& curve) {
    const QvgInterval range = curve.GetInterval();
    for (int i = 0; i < 50; ++i) {
      const double t = (i + 0.5) / 50;
      QvgVector3d at[2];
      ASSERT_EQ(kStatusOk, curve.Evaluate(t, 1, 1e-10, /*onExtension=*/false, at));
      // The cross product is square to the tangent, so t is a foot of the shifted point by
      // construction.
      QvgVector3d aside = at[1] * QvgVector3d(0.3, 0.5, 0.8);
      aside.normalize();
      // Small against the bend: the ellipse of size 2 has a smallest radius of about 1.41, and the
      // shift is 0.1. Beyond the centre of curvature the known place would no longer be a nearest
      // one.
      const QvgVector3d point = at[0] + 0.05 * meeting.size * aside;
      QvTStructArray<QvgProjPtOnCrv> feet;
      ASSERT_EQ(kStatusOk, curve.ProjectPoint(range, point, /*closestOnly=*/true, nullptr, 1e-7,
                                              /*onExtension=*/false, feet));
      ASSERT_LT(0u, feet.GetSize()) << t;
      EXPECT_NEAR(t, feet[0].parameter, 1e-7);
      bool found = false;
      QvgProjPtOnCrv foot;
      double guess = t + 0.03;
      // From t = 0.99 the guess becomes 1.02, which is 0.02 on a closed curve, so the search has
      // to go back over the seam. On an open curve it starts at the end.
      if (guess > 1) guess = curve.IsPeriodic() ? guess - 1 : 1;
      ASSERT_EQ(kStatusOk, curve.ProjectPointWithGuess(range, point, guess, /*closestOnly=*/true,
                                                       1e-7, /*onExtension=*/false, found, foot));
      ASSERT_TRUE(found) << t;
      EXPECT_NEAR(t, foot.parameter, 1e-7);
    }
  });
}

// An ellipse that begins at one of its two nearest points.
TEST(QvgIntersectionCurve, SearchesAcrossItsSeam) {
  std::vector<QvgVector3d> points;
  for (int i = 0; i <= 16; ++i) {
    // Starts at 90 degrees and goes round once, so that (0, 2, 0) lies at parameters 0 and 1, and
    // the other near point, (0, -2, 0), at 0.5.
    const double angle = QvgMath::Pi() * (0.5 + i / 8.0);
    points.push_back({2 * std::cos(angle), 2 * std::sin(angle), 2 * std::cos(angle)});
  }
  const QvPtr<QvgIntersectionCurve> curve = IntersectionThrough(
      NewSurface<QvgCylinder>(kAlongZ, 2.0),
      NewSurface<QvgPlane>(QvgAxis2Placement({}, {-1, 0, 1}, {0, 1, 0})), points);
  // The point asked for lies on the long axis, a little to one side of the centre, which puts its
  // near feet at x = 0.2 or -0.2 and y close to 2 or -2. As x falls below 0 just after the start,
  // the upper foot lies just after 0 for side -1 and just before 1 for side 1.
  for (const double side : {-1.0, 1.0}) {
    const double end = side < 0 ? 0 : 1;  // from there no way leads over the seam
    for (const double guess : {0.05, 0.95, 0.45, 0.55, end}) {
      SCOPED_TRACE(testing::Message() << side << ", from " << guess);
      bool found = false;
      QvgProjPtOnCrv foot;
      ASSERT_EQ(kStatusOk, curve->ProjectPointWithGuess({0, 1}, {0.1 * side, 0, 0.1 * side}, guess,
                                                        /*closestOnly=*/true, 1e-7,
                                                        /*onExtension=*/false, found, foot,
                                                        /*overSeam=*/guess != end));
      ASSERT_TRUE(found);
      // Guesses of 0.45 and 0.55 must end at the lower foot and the others at the upper one, even
      // from 0.05 when that foot lies just before 1.
      EXPECT_LT(1, foot.Point().y * (std::fabs(guess - 0.5) < 0.25 ? -1 : 1));
    }
  }
}

// Feet at another distance than the known one don't count.
TEST(QvgIntersectionCurve, FindsTheFeetAtAKnownDistance) {
  std::vector<QvgVector3d> ring;
  for (int i = 0; i <= 8; ++i) {
    ring.push_back({10 * std::cos(i * QvgMath::Pi() / 4), 10 * std::sin(i * QvgMath::Pi() / 4), 0});
  }
  const QvPtr<QvgIntersectionCurve> curve = IntersectionThrough(
      NewSurface<QvgCylinder>(kAlongZ, 10.0), NewSurface<QvgPlane>(kAlongZ), ring);
  // The point is 3 away from the centre of a circle of radius 10, so its nearest foot is 7 away
  // and its farthest 13. Each given distance must select one of the two.
  for (const double distance : {7.0, 13.0}) {
    QvTStructArray<QvgProjPtOnCrv> feet;
    ASSERT_EQ(kStatusOk, curve->ProjectPoint({0, 1}, {1.8, 2.4, 0}, /*closestOnly=*/false,
                                             &distance, 1e-7, /*onExtension=*/false, feet));
    ASSERT_EQ(1u, feet.GetSize());
    EXPECT_NEAR(distance, feet[0].distance, 1e-7);
  }
}

// The nearest place around and the farthest one may lie side by side on one segment.
TEST(QvgIntersectionCurve, FindsAllFeet) {
  constexpr int kSteps = 1000;
  // With a part of 0.8 the curve is open, so feet are sought between two real ends.
  const QvPtr<QvgIntersectionCurve> curve = MakeCurve(Meetings()[1], 9, /*part=*/0.8);
  std::vector<std::array<QvgVector3d, 2>> at(kSteps + 1);
  for (int i = 0; i <= kSteps; ++i) {
    curve->Evaluate(double(i) / kSteps, 1, 1e-9, /*onExtension=*/false, at[i].data());
  }
  Random random;
  for (int i = 0; i < 500; ++i) {
    const QvgVector3d point = random.Vector(-6, 6);
    QvTStructArray<QvgProjPtOnCrv> feet;
    ASSERT_EQ(kStatusOk, curve->ProjectPoint({0, 1}, point, /*closestOnly=*/false, nullptr, 1e-9,
                                             /*onExtension=*/false, feet));
    // Positive where the point lies ahead along the curve and negative where it lies behind. A
    // change of sign between two neighbouring samples therefore encloses a foot, be it a nearest
    // or a farthest place.
    const auto towards = [&](int k) { return (point - at[k][0]).dot(at[k][1]); };
    for (int k = 0; k < kSteps; ++k) {
      if ((towards(k) > 0) == (towards(k + 1) > 0)) continue;
      const double t = (k + 0.5) / kSteps;
      // Asks that each enclosed foot is reported within a thousandth of its parameter. Further
      // results are allowed.
      EXPECT_TRUE(std::any_of(feet.begin(), feet.end(), [&](const QvgProjPtOnCrv& foot) {
        return std::fabs(foot.parameter - t) < 1.0 / kSteps;
      })) << "point " << i << ", at " << t;
    }
  }
}

// A wave comes near, leaves, and comes nearer again at its very end, all within one segment.
TEST(QvgIntersectionCurve, MayBeNearestAtAnEnd) {
  const QvCstPtr<QvgSurface> wave = NewPatch(0, 1);
  for (const bool isReversed : {false, true}) {
    std::vector<QvgVector3d> points(4);
    for (int i = 0; i < 4; ++i) wave->EvaluatePoint({10 * i / 3.0, 4}, points[i]);
    // Kept before the list is turned round, after which this point is the first one.
    const QvgVector3d end = points[3];
    if (isReversed) std::reverse(points.begin(), points.end());
    const QvPtr<QvgIntersectionCurve> curve = IntersectionThrough(
        wave, NewSurface<QvgPlane>(QvgAxis2Placement({0, 4, 0}, {0, 1, 0}, {1, 0, 0})), points);
    QvTStructArray<QvgProjPtOnCrv> feet;
    ASSERT_EQ(kStatusOk, curve->ProjectPoint({0, 1}, {10, 4, 5}, /*closestOnly=*/true, nullptr,
                                             1e-7, /*onExtension=*/false, feet));
    ASSERT_LT(0u, feet.GetSize());
    EXPECT_LT(feet[0].Point().Distance(end), 1e-7);
  }
}

// Half of a closed way is given.  The rest is found, and its end is the start.
TEST(QvgIntersectionCurve, GoesOnBeyondItsEndsUntilItCloses) {
  for (const Meeting& meeting : Meetings()) {
    if (meeting.name == "patches") continue;
    // Parts of a horizontal turn. The missing half is at least half a turn long, so 0.3 either way
    // cannot reach the other end, while 0.9 goes past it and must close the curve.
    for (const double way : {-0.3, 0.3, 0.9}) {
      SCOPED_TRACE(testing::Message() << meeting.name << ", size " << meeting.size << ", " << way);
      const QvPtr<QvgIntersectionCurve> curve = MakeCurve(meeting, 9, /*part=*/0.5);
      curve->Reverse();  // the sense stays when it closes
      QvgVector3d first, again, beyond;
      ASSERT_EQ(kStatusOk, curve->EvaluatePoint(0.2, 1e-9, /*onExtension=*/false, first));
      EXPECT_FALSE(curve->IsPeriodic());
      const double turn = QvgMath::Pi2() * meeting.size;
      // Beyond the ends the parameter is a length, so the way is given in the units of the
      // surfaces.
      ASSERT_EQ(kStatusOk, curve->EvaluatePoint(way * turn, 1e-9, /*onExtension=*/true, beyond));
      EXPECT_LT(meeting.offBy(beyond), 1e-8);
      EXPECT_EQ(way > 0.5, curve->IsPeriodic());
      EXPECT_EQ(way > 0.5, curve->IsClosed());
      // Longer than the whole curve, so both ends are within it whether the chart closes or not.
      // Nearness alone must not count as closed.
      const double longer = 10 * meeting.size;
      EXPECT_FALSE(curve->IsClosed(&longer)) << "short curves have near ends, too";
      // The extension may add chart points and change the interval, but a parameter from inside
      // the first chart must still give the same point.
      ASSERT_EQ(kStatusOk, curve->EvaluatePoint(0.2, 1e-9, /*onExtension=*/false, again));
      EXPECT_LT(first.Distance(again), 1e-9);
    }
  }
}

// The steps grow longer than the plane, which is cut to the two points that are given.
TEST(QvgIntersectionCurve, ClosesFarBeyondTheEdgesOfItsPlane) {
  QvPtr<QvgPlane> plane;
  QvgPlane::Create(QvgAxis2Placement({}, {-0.5, 0, 1}, {0, 1, 0}), QvOut(plane));
  std::vector<QvgVector3d> points;
  QvgVector2d ends[2];
  for (const double angle : {0.5, 0.52}) {
    points.push_back({2 * std::cos(angle), 2 * std::sin(angle), std::cos(angle)});
    QvgDropPointOnSurface(*plane, points.back(), ends[points.size() - 1]);
  }
  // The pairs refer to the numbers in `ends`, which stay alive here. Sorting is needed because
  // either coordinate may fall from the first point to the second.
  const auto [u0, u1] = std::minmax(ends[0].x, ends[1].x);
  const auto [v0, v1] = std::minmax(ends[0].y, ends[1].y);
  ASSERT_EQ(kStatusOk, plane->Trim({{u0, v0}, {u1, v1}}));
  const QvPtr<QvgIntersectionCurve> curve = IntersectionThrough(
      NewSurface<QvgCylinder>(kAlongZ, 2.0), QvCstPtr<QvgSurface>(plane.Value()), points);
  QvgVector3d beyond;
  // The ellipse is about 13.3 around, so a length of 30 leads more than twice round it, starting
  // from a chart only about 0.04 long.
  ASSERT_EQ(kStatusOk, curve->EvaluatePoint(30, 1e-9, /*onExtension=*/true, beyond));
  EXPECT_TRUE(curve->IsPeriodic());
}

// A plane cuts a ring in two ovals, which all but meet in its middle.
TEST(QvgIntersectionCurve, KeepsToItsBranchBeyondItsEnds) {
  QvPtr<QvgTorus> ring;
  QvgTorus::CreateRad(QvgAxis2Placement({}, {0, 0, 1}, {1, 0, 0}), 10, 2, QvOut(ring));
  for (const double gap : {0.1, 0.01, 0.001}) {
    for (const double way : {-1.0, 1.0}) {
      SCOPED_TRACE(testing::Message() << gap << ", " << way);
      // The ring's inner edge is 8 from its axis. A plane at 8 would touch it there; a little
      // closer in, the section falls apart into one oval with positive y and one with negative y.
      const double x = 8 - gap;
      std::vector<QvgVector3d> points;
      for (int i = 3; i <= 6; ++i) {
        // The angle runs round the pipe from 60 to 120 degrees. `away` is the distance from the
        // ring's axis, from which y follows for the given x.
        const double angle = i * QvgMath::Pi() / 9, away = 10 + 2 * std::cos(angle);
        points.push_back({x, std::sqrt(away * away - x * x), 2 * std::sin(angle)});
      }
      const QvPtr<QvgIntersectionCurve> curve = IntersectionThrough(
          QvCstPtr<QvgSurface>(ring.Value()),
          NewSurface<QvgPlane>(QvgAxis2Placement({x, 0, 0}, {1, 0, 0}, {0, 1, 0})), points);
      // Goes along in steps of 0.1 and demands positive y all the way. For a gap of 0.001 the
      // ovals come within about 0.13 of y = 0 on either side, so a step that is too bold would
      // land on the wrong one.
      for (int i = 0; i < 200; ++i) {
        QvgVector3d point;
        const double t = 0.1 * i * way;
        ASSERT_EQ(kStatusOk, curve->EvaluatePoint(t, 1e-9, /*onExtension=*/true, point)) << t;
        ASSERT_LT(0, point.y) << t;
      }
      EXPECT_TRUE(curve->IsPeriodic());
    }
  }
}

// What was asked before changes nothing, neither inside nor beyond the ends.
TEST(QvgIntersectionCurve, GivesTheSamePointsInAnyOrder) {
  const Meeting meeting = Meetings()[1];
  // Mixes places inside the chart with lengths beyond both ends, and asks for 0.7 twice. The
  // farthest ones, 2.5 and 1.5 beyond the ends, together fall short of the missing half, which is
  // at least 6.28 long.
  const std::vector<double> parameters = {0.7, 2.5, 0.01, -1.5, 0.33, 3.5, 0.7, -0.2, 1.0, 0.0};
  std::vector<QvgVector3d> points(parameters.size());
  const QvPtr<QvgIntersectionCurve> forwards = MakeCurve(meeting, 9, /*part=*/0.5),
                                    backwards = MakeCurve(meeting, 9, /*part=*/0.5);
  for (std::size_t i = 0; i < parameters.size(); ++i) {
    forwards->EvaluatePoint(parameters[i], 1e-9, /*onExtension=*/true, points[i]);
  }
  // Tests before it counts down, so the unsigned index covers the last entry and 0 without
  // wrapping round.
  for (std::size_t i = parameters.size(); i-- > 0;) {
    QvgVector3d point;
    backwards->EvaluatePoint(parameters[i], 1e-9, /*onExtension=*/true, point);
    EXPECT_LT(point.Distance(points[i]), 1e-9) << parameters[i];
  }
}

// Two balls that all but touch share a small ring.
TEST(QvgIntersectionCurve, FindsWhereSurfacesHardlyCross) {
  // The surfaces cross at twice this angle: about 1.1 degrees for the first, 0.11 for the second
  // and 0.011 for the third. The last two are below the half degree at which surfaces count as
  // touching, yet the points must still be exact to 1e-8.
  for (const double angle : {1e-2, 1e-3, 1e-4}) {
    const double r = 10, ring = r * std::sin(angle), height = r * std::cos(angle);
    const QvgVector3d centre(0, 0, 2 * height);
    std::vector<QvgVector3d> points;
    for (int i = 0; i <= 8; ++i) {
      points.push_back({ring * std::cos(i * QvgMath::Pi() / 4),
                        ring * std::sin(i * QvgMath::Pi() / 4), height});
    }
    const QvPtr<QvgIntersectionCurve> curve = IntersectionThrough(
        NewSurface<QvgSphere>(kAlongZ, r),
        NewSurface<QvgSphere>(QvgAxis2Placement(centre, {0, 0, 1}, {1, 0, 0}), r), points);
    for (int i = 0; i < 100; ++i) {
      QvgVector3d point;
      ASSERT_EQ(kStatusOk, curve->EvaluatePoint((i + 0.5) / 100, 1e-9, false, point)) << angle;
      EXPECT_NEAR(r, point.length(), 1e-8);
      EXPECT_NEAR(r, point.Distance(centre), 1e-8);
    }
  }
}

// The places on the ball are stated half a turn off, so that searches between them lead astray.  A
// look across both surfaces helps, and what it has found helps the next search.
TEST(QvgIntersectionCurve, FindsItsWayBackFromWrongPlaces) {
  const Meeting meeting = Meetings()[3];
  const QvPtr<QvgIntersectionCurve> curve = MakeCurve(meeting, 9);
  // Parameters round the ball are in degrees. The points themselves stay right; only the places
  // from which searches start are wrong.
  for (QvgChartPoint& point : curve->ChartPoint()) point.uv[1].x += 180;
  unsigned int helped = 0;
  for (int i = 0; i < 50; ++i) {
    QvgVector3d point;
    ASSERT_EQ(kStatusOk, curve->EvaluatePoint((i + 0.5) / 50, 1e-9, /*onExtension=*/false, point));
    EXPECT_LT(meeting.offBy(point), 1e-8);
  }
  // What a wider search finds is kept with the chart points, so a count above zero shows that it
  // was needed and remembered.
  for (const QvgChartPoint& point : curve->ChartPoint()) helped += point.GuessPoints().GetSize();
  EXPECT_LT(0u, helped);
}

// Whatever its points are said to be: the plane across a chord meets the other side of the ring,
// too.
TEST(QvgIntersectionCurve, StaysOnItsSideOfARing) {
  const Meeting meeting = Meetings()[1];
  const QvPtr<QvgIntersectionCurve> curve = MakeCurve(meeting, 5);
  for (QvgChartPoint& point : curve->ChartPoint()) {
    point.uv[1].x += 180;
    point.SetInitialPoint(false);
  }
  for (int i = 0; i < 40; ++i) {
    QvgVector3d point;
    ASSERT_EQ(kStatusOk, curve->EvaluatePoint((i + 0.5) / 40, 1e-9, /*onExtension=*/false, point));
    // By symmetry the four chords are equally long, so each segment takes a quarter of the
    // parameter and ten samples, and i / 10 is its index.
    const QvgChartPoint* const from = &curve->ChartPoint()[i / 10];
    // A chord is about 2.93 long, which gives a limit of about 3.5. Halfway through the first
    // segment the plane also cuts the ring near 225 degrees, about 3.7 from the segment's start,
    // so that answer would fail.
    EXPECT_LT(point.Distance(from->point), 1.2 * from->point.Distance(from[1].point)) << i;
  }
}

// Files may state anything about a chart.
TEST(QvgIntersectionCurve, HoldsWhatIsStatedAgainstTheChart) {
  using Curve = QvgIntersectionCurve;
  // Each case spoils a sound chart of nine points in one respect. Doubled points, missing tangents
  // and odd tolerances must be put right, whereas falling parameters, numbers that are not finite
  // and an empty chart must be refused.
  const struct {
    const char* what;
    std::function<void(Curve&)> change;
    enum_QvStatus status;
  } cases[] = {
      {"no change", [](Curve&) {}, kStatusOk},
      {"no tangents", [](Curve& c) { for (auto& p : c.ChartPoint()) p.tangent = {}; }, kStatusOk},
      {"one point twice", [](Curve& c) { c.ChartPoint().InsertAt(3, c.ChartPoint()[3]); },
       kStatusOk},
      {"the last point twice", [](Curve& c) { c.ChartPoint().Add(c.ChartPoint()[8]); }, kStatusOk},
      {"a chord tolerance of 0", [](Curve& c) { c.SetTolerances(0, 0); }, kStatusOk},
      {"of -1", [](Curve& c) { c.SetTolerances(-1, -1); }, kStatusOk},
      {"of 1e300", [](Curve& c) { c.SetTolerances(1e300, 1e300); }, kStatusOk},
      {"that is no number", [](Curve& c) { c.SetTolerances(NAN, NAN); }, kStatusOk},
      {"parameters that fall", [](Curve& c) { c.ChartPoint()[4].parameter = 0; },
       kStatusInvalidInput},
      {"an endless point", [](Curve& c) { c.ChartPoint()[4].point.y = HUGE_VAL; },
       kStatusInvalidInput},
      {"no points", [](Curve& c) { c.ChartPoint().ReSet(); }, kStatusNullPointer},
  };
  const Meeting meeting = Meetings()[1];
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvPtr<Curve> curve = MakeCurve(meeting, 9);
    c.change(*curve);
    // Has to come after the change, as this call checks and completes the chart. The mapping with
    // factor 1 and shift 0 leaves t equal to s.
    ASSERT_EQ(c.status, curve->SetChartParam(QvgParam1d({0, 1}, 1, 0)));
    for (int i = 0; i < 20 && c.status == kStatusOk; ++i) {
      QvgVector3d point;
      ASSERT_EQ(kStatusOk, curve->EvaluatePoint((i + 0.5) / 20, 1e-9, false, point));
      EXPECT_LT(meeting.offBy(point), 1e-8);
    }
  }
}

// A curve without surfaces answers a status of its own for points and boxes, but a projection
// succeeds and finds no feet. Surfaces that do not meet must give a failure both within the chart
// and beyond it.
TEST(QvgIntersectionCurve, AnswersAStatusWhereThereIsNoCurve) {
  QvgVector3d at[3];
  QvTStructArray<QvgProjPtOnCrv> feet;
  QvgOrientedBox box;
  const QvPtr<QvgIntersectionCurve> empty = new QvgIntersectionCurve;
  // Gives the curve an interval, so that 0.5 is a valid parameter and what it lacks is surfaces
  // and chart.
  empty->SetParam(QvgParam1d({0, 1}, 1, 0));
  EXPECT_EQ(kStatusNullPointer, empty->Evaluate(0.5, 1, 1e-9, false, at));
  EXPECT_EQ(kStatusNullPointer, empty->GetAOBox({0, 1}, box));
  EXPECT_EQ(kStatusOk, empty->ProjectPoint({0, 1}, {}, true, nullptr, 1e-6, false, feet));
  EXPECT_EQ(0u, feet.GetSize());

  // Planes one above the other share nothing, and a chart between them is on neither.
  const QvPtr<QvgIntersectionCurve> apart = IntersectionThrough(
      NewSurface<QvgPlane>(kAlongZ),
      NewSurface<QvgPlane>(QvgAxis2Placement({0, 0, 1}, {0, 0, 1}, {1, 0, 0})),
      {{0, 0, 0.5}, {1, 0, 0.5}, {2, 0, 0.5}});
  EXPECT_TRUE(QvFailed(apart->Evaluate(0.3, 1, 1e-9, false, at)));
  EXPECT_TRUE(QvFailed(apart->Evaluate(3, 1, 1e-9, /*onExtension=*/true, at)));
}

// A ball and a pipe of half its radius that touches it from inside: at that point the curve crosses
// itself, and a file lets it end there.
TEST(QvgIntersectionCurve, EndsWhereItsSurfacesTouch) {
  const double r = 10;
  // Lies on the ball for any angle, and on the pipe since x and y stay r / 2 away from (r / 2, 0).
  // Angle 0 gives the touching point (r, 0, 0), and a quarter turn the top of the ball.
  const auto at = [&](double a) {
    return r * QvgVector3d(std::cos(a) * std::cos(a), std::cos(a) * std::sin(a), std::sin(a));
  };
  std::vector<QvgVector3d> points;
  for (int i = 0; i <= 8; ++i) points.push_back(at(i * QvgMath::Pi() / 16));
  const QvPtr<QvgIntersectionCurve> curve = IntersectionThrough(
      NewSurface<QvgSphere>(kAlongZ, r),
      NewSurface<QvgCylinder>(QvgAxis2Placement({r / 2, 0, 0}, {0, 0, 1}, {1, 0, 0}), r / 2),
      points);
  curve->SetLimits({points[0], kLimitSingular}, {points[8], kLimitPlain});
  // Limits come first and the parameters after them, so that the chart is completed with the
  // singular start known.
  ASSERT_EQ(kStatusOk, curve->SetChartParam(QvgParam1d({0, 1}, 1, 0)));
  EXPECT_TRUE(curve->IsSegmentDegenerated(0));
  QvgVector3d point;
  // Nothing leads on from a singular end: even with extension allowed, 5 before the start answers
  // that very point, bit for bit.
  ASSERT_EQ(kStatusOk, curve->EvaluatePoint(-5, 1e-9, /*onExtension=*/true, point));
  EXPECT_EQ(points[0], point);
  const double half = curve->ChartPoint()[1].parameter / 2;
  ASSERT_EQ(kStatusOk, curve->EvaluatePoint(half, 1e-9, /*onExtension=*/false, point));
  EXPECT_LT(point.Distance((points[0] + points[1]) / 2), 1e-12);  // there its chord stands for it
  bool found = false;
  QvgProjPtOnCrv foot;
  // The point lies on the chord, not on both surfaces, so its foot must be found by the same rule
  // that produced it.
  ASSERT_EQ(kStatusOk, curve->ProjectPointWithGuess({0, 1}, point, 0.3, true, 1e-6,
                                                    /*onExtension=*/true, found, foot));
  EXPECT_TRUE(found);
  EXPECT_NEAR(half, foot.parameter, 1e-7);
}

// A ring lies on a plane, but for what a file may take for nothing.  No tangents are given.
// Between few points the way from one to the next strays from the touch.
TEST(QvgIntersectionCurve, FollowsTheLineAlongWhichItsSurfacesTouch) {
  // A negative gap sinks the ring into the plane. At -1e-5 they really cross in two circles, about
  // 0.006 inside and outside radius 10, yet the curve has to follow the middle to within 1e-5.
  const struct {
    int points;
    double gap, precision;
  } cases[] = {
      {16, 0, 1e-5}, {16, 1e-8, 1e-5}, {16, 1e-5, 1e-5}, {16, -1e-5, 1e-5}, {3, 1e-6, 5e-3}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.points << " points, gap " << c.gap);
    std::vector<QvgVector3d> circle;
    for (int i = 0; i <= c.points; ++i) {
      const double angle = i * QvgMath::Pi2() / c.points;
      circle.push_back({10 * std::cos(angle), 10 * std::sin(angle), 0});
    }
    QvPtr<QvgTorus> ring;
    QvgTorus::CreateRad(QvgAxis2Placement({0, 0, 2 + c.gap}, {0, 0, 1}, {1, 0, 0}), 10, 2,
                        QvOut(ring));
    const QvPtr<QvgIntersectionCurve> curve = IntersectionThrough(
        NewSurface<QvgPlane>(kAlongZ), QvCstPtr<QvgSurface>(ring.Value()), circle);
    for (int i = 0; i < 300; ++i) {
      QvgVector3d at[2];
      ASSERT_EQ(kStatusOk, curve->Evaluate((i + 0.5) / 300, 1, 1e-9, /*onExtension=*/false, at));
      EXPECT_NEAR(10, std::hypot(at[0].x, at[0].y), c.precision);
      // The plane is at z = 0 and the lowest line of the ring at z = gap, so a point between them
      // stays within this bound.
      EXPECT_NEAR(0, at[0].z, 2 * std::fabs(c.gap) + 1e-9);
      // On a circle about the z axis the direction is square to the radius. The radius of 10
      // multiplies any error of the angle, hence ten times the precision.
      EXPECT_NEAR(0, at[0].dot(at[1]) / at[1].length(), 10 * c.precision);
    }
  }
}

// A pipe that is bent ever so little stands on a plane like an arch.
TEST(QvgIntersectionCurve, MayHaveItsSurfacesPartBetweenItsPoints) {
  // `half` comes to 10: the underside of the pipe meets the plane at x = -10 and x = 10, and
  // stands 1e-4 above it in the middle. The curve must still run straight between its two points.
  const double radius = 5e5, rise = 1e-4, half = std::sqrt(2 * radius * rise);
  QvPtr<QvgTorus> arch;
  QvgTorus::CreateRad(QvgAxis2Placement({0, 0, rise - radius}, {0, 1, 0}, {0, 0, 1}), radius + 2, 2,
                      QvOut(arch));
  const QvPtr<QvgIntersectionCurve> curve =
      IntersectionThrough(NewSurface<QvgPlane>(kAlongZ), QvCstPtr<QvgSurface>(arch.Value()),
                          {{-half, 0, 0}, {half, 0, 0}});
  for (int i = 0; i <= 20; ++i) {
    QvgVector3d point;
    ASSERT_EQ(kStatusOk, curve->EvaluatePoint(i / 20.0, 1e-9, /*onExtension=*/false, point));
    EXPECT_LT(point.Distance({half * (i / 10.0 - 1), 0, 0}), rise);
  }
}

// A thin fillet round the end of a ring touches it, and goes on round as a tube beyond its rails.
TEST(QvgIntersectionCurve, StaysOnTheFirstTurnOfATube) {
  constexpr double kLength = 6;
  const struct {
    const char* what;
    double radius, offset;
  } cases[] = {{"a fillet", 0.5, 0},
               {"a thin one", 0.1, 0},
               {"a very thin one", 0.03, 0},
               {"the offset of a thin one", 0.1, 0.01}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Radius and distance of the tube add up to 10, so its outer side lies there whatever the
    // radius.
    const auto formula = FilletFormula::Tube(10 - c.radius, c.radius, 0, QvgMath::Pi() / 2);
    QvPtr<QvgGenericFilletCatia> fillet;
    QvgGenericFilletCatia::Create(formula.Sample(/*places=*/9, kLength), QvOut(fillet));
    QvCstPtr<QvgSurface> tube = fillet;
    if (c.offset > 0) tube = NewSurface<QvgOffsetSurface>(c.offset, tube);
    // The offset moves the outer side to 10.01, and the ring below is made thicker by the same
    // amount to keep touching it.
    const double edge = 10 + c.offset;
    QvPtr<QvgTorus> ring;
    QvgTorus::CreateRad(kAlongZ, 7, edge - 7, QvOut(ring));
    std::vector<QvgVector3d> points;
    for (int i = 0; i <= 16; ++i) {
      // Ends at 6 radians, short of a full turn of about 6.28, so the chart stays open.
      const double angle = kLength * i / 16;
      points.push_back({edge * std::cos(angle), edge * std::sin(angle), 0});
    }
    const QvPtr<QvgIntersectionCurve> curve =
        IntersectionThrough(QvCstPtr<QvgSurface>(ring.Value()), tube, points);
    for (int i = 0; i < 300; ++i) {
      QvgVector3d point;
      ASSERT_EQ(kStatusOk,
                curve->EvaluatePoint((i + 0.5) / 300, 1e-9, /*onExtension=*/false, point));
      EXPECT_NEAR(edge, std::hypot(point.x, point.y), 1e-4);
      EXPECT_NEAR(0, point.z, 1e-4);
    }
  }
}

// A fillet's sections may be slanted, and its feet lie beside the points that look for them.
TEST(QvgIntersectionCurve, MayTouchASurfaceWhoseFeetLieBeside) {
  constexpr double kBeside = 1e-5;
  struct Slanted : QvgPlane {
    Slanted() : QvgPlane({0, 0, kBeside}, {1, 0, 0}, {0, 1, 0}) {}
    enum_QvStatus ProjectPointWithGuess(const QvgDomain& domain, const QvgVector3d& point,
                                        const QvgVector2d& guess, const double& tol,
                                        bool withinTolOnly, bool onExtension, bool& found,
                                        QvgProjPtOnSurf& result, bool seamCrossing) const override {
      // Moves the point before it is dropped, so each foot comes out 1e-5 too far along x. A
      // search that waits for a foot straight below its point would not settle.
      return QvgPlane::ProjectPointWithGuess(domain, point + QvgVector3d(kBeside, 0, 0), guess, tol,
                                             withinTolOnly, onExtension, found, result,
                                             seamCrossing);
    }
  };
  const QvgVector3d start(-3, 0, 0), end(3, 0, 0);
  const QvPtr<QvgIntersectionCurve> curve = IntersectionThrough(
      NewSurface<QvgPlane>(kAlongZ), QvCstPtr<QvgSurface>(new Slanted), {start, end});
  QvgVector3d point;
  ASSERT_EQ(kStatusOk, curve->EvaluatePoint(0.3, 1e-9, /*onExtension=*/false, point));
  // The expected place is (-1.2, 0, 0). Twice the offset leaves room for both the height between
  // the planes and the shift of the feet.
  EXPECT_LT(point.Distance(start + 0.3 * (end - start)), 2 * kBeside);
}

// Its points may not be marked as given, so that the middle of the chart has to tell how it runs.
TEST(QvgIntersectionCurve, KnowsItsSenseWhereItsEndDoesNot) {
  std::vector<QvgVector3d> points;
  for (int i = 0; i <= 8; ++i) {
    // Counts down from a quarter turn to 0, so here the touching point comes last.
    const double a = (8 - i) * QvgMath::Pi() / 16, c = std::cos(a), s = std::sin(a);
    points.push_back({10 * c * c, 10 * c * s, 10 * s});
  }
  const QvPtr<QvgIntersectionCurve> curve = IntersectionThrough(
      NewSurface<QvgSphere>(kAlongZ, 10.0),
      NewSurface<QvgCylinder>(QvgAxis2Placement({5, 0, 0}, {0, 0, 1}, {1, 0, 0}), 5.0), points);
  // Without these marks no chart point counts as given, and the singular end offers no crossing
  // from which to read the direction.
  for (QvgChartPoint& point : curve->ChartPoint()) point.SetInitialPoint(false);
  curve->SetLimits({}, {points[8], kLimitSingular});
  ASSERT_EQ(kStatusOk, curve->SetChartParam(QvgParam1d({0, 1}, 1, 0)));
  QvgVector3d point;
  for (int i = 0; i < 20; ++i) {
    ASSERT_EQ(kStatusOk, curve->EvaluatePoint((i + 0.5) / 20, 1e-9, /*onExtension=*/false, point));
  }
  // No search had to be made twice.
  for (const QvgChartPoint& known : curve->ChartPoint()) {
    // Remembered guesses would show that a first search had failed and a wider one had stepped in.
    EXPECT_EQ(0u, known.GuessPoints().GetSize());
  }
}

// The cone has radius 1 + z, so its apex is at (0, 0, -1), the last chart point, where the surface
// has no normal to take a direction from. The curve there is a straight line.
TEST(QvgIntersectionCurve, HasADirectionAtAnApex) {
  const QvPtr<QvgIntersectionCurve> curve = IntersectionThrough(
      NewSurface<QvgCone>(kAlongZ, 1.0, 45.0, /*insideOut=*/false),
      NewSurface<QvgPlane>(QvgAxis2Placement({}, {0, 1, 0}, {1, 0, 0})),
      {{3, 0, 2}, {2, 0, 1}, {0, 0, -1}});
  for (const unsigned int order : {1u, 2u}) {
    QvgVector3d at[3];
    ASSERT_EQ(kStatusOk, curve->Evaluate(1, order, 1e-9, /*onExtension=*/false, at));
    // The chords are in proportion to the parameter, so the derivative is the whole way from (3,
    // 0, 2) to (0, 0, -1). It must be the same whether or not the second derivative is asked for.
    EXPECT_LT(at[1].Distance({-3, 0, -3}), 1e-9);
  }
}
