// What every curve promises is tested in tests/support/Shapes_test.cpp, which has a row for this.
#include "geometry/analytic/QvgTransfoCurve.h"

#include <gtest/gtest.h>

#include "geometry/analytic/QvgLine.h"

TEST(QvgTransfoCurve, TellsWhatItIsMadeOf) {
  const QvPtr<const QvgCurve> line = new QvgLine({1, 2, 3}, {1, 0, 0}, {0, 1}, 3);
  const double matrix[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, way[3] = {0, 0, 5};
  QvPtr<QvgTransfoCurve> curve;
  ASSERT_EQ(kStatusOk,
            QvgTransfoCurve::Create(line, new QvgLinearTransfo3d(matrix, way), QvOut(curve)));
  const QvgTransfoCurve copy = *curve;
  QvgMathFunction3d* maps[2] = {};
  for (const int i : {0, 1}) {
    QvPtr<const QvgCurve> base;
    ASSERT_EQ(kStatusOk, (i == 0 ? *curve : copy).GetData(base, maps[i]));
    EXPECT_EQ(line.Value(), base.Value());
    QvgVector3d point;
    EXPECT_EQ(kStatusOk, maps[i]->EvaluatePoint({1, 2, 3}, point));
    EXPECT_EQ(QvgVector3d(1, 2, 8), point);
  }
  EXPECT_NE(maps[0], maps[1]);  // each owns its map
}
