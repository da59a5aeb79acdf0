/*
 * Checks curves on surfaces against OpenCASCADE, closed formulas and dense sampling. Surfaces()
 * and Curves() give matching pairs of shapes with equal parameters, and the broad tests run over
 * their combinations through Draw(). The shared Expect helpers compare boxes, projections and
 * spline conversions with the curve's own evaluation, so they rest on the derivative test, which
 * compares that evaluation with the other kernel. The later tests take up special cases: corners,
 * degrees, endless lines, kinks, tolerances, missing parts and creation from intersection data.
 */
#include "geometry/intersections/QvgSatCrvOnSurf.h"

#include <gtest/gtest.h>

#include <Adaptor3d_CurveOnSurface.hxx>
#include <Geom2dAdaptor_Curve.hxx>
#include <Geom2d_Circle.hxx>
#include <Geom2d_Line.hxx>
#include <GeomAPI.hxx>
#include <GeomAdaptor_Surface.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <gp_Pln.hxx>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgCone.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgOcc.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "tests/support/FormulaShapes.h"
#include "tests/support/PointOf.h"
#include "tests/support/Random.h"
#include "tests/support/Shapes.h"

namespace {

constexpr double kTurn = 2 * QvgMath::Pi();

// A shape, and OpenCASCADE's own with the same parameters.
template <class Shape, class Exact>
struct Pair {
  // Names the shape in the trace, so that a failure inside the nested loops tells which
  // combination it belongs to.
  const char* what;
  QvPtr<Shape> ours;
  Handle(Exact) exact;
};

// All of them reach over [0, 3] x [0, 3].
std::vector<Pair<QvgSurface, Geom_Surface>> Surfaces() {
  // A slanted frame away from the origin, so that swapped axes or a forgotten offset show up. Both
  // kernels get the same one.
  const QvgAxis2Placement place({1, -2, 3}, {1, 2, 0.5}, {-1, 1, 2});
  const gp_Ax3 frame(place.Ax2());
  QvPtr<QvgCylinder> cylinder;
  QvPtr<QvgCone> cone;
  QvPtr<QvgTorus> torus;
  QvgCylinder::CreateRad(place, 4, QvOut(cylinder));
  QvgCone::CreateRad(place, 4, 0.4, /*insideOut=*/false, QvOut(cone));
  QvgTorus::CreateRad(place, 9, 3, QvOut(torus));
  // The exact cone counts along its slope.
  cone->Trim({{0, 0}, {kTurn, 10}});
  // Stretches v from [0, 10] to [0, 10.857], as 10 / cos(0.4) is the slope length that belongs to
  // a height of 10. Without this the cones would agree in shape but not at equal parameters.
  cone->Reparameterize({{0, 0}, {kTurn, 10 / std::cos(0.4)}});
  QvPtr<QvgSurface> spline;
  // Picked by name from the shared list. If the name changes there, `spline` stays null and the
  // cast below has nothing to work on.
  for (const SurfaceKind& kind : EverySurface()) {
    if (kind.name == "QvgBSplineSurfaceWithWeights") spline = kind.make();
  }
  // The exact side is the surface that our own spline holds. This pair therefore tests the
  // composition with the 2D curve, not the spline surface itself.
  const auto& exactSpline = QvCast<QvgBSplineSurface>(spline.Value())->GetOccSurface();
  return {{"cylinder", cylinder, new Geom_CylindricalSurface(frame, 4)},
          {"cone", cone, new Geom_ConicalSurface(frame, 0.4, 4)},
          {"torus", torus, new Geom_ToroidalSurface(frame, 9, 3)},
          {"B-spline", spline, exactSpline.get()}};
}

std::vector<Pair<QvgCurve, Geom2d_Curve>> Curves() {
  // The direction has length 1, as 0.64 + 0.36 = 1. Geom2d_Line normalises its direction, so any
  // other length would make the parameters differ. The line ends at (2.6, 2.1), inside the common
  // domain.
  const QvPtr<QvgCurve> line = new QvgLine({0.2, 0.3, 0}, {0.8, 0.6, 0}, {0, 3}, 2);
  QvPtr<QvgCircle> circle;
  // Reaches from 0.3 to 2.7 in both directions, so it too stays inside [0, 3] x [0, 3].
  QvgCircle::CreateRad({{1.5, 1.5, 0}, {0, 0, 1}, {1, 0, 0}}, 1.2, QvOut(circle));
  circle->ConvertTo2D();
  QvTStructArray<QvgVector3d> poles;
  for (const QvgVector2d& p :
       {QvgVector2d(0.1, 0.2), {1, 2.5}, {1.5, 0.1}, {2.5, 1}, {2.8, 2.9}}) {
    poles.Add({p.x, p.y, 0});
  }
  QvTArray<double> knots;
  QvTArray<unsigned int> mults;
  // Knots 0, 1.5 and 3 with multiplicities 4, 1 and 4 sum to 9, which is what five poles of degree
  // 3 need: 5 + 3 + 1.
  for (int i = 0; i < 3; ++i) {
    knots.Add(i * 1.5);
    mults.Add(i == 1 ? 1 : 4);
  }
  QvPtr<QvgBSplineCurve> spline;
  QvgBSplineCurve::Create(poles, nullptr, knots, mults, 3, 2, nullptr, QvOut(spline));
  return {{"line", line, new Geom2d_Line({0.2, 0.3}, {0.8, 0.6})},
          {"circle", circle, new Geom2d_Circle(gp_Ax2d({1.5, 1.5}, {1, 0}), 1.2)},
          {"B-spline", spline, GeomAPI::To2d(spline->GetOccCurve(), gp_Pln())}};
}

// By default the tolerance is 0, so that Initialize derives one from the size of the surface about
// the curve.
QvPtr<QvgSatCrvOnSurf> Draw(const QvCstPtr<QvgSurface>& surface, const QvCstPtr<QvgCurve>& curve,
                            double tolerance = 0) {
  QvPtr<QvgSatCrvOnSurf> drawn;
  // EXPECT rather than ASSERT, since a fatal assertion cannot stand in a function that returns a
  // value. After a failure the caller gets null.
  EXPECT_EQ(kStatusOk, QvgSatCrvOnSurf::CreateSimple(surface, curve, QvOut(drawn), &tolerance));
  return drawn;
}

void ExpectNear(const gp_XYZ& expected, const QvgVector3d& v, const char* what) {
  // The bound is relative to the expected vector. A vector of length zero could never pass, as the
  // comparison is strict.
  EXPECT_LT(v.Distance(QvgFromOcc(expected)), 1e-9 * expected.Modulus())
      << what;
}

void ExpectBoxAndProjections(const QvgCurve& curve) {
  Random random;
  const QvgInterval range = curve.GetInterval();
  QvgBoundingBox box;
  ASSERT_EQ(kStatusOk, curve.GetAABox(range, box));
  for (int i = 0; i < 50; ++i) {
    // Keeps off the ends, where a point moved aside could have its nearest place beyond the range.
    const double t = range.ParameterAt(random(0.01, 0.99));
    SCOPED_TRACE(t);
    QvgVector3d at[2];
    ASSERT_EQ(kStatusOk, curve.Evaluate(t, 1, 1e-9, /*onExtension=*/false, at));
    EXPECT_TRUE(box.IsPointIn(at[0], 1e-9, false));
    // The product with the tangent is square to the curve. A point moved 0.01 that way has its
    // foot where it started, so both the place and the distance of the projection are known
    // beforehand.
    QvgVector3d aside = at[1] * random.Vector();
    aside.normalize();
    QvTStructArray<QvgProjPtOnCrv> found;
    ASSERT_EQ(kStatusOk, curve.ProjectPoint(range, at[0] + aside * 0.01, /*closestOnly=*/true,
                                            nullptr, 1e-8, /*onExtension=*/false, found));
    ASSERT_GT(found.GetSize(), 0u);
    EXPECT_LT(at[0].Distance(PointOf(curve, found[0].parameter)), 2e-8);
    EXPECT_NEAR(0.01, found[0].distance, 1e-8);
  }
}

void ExpectSplinesWithinTolerance(const QvgCurve& curve) {
  constexpr int kSamples = 10000;
  // Curves drawn with 1e-3 can answer 1e-2 from the approximation they hold. For 1e-4 and 1e-6
  // that one is too coarse, and the conversion has to go back to the exact curve.
  for (const double tolerance : {1e-2, 1e-4, 1e-6}) {
    SCOPED_TRACE(tolerance);
    QvgApproxParameters settings;
    settings.Tolerance = tolerance;
    double error = 0;
    QvPtr<QvgBSplineCurve> spline;
    ASSERT_EQ(kStatusOk, curve.MakeQvNurb(nullptr, settings, error, QvOut(spline)));
    double farthest = 0;
    // Both ends are included, which makes 10001 points. Comparing at equal t tests the parameter
    // as well as the shape, so a spline on the right path but at another speed fails.
    for (int i = 0; i <= kSamples; ++i) {
      const double t = curve.GetInterval().ParameterAt(double(i) / kSamples);
      farthest = std::max(farthest, PointOf(curve, t).Distance(PointOf(*spline, t)));
    }
    EXPECT_LE(farthest, tolerance);
  }
}

}  // namespace

TEST(QvgSatCrvOnSurf, DerivativesAgreeWithTheExactKernel) {
  Random random;
  for (const auto& surface : Surfaces()) {
    for (const auto& curve : Curves()) {
      SCOPED_TRACE(testing::Message() << curve.what << " on a " << surface.what);
      const auto drawn = Draw(surface.ours, curve.ours);
      const QvgInterval range = drawn->GetInterval();
      // Limits the 2D curve to our range, because the line of the other kernel is endless by
      // itself.
      const Adaptor3d_CurveOnSurface exact(
          new Geom2dAdaptor_Curve(curve.exact, range.Min(), range.Max()),
          new GeomAdaptor_Surface(surface.exact));
      for (int i = 0; i < 1000; ++i) {
        const double t = range.ParameterAt(random(0, 1));
        QvgVector3d d[3];
        gp_Pnt p;
        gp_Vec d1, d2;
        // Order 2 is the highest that is computed from the surface. The third comes from the
        // approximation and could not meet this bound.
        ASSERT_EQ(kStatusOk, drawn->Evaluate(t, 2, 1e-9, /*onExtension=*/false, d));
        exact.D2(t, p, d1, d2);
        ExpectNear(p.XYZ(), d[0], "point");
        ExpectNear(d1.XYZ(), d[1], "first");
        ExpectNear(d2.XYZ(), d[2], "second");
      }
    }
  }
}

// The approximation knows neither the placement nor t.
TEST(QvgSatCrvOnSurf, IsBoxedFoundAndConvertedWhereverItIsPlaced) {
  // Doubles lengths and mirrors one axis, so that distances found on the approximation differ from
  // those in the model by a factor of 2.
  const QvgVector3d scale(2, 2, -2);
  const QvgTransform placed({{5, 1, 2}, {0, 1, 1}, {1, 0, 0}}, &scale);
  for (const auto& surface : Surfaces()) {
    for (const auto& curve : Curves()) {
      SCOPED_TRACE(testing::Message() << curve.what << " on a " << surface.what);
      const auto drawn = Draw(surface.ours, curve.ours, 1e-3);
      ExpectBoxAndProjections(*drawn);
      ExpectSplinesWithinTolerance(*drawn);

      SCOPED_TRACE("placed, with s = 3 - 2 t");
      const auto moved = Draw(surface.ours, curve.ours, 1e-3);
      const QvgInterval s = moved->GetInterval();
      // Solving s = 3 - 2 t gives t = (3 - s) / 2, and the greatest s belongs to the smallest t.
      // For the line, s in [0, 3] becomes t in [0, 1.5], run through backwards.
      moved->SetParam(QvgParam1d({(3 - s.Max()) / 2, (3 - s.Min()) / 2}, -2, 3));
      moved->SetTransform(placed);
      ExpectBoxAndProjections(*moved);
      ExpectSplinesWithinTolerance(*moved);
    }
  }
}

// No way to a corner stands upright on the curve.
TEST(QvgSatCrvOnSurf, ItsNearestPointMayBeACorner) {
  QvTStructArray<QvgVector3d> poles;
  QvTArray<double> knots;
  QvTArray<unsigned int> mults;
  for (int i = 0; i < 6; ++i) {
    poles.Add({0.4 * i, i % 2 ? 1.3 : 0.2, 0});
    knots.Add(0.7 * i);
    // Multiplicities 2, 1, 1, 1, 1, 2 sum to 8, as six poles of degree 1 need. The four inner
    // knots are the corners, and y jumps between 0.2 and 1.3 from one to the next.
    mults.Add(i % 5 ? 1 : 2);
  }
  QvPtr<QvgBSplineCurve> zigzag;
  ASSERT_EQ(kStatusOk,
            QvgBSplineCurve::Create(poles, nullptr, knots, mults, 1, 2, nullptr, QvOut(zigzag)));
  const QvgTransform placed({{5, 1, 2}, {0, 1, 1}, {1, 0, 0}});
  Random random;
  for (const auto& surface : Surfaces()) {
    for (const bool isPlaced : {false, true}) {
      SCOPED_TRACE(testing::Message() << surface.what << (isPlaced ? ", placed" : ""));
      const auto drawn = Draw(surface.ours, zigzag, 1e-3);
      if (isPlaced) drawn->SetTransform(placed);
      const QvgInterval range = drawn->GetInterval();
      for (int i = 0; i < 100; ++i) {
        const QvgVector3d point =
            PointOf(*drawn, range.ParameterAt(random(0, 1))) + random.Vector();
        // Sampling gives the reference without any search. It can overstate the true distance but
        // not fall below it, apart from rounding.
        double nearest = HUGE_VAL;
        for (int k = 0; k <= 1000; ++k) {
          const QvgVector3d at = PointOf(*drawn, range.ParameterAt(k / 1000.0));
          nearest = std::min(nearest, at.Distance(point));
        }
        QvTStructArray<QvgProjPtOnCrv> found;
        ASSERT_EQ(kStatusOk, drawn->ProjectPoint(range, point, /*closestOnly=*/true, nullptr, 1e-6,
                                                 /*onExtension=*/false, found));
        ASSERT_GT(found.GetSize(), 0u) << i;
        // The margin covers the gaps between the samples as well as the tolerance of 1e-3 with
        // which the curve was drawn.
        EXPECT_NEAR(nearest, found[0].distance, 3e-3) << i;
      }
    }
  }
}

TEST(QvgSatCrvOnSurf, ASlantedLineOnACylinderInDegreesIsAHelix) {
  QvPtr<QvgCylinder> cylinder;
  ASSERT_EQ(kStatusOk, QvgCylinder::Create(QvgAxis2Placement(), 2, QvOut(cylinder)));
  // Each unit of t turns by 90 degrees and climbs by 0.5, so t = 3 is reached at 270 degrees and
  // height 2.5.
  const QvPtr<QvgCurve> line = new QvgLine({0, 1, 0}, {90, 0.5, 0}, {0, 3}, 2);
  const auto helix = Draw(cylinder, line, 1e-6);
  for (double t = 0; t <= 3; t += 0.25) {
    // The same angle in radians, for the formulas: t = 1 gives a quarter turn. `perT` is its rate,
    // which enters the third derivative to the third power.
    const double a = t * kTurn / 4, perT = kTurn / 4;
    QvgVector3d d[4];
    ASSERT_EQ(kStatusOk, helix->Evaluate(t, 3, 1e-9, /*onExtension=*/false, d));
    EXPECT_LT(d[0].Distance({2 * std::cos(a), 2 * std::sin(a), 1 + 0.5 * t}), 1e-12);
    // Differentiating (2 cos a, 2 sin a) three times gives 2 perT^3 (sin a, -cos a), of length
    // 7.75. The straight climb adds nothing.
    const QvgVector3d third = QvgVector3d(std::sin(a), -std::cos(a), 0) * 2 * std::pow(perT, 3);
    EXPECT_LT(d[3].Distance(third), 0.1 * third.length());  // from the approximation
  }

  // The surface itself gives a part of it as a B-spline.
  QvPtr<QvgCurve> part;
  // Takes the same t as the helix, so the two can be compared point by point. The range asked for
  // must also come back exactly, not just nearly.
  ASSERT_EQ(kStatusOk, cylinder->CurveOnSurf(*line, {1, 2}, 1e-5, QvOut(part)));
  EXPECT_EQ(1, part->GetInterval().Min());
  EXPECT_EQ(2, part->GetInterval().Max());
  for (double t = 1; t <= 2; t += 0.01) {
    EXPECT_LT(PointOf(*part, t).Distance(PointOf(*helix, t)), 1e-5);
  }
}

TEST(QvgSatCrvOnSurf, EndlessLinesAreCutToTheDomain) {
  QvPtr<QvgPlane> plane;
  ASSERT_EQ(kStatusOk, QvgPlane::Create(QvgAxis2Placement(), QvOut(plane)));
  // Leaves u in [-2, 7] and v in [1, 6].
  plane->Trim({{-2, 1}, {7, 6}});
  const double endless = QvgMath::Infinite();
  // The diagonal line (t, t) enters through v = 1 and leaves through v = 6, before u reaches 7,
  // hence [1, 6]. The last line runs at v = 9, misses the domain and must stay endless.
  const struct {
    const char* what;
    QvgVector3d origin, direction;
    QvgInterval expected;
  } cases[] = {
      {"across", {0, 2, 0}, {1, 0, 0}, {-2, 7}},
      {"slowly, from outside", {20, 2, 0}, {-0.001, 0, 0}, {13000, 22000}},
      {"over a corner", {0, 0, 0}, {1, 1, 0}, {1, 6}},
      {"past it", {0, 9, 0}, {1, 0, 0}, {-endless, endless}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvPtr<QvgCurve> line = new QvgLine(c.origin, c.direction, 2);
    const QvgInterval cut = Draw(plane, line)->GetInterval();
    EXPECT_NEAR(c.expected.Min(), cut.Min(), 1e-7);
    EXPECT_NEAR(c.expected.Max(), cut.Max(), 1e-7);
    EXPECT_EQ(endless, line->GetInterval().Max());  // others may hold it
  }
}

TEST(QvgSatCrvOnSurf, TellsWhereItPassesTheKinksOfItsSurface) {
  QvTArray<double> knots, breaks;
  QvTArray<unsigned int> mults;
  for (const double knot : {0.0, 1.0, 2.0, 3.0}) knots.Add(knot);
  // At degree 2 the single knot at 1 keeps the tangent plane smooth and breaks the second
  // derivative, while the double knot at 2 allows a kink. The multiplicities sum to 9, which calls
  // for six poles each way.
  for (const unsigned int mult : {3u, 1u, 2u, 3u}) mults.Add(mult);
  QvTStructArray<QvgVector3d> poles;
  for (int i = 0; i < 36; ++i) poles.Add({i / 6 * 0.6, i % 6 * 0.6, 0});
  QvPtr<QvgBSplineSurface> sheet;
  ASSERT_EQ(kStatusOk, QvgBSplineSurface::Create(poles, nullptr, knots, knots, mults, mults, 2, 2,
                                                 nullptr, nullptr, QvOut(sheet)));
  // Runs along u with s = u and stays at v = 0.5, between the knots of the other direction, so
  // that v adds no breaks.
  const auto drawn = Draw(sheet, new QvgLine({0, 0.5, 0}, {1, 0, 0}, {0, 3}, 2));
  // Up to 3 there are breaks at 1 and 2, and the one at 2 is a kink. Up to 2 that kink falls on
  // the end of the interval and no longer counts.
  for (const auto& [end, kinksOnly, count] :
       {std::tuple(3, false, 2u), {3, true, 1u}, {2, false, 1u}, {2, true, 0u}}) {
    ASSERT_EQ(kStatusOk, drawn->GetBreaks({0, double(end)}, kinksOnly, breaks));
    EXPECT_EQ(count, breaks.GetSize()) << end << ' ' << kinksOnly;
  }
}

TEST(QvgSatCrvOnSurf, UnusableTolerancesAreDerived) {
  QvPtr<QvgCylinder> cylinder;
  ASSERT_EQ(kStatusOk, QvgCylinder::Create(QvgAxis2Placement(), 4, QvOut(cylinder)));
  const QvPtr<QvgCurve> quarter = new QvgLine({0, 1, 0}, {1, 0, 0}, {0, 90}, 2),
                        overSeam = new QvgLine({0, 1, 0}, {1, 0, 0}, {350, 370}, 2);
  // The box about a quarter of radius 4 is 4 by 4, and about a full turn 8 by 8. A thousandth of
  // the diagonals gives 0.00566 and 0.01131.
  const double ofQuarter = 0.004 * std::sqrt(2), ofTurn = 0.008 * std::sqrt(2);
  const struct {
    QvPtr<QvgCurve> curve;
    double given, expected;
  } cases[] = {
      {quarter, 0, ofQuarter},        {quarter, -1, ofQuarter}, {quarter, NAN, ofQuarter},
      {quarter, HUGE_VAL, ofQuarter}, {quarter, 0.1, 0.1},      {quarter, 1e-300, 5e-9},
      {overSeam, 0, ofTurn},
  };
  // A usable 0.1 is kept as given. The tiny 1e-300 is positive and finite, so it is not derived
  // but raised to the least tolerance.
  for (const auto& c : cases) {
    EXPECT_NEAR(c.expected, Draw(cylinder, c.curve, c.given)->GetTolerance(), 1e-9) << c.given;
  }

  // The surface of a thread has several turns, and so has a line on it.
  QvgParam2d turns(QvgParam1d({0, 1080}, 1, 0), QvgParam1d({-5, 5}, 1, 0));
  ASSERT_EQ(kStatusOk, turns.ReconstructFromType(kTypeAngleDegParam1d, 0, kTypeParam1d, 0));
  cylinder->SetParam(turns);
  const QvPtr<QvgCurve> threeTurns = new QvgLine({0, 1, 0}, {1, 0, 0}, {0, 1080}, 2);
  // Three turns lie in the same box as one, so the tolerance does not grow with the length of the
  // parameter range.
  EXPECT_NEAR(ofTurn, Draw(cylinder, threeTurns, 0)->GetTolerance(), 1e-9);
}

TEST(QvgSatCrvOnSurf, WhatIsMissingCostsItselfAlone) {
  QvPtr<QvgPlane> plane;
  ASSERT_EQ(kStatusOk, QvgPlane::Create(QvgAxis2Placement(), QvOut(plane)));
  const QvPtr<QvgCurve> line = new QvgLine({0, 1, 0}, {1, 0, 0}, {0, 3}, 2);
  QvPtr<QvgSatCrvOnSurf> none;
  EXPECT_EQ(kStatusNullPointer, QvgSatCrvOnSurf::CreateSimple(nullptr, line, QvOut(none)));
  EXPECT_EQ(kStatusNullPointer, QvgSatCrvOnSurf::CreateSimple(plane, nullptr, QvOut(none)));

  QvgBoundingBox box;
  QvgVector3d d[4];
  QvTStructArray<QvgProjPtOnCrv> found;
  // Built without surface or 2D curve. Each call has to answer with a failure rather than follow a
  // null pointer.
  const QvPtr<QvgSatCrvOnSurf> empty = new QvgSatCrvOnSurf;
  EXPECT_EQ(kStatusNullPointer, empty->Initialize(0.1, true));
  EXPECT_EQ(kStatusNullPointer, empty->Evaluate(0, 1, 1e-9, false, d));
  EXPECT_NE(kStatusOk, empty->GetAABox({0, 1}, box));

  // A curve that stays in one point is one.
  QvPtr<QvgBSplineCurve> still;
  ASSERT_EQ(kStatusOk, QvgBSplineCurve::CreateDegenerate({1, 2, 0}, 2, QvOut(still)));
  const auto point = Draw(plane, still);
  EXPECT_EQ(QvgVector3d(1, 2, 0), PointOf(*point, 0.5));
  EXPECT_EQ(kStatusOk, point->GetAABox({0, 1}, box));
  EXPECT_TRUE(box.IsPointIn({1, 2, 0}, 0, false));

  // A surface that ends in the middle of the curve.
  class Torn : public QvgPlane {
   public:
    using QvgPlane::QvgPlane;
    using QvgPlane::AnalyticEvaluate;
    // Fails for u > 2. The line drawn on it has u = s, so the curve can be evaluated up to s = 2
    // and not beyond.
    enum_QvStatus AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool uSide,
                                   bool vSide, bool third, double tol, bool onExtension,
                                   QvgVector3d* out) const override {
      if (auv.x > 2) return kStatusSevere;
      return QvgPlane::AnalyticEvaluate(auv, uOrder, vOrder, uSide, vSide, third, tol, onExtension,
                                        out);
    }
  };
  const auto torn = Draw(new Torn({0, 0, 0}, {1, 0, 0}, {0, 1, 0}), line);
  EXPECT_EQ(QvgVector3d(1, 1, 0), PointOf(*torn, 1));
  EXPECT_EQ(kStatusSevere, torn->Evaluate(2.5, 1, 1e-9, false, d));
  // The point at s = 1 is fine, but a third derivative needs the approximation of the whole curve,
  // which cannot be made past the tear. The first derivative must have been written nevertheless.
  EXPECT_EQ(kStatusSevere, torn->Evaluate(1, 3, 1e-9, false, d));
  EXPECT_EQ(QvgVector3d(1, 0, 0), d[1]);
  EXPECT_NE(kStatusOk, torn->GetAABox({0, 3}, box));
  // The status is left open here. What counts is that no foot is invented when there is no
  // approximation to start from.
  torn->ProjectPoint({0, 3}, {1, 1, 1}, true, nullptr, 1e-9, false, found);
  EXPECT_EQ(0u, found.GetSize());
}

TEST(QvgSatIntCur, IsDrawnThroughTheParametersGiven) {
  QvPtr<QvgCylinder> cylinder;
  QvPtr<QvgCone> cone;
  QvPtr<QvgBSplineCurve> arc;
  ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad(QvgAxis2Placement(), 4, QvOut(cylinder)));
  ASSERT_EQ(kStatusOk, QvgCone::CreateRad(QvgAxis2Placement(), 4, 0.4, false, QvOut(cone)));
  // Serves as p-curve and as 2D curve: from u = 0 to 1 at v = 0, an arc of one radian on the
  // cylinder.
  ASSERT_EQ(kStatusOk, QvgBSplineCurve::CreateLineSegment({0, 0, 0}, {1, 0, 0}, 2, QvOut(arc)));
  QvTArray<double> one, two;
  one.Add(0);
  two.Add(0);
  two.Add(1);
  QvPtr<QvgSatCrvOnSurf> curve;
  const auto create = [&](const QvCstPtr<QvgSurface>& surface, const QvCstPtr<QvgBSplineCurve>& uv,
                          const QvCstPtr<QvgCurve>& curve2d, const QvTArray<double>& parameters) {
    return QvgSatCrvOnSurf::Create(surface, cone, nullptr, uv, nullptr, curve2d, 1e-3, 0,
                                   parameters, /*onFirstSurface=*/true, QvOut(curve));
  };
  // In turn: no surface that counts, nothing to draw with, a list of one parameter that Init
  // refuses although there is a 2D curve, and no p-curve for the surface that counts.
  EXPECT_EQ(kStatusSevere, create(nullptr, arc, arc, two));
  EXPECT_EQ(kStatusSevere, create(cylinder, arc, nullptr, one));
  EXPECT_EQ(kStatusSevere, create(cylinder, arc, arc, one));
  EXPECT_EQ(kStatusNullPointer, create(cylinder, nullptr, arc, two));

  ASSERT_EQ(kStatusOk, create(cylinder, arc, nullptr, two));
  EXPECT_TRUE(curve->IsSurfaceAnalytic(0));
  EXPECT_FALSE(curve->IsSurfaceAnalytic(1));
  QvTStructArray<QvgVector3d> poles;
  ASSERT_EQ(kStatusOk, curve->GetCurve()->GetCtrlPt(poles));
  ASSERT_EQ(4u, poles.GetSize());
  // Two parameters give one cubic piece with four poles. The arc's ends are 2 * 4 * sin(0.5) =
  // 3.835 apart, and the second pole lies a third of that, 1.278, along the tangent at (4, 0, 0).
  const double chord = 8 * std::sin(0.5);
  EXPECT_LT(poles[1].Distance({4, chord / 3, 0}), 1e-12);
  EXPECT_TRUE(curve->SetUseApprox(true));
  // Exact equality is right here, since with the approximation in use both sides evaluate the same
  // spline.
  EXPECT_EQ(PointOf(*curve->GetCurve(), 0.3), PointOf(*curve, 0.3));
}
