/*
 * Packs triangles and reads them back within the same object, with a second set of vertex lists
 * for the reading, and checks errors, widths and refusals. What is read has to equal exactly what
 * Init left in the corners, while these may differ from the source by the tolerance.
 */
#include "tessellation/compressed/PrcTextureData.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <vector>

#include "tessellation/compressed/THuffman.h"

namespace {

// A strip of 10,000 triangles: corner i of triangle t is vertex t + i.  A seam runs through every
// fifth vertex, whose later triangles have other coordinates; some of these are hardly others.
constexpr int kTriangles = 10'000;
QvgVector2d TextureOf(int triangle, int corner) {
  const int vertex = triangle + corner;
  QvgVector2d uv(std::sin(0.37 * vertex) + 0.01 * vertex, std::cos(0.29 * vertex));
  // Corner 0 is the last use of a vertex in the strip. Vertex 10 moves by 0.5 and needs a new
  // coordinate; vertex 5 moves by 0.0004, which a tolerance of 0.001 lets it reuse, but plain
  // values do not.
  if (vertex % 5 == 0 && corner == 0) uv.x += vertex % 10 == 0 ? 0.5 : 0.0004;
  return uv;
}

using Lists = std::vector<PrcTextureData::List>;

// Packs the strip, and reads it again.
void PassThrough(PrcTextureData& packed, double& largestError) {
  Lists vertices(kTriangles + 2), same(kTriangles + 2);
  std::vector<QvgVector2d> expected;
  // ASSERT_EQ needs a function that returns void, so the error goes out through a parameter.
  largestError = 0;
  for (int t = 0; t < kTriangles; ++t) {
    QvgVector2d corners[3] = {TextureOf(t, 0), TextureOf(t, 1), TextureOf(t, 2)};
    ASSERT_EQ(kStatusOk, packed.Init({&vertices[t], &vertices[t + 1], &vertices[t + 2]}, corners));
    for (int i = 0; i < 3; ++i) {
      const QvgVector2d error = corners[i] - TextureOf(t, i);
      largestError = std::max({largestError, std::fabs(error.x), std::fabs(error.y)});
      expected.push_back(corners[i]);
    }
  }
  QvBitSet widths;
  ASSERT_EQ(kStatusOk, packed.Compact(widths));
  QvTArray<signed char> widthOf;
  ASSERT_EQ(1, THuffman(widths, 6).Decompresser(widthOf));
  ASSERT_EQ(packed.Distances().GetSize(), widthOf.GetSize());
  for (unsigned i = 0; i < widthOf.GetSize(); ++i) {
    ASSERT_LT(std::fabs(packed.Distances()[i]), std::exp2(widthOf[i] - 1)) << "it fits, with sign";
  }

  for (int t = 0; t < kTriangles; ++t) {
    QvgVector2d corners[3];
    ASSERT_EQ(kStatusOk,
              packed.ComputeUVTexture({&same[t], &same[t + 1], &same[t + 2]}, corners));
    for (int i = 0; i < 3; ++i) ASSERT_EQ(expected[3 * t + i], corners[i]) << t;
  }
}

}  // namespace

TEST(PrcTextureData, GivesBackAStrip) {
  constexpr double kTolerance = 0.001;
  double error = 0;
  PrcTextureData rounded, plain;
  ASSERT_EQ(kStatusOk, rounded.SetTolerance(kTolerance));
  PassThrough(rounded, error);
  // The whole tolerance, not half of it, because a reused coordinate may be that far away.
  EXPECT_LE(error, kTolerance);
  PassThrough(plain, error);
  // Floats from 64 to 128 are 2^-17 apart, so rounding costs at most about 3.8e-6, and the bound
  // is about 1.2e-5.
  EXPECT_LE(error, 100 * std::numeric_limits<float>::epsilon()) << "u grows up to 100";
}

// Some readers lose a part when a vertex gets the same coordinates twice.
TEST(PrcTextureData, GivesAVertexNothingTwice) {
  PrcTextureData packed;
  ASSERT_EQ(kStatusOk, packed.SetTolerance(0.01));
  PrcTextureData::List a, b, c;
  // 0.004 and -0.006 reuse 0. 0.0101 is too far from it and is stored as about 0.01, which 0.013
  // then reuses; so two remain.
  for (const double u : {0.0, 0.004, 0.0101, 0.013, -0.006}) {
    QvgVector2d corners[3] = {{u, 0}, {5, 5}, {7, 7}};
    ASSERT_EQ(kStatusOk, packed.Init({&a, &b, &c}, corners));
    EXPECT_NEAR(u, corners[0].x, 0.01);
  }
  EXPECT_EQ(2u, a.size);

  PrcTextureData::List list;
  EXPECT_EQ(-1, packed.GetRefOrAddTextureList(list, {0, 0}));
  EXPECT_EQ(0, packed.GetRefOrAddTextureList(list, {1e-8, 0}));
  // Only single precision counts here, not the tolerance of 0.01, so 1e-6 is already new.
  EXPECT_EQ(-1, packed.GetRefOrAddTextureList(list, {1e-6, 0}));
}

TEST(PrcTextureData, RefusesWhatCannotBeStored) {
  PrcTextureData packed;
  const double nan = std::numeric_limits<double>::quiet_NaN();
  EXPECT_NE(kStatusOk, packed.SetTolerance(nan));
  EXPECT_NE(kStatusOk, packed.SetTolerance(-1));
  ASSERT_EQ(kStatusOk, packed.SetTolerance(0.5));
  PrcTextureData::List a, b, c;
  const double limit = std::exp2(28);  // 2^29 steps
  for (const double u : {nan, limit + 1, -limit - 1}) {
    QvgVector2d corners[3] = {{0, 0}, {0, 0}, {u, 0}};
    EXPECT_NE(kStatusOk, packed.Init({&a, &b, &c}, corners)) << u;
    // The first two corners have been placed when the third one fails, yet their distances must
    // not show up.
    EXPECT_EQ(0u, a.size + packed.Distances().GetSize()) << "nothing is added";
  }
  QvgVector2d corners[3] = {{0, 0}, {0, 0}, {limit, 0}};
  EXPECT_EQ(kStatusOk, packed.Init({&a, &b, &c}, corners));
  QvBitSet widths;
  EXPECT_EQ(kStatusOk, packed.Compact(widths));
}
