/*
 * Packs normals and takes them back out of the same PrcNormalData, whose flags and angles serve as
 * output for AddNormalData and as input for GetNormalData. Both must therefore see the same
 * triangles in the same order. Further tests check that a vertex with one normal keeps its first,
 * and that a refused triangle or normal stores nothing.
 */
#include "tessellation/compressed/PrcNormalData.h"

#include <gtest/gtest.h>

#include <limits>

#include "foundation/QvgMath.h"
#include "tests/support/Random.h"

namespace {

struct Triangle {
  PrcPt points[3];
  PrcPt normal;  // of the vertex
};

PrcPt FlatNormal(const Triangle& triangle) {
  const auto& [a, b, c] = triangle.points;
  PrcPt normal = (b - a) * (c - a);
  normal.normalize();
  return normal;
}

// Triangles around one vertex; its normals are their own, nearly so, in their plane, or any.
std::vector<Triangle> MakeTriangles(Random& random, int count) {
  std::vector<Triangle> triangles(count);
  for (int i = 0; i < count; ++i) {
    Triangle& triangle = triangles[i];
    for (PrcPt& point : triangle.points) point = random.Vector();
    triangle.normal = FlatNormal(triangle);
    const PrcPt other = random.Vector();
    // Close to the third axis, where an error in the angle up would show most. For an `other` of
    // length 1 this tilts by about two steps of 15 bits, each 1.5708 / 32767 = 4.8e-5.
    if (i % 4 == 1) triangle.normal += other * 1e-4;
    // A cross product with the normal lies in the plane, so rounding alone may decide whether the
    // frame is turned.
    if (i % 4 == 2) triangle.normal = triangle.normal * other;
    if (i % 4 == 3) triangle.normal = other;
    triangle.normal.normalize();
  }
  return triangles;
}

}  // namespace

TEST(PrcNormalData, GivesBackNormals) {
  Random random;
  for (int bits = 1; bits <= 15; ++bits) {
    SCOPED_TRACE(bits);
    PrcNormalData packed;
    ASSERT_EQ(kStatusOk, packed.InitNormalComputationParameter(bits));
    // Just above the root of 2, since an earlier normal may stand in up to GetNormalAngleTolerance
    // away. With 10 bits that is 1.4143 * 90 / 1023 = 0.124 degrees.
    const double largest = 1.4143 * QvgMath::Pi_2() / ((1 << bits) - 1);
    const std::vector<Triangle> triangles = MakeTriangles(random, 2000);
    PrcNormalDataList vertex;
    // Must be set before the first normal is added, or all later ones would get that one.
    vertex.hasSeveral = true;
    std::vector<PrcPt> expected;
    for (const Triangle& t : triangles) {
      PrcPt decoded;
      const auto& [a, b, c] = t.points;
      ASSERT_EQ(kStatusOk, packed.AddNormalData(vertex, a, b, c, t.normal, decoded));
      double angle = 10.0;
      ASSERT_EQ(kStatusOk, decoded.Angle(t.normal, angle));
      ASSERT_LE(angle, largest);
      expected.push_back(decoded);
    }

    // Starts empty; the first flag taken sets its hasSeveral.
    PrcNormalDataList same;
    for (std::size_t i = 0; i < triangles.size(); ++i) {
      PrcPt normal;
      const auto& [a, b, c] = triangles[i].points;
      ASSERT_EQ(kStatusOk, packed.GetNormalData(same, a, b, c, normal));
      ASSERT_EQ(expected[i], normal);
    }
    EXPECT_TRUE(packed.Flags().IsUsedUp());
  }
}

TEST(PrcNormalData, KeepsASingleNormal) {
  PrcNormalData packed;
  ASSERT_EQ(kStatusOk, packed.InitNormalComputationParameter(8));
  PrcNormalDataList vertex;
  PrcPt first, second;
  const PrcPt a(0, 0, 0), b(1, 0, 0), c(0, 1, 0);
  ASSERT_EQ(kStatusOk, packed.AddNormalData(vertex, a, b, c, {0, 0, -1}, first));
  ASSERT_EQ(kStatusOk, packed.AddNormalData(vertex, a, c, b, {1, 0, 0}, second));
  // Up is 255, a full right angle, and around is 0, so the turned third axis itself comes back.
  EXPECT_EQ(PrcPt(0, 0, -1), first);
  EXPECT_EQ(first, second);
  EXPECT_EQ(2u, packed.Angles().GetSize());
}

TEST(PrcNormalData, RefusesWhatHasNoDirection) {
  PrcNormalData packed;
  EXPECT_NE(kStatusOk, packed.InitNormalComputationParameter(0));
  EXPECT_NE(kStatusOk, packed.InitNormalComputationParameter(16));
  ASSERT_EQ(kStatusOk, packed.InitNormalComputationParameter(8));
  const double nan = std::numeric_limits<double>::quiet_NaN();
  const PrcPt a(0, 0, 0), b(1, 0, 0), c(0, 1, 0), up(0, 0, 1);
  const struct {
    const char* what;
    PrcPt c;
    PrcPt normal;
  } cases[] = {
      {"a normal that is no number", c, {0, nan, 1}},
      {"a normal without length", c, {0, 0, 0}},
      {"a point that is no number", {0, nan, 0}, up},
      {"a corner twice", a, up},
      {"corners in a line", {2, 0, 0}, up},
  };
  // Shared by all cases: had one been stored, a later one with a usable normal would get it and
  // succeed.
  PrcNormalDataList vertex;
  PrcPt decoded;
  for (const auto& test : cases) {
    EXPECT_NE(kStatusOk, packed.AddNormalData(vertex, a, b, test.c, test.normal, decoded))
        << test.what;
  }
  EXPECT_EQ(0u, packed.Flags().GetNbBit());
  EXPECT_EQ(0u, vertex.normals.size);
}
