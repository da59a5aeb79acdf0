#include "host/scene/POINT3D.h"

#include <gtest/gtest.h>

static const double kPi = 3.141592653589793;

TEST(POINT3D, NormalizesTheZeroVectorToZ) {
  POINT3D zero;
  zero.Normalize();
  EXPECT_EQ(POINT3D(0, 0, 1), zero);
  POINT3D long3(0, 3, 4);
  long3.Normalize();
  EXPECT_EQ(POINT3D(0, 0.6f, 0.8f), long3);
}

TEST(POINT3D, ChangesAllComponents) {
  POINT3D p(1.25f, -1.25f, 0.2f);
  p.Round(0);
  EXPECT_EQ(POINT3D(1.25f, -1.25f, 0.2f), p);
  p.Round(0.5f);
  EXPECT_EQ(POINT3D(1.5f, -1.5f, 0), p);   // halves go away from 0
  p.Limit(-1, 1);
  EXPECT_EQ(POINT3D(1, -1, 0), p);
  p.ABS();
  EXPECT_EQ(POINT3D(1, 1, 0), p);

  const POINT3D swapped[] = {{1, 2, 3}, {1, 3, 2}, {2, 1, 3}, {2, 3, 1},
                             {3, 1, 2}, {3, 2, 1}, {1, 2, 3}};
  for (int type = 0; type < 7; ++type) {
    p = POINT3D(1, 2, 3);
    p.Swap(type);
    EXPECT_EQ(swapped[type], p) << type;
  }
}

TEST(POINT3D, CodesDirections) {
  const struct {
    POINT3D normal;
    unsigned int high, low;
  } cases[] = {
      {{0, 0, 1}, 0, 0},     {{1, 0, 0}, 500, 0},    {{0, 1, 0}, 500, 250},
      {{0, -1, 0}, 500, 750}, {{-1, 0, 0}, 500, 500}, {{0, 0, -1}, 1000, 0},
  };
  for (const auto& c : cases) {
    const unsigned int code = c.normal.EncodeNormal(1000);
    EXPECT_EQ(c.high << 16 | c.low, code);
    POINT3D again;
    again.DecodeNormal(code, 1000);
    EXPECT_LT((again - c.normal).Length(), 1e-6);
  }
}

TEST(POINT3D, MeasuresAngles) {
  const struct {
    double x, y, positive, any;
  } cases[] = {
      {0, 0, 0, 0},
      {1, 0, 2 * kPi, 0},
      {0, 1, kPi / 2, kPi / 2},
      {0, -1, 3 * kPi / 2, -kPi / 2},
      {-1, 0, kPi, kPi},
      {-1, -1, 5 * kPi / 4, 5 * kPi / 4},
      {1, -1, 7 * kPi / 4, -kPi / 4},
  };
  for (const auto& c : cases) {
    EXPECT_DOUBLE_EQ(c.positive, p_GetAngleByXY(c.x, c.y)) << c.x << " " << c.y;
    EXPECT_DOUBLE_EQ(c.any, GetAngleByXY(c.x, c.y)) << c.x << " " << c.y;
  }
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
