/// The point of a shape, for tests that only want to compare it: no number where there is none.
#pragma once

#include <gtest/gtest.h>

#include <cmath>

#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgSurface.h"

inline QvgVector3d PointOf(const QvgCurve& curve, double t, bool onExtension = false) {
  QvgVector3d point(NAN, NAN, NAN);
  EXPECT_EQ(kStatusOk, curve.EvaluatePoint(t, 1e-9, onExtension, point)) << t;
  return point;
}

inline QvgVector3d PointOf(const QvgSurface& surface, const QvgVector2d& uv,
                           bool onExtension = false) {
  QvgVector3d point(NAN, NAN, NAN);
  EXPECT_EQ(kStatusOk, surface.Evaluate(uv, 0, 1e-9, onExtension, &point)) << uv.x << ' ' << uv.y;
  return point;
}
