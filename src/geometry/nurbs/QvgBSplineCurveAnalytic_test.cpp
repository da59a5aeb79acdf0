/*
 * Checks that B-spline curves which run straight or along a circle are turned into analytic
 * curves, and that look-alikes are refused. Curves are built from poles or as exact arcs, handed
 * to Recognise with a range, and the result is compared with the original by its ends and by
 * projecting its points back. A refusal is no failure: CreateAnalytic then still returns kStatusOk
 * but leaves the pointer empty, so the tests look at the pointer.
 */
#include <gtest/gtest.h>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "tests/support/PointOf.h"
#include "tests/support/Random.h"

namespace {

using Curve = QvPtr<QvgBSplineCurve>;

constexpr double kTol = 1e-9;

// A curve over [0, 1] with equal knot spans.
Curve Make(const std::vector<QvgVector3d>& points, unsigned int degree,
           const std::vector<double>& someWeights = {}) {
  QvTStructArray<QvgVector3d> poles;
  QvTArray<double> weights, knots;
  for (const QvgVector3d& point : points) poles.Add(point);
  for (const double weight : someWeights) weights.Add(weight);
  // With the ends repeated, the knots come to points + degree + 1. Five points of degree 2 give 3
  // spans and the 8 knots 0, 0, 0, 1/3, 2/3, 1, 1, 1.
  const int spans = static_cast<int>(points.size() - degree);
  for (unsigned int i = 0; i < degree; ++i) knots.Add(0.0);
  for (int i = 0; i <= spans; ++i) knots.Add(double(i) / spans);
  for (unsigned int i = 0; i < degree; ++i) knots.Add(1.0);
  Curve curve;
  EXPECT_EQ(kStatusOk, QvgBSplineCurve::Create(poles, &weights, knots, degree, 3, nullptr,
                                               QvOut(curve)));
  return curve;
}

QvPtr<QvgCurve> Recognise(const QvgBSplineCurve& curve, const QvgInterval& range,
                          bool uniformOnly = false) {
  QvPtr<QvgCurve> simple;
  EXPECT_EQ(kStatusOk, curve.CreateAnalytic(range, uniformOnly, &kTol, QvOut(simple)));
  return simple;
}

// The same ends, and all points of the simple curve lie on the original between them.
void ExpectFollows(const QvgCurve* simple, const QvgBSplineCurve& curve, const QvgInterval& range) {
  ASSERT_TRUE(simple);
  const QvgInterval own = simple->GetInterval();
  EXPECT_LT(PointOf(*simple, own.Min()).Distance(PointOf(curve, range.Min())), 10 * kTol);
  EXPECT_LT(PointOf(*simple, own.Max()).Distance(PointOf(curve, range.Max())), 10 * kTol);
  QvTStructArray<QvgProjPtOnCrv> feet;
  for (int i = 0; i <= 10; ++i) {
    const QvgVector3d point = PointOf(*simple, own.ParameterAt(i / 10.0));
    // The projection is held to the range, so a simple curve that strays past the part asked for
    // is caught as well.
    EXPECT_EQ(kStatusOk, curve.ProjectPoint(range, point, /*closestOnly=*/true, nullptr, 1e-10,
                                            /*onExtension=*/false, feet));
    ASSERT_GT(feet.GetSize(), 0u);
    EXPECT_LT(feet[0].distance, 1e-7);
  }
}

}  // namespace

TEST(QvgBSplineCurve, LinesAreRecognised) {
  Random random;
  for (unsigned int degree = 1; degree <= 5; ++degree) {
    for (const bool hasWeights : {false, true}) {
      SCOPED_TRACE(testing::Message() << "degree " << degree << " weights " << hasWeights);
      const QvgVector3d origin = random.Vector(), direction = random.Vector();
      std::vector<QvgVector3d> poles;
      std::vector<double> weights;
      double way = 0;
      for (unsigned int i = 0; i < degree + 3; ++i) {
        poles.push_back(origin + way * direction);
        // Each step goes forward, so the curve never turns back, but the steps differ in length.
        // The speed therefore varies, and a search for uniform curves only has to come back empty.
        way += random(0.1, 1);
        if (hasWeights) weights.push_back(random(0.5, 2));
      }
      const Curve curve = Make(poles, degree, weights);
      // There are always 3 spans, so the short range crosses the knot at 1/3.
      for (const QvgInterval& range : {QvgInterval(0, 1), QvgInterval(0.3, 0.45)}) {
        const QvPtr<QvgCurve> line = Recognise(*curve, range);
        ExpectFollows(line, *curve, range);
        EXPECT_TRUE(QvCast<QvgLine>(line.Value()));
        EXPECT_FALSE(Recognise(*curve, range, /*uniformOnly=*/true));
      }
    }
  }
}

TEST(QvgBSplineCurve, ArcsAreRecognised) {
  Random random;
  for (const double sweep : {20.0, 90.0, 180.0, 250.0, 360.0}) {
    for (unsigned int degree = 2; degree <= 5; ++degree) {
      for (const bool isReversed : {false, true}) {
        SCOPED_TRACE(testing::Message() << sweep << " degrees, degree " << degree);
        Curve curve;
        ASSERT_EQ(kStatusOk, QvgBSplineCurve::CreateQuadraticCircleSegment(
                                 random.Placement(), 2, 1, 1 + sweep * QvgMath::Pi() / 180, 3,
                                 QvOut(curve)));
        if (degree > 2) {
          ASSERT_EQ(kStatusOk, curve->IncreaseDegree(degree));
        }
        if (isReversed) {
          ASSERT_EQ(kStatusOk, curve->Reverse());
        }
        const QvPtr<QvgCurve> whole = Recognise(*curve, {0, 1});
        ExpectFollows(whole, *curve, {0, 1});
        EXPECT_TRUE(QvCast<QvgCircle>(whole.Value()));
        EXPECT_NEAR(0, whole->GetInterval().Min(), 1e-9);
        // The circle counts its parameter in degrees from 0, while the angles given to the
        // B-spline are radians that start at 1.
        EXPECT_NEAR(sweep, whole->GetInterval().Max(), 1e-7);

        const QvPtr<QvgCurve> half = Recognise(*curve, {0.5, 1});
        ExpectFollows(half, *curve, {0.5, 1});
        // The pieces of the arc are equal and symmetric, so parameter 0.5 lies at half the angle:
        // 125 of 250 degrees.
        EXPECT_NEAR(sweep / 2, half->GetInterval().Max(), 1e-7);
        // On the 20 degree arc this bit bulges only about 3e-10 from its chord, less than kTol,
        // and still has to become a circle and not a line.
        const QvPtr<QvgCurve> bit = Recognise(*curve, {0.3, 0.3001});
        ExpectFollows(bit, *curve, {0.3, 0.3001});
        EXPECT_TRUE(QvCast<QvgCircle>(bit.Value()));
        // Quadratics with weights count as even.
        EXPECT_EQ(degree == 2, bool(Recognise(*curve, {0, 1}, /*uniformOnly=*/true)));
      }
    }
  }
}

TEST(QvgBSplineCurve, OtherCurvesAreNoLinesAndArcs) {
  Curve ellipse, backAndForth, back;
  ASSERT_EQ(kStatusOk, QvgBSplineCurve::CreateQuadraticCircleSegment({}, 2, 0, 3, 3,
                                                                     QvOut(ellipse)));
  const QvgVector3d flat(1, 0.9, 1);
  ASSERT_EQ(kStatusOk, ellipse->Transform({}, &flat));
  for (Curve* half : {&backAndForth, &back}) {
    ASSERT_EQ(kStatusOk,
              QvgBSplineCurve::CreateQuadraticCircleSegment({}, 2, 0, 3, 3, QvOut(*half)));
  }
  // The second half runs back over the first, so all points lie on one circle, yet no single arc
  // goes there and back.
  ASSERT_EQ(kStatusOk, back->Reverse());
  ASSERT_EQ(kStatusOk, backAndForth->ConcatenateWith(back, nullptr));
  std::vector<QvgVector3d> notched;
  // One pole of 200 is off the line and bends just 3 of the 198 spans, which a sparse sampling
  // would miss.
  for (int i = 0; i < 200; ++i) notched.push_back({double(i), i == 101 ? 0.1 : 0.0, 0});
  // The lines that turn back have all their poles on the x axis. With degree 2, x = 6u - 5u^2
  // climbs to 1.8 at u = 0.6 and ends at 1, so a line between the ends would lack the stretch
  // beyond 1.
  const struct {
    const char* what;
    Curve curve;
  } cases[] = {{"ellipse", ellipse},
               {"an arc and back", backAndForth},
               {"a line and back", Make({{0, 0, 0}, {3, 0, 0}, {1, 0, 0}}, 1)},
               {"a line and back, smoothly", Make({{0, 0, 0}, {3, 0, 0}, {1, 0, 0}}, 2)},
               {"a notch", Make(notched, 2)},
               {"a point", Make({{1, 1, 0}, {1, 1, 0}, {1, 1, 0}}, 2)}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_FALSE(Recognise(*c.curve, c.curve->GetInterval()));
  }
}

TEST(QvgBSplineCurve, RecognisedCurvesKeepTheirDimensionAndDefaultTolerance) {
  Curve curve;
  ASSERT_EQ(kStatusOk, QvgBSplineCurve::CreateLineSegment({-500, 1, 0}, {-400, 7, 0}, 2,
                                                          QvOut(curve)));
  QvPtr<QvgCurve> line;
  // A plain segment has even speed, so it passes even with uniformOnly, and the null tolerance
  // makes the curve use its own default.
  ASSERT_EQ(kStatusOk, curve->CreateAnalytic({0, 1}, /*uniformOnly=*/true, nullptr, QvOut(line)));
  ASSERT_TRUE(line);
  EXPECT_EQ(2u, line->GetDim());
}
