#include <gtest/gtest.h>

#include <cmath>
#include <string>

#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvProductOccurence.h"
#include "prc/model/QvRepresentationItem.h"
#include "tessellation/data/Qv3DTessData.h"
#include "tessellation/data/Qv3DTessDataColorAndTextureMap.h"
#include "tessellation/data/QvTessDataIteratorTriangleNormal.h"
#include "tests/support/ModelReader.h"
#include "tests/support/Samples.h"

namespace {

constexpr double kCentimetre = 72 / 2.54;  // the samples count in 1/72 inch

// What all meshes of a file have together.
struct Meshes {
  unsigned count = 0, points = 0, normals = 0, triangles = 0, colours = 0;
  double area = 0, volume = 0;

  void Add(const QvProductOccurence& occurence) {
    if (occurence.Part()) {
      for (const auto& item : occurence.Part()->RepresentationItems()) {
        if (const auto* mesh = QvCast<Qv3DTessData>(item->BaseTessData())) Add(*mesh);
      }
    }
    for (const auto& son : occurence.ProductOccurences()) Add(*son);
  }

  void Add(const Qv3DTessData& mesh) {
    ++count;
    points += mesh.Coords().GetSize() / 3;
    normals += mesh.Normals().GetSize() / 3;
    triangles += mesh.GetNumberOfFacets();
    Qv3DTessDataColorAndTextureMap map;
    map.Initialize(mesh);
    colours += map.ColorList().GetSize();
    for (const QvFaceTessData& face : mesh.FaceTessData()) {
      QvTessDataIteratorTriangleNormal walk(face, mesh);
      for (int corners[6]; !QvFailed(walk.GetNext(corners));) {
        const QvgVector3d a = Point(mesh, corners[0]), b = Point(mesh, corners[2]);
        const QvgVector3d c = Point(mesh, corners[4]);
        area += ((b - a) * (c - a)).length() / 2;
        volume += a.dot(b * c) / 6;
      }
    }
  }

  static QvgVector3d Point(const Qv3DTessData& mesh, int place) {
    const float* point = &mesh.Coords()[place];
    return QvgVector3d(point[0], point[1], point[2]) / kCentimetre;
  }
};

Meshes Read(const std::string& name) {
  const ModelReader read(Sample(name));
  EXPECT_TRUE(read.isRead);
  Meshes meshes;
  for (const auto& root : read.model->ProductOccurences()) meshes.Add(*root);
  return meshes;
}

}  // namespace

TEST(SampleMeshes, AreAsTheyWereDrawn) {
  const struct {  // as the samples' README says; it leaves out some normals, and an area
    const char* name;
    Meshes meshes;
  } cases[] = {
      {"pyramid", {1, 5, 5, 6, 0, 44.8444, 16}},
      {"pyramid-coloured", {1, 5, 5, 6, 5, 44.8444, 16}},
      {"named-groups", {2, 10, 0, 12, 0, 2 * 44.8444, 32}},
      {"groups-nested", {13, 104, 0, 156, 0, 282, 87}},
      {"ball-smooth", {1, 117, 117, 192, 0, 48.1812, 30.7821}},
      {"roof-transparent", {3, 18, 0, 18, 6, 0, 72}},
      {"label", {1, 3, 0, 1, 0, 6, 0}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const Meshes meshes = Read(c.name);
    EXPECT_EQ(c.meshes.count, meshes.count);
    EXPECT_EQ(c.meshes.points, meshes.points);
    EXPECT_TRUE(c.meshes.normals == 0 || c.meshes.normals == meshes.normals);
    EXPECT_EQ(c.meshes.triangles, meshes.triangles);
    EXPECT_EQ(c.meshes.colours, meshes.colours);
    EXPECT_NEAR(c.meshes.area, c.meshes.area == 0 ? 0 : meshes.area, 1e-3);
    EXPECT_NEAR(c.meshes.volume, meshes.volume, 1e-3);
  }
}
