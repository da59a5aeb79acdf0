#include "geometry/analytic/QvgSurfFromCurves.h"

#include <gtest/gtest.h>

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

TEST(QvgSurfFromCurves, AnswersForMissingCurves) {
  const QvPtr<QvgSurfFromCurves> empty = new QvgSurfFromCurves;
  QvPtr<QvgSurfFromCurves> out;
  QvPtr<QvgCurve> iso;
  QvgVector3d point;
  EXPECT_EQ(kStatusNullPointer, QvgSurfFromCurves::Create(nullptr, nullptr, {}, QvOut(out)));
  EXPECT_EQ(kStatusNullPointer, empty->AnalyticEvaluatePoint({}, 1e-9, false, point));
  EXPECT_EQ(kStatusNullPointer, empty->Initialize());
  EXPECT_EQ(kStatusSevere, empty->CreateAnalyticIsoParametricCurve(true, 0, 1e-9, QvOut(iso)));
}
