#include "plugin/LinePatterns.h"

#include <gtest/gtest.h>

#include "host/headless/Scene.h"
#include "plugin/MeshAssembly.h"
#include "plugin/SceneNodes.h"

// A damaged file may state any unit.  Below the smallest length a line stays whole.
TEST(LinePatterns, TheSignOfTheUnitDoesNotCount) {
  headless::Scene scene;
  initScene(&scene);
  const HostPtr<e3_MESH> line = CreateMeshObject();
  line->AllocateVertices(2);
  line->AllocateLines(1);
  line->vertices[1] = {100, 0, 0};
  line->lines[0] = {{0, 1}};
  QvTArray<float> lengths;
  lengths.Add(2);
  lengths.Add(1);
  for (const double unit : {1.0, -1.0, 1e-300, -1e-300, 0.0}) {
    const HostPtr<e3_MESH> dashed = CreateLinePattern(*line, lengths, unit);
    EXPECT_EQ(unit * unit == 1 ? 34 : 0, dashed ? dashed->lineCount : 0) << unit;
  }
  initScene(nullptr);
}
