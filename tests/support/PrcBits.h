#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <vector>

/// A text as files store it: absent, empty or full.
using PrcText = std::optional<std::string>;

/// The bits of one section or record, written field by field.  Nothing here knows what a field
/// means: the records do.
///
///     PrcBits bits;
///     bits.UInt(300);
///     bits.Double(0.5);
///     const std::vector<unsigned char> bytes = bits.Bytes();
class PrcBits {
 public:
  PrcBits();
  PrcBits(PrcBits&&);
  ~PrcBits();

  /// The `count` low bits of `value`, 1 to 32 of them, the highest first.
  void Bits(unsigned value, unsigned count);
  void Bit(bool value) { Bits(value, 1); }
  void Char(unsigned char value) { Bits(value, 8); }
  void UInt(unsigned value);
  void Int(int value);
  void Double(double value);
  void Doubles(const std::vector<double>& values);  // without their count
  void Text(const PrcText& value);
  void Append(const PrcBits& bits);

  std::size_t Count() const { return m_count; }

  /// Has the unsigned number at `index`, from 0, written as `value`.  Every count is one of these
  /// numbers, so a loop up to `NumberCount` of a sound record makes all its false counts.
  void Falsify(std::size_t index, unsigned value) {
    m_falseIndex = index;
    m_falseValue = value;
  }
  std::size_t NumberCount() const { return m_numberCount; }

  /// Everything, the last byte filled up with 0 bits.  Nothing is written after this.
  const std::vector<unsigned char>& Bytes() const;

 private:
  struct Stream;
  std::unique_ptr<Stream> m_stream;
  std::size_t m_count = 0;
  std::size_t m_numberCount = 0;
  std::size_t m_falseIndex = -1;
  unsigned m_falseValue = 0;
};
