/*
 * Checks surfaces of revolution, together with the cylinders, cones, tori and spheres that share
 * their code, against answers found another way: Open CASCADE for derivatives, a plain search for
 * nearest points, and geometry worked out by hand for the rest. Small helpers build surfaces about
 * the z axis, and a test then transforms, trims, swaps or reverses them before it asks its
 * question. Two sets of parameters must be kept apart: the user's, which Trim, Evaluate and
 * ProjectPoint take, and the analytic ones, an angle and the profile's parameter, which the calls
 * named Analytic take. Where a test sets the frame or profile by hand, Initialize has to follow.
 */
#include "geometry/analytic/QvgSurfOfRevolution.h"

#include <gtest/gtest.h>

#include <Geom_BSplineCurve.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <functional>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgCone.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/core/QvgAngleParam1d.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgOcc.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "tests/support/Random.h"

namespace {

constexpr double kPi = QvgMath::Pi();

// These helpers return a value, so they can only use EXPECT: a fatal ASSERT needs a void function.
// After a failed creation the caller still goes on with whatever `out` holds.
QvPtr<QvgSurface> Cylinder(double radius = 2) {
  QvPtr<QvgCylinder> out;
  EXPECT_EQ(kStatusOk, QvgCylinder::CreateRad(QvgAxis2Placement(), radius, QvOut(out)));
  return out;
}
// The angle is in radians and the radius is fixed at 2, which holds at v = 0. v counts height, so
// the radius at v is 2 + v * tan(semiAngle).
QvPtr<QvgSurface> Cone(double semiAngle = 0.6, bool insideOut = false) {
  QvPtr<QvgCone> out;
  EXPECT_EQ(kStatusOk,
            QvgCone::CreateRad(QvgAxis2Placement(), 2, semiAngle, insideOut, QvOut(out)));
  return out;
}
QvPtr<QvgSurface> Torus(double major = 3, double minor = 1) {
  QvPtr<QvgTorus> out;
  EXPECT_EQ(kStatusOk, QvgTorus::CreateRad(QvgAxis2Placement(), major, minor, QvOut(out)));
  return out;
}
// Turns the profile about the z axis through the origin. With a tolerance of 0, a profile that
// leaves the plane of that axis gets no slack.
QvPtr<QvgSurface> Revolved(const QvPtr<const QvgCurve>& profile) {
  QvPtr<QvgSurfOfRevolution> out;
  EXPECT_EQ(kStatusOk,
            QvgSurfOfRevolution::CreateRad(profile, {0, 0, 0}, {0, 0, 1}, 0, QvOut(out)));
  return out;
}
// The segment's parameter runs from 0 at `from` to 1 at `to`; the tests rely on this when they use
// v as a fraction of the line.
QvPtr<const QvgCurve> Line(const QvgVector3d& from, const QvgVector3d& to) {
  QvPtr<QvgLine> line;
  EXPECT_EQ(kStatusOk, QvgLine::CreateSegment(from, to, 3, QvOut(line)));
  return line;
}

// The least distance, from a grid that is refined by halving steps.
double LeastDistance(const QvgSurface& surface, const QvgDomain& domain, const QvgVector3d& point) {
  // Clamping here lets the search step over the edge of the domain: a place outside counts as the
  // nearest one inside.
  const auto distance = [&](const QvgVector2d& uv) {
    QvgVector3d there;
    surface.EvaluatePoint(domain.ClosestPoint(uv), there);
    return there.Distance(point);
  };
  constexpr int kSteps = 24;
  double best = DBL_MAX;
  for (int i = 0; i <= kSteps; ++i) {
    for (int j = 0; j <= kSteps; ++j) {
      QvgVector2d uv = domain.PointAt(double(i) / kSteps, double(j) / kSteps);
      double d = distance(uv);
      // Starts that are clearly worse than the best result are skipped to save time. The first is
      // refined in any case, since `best` is still DBL_MAX.
      if (d > best + 0.5) continue;
      // The step is a fraction of the domain's sides, so u and v shrink alike whatever their
      // units. From 1/24 it takes 26 halvings to fall below 1e-9.
      for (double step = 1.0 / kSteps; step > 1e-9;) {
        QvgVector2d better = uv;
        for (int k = 0; k < 8; ++k) {
          // All eight directions start from the same `uv`; the best of them becomes the next
          // centre only after the loop.
          const QvgVector2d next = uv + QvgVector2d(step * domain.Diagonal().x * cos(k * kPi / 4),
                                                    step * domain.Diagonal().y * sin(k * kPi / 4));
          if (distance(next) < d) d = distance(better = next);
        }
        // No direction helped, so the minimum lies closer than this step. While a direction still
        // helps, the step keeps its size.
        if (better == uv) step /= 2;
        uv = better;
      }
      best = std::min(best, d);
    }
  }
  return best;
}

}  // namespace

// The kind follows from the round modulo 3 and the three switches from separate bits, so each run
// of 96 rounds meets every combination of kind, mirror, swap and reversal four times.
TEST(QvgSurfOfRevolution, DerivativesAgreeWithOpenCascadeInTheModel) {
  Random random;
  for (int round = 0; round < 240; ++round) {
    SCOPED_TRACE(round);
    const QvgAxis2Placement place = random.Placement();
    // The ranges keep the shapes regular: r stays below R, so the torus does not cut itself, and
    // the angle stays short of a right angle, so cos(a) below is well above 0.
    const double s = random(0.2, 5), r = random(0.5, 2), R = random(2.5, 5), a = random(-1.2, 1.2);
    const gp_Ax3 frame(place.Ax2());
    const int kind = round % 3;
    QvPtr<QvgSurface> surface = kind == 0 ? Cylinder(r) : kind == 1 ? Cone(a) : Torus(R, r);
    // The reference surface has no scale of its own, so it is built in the model's size, with each
    // length multiplied by s. The 2 is the radius that Cone() uses.
    Handle(Geom_Surface) exact;
    if (kind == 0) exact = new Geom_CylindricalSurface(frame, r * s);
    if (kind == 1) exact = new Geom_ConicalSurface(frame, a, 2 * s);
    if (kind == 2) exact = new Geom_ToroidalSurface(frame, R * s, r * s);
    // A mirror along the axis, and swapped, reversed parameters.
    const bool mirror = round & 4, swap = round & 8, reverse = round & 16;
    const QvgVector3d scale(s, s, mirror ? -s : s);
    surface->SetTransform(QvgTransform(place, &scale));
    // Gives v a finite range to pick from. This comes before the swap, while the first parameter
    // is still the angle.
    surface->Trim({{0, 0}, {2 * kPi, 3}});
    if (swap) surface->SwapUV();
    if (reverse) surface->Reverse(/*analyticU=*/true);

    const QvgVector2d uv = surface->GetDomain().PointAt(random(0, 1), random(0, 1));
    // The reference knows nothing of swapped or reversed parameters, so it is asked at the
    // analytic place, while the surface under test is asked at the user's.
    const QvgVector2d auv = surface->ConvParamToAnalyticParam(uv, true);
    // The exact cone counts along its slope, and lengths are the model's.
    const double perV = kind == 2 ? 1 : kind == 1 ? s / cos(a) : s;
    const double up = mirror ? -1 : 1;
    // For a cone with s = 2 and a = 0.6, a height of 1 becomes 2 / cos(0.6), about 2.42 along the
    // exact slope; a mirror makes that -2.42.
    const double v = up * perV * auv.y;
    // A mirrored cone widens the other way.
    if (kind == 1 && mirror) exact = new Geom_ConicalSurface(frame, -a, 2 * s);
    QvgVector3d d[QvgDerivatives::Count(3, 3)];
    ASSERT_EQ(kStatusOk, surface->Evaluate(uv, 3, 1e-9, false, d));
    gp_Pnt p;
    gp_Vec su, sv;
    exact->D1(auv.x, v, p, su, sv);
    EXPECT_LT(d[0].Distance(QvgFromOcc(p)), 1e-12 * (10 + d[0].length()));
    // By the chain rule each derivative by the angle brings a factor -1 when reversed, and each
    // one by v a factor up * perV. A reversed, mirrored torus thus has (-1) * (-1)^2 = -1 at i =
    // 1, j = 2.
    for (int i = 0; i <= 3; ++i) {
      // Starts at 1 for i = 0, because the point itself was compared above.
      for (int j = i == 0; i + j <= 3; ++j) {
        // The exact cone's DN forgets the height in the first derivative by v.
        const gp_Vec e = (i == 0 && j == 1 ? sv : exact->DN(auv.x, v, i, j)) *
                         std::pow(reverse ? -1 : 1, i) * std::pow(up * perV, j);
        // i and j count analytic directions. After a swap the user's first parameter is the
        // analytic v, so the orders change places.
        const int index = swap ? QvgDerivatives::Index(j, i, 3) : QvgDerivatives::Index(i, j, 3);
        EXPECT_LT(d[index].Distance(QvgFromOcc(e)), 1e-11 * (1 + e.Magnitude())) << i << j;
      }
    }
  }
}

TEST(QvgSurfOfRevolution, FindsTheNearestPointEverywhere) {
  Random random;
  QvPtr<QvgCircle> circle;
  // The circle stands in the xz plane, 3 away from the axis with radius 1, so turning it gives the
  // same ring as Torus().
  QvgAxis2Placement upright;
  ASSERT_EQ(kStatusOk, upright.Init({3, 0, 0}, {1, 0, 0}, {0, 0, 1}, false));
  ASSERT_EQ(kStatusOk, QvgCircle::CreateRad(upright, 1, QvOut(circle)));
  // Trims the surface it is given and hands back that same one, not a copy.
  const auto between = [](double from, double to, const QvPtr<QvgSurface>& whole) {
    whole->Trim({{0, from}, {2 * kPi, to}});
    return whole;
  };
  // The trimmed cone has its tip at v = -2 / tan(1.3), about -0.56, so the range from -1 keeps a
  // small piece beyond it. The spindle's radius 1 + 2 * cos(v) is negative between about 2.09 and
  // 4.19, so its range from 2 to 4 lies almost wholly behind the axis.
  const struct {
    const char* what;
    QvPtr<QvgSurface> surface;
  } cases[] = {
      {"cylinder", Cylinder()},
      // The nearest point of all the surface lies on the half that is missing.
      {"one half of a cone, and little of the other", between(-1, 4, Cone(1.3))},
      {"the inside of a spindle torus", between(2, 4, Torus(1, 2))},
      {"negative cylinder", Cylinder(-2)},
      {"cone", Cone()},
      {"cone inside out", Cone(0.6, true)},
      {"cone of angle 0", Cone(0)},
      {"torus", Torus()},
      {"spindle torus", Torus(1, 2)},
      {"negative torus", Torus(-3, 1)},
      {"inverted tube", Torus(3, -1)},
      {"revolved line", Revolved(Line({1, 0, -2}, {3, 0, 2}))},
      {"revolved line across the axis", Revolved(Line({-1, 0, -2}, {3, 0, 2}))},
      {"revolved circle", Revolved(circle)},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvgDomain domain = c.surface->GetDomain();
    // Cuts very long surfaces down to a height of 12, where the search grid still has a row every
    // 0.5.
    if (domain.Diagonal().y > 100) domain = {{domain.Min().x, -6}, {domain.Max().x, 6}};
    ASSERT_EQ(kStatusOk, c.surface->Trim(domain));
    for (int i = 0; i < 40; ++i) {
      // Some on the axis, some on the seam.
      const QvgVector3d point(i % 8 ? random() : 0, i % 5 ? random() : 0, random());
      QvTStructArray<QvgProjPtOnSurf> found;
      ASSERT_EQ(kStatusOk, c.surface->ProjectPoint(point, true, nullptr, 1e-8, false, found));
      ASSERT_NE(0u, found.GetSize()) << i;
      // One-sided, since the search may itself miss the minimum. A distance that is too small is
      // caught below, where it must match the point that was found.
      EXPECT_LT(found[0].distance, LeastDistance(*c.surface, domain, point) + 1e-6) << i;
      QvgVector3d there;
      EXPECT_EQ(kStatusOk, c.surface->EvaluatePoint(found[0].uv, there));
      EXPECT_NEAR(found[0].distance, there.Distance(point), 1e-9) << i;
    }
  }
}

// As a file may have it: the frame's first axis points away from the profile.
TEST(QvgSurfOfRevolution, ReachesAPointAcrossTheAxis) {
  // Filled in the way a reader does it, without Create, which would turn X towards the profile.
  // Initialize has to come last, as it learns from the profile and frame on which side of the axis
  // the profile lies.
  QvPtr<QvgSurfOfRevolution> surface = new QvgSurfOfRevolution;
  surface->SetGenCurve(Line({-2, 0, -5}, {-2, 0, 5}));
  surface->GetParam()->SetParam(QvgAngleRadParam1d(), QvgParam1d({0, 1}, 1, 0));
  ASSERT_EQ(kStatusOk, surface->Initialize());
  QvTStructArray<QvgProjPtOnSurf> found;
  ASSERT_EQ(kStatusOk, surface->ProjectPoint({5, 0, 0}, true, nullptr, 1e-8, false, found));
  ASSERT_NE(0u, found.GetSize());
  // The radius is 2 and the point is 5 from the axis. A search that only looked on the far side
  // would answer 7.
  EXPECT_NEAR(3, found[0].distance, 1e-9);
}

TEST(QvgSurfOfRevolution, KeepsASharedProfile) {
  const QvPtr<const QvgCurve> profile = Line({1, 0, 0}, {1, 0, 4});
  const QvPtr<QvgSurface> a = Revolved(profile), b = Revolved(profile);
  // Both calls change the profile, so `a` must first take a copy. Otherwise `b` would end at {3,
  // 0, 12} and the line's interval at 0.5.
  ASSERT_EQ(kStatusOk, a->TrimSubGeometryWithDomain({{0, 0.25}, {2 * kPi, 0.5}}));
  ASSERT_EQ(kStatusOk, a->AnalyticScaleCanonique(3));
  QvgVector3d point;
  EXPECT_EQ(kStatusOk, b->EvaluatePoint({0, 1}, point));
  EXPECT_NEAR(0, point.Distance({1, 0, 4}), 1e-12);
  EXPECT_EQ(1, profile->GetInterval().Max());
}

// Where the profile meets the axis.
TEST(QvgSurfOfRevolution, HasANormalAtItsTip) {
  // The line starts on the axis, so it sweeps a flat disc. At v = 0 the derivative by the angle
  // vanishes and a plain cross product has no direction; the normal must still equal the one at v
  // = 0.5.
  const QvPtr<QvgSurface> surface = Revolved(Line({0, 0, 0}, {2, 0, 0}));
  for (const double v : {0.0, 0.5}) {
    QvgVector3d normal;
    ASSERT_EQ(kStatusOk, surface->EvaluateNormal({1, v}, 1e-8, false, normal));
    EXPECT_NEAR(-1, normal.z, 1e-12);
  }
  bool direction = false, singular = false;
  ASSERT_EQ(kStatusOk, surface->IsSingularity({1, 0}, 1e-6, direction, singular));
  EXPECT_TRUE(singular);
}

// Whatever its v counts in, a ball looks outwards where its meridian ends.
TEST(QvgSurfOfRevolution, HasNormalsAtItsPoles) {
  // The same half circle is counted in radians, in degrees and in hundredths of a radian, so the
  // derivatives by v differ greatly in length. The side of the normal must not depend on that
  // length.
  for (const double unit : {1.0, 180 / kPi, 0.01}) {
    const QvgInterval half(-kPi / 2, kPi / 2);
    const QvPtr<QvgCurve> meridian = new QvgCircle({0, 0, 0}, {1, 0, 0}, {0, 0, 1}, half, 2, 3);
    const QvPtr<QvgSurface> ball = Revolved(meridian);
    const QvgInterval u = ball->GetDomain().Range(0);
    ASSERT_EQ(kStatusOk, ball->Reparameterize({{u.Min(), half.Min() * unit},
                                               {u.Max(), half.Max() * unit}}));
    for (const double pole : {half.Min(), half.Max()}) {
      QvgVector3d normal, point;
      const QvgVector2d uv(1, pole * unit);
      ASSERT_EQ(kStatusOk, ball->EvaluatePoint(uv, point));
      ASSERT_EQ(kStatusOk, ball->EvaluateNormal(uv, 1e-8, /*onExtension=*/false, normal));
      // The ball has radius 2 about the origin, so an outward normal gives 2 and an inward one -2.
      EXPECT_GT(normal.dot(point), 1.9) << "unit " << unit << ", pole " << pole;
    }
  }
}

TEST(QvgSurfOfRevolution, BoundsWhatLeavesThePlaneOfItsAxis) {
  // The line is skew to the axis: its distance from it is about 3.16 at both ends but 1 in the
  // middle. Its angle about the axis changes along the way too, so the box cannot be derived as
  // for a profile in a plane with the axis.
  const QvPtr<QvgSurface> surface = Revolved(Line({1, -3, 0}, {1, 3, 2}));
  QvgBoundingBox box;
  const QvgDomain part({0.4, 0}, {2.2, 1});
  ASSERT_EQ(kStatusOk, surface->GetAABox(part, box));
  for (int i = 0; i <= 400; ++i) {
    QvgVector3d point;
    surface->EvaluatePoint(part.PointAt(i % 20 / 20.0, i / 400.0), point);
    // Tests only that the box contains the samples, not that it is tight.
    EXPECT_TRUE(box.ClosestPoint(point).Distance(point) < 1e-12) << i;
  }
}

TEST(QvgSurfOfRevolution, AnOffsetRunsAlongTheNormal) {
  QvPtr<QvgCircle> circle;
  QvgAxis2Placement upright;
  ASSERT_EQ(kStatusOk, upright.Init({9, 0, 0}, {1, 0, 0}, {0, 0, 1}, false));
  ASSERT_EQ(kStatusOk, QvgCircle::CreateRad(upright, 4, QvOut(circle)));
  QvPtr<QvgSphere> ball;
  ASSERT_EQ(kStatusOk, QvgSphere::CreateRad(QvgAxis2Placement(), 3, QvOut(ball)));
  // Trims a copy, so that `ball` keeps its full domain for the other cases. With v from 2 to 3,
  // past the pole at about 1.57, the meridian is already on the other side of the axis.
  const auto ballOver = [&](const QvgDomain& domain) {
    QvPtr<QvgSurface> copy;
    ball->Copy(QvOut(copy));
    copy->Trim(domain);
    return copy;
  };
  // As a file may have it: the frame's first axis points away from the profile.
  const auto behindAxis = [&] {
    const QvPtr<QvgSurface> surface = Revolved(circle);
    auto* const revolved = QvCast<QvgSurfOfRevolution>(surface.Value());
    revolved->SetAxis({{0, 0, 0}, {0, 0, 1}, {-1, 0, 0}});
    // Needed after SetAxis: which side of the axis the profile is on depends on X, which has just
    // been turned round.
    revolved->Initialize();
    return surface;
  };
  // Functions rather than surfaces, because each round transforms and may reverse what it gets and
  // so needs a fresh one.
  const struct {
    const char* what;
    std::function<QvPtr<QvgSurface>()> make;
  } kinds[] = {{"revolved", [&] { return Revolved(circle); }},
               {"revolved behind its axis", behindAxis},
               {"cylinder", [] { return Cylinder(); }},
               {"sphere", [&] { return ballOver(ball->GetDomain()); }},
               {"sphere beyond its pole", [&] { return ballOver({{0, 2}, {5, 3}}); }},
               {"torus", [] { return Torus(9, 4); }}};
  // Four rounds for each of the six kinds: plain, reversed, mirrored, and both.
  for (int n = 0; n < 24; ++n) {
    const bool isReversed = n % 2 == 1, isMirrored = n / 2 % 2 == 1;
    const QvgVector3d scale(2, 2, isMirrored ? -2 : 2);
    const QvPtr<QvgSurface> surface = kinds[n / 4].make();
    surface->SetTransform(QvgTransform(QvgAxis2Placement(), &scale));
    if (isReversed) surface->Reverse(/*analyticU=*/true);
    // Distances are the model's, after the scale of 2. The cylinder has a model radius of 4, so
    // even an offset of 2 inwards leaves it a radius.
    for (const double distance : {-2.0, -1.0, 1.0}) {
      SCOPED_TRACE(testing::Message() << kinds[n / 4].what << ", " << distance
                                      << (isReversed ? ", reversed" : "")
                                      << (isMirrored ? ", mirrored" : ""));
      // What it has learned for conversions is not true of the offset.
      ASSERT_TRUE(QvCast<QvgSurfOfRevolution>(surface.Value())->GetGenCurve());
      QvPtr<QvgSurface> offset;
      ASSERT_EQ(kStatusOk, surface->CreateOffset(distance, QvOut(offset)));
      const auto* const turned = QvCast<QvgSurfOfRevolution>(offset.Value());
      const double v = turned->GetParam()->GetVParam(true)->GetInterval().Mid();
      QvgVector3d onProfile, atStart;
      turned->GetGenCurve()->EvaluatePoint(v, 1e-9, /*onExtension=*/false, onProfile);
      turned->AnalyticEvaluatePoint({0, v}, 1e-9, /*onExtension=*/false, atStart);
      // At the angle 0 a surface must run through its own profile. A profile carried over
      // unchanged from the original would miss it by the offset.
      EXPECT_LT(onProfile.Distance(atStart), 1e-12);
      for (int i = 0; i < 50; ++i) {
        const QvgVector2d uv = surface->GetDomain().PointAt(i % 7 / 7.0, i / 50.0);
        QvgVector3d from, normal, to;
        ASSERT_EQ(kStatusOk, surface->EvaluatePoint(uv, from));
        ASSERT_EQ(kStatusOk, surface->EvaluateNormal(uv, 1e-9, /*onExtension=*/false, normal));
        ASSERT_EQ(kStatusOk, offset->EvaluatePoint(uv, to));
        // The offset is asked at the original's parameters, so it must keep the same domain,
        // direction and speed, not just the same shape.
        EXPECT_LT(to.Distance(from + distance * normal), 1e-12);
      }
    }
  }
  QvgSurface* none = nullptr;
  EXPECT_EQ(kStatusSevere, Revolved(Line({1, -3, 0}, {1, 3, 2}))->CreateOffset(1, none));
}

TEST(QvgSurfOfRevolution, TakesAnotherProfileWithItsDimensions) {
  // Both objects outlive the cases, so changes add up: the cone already has radius 5 when its
  // angle is changed.
  QvgCone cone(QvgAxis2Placement(), 2, 0.6, /*insideOut=*/false);
  QvgTorus torus(QvgAxis2Placement(), 3, 1);
  const struct {
    const char* what;
    QvgSurfOfRevolution& surface;
    std::function<void()> change;
  } cases[] = {
      {"the cone's radius", cone, [&] { cone.SetBotRadius(5); }},
      {"the cone's angle", cone, [&] { cone.SetSemiAngle(0.2); }},
      {"the ring's radius", torus, [&] { torus.SetMajorRadius(7); }},
      {"the tube's radius", torus, [&] { torus.SetMinorRadius(2); }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Asking first is essential: it makes the surface build and keep a profile, which the change
    // then has to replace.
    ASSERT_TRUE(c.surface.GetGenCurve());
    c.change();
    QvgVector3d onProfile, onSurface;
    c.surface.GetGenCurve()->EvaluatePoint(1, 1e-9, /*onExtension=*/false, onProfile);
    c.surface.AnalyticEvaluatePoint({0, 1}, 1e-9, /*onExtension=*/false, onSurface);
    // With the ring's radius at 7, the place v = 1 is 7 + cos(1), about 7.54, from the axis; the
    // old profile would still give 3.54.
    EXPECT_LT(onProfile.Distance(onSurface), 1e-12);
  }
}

// v counts lengths of the line, from anywhere.
TEST(QvgSurfOfRevolution, TakesUpAScaleWhereVIsALength) {
  for (const double factor : {2, -2}) {
    const QvPtr<QvgSurface> surface = Revolved(Line({1, 0, 0}, {3, 0, 4}));
    // v now runs from 0.5 to 1.5 with a scale and an offset of its own, so neither its start nor
    // its unit agrees with the line's parameter.
    surface->GetParam()->SetParam(QvgAngleRadParam1d(), QvgParam1d({0.5, 1.5}, 0.5, 0.125));
    const QvgVector3d scale(factor, factor, factor);
    surface->SetTransform(QvgTransform(QvgAxis2Placement(), &scale));
    QvPtr<QvgSurface> unscaled;
    bool changed = false;
    double u = 0, v = 0;
    // `u` and `v` come back as factors: the place {1, t} of the old surface is {u, v * t} on the
    // new one.
    ASSERT_EQ(kStatusOk, surface->CreateUnscaledCanonique(QvOut(unscaled), changed, u, v));
    ASSERT_TRUE(unscaled && changed);
    for (const double t : {0.5, 0.8, 1.5}) {
      QvgVector3d old, same;
      surface->EvaluatePoint({1, t}, old);
      unscaled->EvaluatePoint({u, v * t}, same);
      EXPECT_LT(old.Distance(same), 1e-12) << factor << " times, at " << t;
    }
  }
}

TEST(QvgSurfOfRevolution, RefusesWhatCannotBeTurned) {
  QvPtr<QvgSurfOfRevolution> out;
  const QvPtr<const QvgCurve> line = Line({1, 0, 0}, {1, 0, 4}), onAxis = Line({0, 0, 0}, {0, 0, 4});
  EXPECT_EQ(kStatusNullPointer, QvgSurfOfRevolution::Create(nullptr, {}, {0, 0, 1}, 0, QvOut(out)));
  EXPECT_EQ(kStatusSevere, QvgSurfOfRevolution::Create(line, {}, {0, 0, 0}, 0, QvOut(out)));
  EXPECT_EQ(kStatusSevere, QvgSurfOfRevolution::Create(onAxis, {}, {0, 0, 1}, 0, QvOut(out)));
  QvgVector3d point;
  // Cone() expects the creation to succeed, so a right angle is refused only when a point is asked
  // for.
  EXPECT_EQ(kStatusInvalidInput, Cone(kPi / 2)->EvaluatePoint({0, 0}, point));
}

TEST(QvgTorus, ListsBothEndsOfBothSeams) {
  // The seams are answered a hair inside the period, not at 0 and 2 pi exactly. The comparison at
  // 1e-14 is finer than this hair and would notice the difference.
  const double e = 1e-12, end = 2 * kPi - e;
  QvTStructArray<QvgVector2d> found;
  // The point faces the outer rim, where the angle and v are both 0. Each may be written at either
  // end of its period, which makes four equally near answers, and their order is checked as well.
  ASSERT_EQ(kStatusOk, Torus()->AnalyticPointSolve({}, true, {5, 0, 0}, 0.0005, 0.001, false, found,
                                                   nullptr, nullptr));
  const QvgVector2d expected[] = {{e, e}, {end, e}, {e, end}, {end, end}};
  ASSERT_EQ(4u, found.GetSize());
  for (int i = 0; i < 4; ++i) EXPECT_LT(found[i].Distance(expected[i]), 1e-14) << i;
}

// The other half of a nearly flat cone is no answer, wherever the search begins.  Who asks for all
// feet gets both.
TEST(QvgCone, KeepsToOneHalfWhenNearlyFlat) {
  QvPtr<QvgCone> cone;
  ASSERT_EQ(kStatusOk, QvgCone::CreateRad(QvgAxis2Placement(), 5, std::atan(1000),
                                          /*insideOut=*/false, QvOut(cone)));
  // The radius is 5 + 1000 * v, so it is 3 here, and the tip is at v = -0.005. The other half has
  // the same radius at v = -0.008, only 0.006 away in height.
  const QvgVector2d place(1, -0.002);
  QvgVector3d point, normal;
  ASSERT_EQ(kStatusOk, cone->EvaluatePoint(place, point));
  ASSERT_EQ(kStatusOk, cone->EvaluateNormal(place, 1e-9, /*onExtension=*/false, normal));
  const struct {
    const char* what;
    double away, startV;
  } cases[] = {{"on the cone, from the tip", 0, -0.005},
               {"on the cone, from the other half", 0, -0.008},
               {"above it", 0.05, -0.001},
               {"below it", -0.05, -0.001},
               {"where the other half is nearer", -0.004, -0.001}};
  for (const auto& c : cases) {
    // Starts from 24 angles around the cone, although the answer is at u = 1.
    for (double u = 0; u < 6; u += 0.25) {
      SCOPED_TRACE(testing::Message() << c.what << ", " << u);
      bool found = false;
      QvgProjPtOnSurf foot;
      ASSERT_EQ(kStatusOk, cone->ProjectPointWithGuess(cone->GetDomain(), point + c.away * normal,
                                                       {u, c.startV}, 1e-6, /*withinTolOnly=*/false,
                                                       /*onExtension=*/false, found, foot,
                                                       /*seamCrossing=*/true));
      EXPECT_TRUE(found);
      // A foot on the other half would show up clearly, as its angle differs by half a turn.
      EXPECT_LT(foot.uv.Distance(place), 1e-9);
    }
  }
  QvTStructArray<QvgProjPtOnSurf> feet;
  ASSERT_EQ(kStatusOk, cone->ProjectPoint(point, /*nearestOnly=*/false, nullptr, 1e-6,
                                          /*onExtension=*/false, feet));
  EXPECT_EQ(2u, feet.GetSize());
}

// A point beside such a cone may lie nearer to the other half, which its domain leaves out.
TEST(QvgCone, StaysInItsDomainWhenNearlyFlat) {
  const double slope = 1e6;  // from radius 2 at height 0 up to radius 4
  QvPtr<QvgCone> cone;
  ASSERT_EQ(kStatusOk, QvgCone::CreateRad(QvgAxis2Placement(), 2, std::atan(slope),
                                          /*insideOut=*/false, QvOut(cone)));
  // Keeps v from 0 to 2e-6, the radii 2 to 4. The tip is at -2e-6, so the whole other half is
  // outside.
  ASSERT_EQ(kStatusOk, cone->Trim({{0, 0}, {QvgMath::Pi2(), 2 / slope}}));
  for (const double beside : {-1e-4, 1e-4}) {
    SCOPED_TRACE(beside);
    QvTStructArray<QvgProjPtOnSurf> feet;
    // At radius 3 the wanted half has height 1e-6 and the other -5e-6, so a point at -1e-4 is
    // nearer to the other. The tolerance of 1e-3 is larger than either distance and cannot tell
    // them apart; only the domain can.
    ASSERT_EQ(kStatusOk, cone->ProjectPoint({0, 3, beside}, /*nearestOnly=*/true, nullptr, 1e-3,
                                            /*onExtension=*/false, feet));
    ASSERT_EQ(1u, feet.GetSize());
    // The other half would answer with the opposite angle, 3 pi / 2.
    EXPECT_NEAR(QvgMath::Pi_2(), feet[0].uv.x, 1e-9);
  }
}
