/*
 * Checks the status texts, the ranking of topology findings and the early return of
 * QV_RETURN_IF_FAILED.
 */
#include "foundation/QvStatus.h"

#include <gtest/gtest.h>

TEST(QvStatus, HasATextForEveryNumber) {
  EXPECT_STREQ("NULL Pointer", stStatusText(kStatusNullPointer));
  EXPECT_STREQ("Error 9", stStatusText(enum_QvStatus{9}));
  EXPECT_EQ(kStatusNullPointer, QvReported(kStatusNullPointer));
}

TEST(QvStatus, RanksTopologyErrors) {
  // Each row holds a, b and the expected result. Some pairs appear in both orders, such as 1 and
  // 3, because the two arguments take different branches.
  const int cases[][3] = {{1, 3, 1},   {3, 1, 1},  {6, 2, 2}, {3, 6, 3},  {0, 7, 7},
                          {2, 21, 21}, {4, 2, 4},  {5, 4, 5}, {21, 2, 21}, {2, -1, -1}};
  for (const auto& c : cases) {
    const enum_QvStatus a{c[0]}, b{c[1]}, greatest{c[2]};
    EXPECT_EQ(greatest, GetGreatestTopologyError(a, b)) << c[0] << " and " << c[1];
  }
}

TEST(QvStatus, LeavesTheFunctionThatFails) {
  int steps = 0;
  const auto run = [&](enum_QvStatus first) {
    QV_RETURN_IF_FAILED(first);
    ++steps;
    return kStatusNoBox;
  };
  EXPECT_EQ(kStatusBreak, run(kStatusBreak));
  // Still 0, as the macro returned before the increment.
  EXPECT_EQ(0, steps);
  EXPECT_EQ(kStatusNoBox, run(kStatusOk));
}
