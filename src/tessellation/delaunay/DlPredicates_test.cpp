/*
 * Holds the signs of stCounterClockwise and stInCircle against the same determinants worked out in
 * GMP fractions. Each test builds random points almost on one line or circle, shifts one
 * coordinate by a bit at most, and compares signs only. Exact zeros are counted too, so a run that
 * hardly meets any fails.
 */
#include "tessellation/delaunay/DlPredicates.h"

#include <gmpxx.h>
#include <gtest/gtest.h>

#include "tests/support/Random.h"

namespace {

int Sign(double value) { return value > 0.0 ? 1 : value < 0.0 ? -1 : 0; }

// The determinants in exact fractions.
int TrueTurn(QvgVector2d a, QvgVector2d b, QvgVector2d c) {
  // With c as fractions the differences are exact; plain doubles would round them before GMP saw
  // them.
  const mpq_class cx = c.x, cy = c.y;
  return sgn(mpq_class((a.x - cx) * (b.y - cy) - (a.y - cy) * (b.x - cx)));
}

int TrueSideOfCircle(const QvgVector2d (&p)[4]) {
  mpq_class x[3], y[3], sum;
  for (int i = 0; i < 3; ++i) {
    x[i] = mpq_class(p[i].x) - p[3].x;
    y[i] = mpq_class(p[i].y) - p[3].y;
  }
  for (int i = 0; i < 3; ++i) {
    const int q = (i + 1) % 3, r = (i + 2) % 3;
    // Cyclic indices carry the cofactor signs: i = 1 gives q = 2, r = 0, and no term needs a
    // minus.
    sum += (x[i] * x[i] + y[i] * y[i]) * (x[q] * y[r] - x[r] * y[q]);
  }
  return sgn(sum);
}

// Up or down by one bit, or not at all.
double Nudged(double value, int way) {
  // The double next to 0 is about 5e-324, whose products underflow, so values near 0 stay.
  return way == 0 || std::fabs(value) < 1e-12 ? value : std::nextafter(value, way * 1e300);
}

}  // namespace

TEST(DlPredicates, TurnHasTheRightSignForNearlyCollinearPoints) {
  Random random;
  int wrong = 0, collinear = 0;
  for (int i = 0; i < 20000; ++i) {
    const bool onGrid = i % 2 == 0;
    QvgVector2d a(random(), random()), b(random(), random());
    double t = random();
    if (onGrid) {  // exactly collinear, but for the rounding of tenths
      a = {random.Whole(-50, 50) * 0.1, random.Whole(-50, 50) * 0.1};
      b = {random.Whole(-50, 50) * 0.1, random.Whole(-50, 50) * 0.1};
      t = random.Whole(-4, 4) * 0.5;
    }
    // A power of two alters only exponents, so the points keep their shape exactly.
    const double size = std::ldexp(1.0, random.Whole(-40, 40));
    QvgVector2d c = a + (b - a) * t;
    c.x = Nudged(c.x, random.Whole(-1, 1));
    const int expected = TrueTurn(a * size, b * size, c * size);
    collinear += expected == 0;
    wrong += expected != Sign(stCounterClockwise(a * size, b * size, c * size));
  }
  EXPECT_EQ(0, wrong);
  EXPECT_GT(collinear, 100);
}

TEST(DlPredicates, CircleHasTheRightSignForNearlyCocircularPoints) {
  Random random;
  int wrong = 0, cocircular = 0;
  for (int i = 0; i < 20000; ++i) {
    const double size = std::ldexp(1.0, random.Whole(-40, 40));
    QvgVector2d p[4];
    const double x = random.Whole(-50, 50) * 0.1, y = random.Whole(-50, 50) * 0.1;
    for (int k = 0; k < 4; ++k) {
      if (i % 3 == 0) {  // a square on a grid of tenths
        // The corners share two x and two y values, so they are exactly cocircular however x + 0.1
        // rounds.
        p[k] = {k == 1 || k == 2 ? x + 0.1 : x, k >= 2 ? y + 0.1 : y};
      } else {  // every other circle runs through the origin, where coordinates are tiny
        // For odd i, k = 0 lands near (0, 1e-9). k = 2 may fall on either side of it, so the first
        // three can run clockwise; both determinants then change sign together.
        const double angle = k == 0 ? QvgMath::Pi() - 1e-9 : 1.5 * k + random(-0.5, 0.5);
        p[k] = {std::cos(angle) + i % 2, std::sin(angle)};
      }
      p[k] *= size;
    }
    p[3].x = Nudged(p[3].x, random.Whole(-1, 1));
    const int expected = TrueSideOfCircle(p);
    cocircular += expected == 0;
    wrong += expected != Sign(stInCircle(p[0], p[1], p[2], p[3]));
  }
  EXPECT_EQ(0, wrong);
  EXPECT_GT(cocircular, 100);
}
