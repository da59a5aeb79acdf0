#pragma once

#include <random>

#include "geometry/core/QvgAxis2Placement.h"

/// Numbers as the dice fall, the same ones in each run:
///
///     Random random;
///     const QvgVector3d point = random.Vector();
class Random {
 public:
  explicit Random(unsigned seed = 1) : engine(seed) {}

  double operator()(double min = -3, double max = 3) {
    return std::uniform_real_distribution<double>(min, max)(engine);
  }
  /// Both ends count.
  int Whole(int min, int max) { return std::uniform_int_distribution<int>(min, max)(engine); }

  /// Each coordinate by itself.
  QvgVector3d Vector(double min = -3, double max = 3) {
    const double x = (*this)(min, max), y = (*this)(min, max);
    return {x, y, (*this)(min, max)};
  }

  /// A frame anywhere, turned at random.
  QvgAxis2Placement Placement() {
    const QvgVector3d origin = Vector(), x = Vector();
    return {origin, x, Vector()};
  }

  std::mt19937 engine;
};
