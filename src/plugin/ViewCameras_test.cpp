/*
 * Tries the camera helpers on an eye that looks along -z and on one that looks straight up, where
 * no upward direction is left.
 */
#include "plugin/ViewCameras.h"

#include <gtest/gtest.h>

#include "host/scene/MATRIX3D.h"

TEST(ViewCameras, LookAtTheirTargets) {
  const QvgVector3d eye(1, 2, 3), target(1, 2, -7);
  QvgVector3d up;
  s_GetVup(eye, target, up);
  EXPECT_EQ(QvgVector3d(0, 1, 0), up);
  MATRIX3D view;
  // The 5 along the line of sight has to drop out of `up`.
  s_ProcessCameraMatrix(view, eye, target, up + QvgVector3d(0, 0, 5));  // leaning back
  const struct {
    const char* what;
    POINT3D inView, inWorld;
  } cases[] = {{"the eye", {0, 0, 0}, {1, 2, 3}},
               {"the target", {0, 0, 10}, {1, 2, -7}},
               {"to the right and above", {1, 1, 0}, {2, 3, 3}}};
  for (const auto& c : cases) EXPECT_EQ(c.inWorld, view.PointTransform(c.inView)) << c.what;
  s_GetVup(eye, eye + QvgVector3d(0, 4, 0), up);
  EXPECT_EQ(QvgVector3d(), up) << "straight up";
}
