#include "host/scene/POINT3D.h"

#include <gtest/gtest.h>

TEST(POINT3D, NormalizesTheZeroVectorToZ) {
  POINT3D zero;
  zero.Normalize();
  EXPECT_EQ(POINT3D(0, 0, 1), zero);
  POINT3D long3(0, 3, 4);
  long3.Normalize();
  EXPECT_EQ(POINT3D(0, 0.6f, 0.8f), long3);
}

TEST(BOX3D, MeasuresOnlyWhatItHolds) {
  BOX3D box;
  box.Init();
  EXPECT_EQ(POINT3D(), box.Width());
  EXPECT_EQ(POINT3D(), box.Center());
  box.min = POINT3D(0, 0, 0);
  box.max = POINT3D(2, 4, 6);
  EXPECT_EQ(POINT3D(2, 4, 6), box.Width());
  EXPECT_EQ(POINT3D(1, 2, 3), box.Center());
}
