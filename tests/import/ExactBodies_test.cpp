#include <gtest/gtest.h>

#include <set>
#include <tuple>

#include "tests/support/ImportedScene.h"
#include "tests/support/MeshTruth.h"
#include "tests/support/PrcGeometry.h"

// Each kind of surface, of boundary and of place shows as what it is, closed where it is a solid.
TEST(ExactBodies, AreShownAsTheyAre) {
  for (const std::string& name : BodyTruths::Names()) {
    SCOPED_TRACE(name);
    const BodyTruths truths(name);
    EXPECT_EQ("", SceneFault(truths, ImportedScene(truths.File())));
  }
}

// Four faces have one, and the others that of the body.
TEST(ExactBodies, ShowFacesInColorsOfTheirOwn) {
  ImportedScene scene(BodyTruths("face-colours").File());
  const headless::Mesh& mesh = *scene.Meshes().at(0);
  ASSERT_TRUE(mesh.faceMaterials);
  std::set<std::tuple<float, float, float>> colors;
  for (int i = 0; i < mesh.faceCount; ++i) {
    const plain::POINT3D color = mesh.faceMaterials[i]->GetDiffuse();
    colors.insert({color.x, color.y, color.z});
  }
  const std::set<std::tuple<float, float, float>> expected = {
      {0.9f, 0.1f, 0.1f}, {0.1f, 0.9f, 0.1f}, {0.1f, 0.1f, 0.9f}, {0.9f, 0.9f, 0.1f}, {0.4f, 0.55f, 0.75f}};
  EXPECT_EQ(expected, colors);
}

// A cylinder without seams or parameter curves, on surfaces that end at 12345 in either direction.
static PrcExact::Ptr Cylinder(double radius) {
  using namespace PrcExact;
  const Domain endless{{-12345, -12345}, {12345, 12345}};
  const auto lifted = [](Ptr record, double height) {
    record->placement = PrcPlacement::At({0, 0, height});
    return record;
  };
  const double height = 3 * radius;
  std::vector<Ptr> caps, rings;
  for (const double z : {0.0, height}) {
    const Ptr vertex = Vertex({radius, 0, z});
    const Ptr rim = Edge(lifted(Circle(radius), z), vertex, vertex);
    const Ptr onCap = CoEdge(rim, {}, z > 0);
    caps.push_back(Face(lifted(Plane(endless), z), {Loop({onCap})}));
    rings.push_back(Loop({{CoEdge(rim, {}, z == 0), onCap}}));
  }
  const Ptr wall = Face(Cylinder(radius, {{0, -12345}, {kTurn, 12345}}), rings);
  return Brep({Connex({Shell({{caps[0], 0}, {caps[1], 1}, {wall, 1}}, /*isClosed=*/true)})});
}

// Files in metres state tolerances that are large beside their smallest parts, and others none.
TEST(ExactBodies, AreWholeAtAnySize) {
  for (const double radius : {1e-3, 1.0, 1e5}) {
    for (const double tolerance : {0.0, 1e-8, 1e-5}) {
      SCOPED_TRACE(testing::Message() << "radius " << radius << ", tolerance " << tolerance);
      PrcModel model;
      PrcPart& part = model.AddPart("cylinder");
      part.items.Add<PrcBrepItem>().place = {1, 1};
      PrcExact::Context context;
      context.granularity = tolerance / 10;
      context.tolerance = tolerance;
      context.bodies = {Cylinder(radius)};
      PrcExact::Store(model.File(), {context});
      model.AddOccurrence("cylinder", part);
      const ImportedScene scene(model.Write());
      ASSERT_EQ(1u, scene.Meshes().size());
      const headless::Mesh& mesh = *scene.Meshes()[0];
      double volume = 0;
      for (int i = 0; i < mesh.faceCount; ++i) {
        QvgVector3d p[3];
        for (int k = 0; k < 3; ++k) {
          const plain::POINT3D& point = mesh.vertices[mesh.faces[i].points[k]];
          p[k] = QvgVector3d(point.x, point.y, point.z) * (1 / radius);
        }
        volume += p[0].dot(p[1] * p[2]) / 6;
      }
      EXPECT_NEAR(1.5 * PrcExact::kTurn, volume, 0.02);
    }
  }
}
