// All samples, as samples/README.md says that they were drawn.
#include <gtest/gtest.h>

#include <cmath>
#include <map>
#include <string>

#include "geometry/core/QvgBoundingBox.h"
#include "host/headless/Matrix.h"
#include "tests/support/ImportedScene.h"
#include "tests/support/PrcRecord.h"
#include "tests/support/Samples.h"

namespace {

// About 28.35 units. Add() divides each point by it, so lengths, areas and volumes are all in
// centimetres.
constexpr double kCentimetre = 72 / 2.54;  // the samples count in 1/72 inch

// What all meshes of a file have together, in centimetres.
struct Meshes {
  // Counted once for each node that shows a mesh, so a mesh under two nodes counts twice.
  int count = 0, points = 0, normals = 0, triangles = 0, colors = 0;
  double length = 0;  // of the lines that are not the outline of triangles
  // The volume has a sign, and means something only where the triangles close a solid and all wind
  // the same way.
  double area = 0, volume = 0;
  QvgBoundingBox box;

  explicit Meshes(const std::string& name) {
    ImportedScene scene(Sample(name));
    for (e3_NODE* node : scene.Scene().nodes) {
      if (e3_GENERIC* mesh = node->GetObject(kClassMesh)) {
        Add(static_cast<const headless::Mesh&>(*mesh), node->GetWorldMatrix());
      }
    }
  }

  // Points are brought to their place in the world before anything is measured, so scaled or moved
  // nodes count as they are seen.
  void Add(const headless::Mesh& mesh, const plain::MATRIX3D& place) {
    const auto point = [&](int i) {
      const plain::POINT3D p = headless::Transform(mesh.vertices[i], place);
      return QvgVector3d(p.x, p.y, p.z) / kCentimetre;
    };
    ++count;
    points += mesh.vertexCount;
    normals += mesh.normalCount;
    triangles += mesh.faceCount;
    colors += mesh.colorCount;
    for (int i = 0; i < mesh.vertexCount; ++i) box.Set(point(i), true);
    for (int i = 0; i < mesh.faceCount; ++i) {
      const int* corners = mesh.faces[i].points;
      const QvgVector3d a = point(corners[0]), b = point(corners[1]), c = point(corners[2]);
      // For vectors * is the cross product, whose length is twice the area of the triangle.
      area += ((b - a) * (c - a)).length() / 2;
      // The signed volume of the tetrahedron between the triangle and the origin. For the corners
      // (1, 0, 0), (0, 1, 0), (0, 0, 1) it is 1 / 6. Over a closed solid the parts outside it
      // cancel out, wherever the origin lies.
      volume += a.dot(b * c) / 6;
    }
    // A mesh with any triangle adds nothing here, as its lines are taken for outlines.
    for (int i = 0; mesh.faceCount == 0 && i < mesh.lineCount; ++i) {
      length += point(mesh.lines[i].points[0]).Distance(point(mesh.lines[i].points[1]));
    }
  }
};

}  // namespace

// What the README doesn't tell, or tells by a drawing alone, is 0 here.
TEST(SampleMeshes, AreShownAsTheyAre) {
  constexpr double kPi = 3.14159265358979;
  // Within the test this name hides the function Sample(), so the files are loaded by Meshes
  // alone.
  struct Sample {
    int count, points, normals, triangles, colors;
    double length, area, volume;
    PrcPoint low, high;
  };
  // The pyramid, for one, stands 3 high on a base of 4 by 4. Its volume is 16 * 3 / 3 = 16, and
  // its area 16 + 4 * (4 * sqrt(13) / 2) = 44.8444. The torus has the radii 2 and 1, hence 4 * pi
  // * pi * 2 * 1.
  const std::map<std::string, Sample> samples = {
      {"ball-smooth", {1, 117, 117, 192, 0, 0, 48.1812, 30.7821, {-2, -2, -2}, {2, 2, 2}}},
      {"curves", {36, 0, 0, 0, 0, 2 + std::sqrt(2), 0, 0, {}, {}}},
      {"groups-nested", {13, 104, 0, 156, 0, 0, 282, 87, {0, 0, 0}, {10, 6, 8}}},
      {"label", {30, 0, 0, 0, 0, 0, 6.03, 0, {}, {}}},
      {"lines-thick", {26, 0, 0, 0, 0, 17 + std::sqrt(29), 0, 0, {}, {}}},
      {"lines-thin", {17, 0, 0, 0, 0, 24 + std::sqrt(29) + 6.06, 0, 0, {}, {}}},
      {"named-groups", {2, 10, 0, 12, 0, 0, 2 * 44.8444, 32, {0, 0, 0}, {4, 4, 8}}},
      {"pyramid", {1, 5, 5, 6, 0, 0, 44.8444, 16, {0, 0, 0}, {4, 4, 3}}},
      {"pyramid-coloured", {1, 5, 5, 6, 5, 0, 44.8444, 16, {0, 0, 0}, {4, 4, 3}}},
      {"roof-transparent", {3, 18, 0, 18, 6, 0, 0, 72, {0, 0, 0}, {16, 6, 2}}},
      {"solids-analytic",
       {10, 0, 0, 0, 0, 0, (2 + std::sqrt(2) + 4 + 1) * kPi, 0, {-1, -1, -1}, {4, 4, 1}}},
      {"torus-compressed", {96, 0, 0, 0, 0, 0, 8 * kPi * kPi, 0, {-3, -3, -1}, {3, 3, 1}}},
      {"torus-exact", {96, 0, 0, 0, 0, 0, 8 * kPi * kPi, 0, {-3, -3, -1}, {3, 3, 1}}},
      {"tube-compressed", {17, 0, 0, 0, 0, 0, 16 + 7.386 * kPi / 2, 0, {}, {}}},
  };
  // The files found lead the loop, so a new sample needs a row above.
  for (const std::string& name : PrcNames("samples")) {
    if (name == "assembly") continue;  // SampleAssembly_test.cpp has it whole
    SCOPED_TRACE(name);
    // It must be an ASSERT, as at() would throw for a missing name. It ends the whole test, not
    // just this sample.
    ASSERT_TRUE(samples.count(name)) << "nobody tells what it shows";
    const Sample& expected = samples.at(name);
    const Meshes meshes(name);
    EXPECT_EQ(expected.count, meshes.count);
    EXPECT_TRUE(expected.points == 0 || expected.points == meshes.points) << meshes.points;
    EXPECT_TRUE(expected.normals == 0 || expected.normals == meshes.normals) << meshes.normals;
    EXPECT_TRUE(expected.triangles == 0 || expected.triangles == meshes.triangles)
        << meshes.triangles;
    // Unlike the three counts before, this one is compared even when it is 0: such a sample must
    // have no colors. The same goes for the length below, where a 0 allows no deviation at all.
    EXPECT_EQ(expected.colors, meshes.colors);
    EXPECT_NEAR(expected.length, meshes.length, 0.001 * expected.length);
    // Exact shapes are cut as finely as the files ask.
    const double limit = expected.triangles == 0 ? 0.005 : 1e-5;
    // With an expected 0 both sides are 0, which skips the check. Otherwise the limit is relative:
    // the torus, with an area of 78.96, may be off by 0.39.
    EXPECT_NEAR(expected.area, expected.area == 0 ? 0 : meshes.area, limit * expected.area);
    EXPECT_NEAR(expected.volume, expected.volume == 0 ? 0 : meshes.volume, limit * expected.volume);
    // Equal corners, as from {} twice, mean that no box is told. The limit is absolute here, a
    // hundredth of a millimetre, even for curved shapes.
    for (int axis = 0; axis < 3 && expected.low != expected.high; ++axis) {
      EXPECT_NEAR(expected.low[axis], meshes.box.Min()[axis], 0.001);
      EXPECT_NEAR(expected.high[axis], meshes.box.Max()[axis], 0.001);
    }
  }
}
