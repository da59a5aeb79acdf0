/*
 * Checks curves that run beside a base against values known from elsewhere: the offset curves of
 * Open CASCADE, circles whose radius follows by hand, and difference quotients where laws change
 * the distance. Beside makes the curve for most cases and Line makes a linear law. Boxes and
 * projections are checked as well, since they depend on the approximation and not only on the
 * exact points. The last case covers refused input and a base that is a single point.
 */
#include "geometry/intersections/QvgSatOffIntCur.h"

#include <gtest/gtest.h>

#include <Geom_Circle.hxx>
#include <Geom_OffsetCurve.hxx>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgEllipse.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgOcc.h"
#include "geometry/laws/QvgLawDoubleBinaryFunction.h"
#include "geometry/laws/QvgLawEvaluator.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/shape/QvgSurface.h"
#include "tests/support/PointOf.h"
#include "tests/support/Random.h"
#include "tests/support/Shapes.h"

namespace {

// EXPECT rather than ASSERT, since ASSERT can't leave a function that returns a value. After a
// failure the pointer comes back null.
QvPtr<QvgSatOffIntCur> Beside(const QvCstPtr<QvgCurve>& base, double distance,
                              const QvgVector3d& normal) {
  QvPtr<QvgSatOffIntCur> curve;
  EXPECT_EQ(kStatusOk, QvgSatOffIntCur::CreateOffsetCurve(base, distance, normal, QvOut(curve)));
  return curve;
}

void ExpectNear(const gp_XYZ& expected, const QvgVector3d& v) {
  // The bound grows with the expected length but never falls below 1e-9: for a length of 7 it is
  // 8e-9.
  EXPECT_LT(v.Distance(QvgFromOcc(expected)),
            1e-9 * (1 + expected.Modulus()));
}

}  // namespace

TEST(QvgSatOffIntCur, AgreesWithTheExactKernel) {
  // Tilted and away from the origin, so that a mixed up axis or a forgotten offset shows.
  const QvgAxis2Placement place({1, -2, 3}, {1, 2, 0.5}, {-1, 1, 2});
  const QvgVector3d normal = place.GetZDirection();
  QvPtr<QvgCircle> circle;
  ASSERT_EQ(kStatusOk, QvgCircle::CreateRad(place, 5, QvOut(circle)));
  QvPtr<QvgCurve> spline;
  for (const CurveKind& kind : EveryCurve()) {
    // The name has to match one in EveryCurve; otherwise `spline` stays null and the lines below
    // have nothing to work with.
    if (kind.name == "QvgBSplineCurveWithWeights") spline = kind.make();
  }
  const auto& exactSpline = QvCast<QvgBSplineCurve>(spline.Value())->GetOccCurve();
  const struct {
    const char* what;
    QvPtr<QvgCurve> ours;
    Handle(Geom_Curve) exact;
  } bases[] = {{"circle", circle, new Geom_Circle(place.Ax2(), 5)},
               {"B-spline", spline, exactSpline.get()}};
  Random random;
  for (const auto& base : bases) {
    // Both sides of the base: the circle of radius 5 gets radii of 7, 3 and 4. None reaches -5,
    // where it would shrink to a point.
    for (const double distance : {2.0, -2.0, -1.0}) {
      SCOPED_TRACE(testing::Message() << base.what << " by " << distance);
      const auto ours = Beside(base.ours, distance, normal);
      // Open CASCADE also offsets towards tangent x normal, so the distance goes in with the same
      // sign and both curves can be compared at equal parameters.
      const Handle(Geom_OffsetCurve) exact =
          new Geom_OffsetCurve(base.exact, distance, gp_Dir(normal.x, normal.y, normal.z));
      for (int i = 0; i < 200; ++i) {
        const double t = ours->GetInterval().ParameterAt(random(0, 1));
        QvgVector3d d[3];
        gp_Pnt p;
        gp_Vec d1, d2;
        ASSERT_EQ(kStatusOk, ours->Evaluate(t, 2, 1e-9, /*onExtension=*/false, d));
        exact->D2(t, p, d1, d2);
        ExpectNear(p.XYZ(), d[0]);
        ExpectNear(d1.XYZ(), d[1]);
        ExpectNear(d2.XYZ(), d[2]);
      }
    }
  }
}

TEST(QvgSatOffIntCur, ACircleStaysOneInDegrees) {
  QvPtr<QvgCircle> circle;
  ASSERT_EQ(kStatusOk, QvgCircle::CreateDeg(QvgAxis2Placement(), 5, QvOut(circle)));
  // The normal of length 3 must not scale the distance. The second curve has an offset curve as
  // its base, with a radius of 5 + 2 - 4 = 3, and so takes the path in EvaluateBase that derives
  // the third derivative by a step.
  const auto wider = Beside(circle, 2, {0, 0, 3}), again = Beside(wider, -4, {0, 0, 1});
  EXPECT_EQ(360, wider->GetInterval().Max());
  const double perDegree = QvgMath::Pi() / 180;
  // At 360, the end of the interval, that step has to go backwards.
  for (const double t : {0.0, 90.0, 200.0, 360.0}) {
    SCOPED_TRACE(t);
    const QvgVector3d out(std::cos(t * perDegree), std::sin(t * perDegree), 0);
    QvgVector3d d[3];
    ASSERT_EQ(kStatusOk, wider->Evaluate(t, 2, 1e-9, false, d));
    EXPECT_LT(d[0].Distance(out * 7), 1e-12);
    ASSERT_EQ(kStatusOk, again->Evaluate(t, 2, 1e-9, false, d));
    EXPECT_LT(d[0].Distance(out * 3), 1e-12);
    // Derived twice by degrees, a radius of 3 gives -3 * (pi / 180)^2, about -0.00091. The bound
    // is wider than for points because a difference quotient is part of the result.
    EXPECT_LT(d[2].Distance(out * -3 * perDegree * perDegree), 1e-8);
  }

  // A quarter turn about the tangent leads below the plane.
  QvPtr<QvgBSplineCurve> approximation;
  // This follows the circle itself and not the curve below it, so the right point can only come
  // from the base.
  ASSERT_EQ(kStatusOk, circle->Approximate(nullptr, 1e-3, QvOut(approximation)));
  const double twist = QvgMath::Pi_2();
  QvPtr<QvgSatOffIntCur> below;
  ASSERT_EQ(kStatusOk,
            QvgSatOffIntCur::Create(nullptr, nullptr, approximation, nullptr, nullptr, 1e-3, 0, {},
                                    circle, 2, &twist, {0, 0, 3}, QvOut(below)));
  QvgVector3d point;
  ASSERT_EQ(kStatusOk, below->EvaluatePoint(90, 1e-9, false, point));
  // At 90 degrees the base is at (0, 5, 0). The cosine of the twist is 0 and its sine 1, so the
  // whole distance of 2 goes along -N.
  EXPECT_LT(point.Distance({0, 5, -2}), 1e-12);
}

// A closed curve can be trimmed to where it was not before.
TEST(QvgSatOffIntCur, IsFoundWhereverItIsTrimmed) {
  QvPtr<QvgEllipse> ellipse;
  ASSERT_EQ(kStatusOk, QvgEllipse::CreateRad(QvgAxis2Placement(), 5, 3, QvOut(ellipse)));
  const auto beside = Beside(ellipse, 1, {0, 0, 1});
  // The ellipse runs from 0 to 2 pi, about 6.28, so the last part crosses its seam.
  for (const QvgInterval& part : {QvgInterval(0, 1), QvgInterval(2, 3), QvgInterval(6, 7)}) {
    SCOPED_TRACE(part.Min());
    ASSERT_EQ(kStatusOk, beside->Trim(part));
    QvgBoundingBox box;
    ASSERT_EQ(kStatusOk, beside->GetAABox(part, box));
    // The whole curve measures 12 by 8, with a diagonal of about 14.4. A box below 7 must
    // therefore belong to the trimmed part.
    EXPECT_LT(box.Diagonal().length(), 7);
    for (const double share : {0.1, 0.5, 0.9}) {
      const QvgVector3d point = PointOf(*beside, part.ParameterAt(share));
      QvTStructArray<QvgProjPtOnCrv> feet;
      EXPECT_TRUE(box.IsPointIn(point, 0, false));
      // The point is on the curve, so its closest foot has to lie at a distance of nearly 0.
      ASSERT_EQ(kStatusOk, beside->ProjectPoint(part, point, /*closestOnly=*/true, nullptr, 1e-9,
                                                /*onExtension=*/false, feet));
      ASSERT_GE(feet.GetSize(), 1u);
      EXPECT_LT(feet[0].distance, 1e-8);
    }
  }
}

// The evaluator of  a + b X.
static QvPtr<QvgLawEvaluator> Line(double a, double b) {
  using Scalar = QvPtr<QvgLawDouble>;
  const Scalar x = new QvgLawDoubleVariable(0.0, "X");
  const Scalar start = new QvgLawDoubleConstant(a), slope = new QvgLawDoubleConstant(b);
  const Scalar rise = new QvgLawDoubleMult(slope, x);
  QvgLawList variables;
  // The list holds the same node that the product uses; that is how the value of s gets into the
  // law.
  variables.Add(x);
  QvPtr<QvgLawEvaluator> evaluator;
  EXPECT_EQ(kStatusOk, QvgLawEvaluator::Create(new QvgLawDoubleAdd(start, rise), variables,
                                               QvOut(evaluator)));
  return evaluator;
}

TEST(QvgSatOffIntCur, FollowsLaws) {
  QvPtr<QvgCircle> circle;
  ASSERT_EQ(kStatusOk, QvgCircle::CreateRad(QvgAxis2Placement(), 5, QvOut(circle)));
  const auto beside = Beside(circle, 2, {0, 0, 1});
  EXPECT_TRUE(beside->SetUseApprox(true));  // of the curve as it was before
  // One law alone is refused and must leave the curve as it was.
  EXPECT_EQ(kStatusNullPointer, beside->SetLaws(Line(2, 0.1), nullptr));
  ASSERT_EQ(kStatusOk, beside->SetLaws(Line(2, 0.1), Line(0, 0.2)));
  QvgBoundingBox box;
  // The box has to fit the new shape, although an approximation of the old one was in use.
  ASSERT_EQ(kStatusOk, beside->GetAABox(beside->GetInterval(), box));
  for (const double t : {0.5, 2.0, 5.5}) {
    SCOPED_TRACE(t);
    // The second difference is divided by h * h, so a much smaller step would drown in rounding;
    // this one leaves errors well below 1e-5.
    const double h = 1e-3;
    QvgVector3d d[3], before, after;
    ASSERT_EQ(kStatusOk, beside->Evaluate(t, 2, 1e-9, false, d));
    ASSERT_EQ(kStatusOk, beside->EvaluatePoint(t - h, 1e-9, false, before));
    ASSERT_EQ(kStatusOk, beside->EvaluatePoint(t + h, 1e-9, false, after));
    const double r = 2 + t / 10, twist = t / 5;
    // At t = 2 the distance is 2.2 and the twist 0.4, so the point is 5 + 2.2 * 0.921 = 7.026 from
    // the axis and 0.857 below the plane.
    EXPECT_NEAR(5 + r * std::cos(twist), std::hypot(d[0].x, d[0].y), 1e-12);
    EXPECT_NEAR(-r * std::sin(twist), d[0].z, 1e-12);
    EXPECT_TRUE(box.IsPointIn(d[0], 0, false));
    EXPECT_LT(d[1].Distance((after - before) / (2 * h)), 1e-5);
    EXPECT_LT(d[2].Distance((after - 2.0 * d[0] + before) / (h * h)), 1e-5);
  }
}

TEST(QvgSatOffIntCur, WhatIsMissingGivesAStatus) {
  QvPtr<QvgBSplineCurve> line, still;
  ASSERT_EQ(kStatusOk, QvgBSplineCurve::CreateLineSegment({0, 0, 0}, {1, 0, 0}, 3, QvOut(line)));
  ASSERT_EQ(kStatusOk, QvgBSplineCurve::CreateDegenerate({1, 2, 0}, 3, QvOut(still)));
  QvgSatOffIntCur* none = nullptr;
  // All three calls write to the same `none`, which must still be null after the last of them.
  const auto create = [&](const QvCstPtr<QvgCurve>& base, double distance, const QvgVector3d& n) {
    return QvgSatOffIntCur::CreateOffsetCurve(base, distance, n, none);
  };
  EXPECT_EQ(kStatusNullPointer, create(nullptr, 1, {0, 0, 1}));
  EXPECT_EQ(kStatusSevere, create(line, 1, {0, 0, 0}));
  EXPECT_EQ(kStatusInvalidInput, create(line, NAN, {0, 0, 1}));
  EXPECT_EQ(nullptr, none);
  QvgVector3d d[11];
  EXPECT_EQ(kStatusNullPointer, QvPtr<QvgCurve>(new QvgSatOffIntCur)->AnalyticEvaluate(
                                    0, 1, false, 1e-9, false, d));
  // Ten is the first order beyond the limit of nine; the array would have room for its 11 vectors.
  EXPECT_EQ(kStatusSevere, Beside(line, 1, {0, 0, 1})->Evaluate(0, 10, 1e-9, false, d));

  // The base has no tangent, so there is no direction to go. With distance 0 the curve is the
  // point itself, its size is 0, and the tolerance falls to the lower limit.
  const auto point = Beside(still, 0, {0, 0, 1});
  QvgBoundingBox box;
  EXPECT_EQ(5e-9, point->GetTolerance());
  EXPECT_EQ(kStatusOk, point->GetAABox({0, 1}, box));
  EXPECT_TRUE(box.IsPointIn({1, 2, 0}, 0, false));
}
