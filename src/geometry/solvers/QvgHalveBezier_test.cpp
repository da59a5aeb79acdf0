/*
 * Cuts random patches in both directions, and one curve taken from each, then checks that a random
 * point on either half coincides with the matching point of the uncut shape.
 */
#include "geometry/solvers/QvgHalveBezier.h"

#include <gtest/gtest.h>

#include "tests/support/Random.h"

TEST(QvgHalveBezier, HalvesLieOnTheWhole) {
  Random random;
  for (int n = 0; n < 100; ++n) {
    // The last ten rounds raise the limit in u to 26, the longest row that the halving has room
    // for.
    const int nu = random.Whole(2, n < 90 ? 6 : 26), nv = random.Whole(2, 6);
    TColgp_Array2OfPnt poles(1, nu, 1, nv);
    TColStd_Array2OfReal weights(1, nu, 1, nv);
    for (int i = 1; i <= nu; ++i) {
      for (int j = 1; j <= nv; ++j) {
        poles(i, j).SetCoord(random(-1, 1), random(-1, 1), random(-1, 1));
        weights(i, j) = random(0.5, 2);
      }
    }
    const bool hasWeights = n % 2 == 0;
    const Handle(Geom_BezierSurface) patch = hasWeights ? new Geom_BezierSurface(poles, weights)
                                                        : new Geom_BezierSurface(poles);
    // A curve of constant v runs along u, so it is compared at u below.
    const auto curve = Handle(Geom_BezierCurve)::DownCast(patch->VIso(0.3));
    Handle(Geom_BezierCurve) curves[2];
    QvgHalveBezier(*curve, curves);
    for (const bool inU : {true, false}) {
      Handle(Geom_BezierSurface) halves[2];
      QvgHalveBezier(*patch, inU, halves);
      for (const int half : {0, 1}) {
        // Maps a half's parameter to the whole: 0.4 on the second half is (0.4 + 1) / 2 = 0.7.
        const double u = random(0, 1), v = random(0, 1), along = ((inU ? u : v) + half) / 2;
        const gp_Pnt expected = patch->Value(inU ? along : u, inU ? v : along);
        EXPECT_LT(halves[half]->Value(u, v).Distance(expected), 1e-12);
        EXPECT_LT(curves[half]->Value(u).Distance(curve->Value((u + half) / 2)), 1e-12);
      }
    }
  }
}
