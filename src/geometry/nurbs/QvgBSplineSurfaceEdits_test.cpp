/*
 * Checks edits of spline surfaces mainly by comparing points. Random surfaces are built from nets,
 * an edit is made on a copy, and a grid of parameters on the copy is mapped back to the untouched
 * original, whose points must agree. Where the result is known from geometry, as for extrusions,
 * turned curves and straight extensions, it is compared with that instead. Edits that must be
 * refused are checked by their status and by the surface being the same afterwards.
 */
#include <gtest/gtest.h>

#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <cmath>
#include <limits>

#include "geometry/core/QvgAxis2Placement.h"
#include "geometry/core/QvgOcc.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "tests/support/PointOf.h"
#include "tests/support/SplineReference.h"

using Surface = QvPtr<QvgBSplineSurface>;

// The QvPtr that is returned takes over the raw pointer. A failed Create is reported here but
// doesn't end the test.
static Surface Make(const QvgSplineNet& net) {
  QvgBSplineSurface* made = nullptr;
  EXPECT_EQ(kStatusOk, QvgBSplineSurface::Create(net.poles, &net.weights, net.u.knots, net.v.knots,
                                                 net.u.mults, net.v.mults, net.u.degree,
                                                 net.v.degree, nullptr, nullptr, made));
  return made;
}

// Over [1, 3] x [-2, 0].
static Surface RandomSurface(Random& random, bool hasWeights) {
  // The two directions get different ranges, and their degrees are drawn separately, so that
  // mixing up u and v shows.
  const QvgKnots u = RandomKnots(random, random.Whole(1, 5), random.Whole(1, 4), 1.0, 3.0);
  const QvgKnots v = RandomKnots(random, random.Whole(1, 5), random.Whole(1, 4), -2.0, 0.0);
  return Make(RandomNet(random, u, &v, hasWeights));
}

static void ExpectDomain(const QvgBSplineSurface& surface, const QvgVector2d& min,
                         const QvgVector2d& max) {
  EXPECT_LT(surface.GetDomain().Min().Distance(min), 1e-12);
  EXPECT_LT(surface.GetDomain().Max().Distance(max), 1e-12);
}

// Each point of `surface` is that of `original` where `toOriginal` takes its parameters.
template <class ToOriginal>
static void ExpectSamePoints(const QvgBSplineSurface& surface, const QvgBSplineSurface& original,
                             ToOriginal toOriginal) {
  // The grid includes the edges and corners, where the end knots matter. The tolerance is absolute
  // near the origin and grows with the distance from it. A failed ASSERT leaves this helper, not
  // the test that called it.
  for (int i = 0; i <= 10; ++i) {
    for (int j = 0; j <= 10; ++j) {
      const QvgVector2d uv = surface.GetDomain().PointAt(i / 10.0, j / 10.0);
      const QvgVector3d expected = PointOf(original, toOriginal(uv));
      ASSERT_LT(PointOf(surface, uv).Distance(expected), 1e-12 * (1.0 + expected.length()))
          << uv.x << ' ' << uv.y;
    }
  }
}
// For edits that leave the parameters as they were.
static QvgVector2d Same(const QvgVector2d& uv) { return uv; }

TEST(QvgBSplineSurfaceEdits, KeepTheShape) {
  Random random;
  for (int n = 0; n < 40; ++n) {
    SCOPED_TRACE(n);
    // Weights change with n % 2 and the direction with n % 4 < 2, so four runs in a row cover each
    // combination.
    const Surface original = RandomSurface(random, n % 2 == 0);
    Surface surface = new QvgBSplineSurface(*original);
    const bool inU = n % 4 < 2;
    // Kept 0.1 away from the ends of the domain, so that the knot is an inner one.
    const double knot = inU ? random(1.1, 2.9) : random(-1.9, -0.1);
    ASSERT_EQ(kStatusOk, surface->InsertKnot(inU, knot, 1));
    // The degree is raised in the direction that didn't get the knot, so one comparison covers
    // both directions.
    ASSERT_EQ(kStatusOk, surface->IncreaseDegree(!inU, surface->GetDegree(!inU) + 2));
    ExpectSamePoints(*surface, *original, Same);
    ASSERT_EQ(kStatusOk, surface->SwapUV());
    ExpectSamePoints(*surface, *original, [](QvgVector2d uv) { return QvgVector2d(uv.y, uv.x); });
    // After the swap, u of the surface is v of the original, with range [-2, 0]. Reversing maps t
    // to -2 - t there.
    ASSERT_EQ(kStatusOk, surface->Reverse(/*inU=*/true));
    ExpectSamePoints(*surface, *original,
                     [](QvgVector2d uv) { return QvgVector2d(uv.y, -2 - uv.x); });
    // The edits add up, so the map undoes them together. New u in [0, 1] is -2 + 2u before this
    // step and, mirrored, -2u in the original's v. New v in [10, 14] gives v / 2 - 4, which is 1
    // at 10 and 3 at 14.
    ASSERT_EQ(kStatusOk, surface->Reparameterize({{0, 10}, {1, 14}}));
    ExpectSamePoints(*surface, *original,
                     [](QvgVector2d uv) { return QvgVector2d(uv.y / 2 - 4, -2 * uv.x); });

    surface = new QvgBSplineSurface(*original);
    // The lower corner is drawn from the lower part of each range and the upper corner from the
    // upper part, so the width can't be zero or negative.
    const QvgVector2d min(random(1, 1.9), random(-2, -1.1)), max(random(2.1, 3), random(-0.9, 0));
    ASSERT_EQ(kStatusOk, n % 3 == 0 ? surface->TrimExact({min, max}) : surface->Trim({min, max}));
    ExpectDomain(*surface, min, max);
    ExpectSamePoints(*surface, *original, Same);

    const Surface other = RandomSurface(random, n % 4 < 2);
    const Surface first = new QvgBSplineSurface(*original), second = new QvgBSplineSurface(*other);
    // Now the ranges in u are [1, 3] and [0, 1], and their union [0, 3] is what both must get. In
    // v they already agree, which MakeCompatible for u doesn't see to.
    ASSERT_EQ(kStatusOk, second->Reparameterize({{0, -2}, {1, 0}}));
    ASSERT_EQ(kStatusOk, first->MakeCompatible(/*inU=*/true, *second));
    ExpectDomain(*first, {0, -2}, {3, 0});
    ExpectDomain(*second, {0, -2}, {3, 0});
    // Both surfaces started with u in [1, 3], so one map serves for both: 0 goes to 1 and 3 goes
    // to 3.
    const auto squeezed = [](QvgVector2d uv) { return QvgVector2d(1 + uv.x * 2 / 3, uv.y); };
    ExpectSamePoints(*first, *original, squeezed);
    ExpectSamePoints(*second, *other, squeezed);
    // Besides the shapes, the structures have to match, as joining needs rows with equal numbers
    // of poles.
    EXPECT_EQ(first->GetDegree(true), second->GetDegree(true));
    EXPECT_EQ(first->NbKnots(true), second->NbKnots(true));
    EXPECT_EQ(first->NbCtrlPt(true), second->NbCtrlPt(true));
  }
}

TEST(QvgBSplineSurfaceEdits, MoveAndCutOutCurves) {
  Random random;
  const Surface original = RandomSurface(random, true);
  const QvgAxis2Placement placement = random.Placement();
  // Uneven, and mirrored in y, so that a scale applied in the wrong order or as one number would
  // show.
  const QvgVector3d scale(2, -1, 0.5);
  const Surface surface = new QvgBSplineSurface(*original);
  ASSERT_EQ(kStatusOk, surface->Transform(placement, &scale));
  for (const bool isU : {true, false}) {
    // Each value lies inside its range, 1.7 in [1, 3] and -0.6 in [-2, 0].
    const double value = isU ? 1.7 : -0.6;
    QvgCurve* made = nullptr;
    ASSERT_EQ(kStatusOk, surface->CreateIso(value, 0.0, isU, made));
    const QvPtr<QvgCurve> iso = made;
    for (int i = 0; i <= 20; ++i) {
      // The parameter of the curve is the one that isn't held fixed, so t stands for v if `isU`
      // and for u otherwise.
      const double t = iso->GetInterval().ParameterAt(i / 20.0);
      QvgVector3d point, expected;
      iso->EvaluatePoint(t, 0.0, false, point);
      // The scale comes first and the placement second, as in Transform.
      placement.TransformPoint(
          PointOf(*original, isU ? QvgVector2d(value, t) : QvgVector2d(t, value)).Scale(scale),
          expected);
      EXPECT_LT(point.Distance(expected), 1e-12 * (1 + expected.length()));
    }
  }
}

// A sphere of radius 1 about the origin; u in degrees, v from 0 to 1.
static Surface Sphere() {
  // Puts the half circle in the xz plane, from the lowest point of the sphere to the highest. Both
  // its ends lie on the axis, where the turned poles fall together in one point.
  const QvgAxis2Placement upright({0, 0, 0}, {0, -1, 0}, {1, 0, 0});
  QvgBSplineCurve* made = nullptr;
  QvgBSplineCurve::CreateQuadraticCircleSegment(upright, 1.0, -QvgMath::Pi_2(), QvgMath::Pi_2(), 3,
                                                made);
  const QvPtr<QvgBSplineCurve> meridian = made;
  QvgBSplineSurface* sphere = nullptr;
  // The axis has length 2 to show that its length doesn't matter. The angle is in degrees here,
  // while the circle above takes radians.
  EXPECT_EQ(kStatusOk, QvgBSplineSurface::CreateSurfOfRevolution(meridian, {0, 0, 0}, {0, 0, 2},
                                                                 360.0, sphere));
  return sphere;
}

// Without a tolerance, too.
TEST(QvgBSplineSurfaceEdits, BecomeSplinesByACopy) {
  Random random;
  const QvgDomain part({1.3, -1.6}, {2.8, -0.1});
  for (const bool hasWeights : {false, true}) {
    const Surface original = RandomSurface(random, hasWeights);
    // A null domain asks for the whole surface.
    for (const QvgDomain* const domain : {static_cast<const QvgDomain*>(nullptr), &part}) {
      Surface made;
      // Starts at a value that can't be a deviation, so that the 0 below must have been written by
      // the call.
      double deviation = -1.0;
      ASSERT_EQ(kStatusOk, original->MakeQvNurb(domain, {}, QvOut(made), &deviation));
      EXPECT_EQ(0.0, deviation);
      EXPECT_EQ(hasWeights, made->IsRational());
      const QvgDomain expected = domain ? *domain : original->GetDomain();
      ExpectDomain(*made, expected.Min(), expected.Max());
      ExpectSamePoints(*made, *original, Same);
    }
    // With weights, this can't be met by a copy and goes to the approximation; without them a copy
    // is enough. Either way the result has no weights.
    QvgApproxParameters settings;
    settings.NonRational = true;
    settings.Tolerance = 0.01;
    Surface plain;
    ASSERT_EQ(kStatusOk, original->MakeQvNurb(nullptr, settings, QvOut(plain)));
    EXPECT_FALSE(plain->IsRational());
  }
}

TEST(QvgBSplineSurfaceEdits, ExtendAsTheirTypeSays) {
  Random random;
  // Larger than [0, 1] x [0.5, 1.5], the domain of the surfaces below, on each of its four sides.
  const QvgDomain larger({-0.5, 0.2}, {1.7, 2.0});
  const auto extended = [&](const Surface& surface, EQvgExtendType type) {
    const Surface result = new QvgBSplineSurface(*surface);
    EXPECT_EQ(kStatusOk, result->ExtendTo(larger, &type));
    ExpectDomain(*result, larger.Min(), larger.Max());
    return result;
  };
  for (int n = 0; n < 12; ++n) {
    SCOPED_TRACE(n);
    // Curved: the whole piece grows back from a part of it.
    const QvgKnots u = RandomKnots(random, random.Whole(1, 4), 1, -0.5, 1.7);
    const QvgKnots v = RandomKnots(random, random.Whole(1, 4), 1, 0.2, 2.0);
    const Surface whole = Make(RandomNet(random, u, &v, n % 2 == 0));
    const Surface part = new QvgBSplineSurface(*whole);
    ASSERT_EQ(kStatusOk, part->Trim({{0, 0.5}, {1, 1.5}}));
    // The extra knot makes the end spans shorter without changing the shape. Growing from them
    // must still give the same piece, which takes ExtendSide through its insertion of missing
    // knots.
    ASSERT_EQ(kStatusOk, part->InsertKnot(n % 4 < 2, 0.8, 1));
    const Surface curved = extended(part, n % 3 == 0 ? kExtendCurved : kExtendCurvedToo);
    for (int i = 0; i < 50; ++i) {
      const QvgVector2d uv = larger.PointAt(random(0, 1), random(0, 1));
      // Wider than the tolerance used elsewhere, because continuing a polynomial beyond its range
      // enlarges rounding errors.
      ASSERT_LT(PointOf(*curved, uv).Distance(PointOf(*whole, uv)), 1e-9);
    }

    const Surface cap = Sphere();
    ASSERT_EQ(kStatusOk, cap->Trim({{10, 0.3}, {80, 0.6}}));
    // Brings the cut piece of the sphere to the same domain as `part`, so that `larger` suits
    // both.
    ASSERT_EQ(kStatusOk, cap->Reparameterize({{0, 0.5}, {1, 1.5}}));
    // The straight rule is exact if the ratio of weights is the same along an edge. That holds for
    // the sphere, which is turned, and for the parts of odd runs, which have no weights.
    const Surface& original = n % 2 == 0 ? cap : part;
    if (n % 2 == 1 && part->IsRational()) continue;
    const Surface straight = extended(original, n % 3 == 0 ? kExtendStraight : kExtendStraightToo);
    for (int i = 0; i < 50; ++i) {
      const QvgVector2d uv = larger.PointAt(random(0, 1), random(0, 1));
      // The reference point is evaluated on the original beyond its own domain, with the extension
      // allowed.
      ASSERT_LT(PointOf(*straight, uv).Distance(PointOf(*original, uv, /*onExtension=*/true)),
                1e-11);
    }
  }

  const EQvgExtendType curved = kExtendCurved, none = kExtendNone;
  const QvgDomain unit({0, 0}, {1, 1});
  Surface surface = RandomSurface(random, false);
  // The surface's own domain is asked for, so there is nothing to extend and only the type
  // decides: four of the numbers are accepted and the rest are refused.
  for (int type = 0; type <= 13; ++type) {
    const EQvgExtendType asked = EQvgExtendType(type);
    const bool extends = type == 2 || type == 4 || type == 6 || type == 12;
    EXPECT_EQ(extends ? kStatusOk : kStatusSevere, surface->ExtendTo(surface->GetDomain(), &asked));
  }
  EXPECT_EQ(kStatusSevere, surface->ExtendTo(unit, &none));

  // Closed in both directions, and nothing to do: it comes to an end.
  QvgBSplineCurve* made = nullptr;
  // A circle of radius 1 whose centre is 5 away from the z axis. It doesn't touch the axis, so
  // turning it gives a ring closed in both directions.
  QvgBSplineCurve::CreateQuadraticCircleSegment({{5, 0, 0}, {0, 1, 0}, {1, 0, 0}}, 1.0, 0.0,
                                                QvgMath::Pi2(), 3, made);
  const QvPtr<QvgBSplineCurve> circle = made;
  QvgBSplineSurface* torus = nullptr;
  QvgBSplineSurface::CreateSurfOfRevolution(circle, {0, 0, 0}, {0, 0, 1}, 360.0, torus);
  surface = torus;
  EXPECT_EQ(kStatusOk, surface->ExtendTo(surface->GetDomain(), &curved));
  // An extension that does nothing must not open the surface.
  EXPECT_TRUE(surface->IsPeriodic(true) && surface->IsPeriodic(false));
}

TEST(QvgBSplineSurfaceEdits, JoinWhatMeets) {
  Random random;
  for (int n = 0; n < 16; ++n) {
    SCOPED_TRACE(n);
    const bool inU = n % 2 == 0;
    const int axis = inU ? 0 : 1;
    // Two parts of one surface, the second with more knots, another degree and other parameters.
    const Surface whole = RandomSurface(random, n % 4 < 2);
    const QvgDomain domain = whole->GetDomain();
    const double cut = domain.Range(axis).ParameterAt(0.4);
    QvgVector2d firstMax = domain.Max(), secondMin = domain.Min();
    // Only the coordinate along the joint is set to the cut. Across it, both parts keep the full
    // range.
    firstMax[axis] = secondMin[axis] = cut;
    const Surface first = new QvgBSplineSurface(*whole), second = new QvgBSplineSurface(*whole);
    ASSERT_EQ(kStatusOk, first->Trim({domain.Min(), firstMax}));
    ASSERT_EQ(kStatusOk, second->Trim({secondMin, domain.Max()}));
    // The knot is added across the joint and the degree raised along it, so both kinds of matching
    // in ConcatenateWith have work to do.
    ASSERT_EQ(kStatusOk, second->InsertKnot(!inU, domain.Range(1 - axis).ParameterAt(0.77), 1));
    ASSERT_EQ(kStatusOk, second->IncreaseDegree(inU, second->GetDegree(inU) + 1));
    QvgVector2d shift;
    // Moves the range of the second part by 20 along the joint. With a cut at 1.8 in u it runs
    // over [21.8, 23], and the joined surface must still cover [1, 3], so the second range has to
    // follow on from the first.
    shift[axis] = 20.0;
    ASSERT_EQ(kStatusOk, second->Reparameterize({secondMin + shift, domain.Max() + shift}));

    QvgBSplineSurface* made = nullptr;
    ASSERT_EQ(kStatusOk, first->ConcatenateWith(second, inU, made));
    const Surface joined = made;
    ExpectDomain(*joined, domain.Min(), domain.Max());
    ExpectSamePoints(*joined, *whole, Same);
  }

  const Surface beside = RandomSurface(random, false), moved = new QvgBSplineSurface(*beside);
  QvgBSplineSurface* none = nullptr;
  moved->Transform({{0, 0, 5}, {1, 0, 0}, {0, 1, 0}}, nullptr);
  // The two have the same knots and degrees, so nothing but the gap between the edges stands in
  // the way.
  EXPECT_EQ(kStatusSevere, beside->ConcatenateWith(moved, true, none));

  // One factor has to bring the weights together.
  const QvgKnots line = RandomKnots(random, 1, 1);
  QvgSplineNet net = RandomNet(random, line, &line, true);
  const Surface first = Make(net);
  net.weights[0] *= 2;
  const Surface second = Make(net);
  QvgBSplineSurface* made = nullptr;
  for (int i = 0; i < 2; ++i) std::swap(net.weights[i], net.weights[i + 2]);
  // Each edge has two weights, drawn at random, and their ratios differ between the surfaces. No
  // common factor fits both, and this failure is returned ahead of the gap between the edges.
  EXPECT_EQ(kStatusException, first->ConcatenateWith(second, true, made));
  EXPECT_EQ(nullptr, made);
}

TEST(QvgBSplineSurfaceEdits, SweepAndTurnCurves) {
  Random random;
  // A curve of degree 3 with weights, so that both sweeps have to carry weights along.
  const QvPtr<QvgBSplineCurve> profile = [&] {
    const QvgSplineNet net = RandomNet(random, RandomKnots(random, 3, 4), nullptr, true);
    QvgBSplineCurve* made = nullptr;
    QvgBSplineCurve::Create(net.poles, &net.weights, net.u.knots, net.u.mults, 3, 3, nullptr, made);
    return made;
  }();
  // The direction has length 3, not 1, so a sweep that forgot to normalize it would end up three
  // times too far.
  const QvgVector3d way(1, -2, 2), point(1, 5, 0);
  QvgBSplineSurface* made = nullptr;
  ASSERT_EQ(kStatusOk, QvgBSplineSurface::CreateExtrudeSurface(profile, way, {-1, 5}, made));
  const Surface extruded = made;
  ExpectDomain(*extruded, {0, -1}, {1, 5});
  // OpenCASCADE's own extrusion serves as the reference; gp_Dir has length 1, so its second
  // parameter is a distance as well.
  const Geom_SurfaceOfLinearExtrusion expected(profile->GetOccCurve(), gp_Dir(1, -2, 2));
  ASSERT_EQ(kStatusOk, QvgBSplineSurface::CreateSurfOfRevolution(profile, point, way, 200.0, made));
  const Surface turned = made;
  ExpectDomain(*turned, {0, 0}, {200, 1});
  for (int i = 0; i < 50; ++i) {
    const double t = random(0, 1), s = random(-1, 5), angle = random(0, 200);
    const gp_Pnt p = expected.Value(t, s);
    EXPECT_LT(PointOf(*extruded, {t, s}).Distance(QvgFromOcc(p)), 1e-12);

    // On the circle of the profile's point, at 0 on the point itself.
    const QvgVector3d start = PointOf(*turned, {0, t}), on = PointOf(*turned, {angle, t});
    QvgVector3d original;
    profile->EvaluatePoint(t, 0.0, false, original);
    EXPECT_LT(start.Distance(original), 1e-12);
    EXPECT_NEAR(start.Distance(point), on.Distance(point), 1e-12 * 10);
    EXPECT_NEAR(0.0, (on - start).dot(way), 1e-12 * 10);
  }
  // The middle of the arc is compared, as parameter 100 of 200 is there at 100 degrees by
  // symmetry. Elsewhere the parameter of a rational arc need not be the exact angle.
  QvgVector3d quarter;
  QvgAxis2Placement placement;
  placement.Rotate(point, way, QvgMath::Pi() * 100.0 / 180.0);
  placement.TransformPoint(PointOf(*turned, {0, 0.3}), quarter);
  EXPECT_LT(PointOf(*turned, {100, 0.3}).Distance(quarter), 1e-12 * 10);

  // An arc this short is a line to the last digit.
  constexpr double kTiny = 1e-6;
  ASSERT_EQ(kStatusOk, QvgBSplineSurface::CreateSurfOfRevolution(profile, point, way, kTiny, made));
  const Surface strip = made;
  QvgVector3d expectedEnd;
  QvgAxis2Placement turn;
  turn.Rotate(point, way, QvgMath::Pi() * kTiny / 180.0);
  turn.TransformPoint(PointOf(*strip, {0, 0.3}), expectedEnd);
  EXPECT_LT(PointOf(*strip, {kTiny, 0.3}).Distance(expectedEnd), 1e-12 * 10);

  // A direction of length zero can't be normalized.
  EXPECT_EQ(kStatusException,
            QvgBSplineSurface::CreateExtrudeSurface(profile, {0, 0, 0}, {0, 1}, made));
  // Zero is excluded, 361 is more than a full turn, and the last is no number. The result must be
  // null and not still point to the surface made before.
  for (const double angle : {0.0, 361.0, std::nan("")}) {
    EXPECT_EQ(kStatusInvalidInput,
              QvgBSplineSurface::CreateSurfOfRevolution(profile, point, way, angle, made));
    EXPECT_EQ(nullptr, made);
  }
}

TEST(QvgBSplineSurfaceEdits, RefuseWhatLeavesNoSurface) {
  constexpr double kInfinite = std::numeric_limits<double>::infinity();
  constexpr double kNone = std::numeric_limits<double>::quiet_NaN();
  Random random;
  const Surface original = RandomSurface(random, true);
  // Runs one edit on a fresh copy, then checks the status and that the surface has kept its domain
  // and points. So a refused edit must not leave half of its work behind.
  const auto expect = [&](const char* what, enum_QvStatus status, auto edit) {
    SCOPED_TRACE(what);
    const Surface surface = new QvgBSplineSurface(*original);
    EXPECT_EQ(status, edit(*surface));
    ExpectDomain(*surface, {1, -2}, {3, 0});
    ExpectSamePoints(*surface, *original, Same);
  };
  using S = QvgBSplineSurface;
  const EQvgExtendType curved = kExtendCurved;
  const QvgVector3d noScale(1, kNone, 1);
  expect("moved aside", kStatusSevere, [](S& s) {
    return s.SetTransform(QvgTransform({1, 0, 0}, {1, 0, 0}, {0, 1, 0}, nullptr));
  });
  expect("in radians", kStatusSevere, [](S& s) { return s.ConvToRad(); });
  expect("in degrees", kStatusSevere, [](S& s) { return s.ConvToDeg(); });
  expect("other angles", kStatusUndefinedFunction, [](S& s) { return s.ConvAngleTo(1); });
  expect("other domain", kStatusUndefinedFunction, [](S& s) {
    return s.TrimOrExtend({{1, -1}, {2, 0}});
  });
  // Trim reports a width of zero, a reversed range and a value that is no number alike, as they
  // all fail the test for a width above zero. An infinite bound passes that test and is refused
  // later, with another status.
  expect("no width", kStatusSevere, [](S& s) { return s.Trim({{2, -1}, {2, 0}}); });
  expect("reversed", kStatusSevere, [](S& s) { return s.Trim({{2, -1}, {3, -1.5}}); });
  expect("no number", kStatusSevere, [&](S& s) { return s.Trim({{kNone, -1}, {3, 0}}); });
  expect("endless", kStatusInvalidInput, [&](S& s) { return s.Trim({{1.5, -1}, {kInfinite, 0}}); });
  // The bounds are finite and in order, so it is OpenCASCADE that fails on them, which comes back
  // as an exception status.
  expect("outside", kStatusException, [](S& s) { return s.Trim({{5, 5}, {6, 6}}); });
  expect("knot 0 times", kStatusInvalidInput, [](S& s) { return s.InsertKnot(true, 2, 0); });
  expect("knot no number", kStatusInvalidInput, [&](S& s) { return s.InsertKnot(true, kNone, 1); });
  expect("degree falls", kStatusException, [](S& s) { return s.IncreaseDegree(true, 0); });
  expect("stretched to nothing", kStatusException, [](S& s) {
    return s.Reparameterize({{1, 1}, {1, 2}});
  });
  expect("extended endlessly", kStatusInvalidInput, [&](S& s) {
    return s.ExtendTo({{1, -2}, {kInfinite, 0}}, &curved);
  });
  // A scale that is no number would spoil the poles; the surface must come out with its old ones.
  expect("moved to nowhere", kStatusException,
         [&](S& s) { return s.Transform(QvgAxis2Placement(), &noScale); });
  expect("iso curve nowhere", kStatusInvalidInput, [&](S& s) {
    QvgCurve* iso = nullptr;
    return s.CreateIso(kNone, 0.0, true, iso);
  });
  expect("a very short part", kStatusOk, [](S& s) {
    // The cut is made on a copy, so that `s` itself stays whole for the checks in `expect`. The
    // width of 5e-10 is still well above the 1e-12 with which CutCopy looks for knots.
    S part(s);
    const enum_QvStatus status = part.TrimExact({{2, -1}, {2 + 5e-10, 0}});
    EXPECT_NEAR(5e-10, part.GetDomain().Diagonal().x, 1e-12);
    return status;
  });
}
