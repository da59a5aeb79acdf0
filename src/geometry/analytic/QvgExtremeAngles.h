#pragma once

#include <cmath>

#include "geometry/core/QvgInterval.h"

/// The angles of a range, in radians, at which a circle can reach farthest along an axis of its
/// frame: both ends, and each multiple of a quarter turn between them.
///
///     for (double u : QvgExtremeAngles(range)) box.Set(...);
class QvgExtremeAngles {
 public:
  explicit QvgExtremeAngles(const QvgInterval& range) {
    m_angles[m_count++] = range.Min();
    m_angles[m_count++] = range.Max();
    // Four of them are all that matter, also in a range of 1e17, where steps get nowhere.
    const bool isWhole = range.Length() >= QvgMath::Pi2();
    const double first = isWhole ? 0.0 : std::ceil(range.Min() / QvgMath::Pi_2());
    for (int i = 0; i < 4; ++i) {
      const double angle = (first + i) * QvgMath::Pi_2();
      if (isWhole || range.IsPointIn(angle, /*strict=*/false)) m_angles[m_count++] = angle;
    }
  }

  const double* begin() const { return m_angles; }
  const double* end() const { return m_angles + m_count; }

 private:
  double m_angles[6];
  int m_count = 0;
};
