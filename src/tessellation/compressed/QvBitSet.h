#pragma once

#include <cstdint>

#include "foundation/QvArrays.h"

class QvDeserialization;

/// Bits that lie in the file as whole words, and are taken later one by one or as small numbers.
/// Within a word the lowest bit comes first.
///
///     QvBitSet bits;
///     if (!bits.Deserialize(reader)) return 0;
///     bool bit = false;
///     while (bits.GetBit(bit)) ...
///
/// Whoever takes more than is left gets false, and the output is unchanged.
///
/// New bits are added behind each other, and the last word is closed with AddRemaindedBit: from
/// then on they can be taken, and Words has what a file needs.
class QvBitSet {
 public:
  /// Reads the words.  1, or 0 with the reader's error set.
  int Deserialize(QvDeserialization* reader);

  void Clear() { *this = QvBitSet(); }
  void AddBit(bool bit);
  /// The lowest `count` bits of a number (at most 32), the lowest one first.
  void AddValue(unsigned int value, unsigned int count);
  void AddRemaindedBit();

  /// What was added, as it lies in the file.  The last word is always a partly used one, be it
  /// empty; BitsInLastWord goes with it.
  QvTArray<unsigned int> Words() const;
  unsigned int BitsInLastWord() const { return static_cast<unsigned int>(m_end % 32); }

  std::uint64_t BitsLeft() const { return m_end - m_position; }

  bool GetBit(bool& bit) {
    const bool next = (Peek() >> 31) != 0;
    if (!Drop(1)) return false;
    bit = next;
    return true;
  }
  /// A number of `count` bits (at most 32), the lowest one first.
  bool GetValue(unsigned int count, unsigned int& value);

  /// The next 32 bits, the first one highest; 0 beyond the end.  They stay.
  unsigned int Peek() const {
    if (m_position >= m_end) return 0;
    const unsigned int* word = m_words.begin() + m_position / 32;
    const std::uint64_t two = std::uint64_t{word[0]} << 32 | word[1];
    return static_cast<unsigned int>(two << m_position % 32 >> 32);
  }
  bool Drop(unsigned int count) {
    if (count > BitsLeft()) return false;
    m_position += count;
    return true;
  }

 private:
  QvTArray<unsigned int> m_words;  // the first bit of each highest; one more than are in the file
  std::uint64_t m_position = 0;
  std::uint64_t m_end = 0;
};
