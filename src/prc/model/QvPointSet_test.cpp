/*
 * Checks the conversion of a point set to a point, and the curves and wires made from points,
 * directions and polylines. Each test also covers input that must give nothing: a set of the wrong
 * size, a direction without a usable length, an empty polyline.
 */
#include "prc/model/QvPointSet.h"

#include <gtest/gtest.h>

#include <cmath>

#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgPolyLine.h"
#include "prc/model/QvCoordinateSystem.h"
#include "prc/model/QvCurve.h"
#include "prc/model/QvPolyWire.h"
#include "tessellation/data/Qv3DWireTessData.h"

TEST(QvPointSet, BecomesAPointWhenItHasOne) {
  const QvPtr<QvCoordinateSystem> place = new QvCoordinateSystem;
  QvPointSet set;
  set.SetNameVal(L"tip");
  set.SetCoordinateSystemPointer(place);
  // Starts with a point, to show that the failed conversion clears it.
  QvPtr<QvPoint> point = new QvPoint;
  EXPECT_NE(kStatusOk, QvPointSet::ConvertToQvPoint(set, point));
  EXPECT_FALSE(point);
  set.Points().Add({1, 2, 3});
  ASSERT_EQ(kStatusOk, QvPointSet::ConvertToQvPoint(set, point));
  EXPECT_EQ(3, point->Value()->z);
  EXPECT_STREQ(L"tip", point->NameVal());
  EXPECT_EQ(place, point->CoordinateSystem());
  set.Points().Add({4, 5, 6});
  EXPECT_NE(kStatusOk, QvPointSet::ConvertToQvPoint(set, point));

  const QvPtr<QvPolyWire> wire = QvPolyWire::CreateFrom(set.Points());
  const QvPtr<QvPolyWire> copy = wire->Clone();
  // The copy of a wire shares the tessellation data instead of duplicating them.
  EXPECT_EQ(wire->BaseTessData(), copy->BaseTessData());
  // Two points give six coordinates in a row, so index 3 is the x of the second point.
  ASSERT_EQ(6u, wire->BaseTessData()->Coords().GetSize());
  EXPECT_EQ(4, wire->BaseTessData()->Coords()[3]);
}

TEST(QvDirection, HasALineWhereItIsGivenNoCurve) {
  const QvgVector3d origin(1, 2, 3), direction(0, 0, 2);
  // A zero or an infinite direction defines no line, so the last two have no curve. A missing
  // origin does not prevent one.
  const QvDirection ray(direction, &origin), axis(direction), none(QvgVector3d(0, 0, 0)),
      endless(QvgVector3d(INFINITY, 0, 0));
  QvgVector3d point, way;
  ASSERT_TRUE(QvCast<QvgLine>(ray.GetCurveValue()));
  QvCast<QvgLine>(ray.GetCurveValue())->GetData(point, way);
  EXPECT_EQ(3, point.z);
  EXPECT_TRUE(ray.HasOrigin());
  EXPECT_FALSE(axis.HasOrigin());
  EXPECT_TRUE(axis.GetCurveValue());
  EXPECT_FALSE(none.GetCurveValue());
  EXPECT_FALSE(endless.GetCurveValue());
  const QvPtr<QvgCurve> curve = new QvgPolyLine;
  // A curve that is given is handed back itself, and no line is made.
  EXPECT_EQ(curve, QvDirection(direction, nullptr, curve).GetCurveValue());
}

TEST(QvPolyWire, RunsThroughThePointsOfAPolyline) {
  const QvgVector3d corners[] = {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}};
  const QvgPolyLine line(3, QvTStructArray<QvgVector3d>(3, corners));
  // Parameter 0.5 lies halfway along the first segment, at x = 1. With the corner at (2, 0, 0) and
  // the end at (2, 2, 0) that makes three points, or nine coordinates.
  const QvgInterval end(0.5, 2);
  QvPtr<QvPolyWire> wire;
  ASSERT_EQ(kStatusOk, QvPolyWire::CreateFrom(line, &end, wire));
  ASSERT_EQ(9u, wire->BaseTessData()->Coords().GetSize());
  EXPECT_EQ(1, wire->BaseTessData()->Coords()[0]);
  // The wire from the call before must be gone after this failure.
  EXPECT_NE(kStatusOk, QvPolyWire::CreateFrom(QvgPolyLine(), &end, wire));
  EXPECT_FALSE(wire);
}
