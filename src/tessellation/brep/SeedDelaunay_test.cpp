#include "tessellation/brep/SeedDelaunay.h"

#include <gtest/gtest.h>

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
      EXPECT_NEAR(620, ofFillet, 60);
      EXPECT_LT(ErrorOfFillet(tee, {mesh.triangles.end() - ofFillet, mesh.triangles.end()}),
                kHeight);
    }
  }
}
