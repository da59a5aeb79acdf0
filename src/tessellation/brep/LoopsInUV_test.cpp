/*
 * Checks the loop helpers on small squares and triangles in the parameter plane: which way they
 * run, what lies inside, and which loop is the outer one. The loops are built from plain
 * coordinates, and where a function wants a whole face they are first put into a fresh record.
 */
#include "tessellation/brep/LoopsInUV.h"

#include <gtest/gtest.h>

#include <vector>

#include "tessellation/data/QvSolidFaceTessData.h"

namespace {

// One stripe for each run of points.
QvArrayOfStripes Loop(const std::vector<std::vector<QvPoint2dTess>>& runs) {
  // Nothing is joined or closed here: a run that continues another has to repeat the point they
  // share.
  QvArrayOfStripes loop;
  for (const auto& run : runs) {
    const QvPtr<QvStripe> stripe = new QvStripe;
    for (const QvPoint2dTess& uv : run) stripe->AddPoint(0, uv);
    loop.AddStripe(stripe);
  }
  return loop;
}

// Runs anticlockwise as long as min is less than max.
QvArrayOfStripes Square(float min, float max) {
  return Loop({{{min, min}, {max, min}, {max, max}, {min, max}, {min, min}}});
}

}  // namespace

TEST(LoopsInUV, KnowWhichWayTheyRun) {
  QvSense sense = QvSense::kUnknown;
  EXPECT_EQ(kStatusSevere, GetSenseOfStripes(Loop({{{0, 0}, {1, 1}, {2, 2}, {0, 0}}}), sense));
  EXPECT_EQ(QvSense::kUnknown, sense) << "it has no area";
  EXPECT_EQ(kStatusOk, GetSenseOfStripes(Square(0, 1), sense));
  EXPECT_EQ(QvSense::kSame, sense);
  // Up, right and back along the diagonal: twice the area is 0 - 1 + 0 = -1, so the loop is
  // clockwise. Both stripes count as one outline.
  EXPECT_EQ(kStatusOk,
            GetSenseOfStripes(Loop({{{0, 0}, {0, 1}}, {{0, 1}, {1, 1}, {0, 0}}}), sense));
  EXPECT_EQ(QvSense::kOpposite, sense);
}

TEST(LoopsInUV, TellWhatLiesInside) {
  QvSolidFaceTessData record;
  record.AddLoop(Square(0, 1), true);
  record.AddLoop(Loop({{{0, 0}, {1, 0}, {1, 1}, {0, 1}}}), true);  // the last side is missing
  const struct {
    QvgVector2d uv;
    bool isInside;
  } cases[] = {{{0.5, 0.5}, true}, {{1.5, 0.5}, false}, {{0.5, -0.5}, false},
               {{0.5, 0}, true},   {{1, 0.5}, false}};
  // The last two places lie on the outline, where either answer is allowed; a change there need
  // not be an error.
  for (const auto& c : cases) EXPECT_EQ(c.isInside, IsPoint2dInLoop(record, 0, c.uv)) << c.uv.x;
  EXPECT_TRUE(stIsPoint2dInLoop(Square(0, 1), {0.5, 0.5}));
  EXPECT_FALSE(stIsPoint2dInLoop(Square(0, 1), {0.5, 0})) << "on the outline";
  EXPECT_FALSE(stIsPoint2dInLoop({}, {0.5, 0.5}));
  for (const bool left : {true, false}) {
    // All sides are 3 long, so a y near 2 shows that the first of equal ones is taken, from (2, 2)
    // to (5, 2). Its left is the inside.
    const QvgVector2d beside = stGetMaterialPoint2dWithLoop(Square(2, 5), left);
    EXPECT_EQ(left, stIsPoint2dInLoop(Square(2, 5), beside));
    EXPECT_NEAR(2.0, beside.y, 1e-4);
  }
  EXPECT_EQ(QvgVector2d(), stGetMaterialPoint2dWithLoop({}, true));
  EXPECT_TRUE(IsPoint2dInLoop(record, 1, {0.5, 0.5}));
  // The record holds loops 0 and 1 only.
  EXPECT_FALSE(IsPoint2dInLoop(record, 2, {0.5, 0.5}));
}

TEST(LoopsInUV, FindTheOuterOne) {
  const struct {
    const char* what;
    std::vector<QvArrayOfStripes> loops;
    int outer;
  } cases[] = {
      {"none", {}, -1},
      {"the only one", {Square(0, 1)}, 0},
      {"the one round the others", {Square(1, 2), Square(0, 9), Square(3, 4)}, 1},
      {"the larger one side by side", {Square(0, 1), Square(2, 4)}, 1},
  };
  for (const auto& c : cases) {
    QvSolidFaceTessData record;
    for (const QvArrayOfStripes& loop : c.loops) record.AddLoop(loop, true);
    // Failure is expected for the record without loops alone, and the index must read -1 even
    // then.
    EXPECT_EQ(c.outer < 0, QvFailed(FindOuterLoop(record))) << c.what;
    EXPECT_EQ(c.outer, record.IndexOuterLoop()) << c.what;
  }
}
