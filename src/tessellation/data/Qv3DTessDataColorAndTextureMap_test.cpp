/*
 * Checks the colour map on two faces of random colours, one with three bytes per vertex and one
 * with four: every vertex must find a number that leads back to its own bytes.
 */
#include "tessellation/data/Qv3DTessDataColorAndTextureMap.h"

#include <gtest/gtest.h>

#include <random>

#include "tessellation/data/Qv3DTessData.h"

TEST(Qv3DTessDataColorAndTextureMap, EachVertexFindsItsOwnColor) {
  std::mt19937 random(1);
  Qv3DTessData tessellation;
  Qv3DTessDataColorAndTextureMap map;
  // The same map is filled again below, so this failed call must leave nothing behind.
  EXPECT_EQ(kStatusSevere, map.Initialize(tessellation));
  for (const unsigned stride : {3u, 4u}) {
    QvFaceTessData face;
    face.ArrayPointsColor().Add(stride == 4);
    // Each byte is 0, 127 or 254, which gives 27 colours of three bytes and 81 of four.
    for (unsigned i = 0; i < 3000 * stride; ++i) face.ArrayPointsColor().Add(random() % 3 * 127);
    tessellation.FaceTessData().Add(face);
  }
  ASSERT_EQ(kStatusOk, map.Initialize(tessellation));
  EXPECT_TRUE(map.HasRGBA());
  EXPECT_EQ(27u + 81u, map.ColorList().GetSize());  // alpha 255 against 0, 127 and 254
  for (const QvFaceTessData& face : tessellation.FaceTessData()) {
    const unsigned int stride = face.ColorStride();
    const unsigned char* const last = face.ArrayPointsColor().end() - stride;  // nothing follows it
    for (const unsigned char* color = &face.ArrayPointsColor()[1]; color <= last; color += stride) {
      const int index = map.FindColorIndex(color, stride);
      ASSERT_GE(index, 0);
      unsigned char rgba[4];
      map.GetRGBAColor(index, rgba[0], rgba[1], rgba[2], rgba[3]);
      EXPECT_TRUE(std::equal(color, color + stride, rgba));
      EXPECT_TRUE(stride == 4 || rgba[3] == 255);
    }
  }
  // No component generated above is 1, 2 or 3.
  const unsigned char other[] = {1, 2, 3};
  EXPECT_EQ(-1, map.FindColorIndex(other, 3));
}
