/// What the host computes with placements.
#pragma once

#include <cstring>

#include "host/interface/plain.h"

namespace headless {

/// Bit for bit.
inline bool Same(const plain::MATRIX3D& a, const plain::MATRIX3D& b) {
  return std::memcmp(&a, &b, sizeof a) == 0;
}

/// First a, then b.
inline plain::MATRIX3D Multiply(const plain::MATRIX3D& a, const plain::MATRIX3D& b) {
  plain::MATRIX3D product;
  for (int row = 0; row < 4; ++row) {
    for (int column = 0; column < 4; ++column) {
      double sum = 0.0;
      for (int k = 0; k < 4; ++k) sum += a.m[row][k] * b.m[k][column];
      product.m[row][column] = sum;
    }
  }
  return product;
}

inline plain::POINT3D Transform(const plain::POINT3D& p, const plain::MATRIX3D& matrix) {
  const auto& m = matrix.m;
  const auto along = [&](int column) {
    return static_cast<float>(p.x * m[0][column] + p.y * m[1][column] + p.z * m[2][column] +
                              m[3][column]);
  };
  return {along(0), along(1), along(2)};
}

/// Makes room for a point.  One that is no number is left out.
inline void Extend(plain::BOX3D& box, const plain::POINT3D& p) {
  const auto extend = [](float value, float& min, float& max) {
    if (value < min) min = value;
    if (value > max) max = value;
  };
  extend(p.x, box.min.x, box.max.x);
  extend(p.y, box.min.y, box.max.y);
  extend(p.z, box.min.z, box.max.z);
}

}  // namespace headless
