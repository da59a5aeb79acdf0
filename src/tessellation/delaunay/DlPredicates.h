#pragma once

#include "foundation/QvgVector.h"

/// The two questions that every decision of the mesher rests on.  The sign of either answer is
/// exact for the doubles that came in, however nearly the points lie on one line or one circle; the
/// size of the answer is the determinant's within rounding.
///
/// A determinant is first taken in plain doubles.  Only where rounding could have turned its sign
/// is it taken again, exactly.  Points on a circle always get there, and holes and shafts are
/// circles.
///
/// Coordinates whose fourth powers leave the range of doubles have no exact sign: stDelaunay
/// refuses such points.

// Internal: what is left when plain doubles do not decide.
double stCounterClockwiseAdapt(QvgVector2d a, QvgVector2d b, QvgVector2d c, double detsum);
double stInCircleExact(QvgVector2d a, QvgVector2d b, QvgVector2d c, QvgVector2d d);

// Half the distance from 1 to the next double, and how far rounding can carry the determinants.
constexpr double kDlEpsilon = 0x1p-53;
constexpr double kDlCcwErrBoundA = (3.0 + 16.0 * kDlEpsilon) * kDlEpsilon;
constexpr double kDlInCircleErrBoundA = (10.0 + 96.0 * kDlEpsilon) * kDlEpsilon;

/// Positive when a, b, c turn counterclockwise, negative when clockwise, 0 when they lie on one
/// line: twice the area of their triangle.
inline double stCounterClockwise(QvgVector2d a, QvgVector2d b, QvgVector2d c) {
  const double detleft = (a.x - c.x) * (b.y - c.y);
  const double detright = (a.y - c.y) * (b.x - c.x);
  const double det = detleft - detright;
  double detsum;
  if (detleft > 0.0) {
    if (detright <= 0.0) return det;
    detsum = detleft + detright;
  } else if (detleft < 0.0) {
    if (detright >= 0.0) return det;
    detsum = -detleft - detright;
  } else {
    return det;
  }
  const double bound = kDlCcwErrBoundA * detsum;
  return det >= bound || -det >= bound ? det : stCounterClockwiseAdapt(a, b, c, detsum);
}

/// Positive when d lies inside the circle through a, b and c, given counterclockwise; negative
/// outside, 0 on it.
inline double stInCircle(QvgVector2d a, QvgVector2d b, QvgVector2d c, QvgVector2d d) {
  const double adx = a.x - d.x, ady = a.y - d.y;
  const double bdx = b.x - d.x, bdy = b.y - d.y;
  const double cdx = c.x - d.x, cdy = c.y - d.y;
  const double bdxcdy = bdx * cdy, cdxbdy = cdx * bdy, alift = adx * adx + ady * ady;
  const double cdxady = cdx * ady, adxcdy = adx * cdy, blift = bdx * bdx + bdy * bdy;
  const double adxbdy = adx * bdy, bdxady = bdx * ady, clift = cdx * cdx + cdy * cdy;
  const double det =
      alift * (bdxcdy - cdxbdy) + blift * (cdxady - adxcdy) + clift * (adxbdy - bdxady);
  const double permanent = (std::fabs(bdxcdy) + std::fabs(cdxbdy)) * alift +
                           (std::fabs(cdxady) + std::fabs(adxcdy)) * blift +
                           (std::fabs(adxbdy) + std::fabs(bdxady)) * clift;
  return std::fabs(det) > kDlInCircleErrBoundA * permanent ? det : stInCircleExact(a, b, c, d);
}
