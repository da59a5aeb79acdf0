/*
 * Tries sums of curves in three situations: curves with so many points that an exact spline of the
 * sum is out of reach, searches that start in a spline through a given grid, and a surface without
 * curves.
 */
#include "geometry/analytic/QvgSurfFromCurves.h"

#include <gtest/gtest.h>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgPolyLine.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "tests/support/Random.h"

// The exact sum of two such curves would have 10^8 control points.
TEST(QvgSurfFromCurves, CurvesOfManyPointsEndInTime) {
  Random random;
  QvPtr<QvgCurve> curves[2];
  for (int i = 0; i < 2; ++i) {
    QvTStructArray<QvgVector3d> points;
    for (int k = 0; k < 10000; ++k) {
      // Neighbours are 1 apart and move by at most 0.2 each, so they keep their order and a
      // distance of at least 0.6.
      points.Add(QvgVector3d(i == 0 ? k : 0, i == 1 ? k : 0, 0) + random.Vector(-0.2, 0.2));
    }
    curves[i] = new QvgPolyLine(3, points);
  }
  QvPtr<QvgSurfFromCurves> surface;
  ASSERT_EQ(kStatusOk, QvgSurfFromCurves::Create(curves[0], curves[1], {}, QvOut(surface)));
  QvgVector3d point;
  ASSERT_EQ(kStatusOk, surface->EvaluatePoint({5000.5, 2000.25}, point));
  QvTStructArray<QvgProjPtOnSurf> feet;
  EXPECT_EQ(kStatusOk, surface->ProjectPoint(point, true, nullptr, 1e-9, false, feet));
}

// Its spline may also run through given points, and an endless direction need none at its ends.
TEST(QvgSurfFromCurves, SearchesStartInAGivenGrid) {
  QvPtr<QvgCircle> circle;
  QvPtr<QvgLine> line;
  ASSERT_EQ(kStatusOk, QvgCircle::CreateRad({}, 5, QvOut(circle)));
  ASSERT_EQ(kStatusOk, QvgLine::CreateSegment({0, 0, 0}, {0, 1, 3}, 3, QvOut(line)));
  const QvgInterval along = line->GetInterval();
  QvTArray<double> u, v;
  // Nine values with both ends of the turn included, also for the periodic grid.
  for (int i = 0; i <= 8; ++i) u.Add(i * QvgMath::Pi2() / 8);
  for (int i = 0; i <= 2; ++i) v.Add(along.ParameterAt(i / 2.0));
  for (const bool isPeriodic : {false, true}) {
    QvPtr<QvgSurfFromCurves> surface;
    ASSERT_EQ(kStatusOk,
              QvgSurfFromCurves::Create(QvPtr<QvgCurve>(circle), QvPtr<QvgCurve>(line), {}, u, v,
                                        1e-9, nullptr, isPeriodic, false, QvOut(surface)));
    QvTStructArray<QvgProjPtOnSurf> feet;
    ASSERT_EQ(kStatusOk, surface->ProjectPoint({0, 8, 1.5}, true, nullptr, 1e-9, false, feet));
    ASSERT_EQ(1u, feet.GetSize());
    // Surface and point are both symmetric about the plane x = 0, so the foot is at the top of the
    // circle, a quarter turn on.
    EXPECT_NEAR(QvgMath::Pi_2(), feet[0].uv.x, 1e-9);
  }
}

TEST(QvgSurfFromCurves, AnswersForMissingCurves) {
  const QvPtr<QvgSurfFromCurves> empty = new QvgSurfFromCurves;
  QvPtr<QvgSurfFromCurves> out;
  QvPtr<QvgCurve> iso;
  QvgVector3d point;
  EXPECT_EQ(kStatusNullPointer, QvgSurfFromCurves::Create(nullptr, nullptr, {}, QvOut(out)));
  EXPECT_EQ(kStatusNullPointer, empty->AnalyticEvaluatePoint({}, 1e-9, false, point));
  EXPECT_EQ(kStatusNullPointer, empty->Initialize());
  // Unlike the other operations, this one reports missing curves as kStatusSevere.
  EXPECT_EQ(kStatusSevere, empty->CreateAnalyticIsoParametricCurve(true, 0, 1e-9, QvOut(iso)));
}
