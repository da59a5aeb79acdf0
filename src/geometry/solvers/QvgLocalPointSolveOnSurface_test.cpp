/*
 * Checks the surface search and the shortening of steps on a torus and a cone whose derivatives
 * are written out as formulas. The random test builds points that have a foot at a known place and
 * starts near it, but judges each answer by the geometry at the returned place, since another foot
 * is just as right. The step test runs a table of single steps in u.
 */
#include <gtest/gtest.h>

#include "geometry/solvers/QvgLocalPointSolve.h"
#include "tests/support/FormulaShapes.h"
#include "tests/support/Random.h"

namespace {

constexpr double kTol = 1e-8;

// Closed both ways; u runs round the axis, v round the tube.
FormulaSurface* Torus() {
  return new FormulaSurface({{0, 0}, {QvgMath::Pi2(), QvgMath::Pi2()}},
                            [](const QvgVector2d& uv, int i, int j) {
                              // The 3 drops out with the first derivative in v, and z with the
                              // first in u, as it depends on v alone.
                              const double r = (j == 0 ? 3 : 0) + SineDerivative(uv.y, j + 1);
                              const double z = i == 0 ? SineDerivative(uv.y, j) : 0;
                              return QvgVector3d(r * SineDerivative(uv.x, i + 1),
                                                 r * SineDerivative(uv.x, i), z);
                            });
}

// Its apex is the side v = 0.
FormulaSurface* Cone() {
  return new FormulaSurface({{0, 0}, {QvgMath::Pi2(), 2}}, [](const QvgVector2d& uv, int i, int j) {
    const double v = j == 0 ? uv.y : j == 1 ? 1 : 0;
    return QvgVector3d(v * SineDerivative(uv.x, i + 1), v * SineDerivative(uv.x, i),
                       i == 0 ? v : 0);
  });
}

}  // namespace

TEST(QvgLocalPointSolve, WhatItFindsOnASurfaceIsAFootInsideTheDomain) {
  const struct {
    const char* what;
    QvPtr<QvgSurface> surface;
    int least;  // how many of 400 searches must succeed
  } cases[] = {{"torus", Torus(), 350}, {"cone", Cone(), 200}};
  Random random;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    ASSERT_TRUE(c.surface);
    const QvgDomain domain = c.surface->GetDomain();
    int count = 0;
    for (int i = 0; i < 400; ++i) {
      // A point that stands upright on the surface at a known place, and a start near that.
      const QvgVector2d at = domain.PointAt(random(0.05, 0.95), random(0.05, 0.95));
      QvgVector3d point, normal;
      ASSERT_EQ(kStatusOk, c.surface->EvaluatePoint(at, point));
      if (QvFailed(c.surface->EvaluateNormal(at, kTol, false, normal))) continue;
      // On the cone the axis is v * sqrt(2) away along the normal, 0.14 for v = 0.1, so a point
      // can end up beyond it.
      point += random(-0.5, 0.5) * normal;
      const QvgVector2d guess =
          domain.ClosestPoint(at + QvgVector2d(random(-0.3, 0.3), random(-0.3, 0.3)));
      bool found = false;
      QvgVector2d uv;
      QvgVector3d foot;
      const enum_QvStatus status = QvgLocalPointSolve(*c.surface, point, guess, kTol, found, uv,
                                                      foot, /*extend=*/false, /*overSeam=*/true);
      // A search may give up, and the least count keeps the test from passing with hardly any
      // answers.
      if (QvFailed(status) || !found) continue;
      ++count;
      EXPECT_TRUE(domain.IsPointInWithTol(uv, 1e-12)) << i;
      QvgVector3d there;
      c.surface->EvaluatePoint(uv, there);
      EXPECT_NEAR(0, there.Distance(foot), 1e-9);
      QvgVector3d out[4];
      ASSERT_EQ(kStatusOk, c.surface->Evaluate(uv, 1, kTol, false, out));
      QvgVector3d upright = out[2] * out[1];
      // At the apex Su vanishes and there is no normal to compare with.
      if (QvFailed(upright.normalize())) continue;
      const QvgVector3d way = point - foot;
      EXPECT_LT((way - way.dot(upright) * upright).length(), 2 * kTol) << i;
    }
    EXPECT_GE(count, c.least);
  }
}

// The start is already at the point, so the search must succeed on distance before it needs a
// normal.
TEST(QvgLocalPointSolve, FindsTheApexThatIsAskedFor) {
  const QvPtr<QvgSurface> cone = Cone();
  bool found = false;
  QvgVector2d uv;
  QvgVector3d foot;
  EXPECT_EQ(kStatusOk, QvgLocalPointSolve(*cone, {0, 0, 0}, {1, 0}, kTol, found, uv, foot,
                                          /*extend=*/false, /*overSeam=*/true));
  EXPECT_TRUE(found);
}

// From -2 a step of 9 would cross both 0 and 1; it ends on 0, which leaves 2. A step that starts
// on a line, as from 1 by 5, doesn't cross it.
TEST(QvgDontCrossLimits, EndsAStepOnTheFirstLineItCrosses) {
  const QvgDomain domain({0, 0}, {1, 1});
  const struct {
    const char* what;
    double u, du, shortened;
    bool clipped, side;
  } cases[] = {
      {"inside", 0.5, 0.4, 0.4, false, true},
      {"out over the end", 0.5, 4, 0.5, true, false},
      {"in over the start", -2, 9, 2, true, false},
      {"in over the end, backwards", 3, -9, -2, true, true},
      {"away from the domain", 1, 5, 5, false, true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    double du = c.du, dv = 0;
    // A step that isn't shortened leaves the side flag alone, so the flag starts as true to tell
    // that from a forward cut, which clears it.
    bool clipped = false, sideU = true, sideV = true;
    EXPECT_EQ(kStatusOk, QvgDontCrossLimits(domain, {c.u, 0.5}, du, dv, clipped, sideU, sideV));
    EXPECT_EQ(c.shortened, du);
    EXPECT_EQ(c.clipped, clipped);
    EXPECT_EQ(c.side, sideU);
  }
}
