#include "host/scene/QUAT.h"

#include <gtest/gtest.h>

#include <cmath>

#include "host/scene/AFFINEPARTS.h"

static const float kQuarterTurn = 1.5707963f;
static const float kRoot = 0.70710678f;

static QUAT Inverted(QUAT q) {
  q.Invert();
  return q;
}

static QUAT FlippedTwice(QUAT q) {
  q.Flip();
  q.Flip();
  return q;
}

TEST(QUAT, ConvertsAndCalculates) {
  const QUAT none(0, 0, 0, 1);
  const QUAT quarter(ANGLEAXIS(0, 0, 1, kQuarterTurn));
  const ANGLEAXIS back(quarter);
  MATRIX3D turn, doubled;
  turn.SetRotate(ANGLEAXIS(1, 2, 3, 0.7f));
  doubled.SetRotate(QUAT(turn));
  doubled.Rotate(ANGLEAXISex{POINT3D(5, 0, 0), ANGLEAXIS(0, 0, 1, 0)});   // no angle, no turn
  const QUAT ofTurn(turn);
  const QUAT far(0, 0, -std::sin(1.0f), -std::cos(1.0f));

  const struct {
    const char* what;
    QUAT expected;
    QUAT found;
  } cases[] = {
      {"a new one is half a turn", {0, 0, 1, 0}, QUAT()},
      {"of an axis and an angle", {0, 0, -kRoot, kRoot}, quarter},
      {"the way back is the inverse turn", {0, 0, -1, kQuarterTurn},
       {back.x, back.y, back.z, back.angle}},
      {"of a matrix and back", ofTurn, QUAT(doubled)},
      {"of the angles of a matrix", ofTurn, QUAT(POINT3D(ofTurn))},
      {"inverse", {-1 / 30.f, -2 / 30.f, -3 / 30.f, 4 / 30.f}, Inverted(QUAT(1, 2, 3, 4))},
      {"inverse of nothing", {0, 0, 0, 0}, Inverted(QUAT(0, 0, 0, 0))},
      {"quotient has length 1", none, Qt_Scale(quarter, 3) / quarter},
      {"product with the inverse", none, quarter * Inverted(quarter)},
      {"exchanging y and z twice", ofTurn, FlippedTwice(ofTurn)},
      {"between, at the start", quarter, QUAT(0, quarter, none, 0)},
      {"between, half way", {0, 0, -std::sin(kQuarterTurn / 4), std::cos(kQuarterTurn / 4)},
       QUAT(0.5f, quarter, none, 0)},
      {"between, by the shorter way", {0, 0, std::sin(0.5f), std::cos(0.5f)},
       QUAT(0.5f, none, far, 0)},
      {"between, a half turn more", {0, 0, std::cos(kQuarterTurn / 4), std::sin(kQuarterTurn / 4)},
       QUAT(0.5f, quarter, none, 1)},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_NEAR(c.expected.x, c.found.x, 1e-6);
    EXPECT_NEAR(c.expected.y, c.found.y, 1e-6);
    EXPECT_NEAR(c.expected.z, c.found.z, 1e-6);
    EXPECT_NEAR(c.expected.w, c.found.w, 1e-6);
  }
  const ANGLEAXIS ofNone(none);
  EXPECT_EQ(1.0f, ofNone.x);
  EXPECT_EQ(0.0f, ofNone.angle);
}
