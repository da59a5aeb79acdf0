// What every surface promises is tested in tests/support/Shapes_test.cpp, which has a row for
// fillets.
#include "geometry/blends/QvgGenericFilletCatia.h"

#include <gtest/gtest.h>

#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "tests/support/FilletSamples.h"
#include "tests/support/PointOf.h"
#include "tests/support/Random.h"

namespace {

constexpr double kTol = 1e-9;
constexpr double kPi = QvgMath::Pi();

// Create is checked with EXPECT because a fatal assertion can't leave a function that returns a
// value. After a failure the test goes on with the pointer as Create left it.
QvPtr<QvgGenericFilletCatia> Make(const QvgFilletSamples& samples) {
  QvPtr<QvgGenericFilletCatia> fillet;
  EXPECT_EQ(kStatusOk, QvgGenericFilletCatia::Create(samples, QvOut(fillet)));
  return fillet;
}

// Where a torus about z has the angle `v` of its tube.
QvgVector3d OnTube(double major, double minor, double u, double v) {
  // With radii 9 and 2 the place (0, 0) is (11, 0, 0), and v = pi/2 lies above the middle of the
  // tube, at distance 9 from the axis and height 2.
  const double away = major + minor * std::cos(v);
  return {away * std::cos(u), away * std::sin(u), minor * std::sin(v)};
}

}  // namespace

// The turns lie on both sides of a half turn, where the rails are opposite each other and their
// directions alone don't tell which way round the section goes. 300 degrees needs the long way and
// -90 the other sense, so the angle has to come from the samples.
TEST(QvgGenericFilletCatia, RunsFromOneRailToTheOther) {
  for (const double degrees : {90.0, 179.999, 180.0, 180.001, 300.0, -90.0}) {
    SCOPED_TRACE(degrees);
    const double turn = degrees * kPi / 180;
    double before = 0;
    for (const int places : {3, 5, 9}) {
      QvgFilletSamples samples = FilletFormula::Tube(9, 2, 0.3, turn).Sample(places, 2);
      if (degrees != 180) samples.orientation = 0;  // needed for a full round alone
      const auto fillet = Make(samples);
      for (const double u : fillet->GetSamples().knots) {
        // The second rail is compared at the knots, where the curves run through the samples.
        // Between them the angle and the rails are separate splines and needn't agree to 1e-9. The
        // first rail below is compared at each u, since v = 0 leaves C + r0 X, whatever the angle
        // is.
        EXPECT_LT(PointOf(*fillet, {u, 2}).Distance(PointOf(*fillet->GetRail(1), u)), 1e-9);
      }
      double farthest = 0;
      for (int i = 0; i <= 200; ++i) {
        // One loop walks over both directions: u rises by 0.01 while v runs through 0, 0.1 up to 2
        // again and again. At i = 25 the place is (0.25, 0.4).
        const double u = i / 100.0, v = i % 21 / 10.0;
        EXPECT_LT(PointOf(*fillet, {u, 0}).Distance(PointOf(*fillet->GetRail(0), u)), 1e-9);
        const QvgVector3d expected = OnTube(9, 2, u, 0.3 + turn * v / 2);
        farthest = std::max(farthest, expected.Distance(PointOf(*fillet, {u, v})));
      }
      if (before > 0) {
        // From 3 to 5 and from 5 to 9 places the distance between knots is halved. Curves of
        // degree 5 then err by a sixth power less, 2^6 = 64. The first round has nothing to
        // compare with, as `before` is still 0.
        EXPECT_NEAR(64, before / farthest, 12) << places;
      }
      before = farthest;
    }
    EXPECT_LT(before, 1e-6);
  }
}

// The radius goes evenly from one distance to the other.
TEST(QvgGenericFilletCatia, ReachesRailsAtUnequalDistances) {
  FilletFormula formula = FilletFormula::Tube(9, 2, 0, kPi / 2);
  // A tube of radius 3 that starts at a quarter turn lends its first rail, so that the rails lie 2
  // and 3 away from the same centre.
  formula.rails[1] = FilletFormula::Tube(9, 3, kPi / 2, 0).rails[0];
  const auto fillet = Make(formula.Sample(9, 2));
  for (double u = 0; u <= 2; u += 0.1) {
    EXPECT_LT(PointOf(*fillet, {u, 0}).Distance(OnTube(9, 2, u, 0)), 1e-6);
    // Half way, at v = 1 of 2, the angle is half of pi/2 and the radius 2 + (3 - 2) / 2 = 2.5.
    EXPECT_LT(PointOf(*fillet, {u, 1}).Distance(OnTube(9, 2.5, u, kPi / 4)), 1e-6);
    EXPECT_LT(PointOf(*fillet, {u, 2}).Distance(OnTube(9, 3, u, kPi / 2)), 1e-6);
  }
  // No circle, but a curve all the same.
  QvPtr<QvgCurve> section;
  ASSERT_EQ(kStatusOk, fillet->CreateIso(1, kTol, /*isU=*/true, QvOut(section)));
  // The section's own parameter is the v of the fillet, so 1.3 on the curve must be the place (1,
  // 1.3).
  EXPECT_LT(PointOf(*section, 1.3).Distance(PointOf(*fillet, {1, 1.3})), 1e-8);
}

// Where the rails run into each other, the fillet has no width, but still a side.
TEST(QvgGenericFilletCatia, HasNormalsWhereRailsMeet) {
  using Number = FilletFormula::Number;
  FilletFormula formula = FilletFormula::Tube(9, 2, 0, 0);
  // The angle is 0 at u = 0, where both rails are at (11, 0, 0), and 0.5 at u = 1. The loop below
  // asks for the normal at both, the special place and an ordinary one, and expects it to point
  // away from the spine.
  formula.angle = [](const Number& u) { return u * 0.5; };
  formula.rails[1] = [](const Number& u) {
    Number cosine, sine;
    QvgCosSin(u * 0.5, cosine, sine);
    return FilletFormula::Ring(u, FilletFormula::Constant(9) + cosine * 2, sine * 2);
  };
  const auto fillet = Make(formula.Sample(9, 2));
  for (const double u : {0.0, 1.0}) {
    QvgVector3d normal;
    ASSERT_EQ(kStatusOk, fillet->EvaluateNormal({u, 0}, kTol, /*onExtension=*/false, normal));
    EXPECT_LT(normal.Distance({std::cos(u), std::sin(u), 0}), 1e-4) << u;
  }
  EXPECT_LT(PointOf(*fillet, {0, 1}).Distance({11, 0, 0}), kTol);
}

// Both rails run into the spine, at an angle or without one.
TEST(QvgGenericFilletCatia, HasNormalsWhereItRunsOut) {
  using Number = FilletFormula::Number;
  for (const bool isSmooth : {false, true}) {
    SCOPED_TRACE(isSmooth);
    const auto along = [=](double width, double angle) {
      return [=](const Number& u) {
        // `size` falls to 0 at u = 1. As 1 - u it brings the rails to the spine at an angle;
        // squared, its derivative is 0 there too, and the rails arrive along the spine's own
        // direction.
        const Number left = FilletFormula::Constant(1) - u, size = isSmooth ? left * left : left;
        const Number x = size * (width * std::cos(angle)), y = size * (width * std::sin(angle));
        return FilletFormula::Vector::Each(
            [&](int k) { return QvgVector3d(x.c[k], y.c[k], u.c[k]); });
      };
    };
    const auto angle = [](const Number&) { return FilletFormula::Constant(1.5); };
    const auto fillet =
        Make(FilletFormula{along(0, 0), {along(1, 0), along(1, 1.5)}, angle}.Sample(5, 1));
    QvgVector3d before, end;
    ASSERT_EQ(kStatusOk, fillet->EvaluateNormal({0.99, 1}, kTol, /*onExtension=*/false, before));
    ASSERT_EQ(kStatusOk, fillet->EvaluateNormal({1, 1}, kTol, /*onExtension=*/false, end));
    // At u = 1 the section has no size, so its normal is compared with the one a little before. A
    // normal with the wrong sign would be about 2 away, far beyond the 0.1 allowed for the turn in
    // between.
    EXPECT_LT(before.Distance(end), 0.1);
  }
}

// There each section is almost equally far all along; and the spine rises, so that none is square
// to it.
TEST(QvgGenericFilletCatia, FindsNearestPointsFromBesideItsSpine) {
  using Number = FilletFormula::Number;
  const auto rising = [](double radius, double angle) {
    return [=](const Number& u) {
      // The spine is a helix that climbs by 3 for each unit of u. The rails climb with it, and so
      // each section stays in an upright plane through the z axis.
      return FilletFormula::Ring(u, FilletFormula::Constant(9 + radius * std::cos(angle)),
                                 FilletFormula::Constant(radius * std::sin(angle)) + u * 3);
    };
  };
  const auto angle = [](const Number&) { return FilletFormula::Constant(1.5); };
  const auto fillet =
      Make(FilletFormula{rising(0, 0), {rising(2, 0), rising(2, 1.5)}, angle}.Sample(9, 2));
  Random random;
  for (int i = 0; i < 200; ++i) {
    // The points stay within 0.2 of the spine in each coordinate, while the section is 2 away from
    // it. The u of the spine keeps clear of both ends.
    const QvgVector3d beside = random.Vector(-0.2, 0.2);
    const QvgVector3d point = PointOf(*fillet->GetSpineCurve(), random(0.3, 1.7)) + beside;
    double nearest = HUGE_VAL;
    for (int k = 0; k < 900; ++k) {
      // k / 30 is a whole division, so the 900 samples form a net of 30 by 30 places; the last
      // index, 29, gives 29 / 14.5 = 2.
      const QvgVector3d sample = PointOf(*fillet, {k / 30 / 14.5, k % 30 / 14.5});
      nearest = std::min(nearest, sample.Distance(point));
    }
    QvTStructArray<QvgProjPtOnSurf> feet;
    ASSERT_EQ(kStatusOk, fillet->ProjectPoint(point, true, nullptr, kTol, false, feet));
    ASSERT_GT(feet.GetSize(), 0u);
    // The test is one-sided: the foot may be nearer than the best place of the coarse net, but not
    // farther.
    EXPECT_LT(feet[0].distance, nearest + 1e-9) << i;
  }
}

TEST(QvgGenericFilletCatia, TellsHowFarItsSplineLiesAway) {
  const struct {
    double turn, tolerance;
    bool isOwnForm;  // of degree 5; otherwise the general cubic one
  } cases[] = {{kPi / 2, 1e-3, true}, {kPi / 2, 1e-7, false}, {5, 1e-3, false}, {5, 0.2, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.turn << " within " << c.tolerance);
    const auto fillet = Make(FilletFormula::Tube(9, 2, 0.3, c.turn).Sample(9, 2));
    QvgApproxParameters settings;
    settings.Tolerance = c.tolerance;
    double deviation = 0;
    QvPtr<QvgBSplineSurface> spline;
    ASSERT_EQ(kStatusOk, fillet->MakeQvNurb(nullptr, settings, QvOut(spline), &deviation));
    // The degree tells which way was taken. A quarter turn keeps its own form within 1e-3 but not
    // within 1e-7, and a turn of 5 radians needs a tolerance as wide as 0.2 for it.
    EXPECT_EQ(c.isOwnForm ? 5u : 3u, spline->GetDegree(true));
    EXPECT_LE(deviation, c.tolerance);
    Random random;
    double farthest = 0;
    for (int i = 0; i < 500; ++i) {
      const QvgVector2d uv(random(0, 2), random(0, 2));
      farthest = std::max(farthest, PointOf(*fillet, uv).Distance(PointOf(*spline, uv)));
    }
    // The deviation that was reported has to hold at random places as well, with five percent and
    // kTol to spare.
    EXPECT_LE(farthest, 1.05 * deviation + kTol);
  }
}

TEST(QvgGenericFilletCatia, RefusesSamplesThatMakeNoSurface) {
  // Four places, and so twelve positions; cutting these to three leaves one place. Each case
  // spoils a fresh copy, so that its status comes from a single fault.
  const QvgFilletSamples sound = FilletFormula::Tube(9, 2, 0, 1).Sample(4, 2);
  const struct {
    const char* what;
    std::function<void(QvgFilletSamples&)> spoil;
    enum_QvStatus status;
  } cases[] = {
      {"none", [](QvgFilletSamples& s) { s = QvgFilletSamples(); }, kStatusInvalidInput},
      {"one place", [](QvgFilletSamples& s) { s.positions.SetSize(3); }, kStatusInvalidInput},
      {"equal knots", [](QvgFilletSamples& s) { s.knots[1] = s.knots[0]; }, kStatusSevere},
      {"falling knots", [](QvgFilletSamples& s) { s.knots[3] = -1; }, kStatusSevere},
      {"an angle too few", [](QvgFilletSamples& s) { s.angles.RemoveAt(0); }, kStatusSevere},
      {"no v for a rail", [](QvgFilletSamples& s) { s.railParameter = 0; }, kStatusInvalidInput},
      {"an endless v", [](QvgFilletSamples& s) { s.railParameter = HUGE_VAL; },
       kStatusInvalidInput},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvgFilletSamples samples = sound;
    c.spoil(samples);
    QvPtr<QvgGenericFilletCatia> fillet;
    EXPECT_EQ(c.status, QvgGenericFilletCatia::Create(samples, QvOut(fillet)));
    EXPECT_FALSE(fillet);
  }
  // What a reader made of such samples answers, and does nothing.
  const QvPtr<QvgGenericFilletCatia> empty = new QvgGenericFilletCatia;
  // Create, which would set the intervals, didn't run here, so they are given by hand. The answers
  // are then the 200 of a fillet that has no curves yet.
  empty->GetParam()->SetParam(QvgParam1d({0, 1}, 1, 0), QvgParam1d({0, 1}, 1, 0));
  QvgVector3d point;
  EXPECT_EQ(kStatusNullPointer, empty->EvaluatePoint({0.5, 0.5}, point));
  QvTStructArray<QvgProjPtOnSurf> feet;
  EXPECT_EQ(kStatusNullPointer, empty->ProjectPoint(point, true, nullptr, kTol, false, feet));
}

// Rails on the way of the centre leave a line, and no surface.
TEST(QvgGenericFilletCatia, IsALineWhereBothRailsTouchTheSpine) {
  const auto fillet = Make(FilletFormula::Tube(9, 0, 0, 1).Sample(4, 2));
  // Without a radius the rails and the centre are one point for each u, and any v gives the same
  // place.
  EXPECT_LT(PointOf(*fillet, {0, 1.3}).Distance({9, 0, 0}), kTol);
}
