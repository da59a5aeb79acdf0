/*
 * Checks that a polygon body moves its triangle data in place: the clone holds the same data
 * object, and the second transform starts from the coordinates that the first one left.
 */
#include "tessellation/data/QvPolyBrepModel.h"

#include <gtest/gtest.h>

#include "prc/graphics/QvTransformation3d.h"
#include "tessellation/data/Qv3DTessData.h"
#include "tessellation/data/Qv3DWireTessData.h"

TEST(QvPolyBrepModel, MovesTheTrianglesThatItsCopiesShare) {
  const QvPtr<QvPolyBrepModel> body = new QvPolyBrepModel;
  const QvgAxis2Placement placement({1, 0, 0}, {0, 0, 1}, {1, 0, 0});
  EXPECT_EQ(kStatusNullPointer, body->MakeTransform(placement, 2));

  const QvPtr<Qv3DTessData> triangles = new Qv3DTessData;
  for (const float value : {1, 1, 1, 7}) triangles->Coords().Add(value);  // the last one is alone
  for (const float value : {0, 0, 1}) triangles->Normals().Add(value);
  EXPECT_EQ(kStatusOk, body->SetBaseTessData(triangles));
  const QvPtr<Qv3DWireTessData> wires = new Qv3DWireTessData;
  EXPECT_NE(kStatusOk, body->SetBaseTessData(wires));
  const QvPtr<QvRepresentationItem> copy = body->Clone();
  EXPECT_EQ(triangles.Value(), copy->BaseTessData());

  const auto expect = [&](const float (&coords)[4], float normal) {
    EXPECT_EQ(QvTArray<float>(4, coords), triangles->Coords());
    EXPECT_EQ(normal, triangles->Normals()[2]);
  };
  EXPECT_EQ(kStatusOk, body->MakeTransform(placement, 2));
  // x is 2 x 1 + 1, y and z are 2 x 1. The normal is scaled too, and the 7 stays since it makes no
  // whole point.
  expect({3, 2, 2, 7}, 2);
  const QvCartesianTransformation3d mirrored(placement, {1, 2, 3}, /*mirror=*/true);
  EXPECT_EQ(kStatusOk, body->MakeGeneralTransform(mirrored));
  // x is 3 x 1 + 1, y is 2 x 2, and z is 2 x 3 with its sign turned by the mirror.
  expect({4, 4, -6, 7}, -6);
}
