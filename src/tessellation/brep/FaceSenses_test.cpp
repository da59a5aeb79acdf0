#include "tessellation/brep/FaceSenses.h"

#include <gtest/gtest.h>

#include "tests/support/Bodies.h"
#include "tests/support/MeshedBody.h"

// A box with a hollow, of which no face tells where its outside is.
TEST(FaceSenses, FollowTheVolumeWhereNoFaceTells) {
  for (const bool isMirrored : {false, true}) {  // then all surfaces see the box from inside
    SCOPED_TRACE(isMirrored);
    std::vector<QvgVector3d> corners(8);
    QvgBoundingBox({0, 0, 0}, {4, 4, 4}).GetCorners(corners.data());
    for (QvgVector3d& corner : corners) corner.x = isMirrored ? 4 - corner.x : corner.x;
    const QvPtr<QvBrepData> body = MakeBody(
        corners,
        {{0, 3, 2, 1}, {4, 5, 6, 7}, {0, 1, 5, 4}, {1, 2, 6, 5}, {2, 3, 7, 6}, {3, 0, 4, 7}});
    body->Connexes()[0]->AddShell(MakeBox({1, 1, 1}, {2, 2, 2})->Connexes()[0]->Shells()[0]);
    for (const QvPtr<QvShell>& shell : body->Connexes()[0]->Shells()) {
      for (int i = 0; i < 6; ++i) shell->SetFaceAt(i, shell->Faces()[i], QvSense::kUnknown);
    }
    QvArrayOfTessData records;
    ASSERT_EQ(0, TessellateFaces(*body, MeshSettings(0.01), records));
    FaceSenses senses(*body, records);
    for (unsigned int i = 0; i < records.GetNumberOfTessData(); ++i) {
      ASSERT_EQ(kStatusOk, DelaunayMesh(*body->GetFace(i)->Surface(), *records[i]));
    }
    senses.TurnOutwards();
    double volume = 0;
    const auto& pool = *QvCast<QvNormalizedPoolOfPoints>(records.PoolOfPoints().Value());
    for (unsigned int i = 0; i < records.GetNumberOfTessData(); ++i) {
      for (const QvTriangle& t : records[i]->SingleTriangles()) {
        const QvgVector3d a = pool.Point3d(t.PointIndex(0)), b = pool.Point3d(t.PointIndex(1)),
                          c = pool.Point3d(t.PointIndex(2));
        volume += a.dot(b * c) / 6;
        const float* const normal = pool.GetNormalAt(t.NormalIndex(0));
        EXPECT_GT(((b - a) * (c - a)).dot({normal[0], normal[1], normal[2]}), 0);
      }
    }
    EXPECT_NEAR(64 - 1, volume, 1e-5);
  }
}
