/*
 * Checks the record of one face, its variant for closed surfaces, the wireframe record and the
 * ball around the faces of a body. Square supplies the faces: it adds four corners to a pool and
 * joins them with four stripes of two points each. The first test takes one record from outline to
 * triangles to another pool, so its later steps depend on the indexes and normals that earlier
 * ones left behind.
 */
#include "tessellation/data/QvSolidFaceTessData.h"

#include <gtest/gtest.h>

#include "geometry/core/QvgBoundingBox.h"
#include "tessellation/data/QvArrayOfTessData.h"

// A square from (x, 0, 0) to (x + 1, 1, 0), as four stripes; with `gap` the last one ends too
// early.
static QvPtr<QvSolidFaceTessData> Square(const QvPtr<QvPoolOfPoints>& pool, float x,
                                         bool gap = false) {
  const QvPtr<QvSolidFaceTessData> record = new QvSolidFaceTessData(pool);
  const float corners[][2] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
  int indexes[4];
  // Add answers the index of the first coordinate, so in an empty pool the corners get 0, 3, 6 and
  // 9, which the triangles in the first test use.
  for (int i = 0; i < 4; ++i) indexes[i] = pool->Add(x + corners[i][0], corners[i][1], 0);
  QvArrayOfStripes loop;
  for (int i = 0; i < 4; ++i) {
    // With `gap` the last stripe runs from corner 3 to corner 1, so the loop ends at (x + 1, 0)
    // but began at (x, 0).
    const int end = gap && i == 3 ? 1 : (i + 1) % 4;
    const QvPtr<QvStripe> stripe = new QvStripe;
    for (const int corner : {i, end}) {
      stripe->AddPoint(indexes[corner], {corners[corner][0], corners[corner][1]});
    }
    loop.AddStripe(stripe);
  }
  record->AddLoop(loop, /*orientation=*/true);
  return record;
}

TEST(QvSolidFaceTessData, HoldsOneFaceOfMany) {
  const QvPtr<QvPoolOfPoints> pool = new QvNormalizedPoolOfPoints;
  EXPECT_FALSE(QvSolidFaceTessData(pool).IsShadeAble());
  const QvPtr<QvSolidFaceTessData> face = Square(pool, 2);
  EXPECT_TRUE(face->IsShadeAble());
  EXPECT_EQ(kStatusOk, face->AssertValid());
  EXPECT_EQ(kStatusSevere, Square(pool, 2, /*gap=*/true)->AssertValid());

  const QvPtr<QvSolidFaceTessData> copy = face->Clone();
  EXPECT_EQ(pool, copy->PoolOfPoints());
  // The first stripe now ends at corner 0, while the second still starts at corner 1. That `face`
  // stays valid shows that the copy has stripes of its own.
  copy->Loops()[0].Stripes()[0]->Reverse();
  EXPECT_EQ(kStatusSevere, copy->AssertValid());
  EXPECT_EQ(kStatusOk, face->AssertValid());

  QvgBoundingBox box;
  face->EvaluateBox(box, nullptr);
  // There are no triangles yet, so this is the box of the outline, with x from 2 to 3.
  EXPECT_EQ(QvgVector3d(3, 1, 0), box.Max());
  for (const unsigned int third : {3u, 6u}) {
    QvTriangle triangle;
    triangle.SetPointIndices(0, third, 9);
    triangle.SetNormalIndices(0, 0, 0);
    face->AddSingleTriangle(triangle);
  }
  QvgVector3d normal;
  EXPECT_EQ(kStatusOk, face->SingleTriangles()[0].GetNormal(*pool, normal));
  EXPECT_EQ(QvgVector3d(0, 0, 1), normal);
  for (const unsigned int third : {3u, 3000u}) {  // on a line, and outside
    QvTriangle bad;
    bad.SetPointIndices(0, 3, third);
    EXPECT_TRUE(QvFailed(bad.GetNormal(*pool, normal))) << third;
  }
  // Neither failure has touched the normal of the good triangle.
  EXPECT_EQ(QvgVector3d(0, 0, 1), normal);
  auto& normals = *QvCast<QvNormalizedPoolOfPoints>(pool.Value());
  // The corner names normal 0, but the pool has no normals yet; once one is added, the same index
  // finds it.
  EXPECT_EQ(nullptr, face->SingleTriangles()[0].Normal(1, normals));
  normals.AddNormal(normal);
  EXPECT_EQ(1.0f, face->SingleTriangles()[0].Normal(1, normals)[2]);

  QvTArray<int> indexes;
  face->GetAllVerticesOfTriangles(indexes);
  // The second triangle, (0, 6, 9), brings only 6 as a new point.
  EXPECT_EQ((std::vector<int>{0, 3, 9, 6}), std::vector<int>(indexes.begin(), indexes.end()));
  EXPECT_EQ(kStatusOk, face->GetAllNormalsOfTriangles(indexes));
  // All six corners name normal 0.
  EXPECT_EQ(1u, indexes.GetSize());
  face->SetPoolOfPoints(new QvPoolOfPoints);
  EXPECT_EQ(kStatusSevere, face->GetAllNormalsOfTriangles(indexes));
}

TEST(QvWireframeTessData, TellsItsPoints) {
  const QvPtr<QvPoolOfPoints> pool = new QvPoolOfPoints;
  for (const float x : {1.0f, 4.0f}) pool->Add(x, x + 1, x + 2);
  QvWireframeTessData wire(pool);
  wire.StartStripesIndexes().Add(0);
  // Cloned through the base class, to show that the copy keeps its real type. The index added to
  // `wire` afterwards must not reach it.
  const QvPtr<QvTessData> copy = static_cast<const QvTessData&>(wire).Clone();
  wire.StartStripesIndexes().Add(1);
  ASSERT_TRUE(QvCast<QvWireframeTessData>(copy.Value()));
  EXPECT_EQ(1u, QvCast<QvWireframeTessData>(copy.Value())->StartStripesIndexes().GetSize());

  float x = 0, y = 0, z = 0;
  EXPECT_TRUE(copy->GetNthPoint(1, x, y, z));
  EXPECT_FALSE(copy->GetNthPoint(2, x, y, z));
  EXPECT_FALSE(QvTessData().GetNthPoint(0, x, y, z));
  // Still point 1: the two calls that failed have left x, y and z alone.
  EXPECT_EQ((std::vector<float>{4, 5, 6}), (std::vector<float>{x, y, z}));
  EXPECT_EQ(&pool->Coord(), copy->GetPointsData());
}

TEST(QvSolidFaceTessData, KnowsItsOuterLoops) {
  QvTArray<int> outer;
  QvSolidFaceTessData plain;
  plain.IndicesOuterLoopsClosedInUV(outer);
  EXPECT_EQ(0u, outer.GetSize());
  // More than 16 bits can hold, so the index has to keep its full width.
  plain.SetIndexOuterLoop(70000);
  plain.IndicesOuterLoopsClosedInUV(outer);
  EXPECT_EQ(70000, outer[0]);

  const QvPtr<QvSolidFaceTessDataLClosed> closed = new QvSolidFaceTessDataLClosed;
  for (const bool isOuter : {false, true, true}) closed->AddLoopClosedInUV({}, isOuter);
  const QvPtr<QvSolidFaceTessDataLClosed> copy = closed->Clone();
  copy->IndicesOuterLoopsClosedInUV(outer);
  EXPECT_EQ((std::vector<int>{1, 2}), std::vector<int>(outer.begin(), outer.end()));
  EXPECT_EQ(3u, copy->LoopsClosedInUV().GetSize());
  // Loops closed in the parameter plane are kept apart from the ordinary ones.
  EXPECT_EQ(0u, copy->Loops().GetSize());
}

TEST(QvArrayOfTessData, KnowsTheBallAroundItsFaces) {
  const QvPtr<QvPoolOfPoints> pool = new QvPoolOfPoints;
  QvArrayOfTessData body;
  EXPECT_EQ(kStatusOk, body.CalculateBSphere(false));
  // A radius of -1 marks an empty ball, here for a body without faces and at the end after ReSet.
  EXPECT_EQ(-1, body.GetBSphere().GetRadius());
  body.AddTessData(nullptr);
  EXPECT_EQ(kStatusSevere, body.CalculateBSphere(false));

  body.AddTessData(Square(pool, 0));
  body.AddTessData(Square(pool, 2));
  EXPECT_EQ(kStatusOk, body.CalculateBSphere(false));
  EXPECT_EQ(1.5, body.GetBSphere().GetCenterX());
  // The squares span x from 0 to 3 and y from 0 to 1, so the radius is half the diagonal, sqrt(9 +
  // 1) / 2; for one square it is sqrt(1 + 1) / 2.
  EXPECT_FLOAT_EQ(std::sqrt(10.0f) / 2, body.GetBSphere().GetRadius());
  EXPECT_FLOAT_EQ(std::sqrt(2.0f) / 2, body[1]->GetBSphere().GetRadius());
  body.AddTessData(Square(pool, 9));
  // The third square reaches x = 10, but with false a known ball is kept. Only true works it out
  // again, with its centre at (0 + 10) / 2 = 5.
  EXPECT_EQ(kStatusOk, body.CalculateBSphere(false));
  EXPECT_EQ(1.5, body.GetBSphere().GetCenterX()) << "known already";
  EXPECT_EQ(kStatusOk, body.CalculateBSphere(true));
  EXPECT_EQ(5, body.GetBSphere().GetCenterX());
  body.ReSet();
  EXPECT_EQ(-1, body.GetBSphere().GetRadius());
}
