#pragma once

#include <cstdint>

#include "tessellation/compressed/XKSupply.h"

/// Flags, and small numbers between them, bit after bit.  A number is as wide as the largest one
/// that could stand there, which both sides know.
///
///     bits.AddBoolean(true);
///     bits.AddBinaryOfUlongApprox(back, known - 1);
///
/// They are taken like any supply.
struct PrcBitSet : XKSupply<bool> {
  /// The bits for numbers up to `largest`.  They follow from the smallest power of 2 that is not
  /// below it: 1 for 0 and 1, 2 for 2, 3 for 3 and 4, 4 for 5 to 8.
  static unsigned int WidthOf(unsigned int largest) {
    unsigned int width = 1;
    while (std::uint64_t{1} << (width - 1) < largest) ++width;
    return width;
  }

  void AddBoolean(bool bit) { values.Add(bit); }
  void AddBinaryOfUlongApprox(unsigned int number, unsigned int largest) {
    const unsigned int width = WidthOf(largest);
    for (unsigned int i = 0; i < width; ++i) AddBoolean(std::uint64_t{number} >> i & 1);
  }
  unsigned int GetNbBit() const { return values.GetSize(); }

  /// False where the bits end.
  bool GetUlongFromBinary(unsigned int largest, unsigned int& number) {
    const unsigned int width = WidthOf(largest);
    number = 0;
    for (unsigned int i = 0; i < width; ++i) {
      bool bit = false;
      if (!Take(bit)) return false;
      number |= static_cast<unsigned int>(std::uint64_t{bit} << i);
    }
    return true;
  }
};
