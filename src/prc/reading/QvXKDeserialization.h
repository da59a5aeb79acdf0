#pragma once

#include "foundation/QvgVector.h"
#include "prc/reading/QvgDeserialization.h"

/// Reads the compact numbers of the compressed forms, whose widths stand elsewhere in the file.
///
///     QvXKDeserialization compact(reader);
///     int x = 0;
///     if (!compact.GetIntFromBinary(width, x)) return reader->Fail();
///
/// Each read answers 1, or 0 when the data ends or the width fits no number; the output is then
/// unchanged.
class QvXKDeserialization {
 public:
  explicit QvXKDeserialization(QvgDeserialization* father) : m_father(*father) {}

  /// A sign and width - 1 digits; the width is 1 to 32.
  int GetIntFromBinary(unsigned int width, int& value) {
    unsigned int bits = 0;
    if (!m_father.get_bits(width, &bits)) return 0;
    const unsigned int sign = 1u << (width - 1);
    const int magnitude = static_cast<int>(bits & (sign - 1));
    value = bits & sign ? -magnitude : magnitude;
    return 1;
  }

  /// A number without sign; the width is 0 to 32, and 0 reads nothing but a 0.
  int GetUlongFromBinary(unsigned int width, unsigned int& value) {
    unsigned int bits = 0;
    if (width > 0 && !m_father.get_bits(width, &bits)) return 0;
    value = bits;
    return 1;
  }

  /// The same behind its width in 5 bits.
  int Get_xk_unsigned(unsigned int& value) {
    unsigned int width = 0;
    return m_father.get_bits(5, &width) && GetUlongFromBinary(width, value);
  }

  /// A multiple of `step`, stored as by GetIntFromBinary.
  int GetDoubleFromBinary(unsigned int width, double step, double& value) {
    int steps = 0;
    if (!GetIntFromBinary(width, steps)) return 0;
    value = steps * step;
    return 1;
  }

  /// How many bits a number without sign gets when it is packed: up to one more than it needs.
  static unsigned int GetNbBitToSetBinaryOfUlong(unsigned int value) {
    unsigned int count = 1;
    for (unsigned long long power = 1; value > power; power *= 2) ++count;
    return count;
  }

  /// A point of the grid of `step`.
  int GetPointFromBinary(unsigned int width, double step, QvgVector3d& point) {
    QvgVector3d read;
    for (int axis = 0; axis < 3; ++axis) {
      if (!GetDoubleFromBinary(width, step, read[axis])) return 0;
    }
    point = read;
    return 1;
  }

 private:
  QvgDeserialization& m_father;
};
