/*
 * Checks iso curves of a unit ball against the closed formulas of a circle. The first test covers
 * the derivatives and the interval, on a curve and on its copy. The second shows that projections
 * obey the curve's own tolerance, also after it changes. The third covers a missing surface and a
 * tolerance of 0.
 */
#include "geometry/analytic/QvgAnalyticIsoCurve.h"

#include <gtest/gtest.h>

#include "geometry/analytic/QvgSphere.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "tests/support/FormulaShapes.h"

namespace {

QvCstPtr<QvgSurface> MakeBall(const QvgAxis2Placement& place) {
  QvPtr<QvgSphere> ball;
  EXPECT_EQ(kStatusOk, QvgSphere::CreateRad(place, 1, QvOut(ball)));
  return ball;
}

}  // namespace

TEST(QvgAnalyticIsoCurve, RunsInTheSimpleFrameOfTheSurface) {
  const double quarter = QvgMath::Pi_2();
  // The ball is moved and turned, while the expected points lie about the origin on unturned axes:
  // a transform that got in would show.
  const QvCstPtr<QvgSurface> ball = MakeBall({{7, 8, 9}, {0, 1, 0}, {0, 0, 1}});
  const struct {
    const char* what;
    bool isConstantU;
    double t;
    QvgVector3d point, tangent;
    double min, max;
  } cases[] = {
      {"a meridian", true, 0, {1, 0, 0}, {0, 0, 1}, -quarter, quarter},
      {"the equator", false, quarter, {0, 1, 0}, {-1, 0, 0}, 0, 4 * quarter},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvPtr<QvgCurve> made = new QvgAnalyticIsoCurve(ball, c.isConstantU, 0, 1e-6);
    QvPtr<QvgCurve> copy;
    ASSERT_EQ(kStatusOk, made->Copy(QvOut(copy)));
    for (const QvgCurve* curve : {made.Value(), copy.Value()}) {
      QvgVector3d d[4];
      ASSERT_EQ(kStatusOk, curve->Evaluate(c.t, 3, 0, false, d));
      EXPECT_LT(d[0].Distance(c.point), 1e-15);
      EXPECT_LT(d[1].Distance(c.tangent), 1e-15);
      EXPECT_LT(d[2].Distance(-c.point), 1e-15);  // a circle of radius 1
      EXPECT_LT(d[3].Distance(-c.tangent), 1e-15);
      EXPECT_EQ(kStatusSevere, curve->Evaluate(c.t, 4, 0, false, d));
      EXPECT_NEAR(c.min, curve->GetInterval().Min(), 1e-15);
      EXPECT_NEAR(c.max, curve->GetInterval().Max(), 1e-15);
    }
  }
}

TEST(QvgAnalyticIsoCurve, ProjectionsFollowItsTolerance) {
  const QvPtr<QvgAnalyticIsoCurve> equator =
      new QvgAnalyticIsoCurve(MakeBall({}), /*isConstantU=*/false, 0, 0.1);
  const auto distanceTo = [&](double angle) {
    QvTStructArray<QvgProjPtOnCrv> feet;
    // The point lies 3 from the centre in the plane of the equator, so the true distance is 3 - 1
    // = 2.
    const QvgVector3d point(3 * std::cos(angle), 3 * std::sin(angle), 0);
    EXPECT_EQ(kStatusOk, equator->ProjectPoint(equator->GetInterval(), point, /*closestOnly=*/true,
                                               nullptr, 1e-9, /*onExtension=*/false, feet));
    // NAN stands for anything but exactly one foot. Comparisons with it are false, so the checks
    // below fail.
    return feet.GetSize() == 1 ? feet[0].distance : NAN;
  };
  EXPECT_NEAR(2, distanceTo(0.3), 0.1);
  EXPECT_GT(std::fabs(2 - distanceTo(0.3)), 1e-8);
  // Projections have been made by now, so a spline kept from the tolerance 0.1 would fail the next
  // check.
  equator->SetTolerance(1e-8);
  EXPECT_NEAR(2, distanceTo(0.3), 1e-8);
}

TEST(QvgAnalyticIsoCurve, AnswersForWhatIsMissing) {
  // The default curve also has the tolerance -1, so the expected null pointer status means that
  // the surface is checked first.
  const QvPtr<QvgAnalyticIsoCurve> curves[] = {
      new QvgAnalyticIsoCurve, new QvgAnalyticIsoCurve(MakeBall({}), true, 0, 0)};
  const enum_QvStatus expected[] = {kStatusNullPointer, kStatusSevere};
  for (int i = 0; i < 2; ++i) {
    QvgVector3d point;
    QvTStructArray<QvgProjPtOnCrv> feet;
    QvPtr<QvgBSplineCurve> spline;
    EXPECT_EQ(expected[i], curves[i]->EvaluatePoint(0, 1, false, point));
    EXPECT_EQ(expected[i], curves[i]->Evaluate(0, 1, 1, false, &point));
    EXPECT_EQ(expected[i], curves[i]->ProjectPoint({0, 1}, point, true, nullptr, 1, false, feet));
  }
}
