/*
 * Meshes two bodies with fillets and checks the outcome by geometry known beforehand, not by
 * stored meshes. The first test builds a body for each pairing of path sampling and precision,
 * then holds the fillet's part of the mesh to one triangle count and one error limit. The second
 * meshes a closed tube on a limited search budget, and compares its area with the formula.
 */
#include "tessellation/brep/SeedDelaunay.h"

#include <gtest/gtest.h>

#include "foundation/QvBudget.h"
#include "foundation/QvScopedValue.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/blends/QvgBlendXtLineairV.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "tests/support/MeshedBody.h"
#include "tests/support/Tee.h"

// How far triangles of the fillet lie beside it, in the middle of their sides.
static double ErrorOfFillet(const Tee& tee, const Triangles& triangles) {
  double error = 0;
  for (const auto& t : triangles) {
    for (int i = 0; i < 3; ++i) {
      QvTStructArray<QvgProjPtOnCrv> feet;
      tee.path->ProjectPoint(tee.path->GetInterval(), (t[i] + t[(i + 1) % 3]) / 2,
                             /*closestOnly=*/true, nullptr, 1e-9, /*onExtension=*/false, feet);
      // The fillet's surface lies one ball radius from the path, so with a radius of 2 a middle
      // 1.99 away is 0.01 off. Inside and outside count alike.
      error = std::max(error, std::fabs(feet[0].distance - Tee::kBall));
    }
  }
  return error;
}

// Neither the number of triangles nor their error, whichever way it runs.
TEST(SeedDelaunay, FilletsDontDependOnHowTheirPathIsSampled) {
  constexpr double kHeight = 0.03;
  for (const bool isPrecise : {false, true}) {
    for (const int chartPoints : {9, 61, 400, 3000}) {
      SCOPED_TRACE(testing::Message() << chartPoints << " points, precise " << isPrecise);
      const Tee tee(chartPoints, /*isKnown=*/true, /*isBackwards=*/chartPoints == 61);
      QvGraphicParameters settings = MeshSettings(kHeight);
      settings.SetPreciseBlendXtTessellation(isPrecise);
      const MeshedBody mesh(*tee.body.Make(), settings);
      EXPECT_EQ(0, mesh.failures);
      EXPECT_EQ("", MeshFault(Tee::Truth(), mesh.triangles, kHeight));
      const auto ofFillet = (*mesh.records)[Tee::kFillet]->SingleTriangles().GetSize();
      // One band, 560 to 680, serves 9 points as well as 3000: a row of triangles at each sample
      // would burst it.
      EXPECT_NEAR(620, ofFillet, 60);
      // Takes the fillet's triangles from the end of the list, so it must stay the body's last
      // face.
      EXPECT_LT(ErrorOfFillet(tee, {mesh.triangles.end() - ofFillet, mesh.triangles.end()}),
                kHeight);
    }
  }
}

// A ring as the tube of a ball that rolls round in a pipe, on its floor.
TEST(SeedDelaunay, FindsTheContactsOfAFilletOnceForALineAcross) {
  constexpr double kRadius = 4, kBall = 2, kHeight = 2e-3;
  QvPtr<QvgCircle> path;
  QvgCircle::CreateRad({{0, 0, kBall}, {0, 0, 1}, {1, 0, 0}}, kRadius, QvOut(path));
  QvPtr<QvgBlendXt> fillet;
  // The ball touches the floor at height 0 and the pipe at 4 + 2 = 6 from the axis.
  QvgBlendXt::Create(new QvgPlane({}, {1, 0, 0}, {0, 1, 0}),
                     Tee::Pipe({0, 0, 1}, kRadius + kBall), QvCstPtr<QvgCurve>(path.Value()), kBall,
                     kBall, QvOut(fillet));
  RingedBody body;
  body.AddFace(new QvgBlendXtLineairV(*fillet), {});
  // Must stand before the mesh is made, which spends it. At 10 for a search over the whole
  // surface, it pays for 20000.
  const QvScopedValue effort(theSearchEffort, QvBudget{200000});
  const MeshedBody mesh(*body.Make(), MeshSettings(kHeight));
  EXPECT_EQ(0, mesh.failures);
  // The whole tube has 2π·4 times 2π·2, about 315.8, so a missing or doubled strip shows.
  EXPECT_NEAR(1, mesh.Area() / (4 * QvgMath::Pi() * QvgMath::Pi() * kRadius * kBall), 1e-3);
}
