// What is damaged in a file costs itself, and nothing beside it.
#include <gtest/gtest.h>

#include <limits>
#include <memory>

#include "tests/support/ImportedScene.h"
#include "tests/support/PrcModel.h"

// A view that shows all would otherwise show nothing.
TEST(Damage, OfOneCoordinateLeavesTheRestInView) {
  using Damage = void (*)(PrcPart& part, PrcOccurrence& occurrence, double number);
  const struct {
    const char* what;
    // A plain function pointer is enough, as the lambdas capture nothing and get all they change
    // as arguments.
    Damage damage;
  } cases[] = {
      {"a corner of a triangle",
       [](PrcPart& part, PrcOccurrence&, double number) {
         part.AddMesh({{0, 0, 0}, {1, 0, 0}, {0, number, 0}}, {{0, 1, 2}});
       }},
      {"the end of a wire",
       [](PrcPart& part, PrcOccurrence&, double number) {
         PrcWires wires;
         wires.coordinates = {0, 0, 0, 1, 0, number};
         part.items.Add<PrcPolyWire>().tessellation = std::make_shared<PrcWires>(wires);
       }},
      {"a point",
       [](PrcPart& part, PrcOccurrence&, double number) {
         // The intact point lies inside the box expected below, so the result is the same whether
         // or not it is kept.
         part.items.Add<PrcPointSet>().points = {{1, 1, 1}, {number, 1, 1}};
       }},
      {"a place",
       [](PrcPart&, PrcOccurrence& occurrence, double number) {
         // The expected box does not move, so the part must show as if it had no placement.
         occurrence.placement = PrcPlacement::At({0, number, 0});
       }},
  };
  for (const auto& c : cases) {
    // 1e300 is finite as a double but far beyond the range of float; NaN makes every ordered
    // comparison false.
    for (const double number : {1e300, std::numeric_limits<double>::quiet_NaN()}) {
      SCOPED_TRACE(testing::Message() << c.what << ": " << number);
      PrcModel model;
      PrcPart& part = model.AddPart("part");
      // This intact triangle spans 0 to 4 on each axis and so gives the whole expected box.
      part.AddMesh({{0, 0, 0}, {4, 0, 0}, {0, 4, 4}}, {{0, 1, 2}});
      c.damage(part, model.AddOccurrence("part", part), number);
      ImportedScene scene(model.Write());
      plain::BOX3D box;
      EXPECT_TRUE(scene.Scene().GetBoundingBox(box, plain::MATRIX3D(), 0, kBoxShown));
      // Compared exactly, since 0 and 4 have no rounding in float.
      for (const float corner : {box.min.x, box.min.y, box.min.z}) EXPECT_EQ(0, corner);
      for (const float corner : {box.max.x, box.max.y, box.max.z}) EXPECT_EQ(4, corner);
    }
  }
}
