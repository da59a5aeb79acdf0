/*
 * Follows one ball from empty to grown to scaled, each step starting from the result of the one
 * before.
 */
#include "tessellation/data/QvTessBoundingSphere.h"

#include <gtest/gtest.h>

#include "geometry/core/QvgBoundingBox.h"

TEST(QvTessBoundingSphere, GrowsAndScales) {
  QvTessBoundingSphere ball;
  EXPECT_EQ(kStatusSevere, ball.Initialise(QvgBoundingBox()));
  EXPECT_EQ(kStatusOk, ball.AddBSphere(QvTessBoundingSphere()));
  EXPECT_EQ(-1, ball.GetRadius());

  EXPECT_EQ(kStatusOk, ball.AddBBox(QvgBoundingBox({0, 0, 0}, {2, 4, 4})));
  // The diagonal is the root of 4 + 16 + 16, which is 6, and the radius is half of it.
  EXPECT_EQ(3, ball.GetRadius());
  EXPECT_EQ(1, ball.GetCenterX());

  EXPECT_EQ(kStatusOk, ball.AddBSphere(QvTessBoundingSphere(11, 2, 2, 3)));  // as large, beside it
  EXPECT_FLOAT_EQ(6, ball.GetCenterX());
  // Along x the joined cubes reach from 1 - 1.73 to 11 + 1.73, so half their width is 5 + 1.73.
  EXPECT_GE(ball.GetRadius(), 5 + 3 / 1.7320508f);

  for (const double factor : {0.0, -2.0}) EXPECT_EQ(kStatusSevere, ball.Scale(factor));
  EXPECT_EQ(kStatusOk, ball.Scale(0.5));
  EXPECT_FLOAT_EQ(3, ball.GetCenterX());
}
