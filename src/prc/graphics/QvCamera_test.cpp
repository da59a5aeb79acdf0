/*
 * Checks the frame that a camera computes from its eye, target and up vector, first on cases
 * worked out by hand and then on random ones against OpenCASCADE. Each camera is read from a
 * serialized record, so its reading is exercised as well.
 */
#include "prc/graphics/QvCamera.h"

#include <gp_Ax3.hxx>
#include <gtest/gtest.h>

#include <random>

#include "geometry/core/QvgAxis2Placement.h"
#include "tests/support/PrcMarkup.h"
#include "tests/support/RecordReader.h"

namespace {

QvPtr<QvCamera> At(const PrcPoint& location, const PrcPoint& lookAt, const PrcPoint& up) {
  PrcCamera record;
  record.location = location;
  record.lookAt = lookAt;
  record.up = up;
  RecordReader reader(record.Body());
  const QvPtr<QvCamera> camera = new QvCamera;
  EXPECT_EQ(1, camera->Deserialize2(reader));
  return camera;
}

}  // namespace

TEST(QvCamera, LooksAgainstTheZAxisOfItsFrame) {
  QvgAxis2Placement frame;
  EXPECT_EQ(kStatusOk, At({0, 0, 10}, {0, 0, 0}, {0, 1, 0})->CalculateAxisPlacement(frame));
  EXPECT_EQ(QvgVector3d(0, 0, 10), frame.GetLocation());
  EXPECT_EQ(QvgVector3d(1, 0, 0), frame.GetXDirection());
  EXPECT_EQ(QvgVector3d(0, 0, 1), frame.GetZDirection());
  // With the eye on the target there is no direction to normalize; in the next case the view runs
  // along up, and the cross product vanishes.
  EXPECT_EQ(kStatusSevere, At({1, 2, 3}, {1, 2, 3}, {0, 1, 0})->CalculateAxisPlacement(frame));
  EXPECT_EQ(kStatusSevere, At({0, 0, 10}, {0, 0, 0}, {0, 0, 1})->CalculateAxisPlacement(frame));

  // A default-constructed engine has a fixed seed, so every run draws the same points.
  std::mt19937 random;
  const auto point = [&]() -> PrcPoint {
    std::uniform_real_distribution<double> real(-9, 9);
    return {real(random), real(random), real(random)};
  };
  for (int i = 0; i < 1000 && !HasFailure(); ++i) {
    const PrcPoint eye = point(), target = point(), up = point();
    ASSERT_EQ(kStatusOk, At(eye, target, up)->CalculateAxisPlacement(frame));
    // OpenCASCADE makes the same frame about another axis: up, with the view along its X.
    const gp_Ax3 expected(gp_Pnt(eye[0], eye[1], eye[2]), gp_Dir(up[0], up[1], up[2]),
                          gp_Dir(target[0] - eye[0], target[1] - eye[1], target[2] - eye[2]));
    // The Y axis of gp_Ax3 is Z x X, here up x view, while the camera's X is view x up: hence the
    // reversal.
    const struct {
      gp_Dir expected;
      QvgVector3d actual;
    } axes[] = {{expected.YDirection().Reversed(), frame.GetXDirection()},
                {expected.Direction(), frame.GetYDirection()},
                {expected.XDirection().Reversed(), frame.GetZDirection()}};
    for (const auto& axis : axes) {
      for (int k = 0; k < 3; ++k) EXPECT_NEAR(axis.expected.Coord(k + 1), axis.actual[k], 1e-9);
    }
  }
}
