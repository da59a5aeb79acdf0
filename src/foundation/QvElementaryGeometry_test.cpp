/*
 * Checks the geometry functions against figures small enough to work out by hand. Results free of
 * rounding are compared exactly, the others within 1e-14 or a few units in the last place. The
 * degenerate inputs, such as points on one line or a singular matrix, are there for their return
 * codes.
 */
#include "foundation/QvElementaryGeometry.h"

#include <gtest/gtest.h>

#include <cmath>

static void ExpectPoint(double x, double y, double z, const double* p) {
  EXPECT_NEAR(x, p[0], 1e-14);
  EXPECT_NEAR(y, p[1], 1e-14);
  EXPECT_NEAR(z, p[2], 1e-14);
}

TEST(QvElementaryGeometry, FindsThePlaneOfAPolygon) {
  double a = 0, b = 0, c = 0, d = 0;
  // The unit square lies in z = 1. The normal has twice its area as length, so c = 2, and d = -2 *
  // 1.
  const double square[] = {0, 0, 1, 1, 0, 1, 1, 1, 1, 0, 1, 1};
  EXPECT_EQ(1, equation_plan(4, square, a, b, c, d));
  EXPECT_EQ(0, a);
  EXPECT_EQ(0, b);
  EXPECT_EQ(2, c);
  EXPECT_EQ(-2, d);
  // Points on one line still answer 1; the sum of squares is 0 only if all four coefficients are.
  const double line[] = {0, 0, 0, 1, 1, 1, 2, 2, 2};
  EXPECT_EQ(1, equation_plan(3, line, a, b, c, d));
  EXPECT_EQ(0, a * a + b * b + c * c + d * d);
  EXPECT_EQ(0, equation_plan(2, line, a, b, c, d));
}

TEST(QvElementaryGeometry, ProjectsAndMeasures) {
  // From (0, 0, 5), five steps of (0, 1, -1) reach z = 0 at y = 5. The foot of the origin on that
  // line lies at 5 / 2 = 2.5 steps.
  const double o[] = {0, 0, 0}, z[] = {0, 0, 2}, up[] = {0, 0, 5}, slope[] = {0, 1, -1};
  const double x[] = {1, 0, 0};
  double out[3] = {};
  EXPECT_EQ(1, projet_pointOnPlanWithDir(o, z, up, slope, out));
  ExpectPoint(0, 5, 0, out);
  EXPECT_EQ(0, projet_pointOnPlanWithDir(o, z, up, x, out));
  EXPECT_EQ(1, projet_pointOnDroite(up, slope, o, out));
  ExpectPoint(0, 2.5, 2.5, out);

  const double left[] = {0, 1}, right[] = {0, -1}, a[] = {0, 0}, b[] = {1, 0};
  EXPECT_EQ(1, distance2d_PointDroite(left, a, b));
  EXPECT_EQ(-1, distance2d_PointDroite(right, a, b));

  // The line `back` runs against the x axis, so its distance comes from the parallel case.
  // `crossing` makes 120 degrees with the axis, which counts as 60.
  const double xAxis[] = {0, 0, 0, 1, 0, 0}, above[] = {0, 0, 3, 0, 1, 0};
  const double back[] = {0, 2, 0, -1, 0, 0};
  const double crossing[] = {0, 0, 0, -0.5, std::sqrt(0.75), 0};
  EXPECT_DOUBLE_EQ(3, distance_droiteDroite(xAxis, above));
  EXPECT_DOUBLE_EQ(2, distance_droiteDroite(xAxis, back));
  EXPECT_NEAR(std::acos(0.5), angle_droiteDroite(xAxis, crossing), 1e-14);
  EXPECT_EQ(0, angle_droiteDroite(xAxis, back));
}

TEST(QvElementaryGeometry, InvertsMatricesWithAPlainLastRow) {
  // Rows are told apart from columns, the last row is (0, 0, 0, w).
  const double m[16] = {1, 2, 3, 4, 0, 5, 6, 7, 1, 0, 2, 9, 0, 0, 0, 2};
  double inverse[16], product[16];
  ASSERT_EQ(0, invert4x4(m, inverse));
  compmatrice(m, inverse, product);
  // The indices 0, 5, 10 and 15 are the diagonal, where the comparison gives 1.
  for (int i = 0; i < 16; ++i) EXPECT_NEAR(i % 5 == 0, product[i], 1e-14);
  // The upper block has the determinant 10 + 12 - 15 = 7, times w = 2.
  EXPECT_DOUBLE_EQ(14, det4x4(m));

  double flat[16] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1};
  EXPECT_EQ(2, invert4x4(flat, inverse));
  // Now both the block and w are bad, and the answer for w wins.
  flat[15] = 0;
  EXPECT_EQ(1, invert4x4(flat, inverse));

  const double turn[3][3] = {{0, -1, 0}, {1, 0, 0}, {0, 0, 1}};
  double back[3][3];
  inverse_isometrie(turn[0], turn[1], turn[2], back[0], back[1], back[2]);
  ExpectPoint(0, 1, 0, back[0]);
  ExpectPoint(-1, 0, 0, back[1]);
  ExpectPoint(0, 0, 1, back[2]);
}
