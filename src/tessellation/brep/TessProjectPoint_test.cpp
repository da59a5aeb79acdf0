#include "tessellation/brep/TessProjectPoint.h"

#include <gtest/gtest.h>

#include "geometry/blends/QvgOffsetSurface.h"
#include "geometry/nurbs/QvgBSplineSurface.h"

// v runs nearly the same way as u: straight back to the border, the place would be half a unit off.
TEST(TessProjectPoint, FindsTheNearestPlaceOnTheBorder) {
  QvTStructArray<QvgVector3d> poles;
  for (const QvgVector3d& pole : {QvgVector3d(0, 0, 0), QvgVector3d(10, 1, 0),
                                  QvgVector3d(10, 0, 0), QvgVector3d(20, 1, 0)}) {
    poles.Add(pole);
  }
  QvTArray<double> knots;
  for (const double knot : {0.0, 0.0, 1.0, 1.0}) knots.Add(knot);
  QvPtr<QvgBSplineSurface> base;
  ASSERT_EQ(kStatusOk, QvgBSplineSurface::Create(poles, nullptr, knots, knots, 1, 1, nullptr,
                                                 nullptr, QvOut(base)));
  QvPtr<QvgOffsetSurface> offset;
  ASSERT_EQ(kStatusOk, QvgOffsetSurface::Create(1.0, QvPtr<const QvgSurface>(base), QvOut(offset)));

  QvTStructArray<QvgVector2d> places;
  ASSERT_EQ(kStatusOk, TessProjectPoint(*offset, {4.5, 0.5, 1}, 1e-3, nullptr,
                                        /*seamCrossing=*/true, places));
  EXPECT_EQ(0.0, places[0].x);
  EXPECT_NEAR(45.5 / 101, places[0].y, 1e-6);
}
