#include <gtest/gtest.h>

#include <map>
#include <set>
#include <tuple>

#include "tests/support/ImportedScene.h"
#include "tests/support/MeshTruth.h"

// Each kind of surface, of boundary and of place shows as what it is, closed where it is a solid.
TEST(ExactBodies, AreShownAsTheyAre) {
  // How far points may lie off, in chord heights, where it is more than two: these faces bend both
  // ways and are twisted too.
  const std::map<std::string, double> reaches = {{"compact-patch", 2.7}, {"patch-trimmed", 2.6}};
  for (const std::string& name : BodyTruths::Names()) {
    if (name == "offset") continue;  // the surface of one of its faces is not read
    SCOPED_TRACE(name);
    const BodyTruths truths(name);
    const auto reach = reaches.find(name);
    EXPECT_EQ("", SceneFault(truths, ImportedScene(truths.File()),
                             reach == reaches.end() ? 2 : reach->second));
  }
}

// Four faces have one, and the others that of the body.
TEST(ExactBodies, ShowFacesInColoursOfTheirOwn) {
  ImportedScene scene(BodyTruths("face-colours").File());
  const headless::Mesh& mesh = *scene.Meshes().at(0);
  ASSERT_TRUE(mesh.faceMaterials);
  std::set<std::tuple<float, float, float>> colours;
  for (int i = 0; i < mesh.faceCount; ++i) {
    const plain::POINT3D colour = mesh.faceMaterials[i]->GetDiffuse();
    colours.insert({colour.x, colour.y, colour.z});
  }
  const std::set<std::tuple<float, float, float>> expected = {
      {0.9f, 0.1f, 0.1f}, {0.1f, 0.9f, 0.1f}, {0.1f, 0.1f, 0.9f}, {0.9f, 0.9f, 0.1f}, {0.4f, 0.55f, 0.75f}};
  EXPECT_EQ(expected, colours);
}
