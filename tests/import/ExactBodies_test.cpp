#include <gtest/gtest.h>

#include "tests/support/ImportedScene.h"
#include "tests/support/MeshTruth.h"

// Each kind of surface, of boundary and of place shows as what it is, closed where it is a solid.
TEST(ExactBodies, AreShownAsTheyAre) {
  const struct {
    const char* name;
    double reach = 2.0;
  } files[] = {
      {"assembly"}, {"bare"}, {"bare-cut"}, {"bare-plate"}, {"box"}, {"box-hole"}, {"compact"},
      {"compact-ball-patch"}, {"compact-box"}, {"compact-bracket"}, {"compact-cut"},
      {"compact-patch", 2.7},  // it bends, and is twisted too
      {"compact-wires"}, {"cone"}, {"cone-apex"}, {"cylinder"}, {"degenerate-edge"}, {"degrees"},
      {"extrusion"}, {"extrusion-closed"}, {"hollow"}, {"inches"}, {"loops-backwards"},
      {"many-faces"}, {"open-shell"}, {"over-the-seam"},
      {"patch-trimmed", 2.6},  // likewise
      {"places"}, {"plate-12-holes"}, {"reversed"}, {"revolution"}, {"rings"}, {"rings-bracket"},
      {"rings-cut"}, {"rounded-box"}, {"rounded-bracket"}, {"scaled-context"}, {"sliver"},
      {"sphere"}, {"sphere-cut"}, {"swapped"}, {"torus"}, {"two-bodies"}, {"two-pieces"},
      {"wires"},
  };
  for (const auto& file : files) {
    SCOPED_TRACE(file.name);
    const BodyTruths truths(file.name);
    EXPECT_EQ("", SceneFault(truths, ImportedScene(truths.File()), file.reach));
  }
}
