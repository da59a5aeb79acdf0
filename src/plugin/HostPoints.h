/// Points as the host stores them, and the vectors that one computes with.
#pragma once

#include "foundation/QvgVector.h"
#include "host/interface/plain.h"

inline QvgVector3d FromHost(const plain::POINT3D& p) { return {p.x, p.y, p.z}; }

inline plain::POINT3D ToHost(const QvgVector3d& v) {
  return {static_cast<float>(v.x), static_cast<float>(v.y), static_cast<float>(v.z)};
}
