/*
 * Checks the surface of circles along curves in three ways. Its points and derivatives are
 * compared with a torus of Open CASCADE, its projection is tried on a cone and on a way with very
 * many corners, and its status codes are read for input it refuses. The helpers Circle and Line
 * supply curves whose parameters agree, since the surface asks the point curve and the centre
 * curve for the same v.
 */
#include "geometry/analytic/QvgBlendProeNeu.h"

#include <gtest/gtest.h>

#include <Geom_ToroidalSurface.hxx>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgPolyLine.h"
#include "geometry/core/QvgOcc.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "tests/support/Random.h"

namespace {

QvPtr<QvgCurve> Circle(double radius) {
  QvPtr<QvgCircle> circle;
  EXPECT_EQ(kStatusOk, QvgCircle::CreateRad({}, radius, QvOut(circle)));
  return circle;
}

QvPtr<QvgCurve> Line(const QvgVector3d& start, const QvgVector3d& end) {
  QvPtr<QvgLine> line;
  EXPECT_EQ(kStatusOk, QvgLine::CreateSegment(start, end, 3, QvOut(line)));
  // The two lines of a cone differ in length, so a common range from 0 to 1 is what pairs each
  // centre with the point of its circle.
  EXPECT_EQ(kStatusOk, line->Reparametrize({0, 1}));
  return line;
}

}  // namespace

TEST(QvgBlendProeNeu, TwoCirclesMakeATorus) {
  // On the stack: nobody counts it.
  const QvgBlendProeNeu torus(Circle(13), Circle(10), nullptr);
  const Geom_ToroidalSurface expected(gp_Ax3(), 10, 3);
  Random random;
  for (int i = 0; i < 100; ++i) {
    const QvgVector2d uv(random(0, 6), random(0, 6));
    gp_Pnt p;
    // With P at radius 13 and C at 10, D points outward with length 3 and T x D points down. The
    // surface thus turns against the torus's own angle, and a derivative changes its sign once for
    // each order in u.
    gp_Vec along, about, along2, about2, mixed;  // the angles run as (v, -u)
    expected.D2(uv.y, -uv.x, p, along, about, along2, about2, mixed);
    QvgVector3d d[QvgDerivatives::Count(2, 2)];
    ASSERT_EQ(kStatusOk, torus.Evaluate(uv, 2, 1e-9, false, d));
    const auto at = [&](int i, int j) { return d[QvgDerivatives::Index(i, j, 2)]; };
    EXPECT_LT(at(0, 0).Distance(QvgFromOcc(p)), 1e-10);
    EXPECT_LT(at(1, 0).Distance(-QvgFromOcc(about)), 1e-10);
    EXPECT_LT(at(0, 1).Distance(QvgFromOcc(along)), 1e-10);
    EXPECT_LT(at(2, 0).Distance(QvgFromOcc(about2)), 1e-10);
    EXPECT_LT(at(0, 2).Distance(QvgFromOcc(along2)), 1e-10);
    EXPECT_LT(at(1, 1).Distance(-QvgFromOcc(mixed)), 1e-10);
  }

  QvPtr<QvgCurve> section;
  // The circle at v = 0 has the centre (10, 0, 0) and the radius 3, and lies in the plane y = 0.
  ASSERT_EQ(kStatusOk, torus.CreateIso(0, 1e-6, /*isU=*/false, QvOut(section)));
  for (const double u : {0.1, 2.0, 4.0, 6.0}) {
    QvgVector3d point;
    ASSERT_EQ(kStatusOk, section->EvaluatePoint(u, 1e-9, false, point));
    EXPECT_NEAR(3, point.Distance({10, 0, 0}), 1e-6);
    EXPECT_NEAR(0, point.y, 1e-6);
  }
}

// A cone of 45 degrees about x: the nearest point lies below its own circle.
TEST(QvgBlendProeNeu, FeetStandUprightWhereTheRadiusChanges) {
  const QvgBlendProeNeu cone(Line({0, 0, 0}, {10, 10, 0}), Line({0, 0, 0}, {10, 0, 0}), nullptr);
  QvTStructArray<QvgProjPtOnSurf> feet;
  ASSERT_EQ(kStatusOk, cone.ProjectPoint({5, 6, 0}, true, nullptr, 1e-9, false, feet));
  ASSERT_GT(feet.GetSize(), 0u);
  // The circle at x = 5 is 1 away, but the foot on the line y = x is (5.5, 5.5), and that is
  // sqrt(0.5) away.
  EXPECT_NEAR(std::sqrt(0.5), feet[0].distance, 1e-9);
}

// A hundred bytes of a file make a way with a hundred thousand corners, all equally near.
TEST(QvgBlendProeNeu, FindsEachOfManyFeetOnce) {
  constexpr int kCount = 100001;
  QvTStructArray<QvgVector3d> points, besides;
  for (int i = 0; i < kCount; ++i) {
    points.Add(QvgVector3d(i % 2, 0, 0));
    besides.Add(QvgVector3d(i % 2, 1, 0));
  }
  const QvgBlendProeNeu pipe(new QvgPolyLine(3, besides), new QvgPolyLine(3, points), nullptr);
  QvTStructArray<QvgProjPtOnSurf> feet;
  ASSERT_EQ(kStatusOk, pipe.ProjectPoint({0, 3, 0}, true, nullptr, 1e-9, false, feet));
  ASSERT_GT(feet.GetSize(), 0u);
  // The pipe has the radius 1 and the point is 3 from its axis, which leaves 2.
  EXPECT_NEAR(2, feet[0].distance, 1e-9);
  EXPECT_LE(feet.GetSize(), unsigned{kCount});
}

TEST(QvgBlendProeNeu, AnswersForWhatItCannotDo) {
  const QvPtr<QvgBlendProeNeu> empty = new QvgBlendProeNeu;
  QvPtr<QvgBlendProeNeu> torus = new QvgBlendProeNeu(Circle(13), Circle(10), nullptr);
  QvgVector3d point, d[9];
  QvgOrientedBox box;
  // Starts as true, so that the check at the end shows that the refused call has cleared it.
  bool changed = true;
  EXPECT_EQ(kStatusNullPointer, empty->AnalyticEvaluatePoint({}, 1e-9, false, point));
  EXPECT_EQ(kStatusNullPointer, empty->AnalyticBoundingBox({}, box));
  EXPECT_EQ(kStatusInvalidInput,
            torus->AnalyticEvaluate({}, 1, 2, true, true, false, 1e-9, false, d));
  EXPECT_EQ(kStatusInvalidInput, torus->AnalyticExtendTo({{0, 0}, {361, 1}}, changed));
  EXPECT_FALSE(changed);
}
