#pragma once

#include <type_traits>
#include <vector>

#include "tessellation/compressed/QvBitSet.h"

/// A list of small numbers in which frequent ones take few bits.  Their codes stand before the
/// list, in the same block.  A code begins with a 1 that only marks it, and no code is the start of
/// another.
///
///     QvTArray<signed char> widths;
///     if (!block.Deserialize(reader) || !THuffman(block, 6).Decompresser(widths)) return 0;
///
///     QvBitSet packed;
///     if (!THuffman(packed, 6).Compresser(widths)) return 0;
class THuffman {
 public:
  /// The numbers have `bits` bits, at most 16.
  THuffman(QvBitSet& block, unsigned int bits) : m_block(block), m_bits(bits) {}

  /// Where T has a sign, the highest bit is it.  1, or 0 when the block makes no sense.
  template <class T>
  int Decompresser(QvTArray<T>& values);

  /// Makes the block anew, of numbers of 8 bits at most; they have a sign where T has one.  0, and
  /// an unchanged block, for an empty list, for a number that takes more bits, and where a code
  /// would be longer than the 32 bits that readers accept.
  template <class T>
  int Compresser(const QvTArray<T>& values);

 private:
  struct Code {
    unsigned short number = 0;
    unsigned char length = 0;  // with the mark; 0 for none
  };
  struct PlacedCode {
    unsigned int first = 0;  // the code, filled up to 32 bits with 0
    Code code;
    unsigned int Last() const {
      return first | static_cast<unsigned int>(0xFFFFFFFFull >> code.length);  // by up to 32
    }
  };

  int ReadCodes(bool areSigned);
  int ReadCode(unsigned int lengthBits, bool isOnlyOne, bool isSigned);
  void FillStarts(unsigned int count);
  Code FindCode(unsigned int next) const;

  int Compress(const std::vector<unsigned char>& symbols);

  QvBitSet& m_block;
  unsigned int m_bits;
  std::vector<PlacedCode> m_codes;  // in order
  std::vector<Code> m_starts;       // the short code that begins like this
  unsigned int m_startShift = 0;
};

template <class T>
int THuffman::Decompresser(QvTArray<T>& values) {
  values.ReSet();
  if (m_block.BitsLeft() == 0) return 1;
  unsigned int count = 0;
  if (!ReadCodes(std::is_signed_v<T>) || !m_block.GetValue(32, count)) return 0;
  if (count > m_block.BitsLeft()) return 0;  // each takes one at least
  values = QvTArray<T>(count);
  if (count == 0) return 1;
  if (m_codes.empty()) return m_block.Peek() >> 31;  // nothing but zeros

  FillStarts(count);
  for (T& value : values) {
    const unsigned int next = m_block.Peek();
    Code code = m_starts[next << 1 >> m_startShift];
    if (code.length == 0) code = FindCode(next);
    if (code.length == 0 || !(next >> 31) || !m_block.Drop(code.length)) return 0;
    value = static_cast<T>(code.number);
  }
  return 1;
}

template <class T>
int THuffman::Compresser(const QvTArray<T>& values) {
  static_assert(sizeof(T) == 1);
  if (m_bits > 8) return 0;
  const int smallest = std::is_signed_v<T> ? -(1 << m_bits) / 2 : 0;
  std::vector<unsigned char> symbols;
  symbols.reserve(values.GetSize());
  for (const T value : values) {
    if (value < smallest || value >= smallest + (1 << m_bits)) return 0;
    symbols.push_back(static_cast<unsigned char>(value & ((1 << m_bits) - 1)));
  }
  return Compress(symbols);
}
