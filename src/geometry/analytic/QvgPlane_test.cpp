/*
 * Checks that a plane keeps the same points under different numberings. Projection has to agree
 * between its three entry points, an unscaled copy has to match the original once the parameters
 * are multiplied by the returned factors, and a moved origin has to report the offset between old
 * and new parameters. Random rounds cover mirrored, swapped and unevenly scaled planes, while the
 * other cases use numbers that can be checked by hand.
 */
#include "geometry/analytic/QvgPlane.h"

#include <gtest/gtest.h>

#include "geometry/shape/QvgProjectedPoint.h"
#include "tests/support/Random.h"

TEST(QvgPlane, FindsTheFootInsideItsDomainOrBeyond) {
  const QvgVector3d place(1, 2, 3);
  QvgPlane plane(place, {1, 0, 0}, {0, 1, 0});
  QvgVector3d point;
  ASSERT_EQ(kStatusOk, plane.EvaluatePoint({4, 5}, point));
  EXPECT_EQ(QvgVector3d(5, 7, 3), point);

  for (bool onExtension : {false, true}) {
    // The point lies 20000 along x and 7 above the plane. The height must drop out, and without
    // the extension u stops at 12345.
    const QvgVector2d expected(onExtension ? 20000 : 12345, 0);
    QvTStructArray<QvgProjPtOnSurf> results;
    ASSERT_EQ(kStatusOk, plane.ProjectPoint(place + QvgVector3d(20000, 0, 7), true, nullptr, 1e-6,
                                            onExtension, results));
    ASSERT_EQ(1u, results.GetSize());
    EXPECT_EQ(expected, results[0].uv);

    QvgProjPtOnSurf result;
    bool found = false;
    ASSERT_EQ(kStatusOk, plane.ProjectPointWithGuess(
                             plane.GetDomain(), place + QvgVector3d(20000, 0, 7), {0, 0}, 1e-6,
                             false, onExtension, found, result, false));
    EXPECT_TRUE(found);
    EXPECT_EQ(expected, result.uv);

    QvgVector2d uv;
    plane.GetClosestUVPoint(place + QvgVector3d(20000, 0, 7), uv, /*unclamped=*/onExtension);
    EXPECT_EQ(expected, uv);
  }
}

TEST(QvgPlane, AnUnscaledCopyHasTheSamePoints) {
  Random random;
  for (int round = 0; round < 200; ++round) {
    SCOPED_TRACE(round);
    const QvgAxis2Placement place = random.Placement();
    // Even rounds mirror y with -2, and each round mirrors z with -1.
    const QvgVector3d scale(random(0.1, 4), round % 2 ? random(0.1, 4) : -2, -1);
    QvPtr<QvgPlane> plane;
    ASSERT_EQ(kStatusOk, QvgPlane::Create(place, QvOut(plane)));
    plane->GetParam()->SetParam(QvgParam1d({-2, 3}, random(), random()),
                                QvgParam1d({1, 2}, random(), random()));
    // Swaps in rounds 4 to 7, 12 to 15 and so on, so both parities of the round meet it.
    if (round & 4) plane->SwapUV();
    plane->SetTransform(QvgTransform(place, &scale));

    QvPtr<QvgSurface> unscaled;
    bool changed = false;
    double u = 0, v = 0;
    ASSERT_EQ(kStatusOk, plane->CreateUnscaledCanonique(QvOut(unscaled), changed, u, v));
    ASSERT_TRUE(changed && unscaled);
    const QvgVector2d uv = plane->GetDomain().PointAt(random(0, 1), random(0, 1));
    QvgVector3d old, same;
    ASSERT_EQ(kStatusOk, plane->EvaluatePoint(uv, old));
    ASSERT_EQ(kStatusOk, unscaled->EvaluatePoint({u * uv.x, v * uv.y}, same));
    EXPECT_LT(old.Distance(same), 1e-11);
    // The domain has to move along with the parameters; a negative factor turns it round.
    EXPECT_TRUE(unscaled->GetDomain().IsPointInWithTol({u * uv.x, v * uv.y}, 1e-12));
  }
}

TEST(QvgPlane, NumbersItsPointsAnewNearTheEndOfItsRange) {
  QvgPlane plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0});
  const double near = 4, far = 10;
  bool has = true;
  // 12340 + 4 is still below 12345, while 12340 + 10 is not.
  plane.HasQvgInfiniteIntervalOverflowNearLocation({12340, 0, 0}, has, &near);
  EXPECT_FALSE(has);
  plane.HasQvgInfiniteIntervalOverflowNearLocation({12340, 0, 0}, has, &far);
  EXPECT_TRUE(has);

  QvgVector2d factor, offset;
  ASSERT_EQ(kStatusOk,
            plane.RemoveQvgInfiniteIntervalOverflowNearLocation({100, 50, 7}, &factor, &offset));
  EXPECT_EQ(QvgVector2d(1, 1), factor);
  EXPECT_EQ(QvgVector2d(100, 50), offset);
  QvgVector3d point;
  plane.EvaluatePoint({0, 0}, point);
  // The height 7 is not taken over: the origin moves within the plane.
  EXPECT_EQ(QvgVector3d(100, 50, 0), point);

  // Where it has a scale, parameters are shorter than lengths.
  const QvgVector3d scale(2, 4, 1);
  // This also puts the origin back to zero, so the offset below is (100 / 2, 50 / 4).
  plane.SetTransform(QvgTransform(QvgAxis2Placement(), &scale));
  plane.RemoveQvgInfiniteIntervalOverflowNearLocation({100, 50, 7}, &factor, &offset);
  EXPECT_EQ(QvgVector2d(50, 12.5), offset);
}

// The tolerance of a ship may exceed 1, which is as fast as the parameters run.
TEST(QvgPlane, HasNoPoleAtAnyTolerance) {
  // Starts as true, so the check fails if the call leaves it unwritten.
  bool isAlongU = false, isSingular = true;
  ASSERT_EQ(kStatusOk, QvgPlane({0, 0, 0}, {1, 0, 0}, {0, 1, 0})
                           .IsSingularity({3, 4}, 2.0, isAlongU, isSingular));
  EXPECT_FALSE(isSingular);
}
