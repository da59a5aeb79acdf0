#pragma once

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

  /// A number without sign, behind its width in 5 bits.
  int Get_xk_unsigned(unsigned int& value) {
    unsigned int width = 0, bits = 0;
    if (!m_father.get_bits(5, &width)) return 0;
    if (width > 0 && !m_father.get_bits(width, &bits)) return 0;
    value = bits;
    return 1;
  }

 private:
  QvgDeserialization& m_father;
};
