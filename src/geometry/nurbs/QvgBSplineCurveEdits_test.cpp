/*
 * Tests the operations that cut, join, extend, move and reparametrize B-spline curves, and those
 * that draw arcs. Most tests make a curve from random knots and poles, change a copy, and compare
 * points of the copy with the untouched original through a function that maps one parameter to the
 * other. This checks the shape and the parameters at once, without fixing what the poles must be.
 * Other tests pin down the exact limits: bounds near knots, the seam of closed curves, gaps
 * between ends, and input that must be refused without changing the curve.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "geometry/core/QvgAxis2Placement.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "tests/support/PointOf.h"
#include "tests/support/SplineReference.h"

using Curve = QvPtr<QvgBSplineCurve>;

static Curve Make(const QvgSplineNet& net) {
  QvgBSplineCurve* made = nullptr;
  EXPECT_EQ(kStatusOk, QvgBSplineCurve::Create(net.poles, &net.weights, net.u.knots, net.u.mults,
                                               net.u.degree, /*dimension=*/3, nullptr, made));
  return made;
}

// The circle has radius 1 around the origin, so the tests can check a point by its length alone.
static Curve Arc(double from, double to) {
  QvgBSplineCurve* made = nullptr;
  EXPECT_EQ(kStatusOk, QvgBSplineCurve::CreateQuadraticCircleSegment(QvgAxis2Placement(), 1.0, from,
                                                                     to, 3, made));
  return made;
}

static void ExpectRange(const QvgBSplineCurve& curve, double min, double max) {
  EXPECT_NEAR(min, curve.GetInterval().Min(), 1e-12);
  EXPECT_NEAR(max, curve.GetInterval().Max(), 1e-12);
}

// Each point of `curve` is that of `original` where `toOriginal` takes its parameter.
template <class ToOriginal>
static void ExpectSamePoints(const QvgBSplineCurve& curve, const QvgBSplineCurve& original,
                             ToOriginal toOriginal, double tol = 1e-12) {
  // The allowed distance grows with the size of the point, since roundings do. The assertion ends
  // only this helper, and the calling test goes on.
  for (int i = 0; i <= 100; ++i) {
    const double t = curve.GetInterval().ParameterAt(i / 100.0);
    const QvgVector3d expected = PointOf(original, toOriginal(t));
    ASSERT_LT(PointOf(curve, t).Distance(expected), tol * (1.0 + expected.length())) << "at " << t;
  }
}
static double Same(double t) { return t; }

TEST(QvgBSplineCurveEdits, KeepTheShape) {
  Random random;
  for (int n = 0; n < 60; ++n) {
    SCOPED_TRACE(n);
    const int degree = random.Whole(1, 6);
    const Curve original =
        Make(RandomNet(random, RandomKnots(random, degree, random.Whole(1, 6), 2.0, 5.0), nullptr,
                       /*hasWeights=*/n % 2 == 0));
    Curve curve = new QvgBSplineCurve(*original);
    // The knot stays clear of the ends of [2, 5], and up to `degree` copies are added, the most
    // that an inner knot can take without breaking the curve apart.
    ASSERT_EQ(kStatusOk, curve->InsertKnot(random(2.1, 4.9), random.Whole(1, degree)));
    ASSERT_EQ(kStatusOk, curve->IncreaseDegree(degree + random.Whole(0, 3)));
    ExpectSamePoints(*curve, *original, Same);
    ASSERT_EQ(kStatusOk, curve->Reverse());
    // Reversing keeps the interval [2, 5], so t now shows the point that was at 2 + 5 - t.
    ExpectSamePoints(*curve, *original, [](double t) { return 7.0 - t; });
    ASSERT_EQ(kStatusOk, curve->Reparametrize({-1.0, 0.5}));
    // The interval shrinks from length 3 to 1.5, hence the factor 2, and the curve is still
    // reversed: -1 belongs to 5, and 0.5 to 2.
    ExpectSamePoints(*curve, *original, [](double t) { return 5.0 - (t + 1.0) * 2.0; });

    curve = new QvgBSplineCurve(*original);
    // The two ranges do not overlap, so the piece is at least 0.2 long and never counts as a
    // point.
    const double a = random(2.0, 3.4), b = random(3.6, 5.0);
    ASSERT_EQ(kStatusOk, n % 3 == 0 ? curve->TrimExact({a, b}) : curve->Trim({a, b}));
    ExpectRange(*curve, a, b);
    ExpectSamePoints(*curve, *original, Same);

    const Curve other =
        Make(RandomNet(random, RandomKnots(random, random.Whole(1, 6), 4), nullptr, n % 4 < 2));
    const Curve first = new QvgBSplineCurve(*original), second = new QvgBSplineCurve(*other);
    ASSERT_EQ(kStatusOk, first->MakeCompatible(*second));
    // The second curve runs over [0, 1], which becomes the common interval, so the first is
    // squeezed from [2, 5] into it.
    ExpectSamePoints(*first, *original, [](double t) { return 2.0 + 3.0 * t; });
    ExpectSamePoints(*second, *other, Same);
    EXPECT_EQ(first->GetDegree(), second->GetDegree());
    EXPECT_EQ(first->NbKnots(), second->NbKnots());
    EXPECT_EQ(first->NbCtrlPt(), second->NbCtrlPt());
  }
}

// Only the spans around a small piece are copied.
TEST(QvgBSplineCurveEdits, PiecesOfLongCurvesKeepTheShape) {
  Random random;
  for (int n = 0; n < 60; ++n) {
    SCOPED_TRACE(n);
    const Curve original =
        Make(RandomNet(random, RandomKnots(random, random.Whole(1, 6), 400, 0.0, 100.0), nullptr,
                       /*hasWeights=*/n % 2 == 0));
    QvTArray<double> knots;
    ASSERT_EQ(kStatusOk, original->GetKnots(knots));
    // A bound exactly on a knot tests the choice of the first and last span, where an error of one
    // would copy the wrong poles. The two ends of the curve can be picked as well.
    const auto atKnot = [&] { return knots[random.Whole(0, knots.GetSize() - 1)]; };
    const double a = n % 3 == 0 ? atKnot() : random(0.0, 100.0);
    const double b = n % 5 == 0 ? atKnot() : std::min(a + random(0.01, 30.0), 100.0);
    // A bound picked from the knots may lie before the other or on it. The order is put right
    // below, and pairs that are too close are left out.
    if (std::fabs(b - a) < 0.001) continue;
    const Curve curve = new QvgBSplineCurve(*original);
    ASSERT_EQ(kStatusOk, curve->TrimExact({std::min(a, b), std::max(a, b)}));
    ExpectRange(*curve, std::min(a, b), std::max(a, b));
    ExpectSamePoints(*curve, *original, Same, 1e-11);
  }
}

TEST(QvgBSplineCurveEdits, MakeCompatibleTakesKnotsAsOneThatOnlyARoundingSeparates) {
  Random random;
  QvgKnots knots = QvgKnots::FromFlat({}, 3);
  for (const double knot : {0.0, 0.5, 1.0}) {
    knots.knots.Add(knot);
    knots.mults.Add(knot == 0.5 ? 1 : 4);
  }
  const Curve a = Make(RandomNet(random, knots, nullptr, false));
  // The knot differs by far less than the tolerance and has multiplicity 3 instead of 1. The first
  // curve must get two more copies of its own knot, giving 4 + 3 + 4 - 4 = 7 poles and still 3
  // distinct knots. Taken as a new knot, it would make 4.
  knots.knots[1] += 1e-13;
  knots.mults[1] = 3;
  const Curve b = Make(RandomNet(random, knots, nullptr, false));
  ASSERT_EQ(kStatusOk, a->MakeCompatible(*b));
  EXPECT_EQ(3u, a->NbKnots());
  EXPECT_EQ(7u, a->NbCtrlPt());
}

TEST(QvgBSplineCurveEdits, TrimsClosedCurvesOverTheSeam) {
  const Curve circle = Arc(0.0, QvgMath::Pi2());
  // One turn of this circle has length 1, so the fraction of a parameter names the same point on
  // it.
  const auto turn = [](double t) { return t - std::floor(t); };
  // The range {1.2, 1.5} stays clear of the seam and comes back one turn earlier, while those that
  // reach or cross it keep the parameters asked for. The last two miss the seam only by a rounding
  // and must not get a tiny extra piece there.
  const struct {
    QvgInterval range, result;
  } cases[] = {
      {{0.2, 0.6}, {0.2, 0.6}},         {{0.8, 1.3}, {0.8, 1.3}}, {{1.2, 1.5}, {0.2, 0.5}},
      {{0.25, 1.25}, {0.25, 1.25}},     {{1.0, 2.0}, {1.0, 2.0}}, {{-0.25, 0.0}, {-0.25, 0.0}},
      {{-7.5, -6.6}, {-7.5, -6.6}},     {{0.0, 1.0}, {0.0, 1.0}}, {{1.0, 2.0 - 1e-13}, {1.0, 2.0}},
      {{1.0 - 1e-11, 1.5}, {1.0, 1.5}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.range.Min() << " to " << c.range.Max());
    const Curve part = new QvgBSplineCurve(*circle);
    ASSERT_EQ(kStatusOk, part->Trim(c.range));
    EXPECT_NEAR(c.result.Min(), part->StartParam(), 1e-10);
    EXPECT_NEAR(c.result.Max(), part->EndParam(), 1e-10);
    ExpectSamePoints(*part, *circle, turn, 1e-9);
  }
  const Curve whole = new QvgBSplineCurve(*circle);
  EXPECT_EQ(kStatusSevere, whole->Trim({0.0, 1.5})) << "more than a turn";

  Random random;
  for (int n = 0; n < 200; ++n) {
    const double from = random(-3, 3);
    const QvgInterval range(from, from + random(0.001, 1.0));
    const Curve part = new QvgBSplineCurve(*circle);
    ASSERT_EQ(kStatusOk, part->Trim(range)) << range.Min() << " to " << range.Max();
    // Only the length is compared, because a piece that stays clear of the seam may lie whole
    // turns away from the range.
    ASSERT_NEAR(range.Length(), part->GetInterval().Length(), 1e-12);
    ExpectSamePoints(*part, *circle, turn);
  }
}

TEST(QvgBSplineCurveEdits, TrimMovesBoundsToKnots) {
  Random random;
  QvgKnots knots = RandomKnots(random, 3, 2);
  // The knot is so near to 0.3 that Trim takes the bound to mean the knot. The start is then
  // compared exactly, since the value of the knot itself is taken over.
  knots.knots[1] = 0.3 + 5e-11;
  knots.mults[1] = 1;
  const Curve original = Make(RandomNet(random, knots, nullptr, false));
  Curve curve = new QvgBSplineCurve(*original);
  ASSERT_EQ(kStatusOk, curve->Trim({0.3, 0.7}));
  EXPECT_EQ(0.3 + 5e-11, curve->StartParam());
  curve = new QvgBSplineCurve(*original);
  ASSERT_EQ(kStatusOk, curve->Trim({0.5, 0.5 + 1e-11}));
  EXPECT_TRUE(curve->IsDegenerate()) << "too short for a curve";
  EXPECT_LT(PointOf(*curve, 0.5).Distance(PointOf(*original, 0.5)), 1e-12);
}

TEST(QvgBSplineCurveEdits, ExtendAsTheirTypeSays) {
  // This value is none of the kinds that ExtendTo handles, so the curve has to stay as it is,
  // without an error.
  constexpr EQvgExtendType kOther = EQvgExtendType(7);
  Random random;
  QvgKnots knots = RandomKnots(random, 3, 3);
  // With one and two copies, neither knot of the cubic has full multiplicity, so ExtendEnd has to
  // insert some before it can extend.
  for (int i = 1; i <= 2; ++i) knots.mults[i] = i;
  const Curve cubic = Make(RandomNet(random, knots, nullptr, false));
  for (const EQvgExtendType type : {kExtendCurved, kExtendCurvedToo}) {
    const Curve curve = new QvgBSplineCurve(*cubic);
    ASSERT_EQ(kStatusOk, curve->ExtendTo({-0.5, 1.5}, &type));
    ExpectRange(*curve, -0.5, 1.5);
    // Still the same polynomials: the third derivative does not change at the old ends.
    for (const double end : {0.0, 1.0}) {
      QvgVector3d below[4], above[4];
      // The curve is evaluated just before and just after the old end. A cubic polynomial has a
      // constant third derivative, so a jump there would show that another polynomial was
      // attached. The arrays hold the point and three derivatives.
      curve->Evaluate(end - 1e-9, 3, 0.0, false, below);
      curve->Evaluate(end + 1e-9, 3, 0.0, false, above);
      for (int k = 0; k <= 3; ++k) {
        EXPECT_LT(below[k].Distance(above[k]), 1e-6 * (1 + above[k].length())) << k;
      }
    }
    for (const double t : {0.0, 0.4, 1.0}) {
      EXPECT_LT(PointOf(*curve, t).Distance(PointOf(*cubic, t)), 1e-12);
    }

    const Curve arc = Arc(0.0, QvgMath::Pi_2());
    ASSERT_EQ(kStatusOk, arc->ExtendTo({-0.3, 1.5}, &type));
    for (int i = 0; i <= 50; ++i) {
      // Continuing the rational piece stays on the same circle, so each point keeps the distance 1
      // from the origin.
      EXPECT_NEAR(1.0, PointOf(*arc, arc->GetInterval().ParameterAt(i / 50.0)).length(), 1e-12);
    }
  }
  for (const EQvgExtendType type : {kExtendStraight, kExtendStraightToo}) {
    for (const Curve& original : {cubic, Arc(0.0, 3.0)}) {
      const Curve curve = new QvgBSplineCurve(*original);
      ASSERT_EQ(kStatusOk, curve->ExtendTo({-0.5, 1.5}, &type));
      ExpectRange(*curve, -0.5, 1.5);
      for (int i = 0; i <= 40; ++i) {
        const double t = curve->GetInterval().ParameterAt(i / 40.0);
        // The lengthened curve must give inside its interval what the original gives beyond its
        // own ends.
        EXPECT_LT(PointOf(*curve, t).Distance(PointOf(*original, t, /*onExtension=*/true)), 1e-12)
            << t;
      }
    }
  }
  const Curve circle = Arc(0.0, QvgMath::Pi2());
  for (const EQvgExtendType type : {kExtendCurved, kExtendStraight, kExtendNone, kOther}) {
    // Kinds that extend nothing are tried on an open curve, and real ones on a closed circle,
    // which has no ends to extend. Both succeed and keep [0, 1].
    const Curve curve =
        new QvgBSplineCurve(type == kExtendNone || type == kOther ? *cubic : *circle);
    EXPECT_EQ(kStatusOk, curve->ExtendTo({-0.5, 1.5}, &type));
    ExpectRange(*curve, 0.0, 1.0);
  }
}

TEST(QvgBSplineCurveEdits, JoinWhatMeets) {
  Random random;
  for (int n = 0; n < 40; ++n) {
    SCOPED_TRACE(n);
    const Curve a =
        Make(RandomNet(random, RandomKnots(random, random.Whole(1, 5), 3), nullptr, n % 2 == 0));
    QvgSplineNet net =
        RandomNet(random, RandomKnots(random, random.Whole(1, 5), 4, 7.0, 9.0), nullptr, n % 4 < 2);
    // The first pole is the start of the curve, so this makes the two meet exactly.
    net.poles[0] = PointOf(*a, 1.0);
    // A closed one keeps its direction, though both of its ends touch.
    if (n % 3 == 0) net.poles[net.poles.GetSize() - 1] = net.poles[0];
    const Curve b = Make(net);
    const Curve joined = new QvgBSplineCurve(*a);
    ASSERT_EQ(kStatusOk, joined->ConcatenateWith(b, nullptr));
    ExpectRange(*joined, 0.0, 3.0);
    for (int i = 0; i <= 60; ++i) {
      const double t = i / 20.0;
      // The second curve keeps its length of 2 and is shifted to begin at 1, so [7, 9] becomes [1,
      // 3] and t there belongs to t + 6.
      const QvgVector3d expected = t <= 1.0 ? PointOf(*a, t) : PointOf(*b, t + 6.0);
      ASSERT_LT(PointOf(*joined, t).Distance(expected), 1e-12 * (1 + expected.length())) << t;
    }
  }

  QvgBSplineCurve *first = nullptr, *second = nullptr;
  QvgBSplineCurve::CreateLineSegment({0, 0, 0}, {1, 0, 0}, 3, first);
  QvgBSplineCurve::CreateLineSegment({1, 1e-6, 0}, {2, 0, 0}, 3, second);
  const Curve a = first, b = second;
  const double tol = 1e-5;
  // The ends are 1e-6 apart: too far without a tolerance, near enough with 1e-5. The refused
  // attempt must leave the first curve ending at 1.
  EXPECT_EQ(kStatusSevere, a->ConcatenateWith(b, nullptr));
  EXPECT_EQ(1.0, a->EndParam());
  EXPECT_EQ(kStatusOk, a->ConcatenateWith(b, &tol));
  EXPECT_EQ(2.0, a->EndParam());

  // Far from the origin, roundings are larger.
  for (const QvgVector3d& corner : {QvgVector3d(20000, 30000, 0), {-20000, -30000, 0}}) {
    // The start is off by a single step of a double, about 3.6e-12 at this size. The corner with
    // negative coordinates checks that the tolerance goes by their absolute value.
    const QvgVector3d rounded(corner.x, std::nextafter(corner.y, 0.0), 0);
    Curve in, out;
    QvgBSplineCurve::CreateLineSegment({0, 0, 0}, corner, 3, QvOut(in));
    QvgBSplineCurve::CreateLineSegment(rounded, {0, 1, 0}, 3, QvOut(out));
    EXPECT_EQ(kStatusOk, in->ConcatenateWith(out, nullptr)) << corner.x;
  }
}

TEST(QvgBSplineCurveEdits, MoveAndProject) {
  Random random;
  const Curve original = Make(RandomNet(random, RandomKnots(random, 3, 4), nullptr, true));
  const QvgAxis2Placement placement = random.Placement();
  // An uneven scale with a mirrored axis shows any mistake in the order: scaling comes first, and
  // the placement after it.
  const QvgVector3d scale(2, -1, 0.5), origin = random.Vector(), normal = random.Vector();
  const Curve curve = new QvgBSplineCurve(*original);
  ASSERT_EQ(kStatusOk, curve->Transform(placement, &scale));
  QvgCurve* out = nullptr;
  ASSERT_EQ(kStatusOk, original->ProjectOnPlane(origin, normal, out));
  const QvPtr<QvgCurve> projected = out;
  for (int i = 0; i <= 20; ++i) {
    const QvgVector3d p = PointOf(*original, i / 20.0);
    QvgVector3d moved, flat;
    placement.TransformPoint(p.Scale(scale), moved);
    EXPECT_LT(PointOf(*curve, i / 20.0).Distance(moved), 1e-12 * (1 + moved.length()));
    projected->EvaluatePoint(i / 20.0, 0.0, false, flat);
    EXPECT_NEAR(0.0, (flat - origin).dot(normal), 1e-12);
    // The cross product with the normal vanishes only if the point moved straight along the
    // normal. Together with the line above, this makes it the nearest point of the plane.
    EXPECT_LT(((flat - p) * normal).length(), 1e-12);
  }
}

TEST(QvgBSplineCurveEdits, BecomeBezierPiecesWhenAsked) {
  Random random;
  QvgKnots knots = RandomKnots(random, 3, 3);
  // A single knot inside a cubic means that it is not yet made of Bezier pieces, so the second
  // call below cannot simply return the trimmed copy.
  knots.mults[1] = 1;
  const Curve original = Make(RandomNet(random, knots, nullptr, true));
  QvgApproxParameters settings;
  settings.Tolerance = 1e-4;
  const QvgInterval part(0.1, 0.9);
  Curve made;
  double deviation = -1.0;
  ASSERT_EQ(kStatusOk, original->MakeQvNurb(&part, settings, deviation, QvOut(made)));
  // Without the wish for Bezier pieces, nothing is approximated, and the deviation has to be
  // exactly 0.
  EXPECT_EQ(0.0, deviation);
  ExpectRange(*made, 0.1, 0.9);
  ExpectSamePoints(*made, *original, Same);

  settings.PiecewiseBezier = true;
  ASSERT_EQ(kStatusOk, original->MakeQvNurb(&part, settings, deviation, QvOut(made)));
  EXPECT_EQ(5e-5, deviation);
  ExpectSamePoints(*made, *original, Same, deviation);
  // With n knots the ends count 4 times and the others 3 times, 3(n - 2) + 8 in all. Less degree +
  // 1 = 4, that leaves 3n - 2 poles.
  EXPECT_EQ(3 * made->NbKnots() - 2, made->NbCtrlPt()) << "each inner knot counts three times";
  settings.NonRational = true;
  EXPECT_EQ(kStatusSevere, original->MakeQvNurb(nullptr, settings, deviation, QvOut(made)));
  // The curve from the call before must be gone, as the output is cleared before anything can
  // fail.
  EXPECT_FALSE(made);
}

TEST(QvgBSplineCurveEdits, DrawExactArcs) {
  Random random;
  for (int n = 0; n < 200; ++n) {
    const QvgAxis2Placement placement = random.Placement();
    const double from = n == 0 ? 2.2 : random(-7, 7), radius = random(0.1, 50.0);
    const bool isClosed = n < 20;
    // The first 20 arcs are full turns in alternating directions, the next is exactly a quarter,
    // the largest sweep that is drawn in one piece, and the rest are random and stay below a full
    // turn.
    const double sweep = isClosed ? (n % 2 ? -1 : 1) * QvgMath::Pi2()
                         : n == 20 ? QvgMath::Pi_2()
                                   : random(-6.28, 6.28);
    QvgBSplineCurve* made = nullptr;
    ASSERT_EQ(kStatusOk, QvgBSplineCurve::CreateQuadraticCircleSegment(placement, radius, from,
                                                                       from + sweep, 3, made));
    const Curve arc = made;
    EXPECT_EQ(isClosed, arc->IsPeriodic(nullptr)) << from << " by " << sweep;
    const QvgVector3d x = placement.GetXDirection(), y = placement.GetYDirection();
    double turned = 0.0;
    QvgVector3d last = PointOf(*arc, 0.0) - placement.GetLocation();
    EXPECT_LT(last.Distance(radius * (std::cos(from) * x + std::sin(from) * y)),
              1e-12 * radius * 10);
    for (int i = 1; i <= 50; ++i) {
      const QvgVector3d p = PointOf(*arc, i / 50.0) - placement.GetLocation();
      ASSERT_NEAR(radius, p.length(), 1e-12 * (radius + 10.0));
      ASSERT_NEAR(0.0, p.dot(placement.GetZDirection()), 1e-12 * (radius + 10.0));
      // Each step adds its signed angle about the z direction. With 50 steps no single one comes
      // near half a turn, so the sum gives the whole sweep with its sign, and an arc drawn the
      // wrong way round would show.
      turned += std::atan2((last * p).dot(placement.GetZDirection()), last.dot(p));
      last = p;
    }
    EXPECT_NEAR(sweep, turned, 1e-9);
  }

  const double half = std::sqrt(0.5);
  QvgBSplineCurve* made = nullptr;
  ASSERT_EQ(kStatusOk, QvgBSplineCurve::CreateArc({1, 0, 0}, {0, 1, 0}, {0, 1, 0}, {-1, 0, 0},
                                                  {half, half, 0}, made));
  const Curve quarter = made;
  for (int i = 0; i <= 20; ++i) EXPECT_NEAR(1.0, PointOf(*quarter, i / 20.0).length(), 1e-12);
  // Half a turn, and more.
  EXPECT_EQ(kStatusSevere, QvgBSplineCurve::CreateArc({1, 0, 0}, {0, 1, 0}, {-1, 0, 0}, {0, -1, 0},
                                                      {0, 1, 0}, made));
  // For three quarters of a turn the tangents meet at (1, -1), on the far side from `through`. The
  // weight comes out negative and the arc is refused.
  EXPECT_EQ(kStatusSevere, QvgBSplineCurve::CreateArc({1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {1, 0, 0},
                                                      {-half, half, 0}, made));
}

TEST(QvgBSplineCurveEdits, RefuseWhatLeavesNoCurve) {
  constexpr double kInfinite = std::numeric_limits<double>::infinity();
  constexpr double kNone = std::numeric_limits<double>::quiet_NaN();
  Random random;
  const Curve original = Make(RandomNet(random, RandomKnots(random, 3, 3), nullptr, true));
  const EQvgExtendType curved = kExtendCurved, straight = kExtendStraight;
  const QvgVector3d noScale(kInfinite, 1, 1);
  // Each edit gets a fresh copy, and besides the status the copy must still have its old interval
  // and points. A change that fails must therefore leave nothing half done.
  const auto expect = [&](const char* what, enum_QvStatus status, auto edit) {
    SCOPED_TRACE(what);
    const Curve curve = new QvgBSplineCurve(*original);
    EXPECT_EQ(status, edit(*curve));
    ExpectRange(*curve, 0.0, 1.0);
    ExpectSamePoints(*curve, *original, Same);
  };
  using C = QvgBSplineCurve;
  expect("no width", kStatusSevere, [](C& c) { return c.Trim({0.5, 0.5}); });
  expect("reversed", kStatusSevere, [](C& c) { return c.Trim({0.7, 0.5}); });
  expect("no number", kStatusSevere, [&](C& c) { return c.Trim({kNone, 0.5}); });
  expect("no number, exactly", kStatusSevere, [&](C& c) { return c.TrimExact({0.1, kNone}); });
  // Cut to the curve's own [0, 1], the bounds become 2 and 1, and OpenCASCADE throws on a range in
  // that order.
  expect("outside, exactly", kStatusException, [](C& c) { return c.TrimExact({2.0, 3.0}); });
  expect("knot 0 times", kStatusInvalidInput, [](C& c) { return c.InsertKnot(0.5, 0); });
  expect("knot outside", kStatusException, [](C& c) { return c.InsertKnot(1.5, 1); });
  expect("knot no number", kStatusInvalidInput, [&](C& c) { return c.InsertKnot(kNone, 1); });
  expect("degree falls", kStatusException, [](C& c) { return c.IncreaseDegree(2); });
  expect("degree 26", kStatusException, [](C& c) { return c.IncreaseDegree(26); });
  expect("stretched to nothing", kStatusInvalidInput, [](C& c) { return c.Reparametrize({5, 5}); });
  expect("stretched endlessly", kStatusInvalidInput, [&](C& c) {
    return c.Reparametrize({0, kInfinite});
  });
  expect("extended endlessly", kStatusInvalidInput, [&](C& c) {
    return c.ExtendTo({0, kInfinite}, &curved);
  });
  expect("endless line", kStatusInvalidInput, [&](C& c) {
    return c.ExtendTo({-kInfinite, 1}, &straight);
  });
  expect("scaled endlessly", kStatusException,
         [&](C& c) { return c.Transform(QvgAxis2Placement(), &noScale); });
  expect("a very short part, exactly", kStatusOk, [&](C& c) {
    // The cut is made on a second copy, so the check that the given curve is unchanged holds here
    // as well.
    C part(c);
    const enum_QvStatus status = part.TrimExact({0.5, 0.5 + 5e-10});
    EXPECT_NEAR(5e-10, part.GetInterval().Length(), 1e-12);
    return status;
  });
}
