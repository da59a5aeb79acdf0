#include "foundation/QvStatus.h"

#include <gtest/gtest.h>

TEST(QvStatus, HasATextForEveryNumber) {
  EXPECT_STREQ("NULL Pointer", stStatusText(kStatusNullPointer));
  EXPECT_STREQ("Error 9", stStatusText(static_cast<enum_QvStatus>(9)));
  EXPECT_EQ(kStatusNullPointer, QvReported(kStatusNullPointer));
}

TEST(QvStatus, RanksTopologyErrors) {
  const int cases[][3] = {{1, 3, 1},   {3, 1, 1},  {6, 2, 2}, {3, 6, 3},  {0, 7, 7},
                          {2, 21, 21}, {4, 2, 4},  {5, 4, 5}, {21, 2, 21}, {2, -1, -1}};
  for (const auto& c : cases) {
    EXPECT_EQ(c[2], GetGreatestTopologyError(static_cast<enum_QvStatus>(c[0]),
                                             static_cast<enum_QvStatus>(c[1])))
        << c[0] << " and " << c[1];
  }
}
