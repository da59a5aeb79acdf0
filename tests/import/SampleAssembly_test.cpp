// samples/assembly.prc: what it was made from, and what ./run prints for it.
#include <gtest/gtest.h>

#include <fstream>

#include "host/headless/SceneTree.h"
#include "tests/support/ImportedScene.h"
#include "tests/support/PrcModel.h"
#include "tests/support/PrcShape.h"
#include "tests/support/Samples.h"
#include "tests/support/WrittenText.h"

using Bytes = std::vector<unsigned char>;

// A trolley on four wheels, with a fifth on its deck: all of them one part.  Lengths are inches.
static Bytes Trolley() {
  // The references returned by AddPart and AddOccurrence are held while more parts and occurrences
  // are added, so the model must not move earlier ones.
  PrcModel model;
  model.unitIsKnown = true;
  // Millimetres to the unit: 25.4 makes the printed "1 unit is 0.0254 m".
  model.unit = 25.4;
  const unsigned wood = model.AddStyle({0.8, 0.6, 0.4});
  const unsigned black = model.AddStyle({0.1, 0.1, 0.1});
  const unsigned red = model.AddStyle({1, 0, 0});
  // The second argument is the opacity out of 255: 102 / 255 is the alpha of 0.4 in the printed
  // tree.
  const unsigned clear = model.AddStyle({0, 0.5, 1}, 102);

  PrcPart& board = model.AddPart();
  PrcMesh& planks = board.AddMesh(PrcBox(30, 16, 1).Plain());
  planks.name = "planks";
  planks.graphics.style = wood;
  PrcOccurrence& deck = model.AddOccurrence("deck", board);
  deck.placement = PrcPlacement::At({0, 0, 3});

  PrcPart& wheel = model.AddPart();
  wheel.attributes = {{"Material", {"rubber"}}};
  PrcMesh& tyre = wheel.AddMesh(PrcCylinder(3, 1, 24).Plain());
  tyre.name = "tyre";
  tyre.graphics.style = black;
  const auto addWheel = [&](const char* name, const PrcPoint& place) -> PrcOccurrence& {
    PrcOccurrence& occurrence = model.AddOccurrence(name, wheel);
    const auto& [x, y, z] = place;  // the axis, z, turns to y
    // The numbers go column by column: x stays, y turns to -z, and z to y. A wheel one inch thick
    // at y = -1 thus reaches from -1 to 0, just beside the deck, and one at 16 reaches to 17.
    occurrence.placement = PrcPlacement::Matrix({1, 0, 0, 0, 0, 0, -1, 0, 0, 1, 0, 0, x, y, z, 1});
    return occurrence;
  };
  const auto change = [&](PrcOccurrence& occurrence, const char* name, unsigned style) {
    // The reference changes name and style for this occurrence alone; other occurrences of the
    // wheel keep the black "tyre".
    PrcEntityReference& reference = occurrence.entityReferences.Add<PrcEntityReference>();
    reference.target = tyre;
    reference.name = name;
    reference.graphics.style = style;
  };
  PrcOccurrence& left = addWheel("left wheel", {0, -1, 0});
  PrcOccurrence& right = addWheel("right wheel", {0, 16, 0});
  // It has the name and place of the wheel in front, since places count from the axle: the rear
  // axle alone brings this one to x = 4.
  PrcOccurrence& worn = addWheel("left wheel", {0, -1, 0});
  change(worn, "worn tyre", red);
  PrcOccurrence& other = addWheel("right wheel", {0, 16, 0});
  PrcOccurrence& front = model.AddOccurrence("front axle", {}, {left, right});
  front.placement = PrcPlacement::At({26, 0, 0});
  PrcOccurrence& rear = model.AddOccurrence("rear axle", {}, {worn, other});
  rear.placement = PrcPlacement::At({4, 0, 0});
  PrcOccurrence& spare = model.AddOccurrence("spare wheel", wheel);
  spare.placement = PrcPlacement::At({15, 8, 5});
  // The mirror turns the thickness downwards, so the wheel fills z from 5 to 4 and lies on the
  // deck, whose top is at 3 + 1. Unmirrored it would reach 6, and the expected box ends at 5. The
  // placement must be set before its flag.
  spare.placement->behaviour |= 0x04;  // mirrored
  change(spare, "wrapped tyre", clear);
  model.AddOccurrence("trolley", {}, {deck, front, rear, spare});
  return model.Write();
}

static std::string Tree(const Bytes& file) {
  ImportedScene scene(file);
  return WrittenText([&](std::FILE* stream) { headless::PrintTree(stream, scene.Scene()); });
}

TEST(SampleAssembly, PrintsItsPartsWithNamesPlacesAndColors) {
  // Six nodes show a mesh, but three of them share the plain tyre. So there are 4 meshes, with 12
  // + 3 * 96 = 300 triangles.
  const std::string expected = R"(15 nodes, 4 meshes, 300 triangles, 5 materials
from (0, -1, -3) to (30, 17, 5)
1 unit is 0.0254 m

trolley (product occurrence, shown)
  deck (product occurrence, shown, at (0, 0, 3))
    planks (poly-B-rep model, shown): 38 points, 12 triangles, 30 lines; PRCColor#0 (0.8, 0.6, 0.4)
  front axle (product occurrence, shown, at (26, 0, 0))
    left wheel (product occurrence, shown, at (0, -1, 0), turned)
      tyre (poly-B-rep model, shown): 150 points, 96 triangles, 100 lines; PRCColor#1 (0.1, 0.1, 0.1)
    right wheel (product occurrence, shown, at (0, 16, 0), turned)
      tyre (poly-B-rep model, shown): 150 points, 96 triangles, 100 lines; PRCColor#1 (0.1, 0.1, 0.1)
  rear axle (product occurrence, shown, at (4, 0, 0))
    left wheel (product occurrence, shown, at (0, -1, 0), turned)
      worn tyre (poly-B-rep model, shown): 150 points, 96 triangles, 100 lines; PRCColor#2 (1, 0, 0)
    right wheel (product occurrence, shown, at (0, 16, 0), turned)
      tyre (poly-B-rep model, shown): 150 points, 96 triangles, 100 lines; PRCColor#1 (0.1, 0.1, 0.1)
  spare wheel (product occurrence, shown, at (15, 8, 5), mirrored)
    wrapped tyre (poly-B-rep model, shown): 150 points, 96 triangles, 100 lines; PRCColor#3 (0, 0.5, 1) alpha 0.4
)";
  const Bytes trolley = Trolley();
  // To replace the sample with, once the trolley has changed.
  std::ofstream(BuildFolder() + "assembly.prc", std::ios::binary)
      .write(reinterpret_cast<const char*>(trolley.data()), trolley.size());
  // Checks the trolley as it is written now; the next line checks the stored file against the same
  // text. If only that one fails, the stored file no longer matches the trolley built here.
  EXPECT_EQ(expected, Tree(trolley));
  EXPECT_EQ(expected, Tree(Sample("assembly")));
}
