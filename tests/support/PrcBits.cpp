/*
 * Packs numbers and texts into a bit stream, each in a form whose length depends on its value. The
 * fields go through one serialization writer into a byte vector, while the bit count is kept
 * beside it by hand. That count must match what the writer puts out, since appending one stream to
 * another uses it to leave out the padding.
 */
#include "tests/support/PrcBits.h"

#include <array>
#include <cstdint>
#include <cstring>
#include <map>

#include "prc/reading/QvDoubleCodes.h"
#include "prc/reading/QvSerializationCallback.h"
#include "prc/reading/QvWriteStreamDevice.h"
#include "prc/reading/QvgSerialization.h"

namespace {

// The code table, turned round.
struct DoubleCodes {
  // Keyed by the bits of the double with the sign cleared; the exponents are indexed by the raw 11
  // bits, 1023 for 1.0.
  std::map<std::uint64_t, const char*> values;
  std::array<const char*, 2048> exponents = {};

  DoubleCodes() {
    for (const QvDoubleCode& code : kDoubleCodes) {
      if (code.kind == kFrequentDouble) {
        values[code.meaning] = code.bits;
      } else {
        exponents.at(code.meaning) = code.bits;
      }
    }
  }
};

void WriteCode(PrcBits& bits, const char* code) {
  for (; *code != 0; ++code) bits.Bit(*code == '1');
}

// How many of the bytes from `k` down to `last` equal the byte above them.
bool AllRepeat(const unsigned char* byte, int k, int last) {
  for (int i = k; i >= last; --i) {
    if (byte[i] != byte[i + 1]) return false;
  }
  return true;
}

// The distance to the nearest equal byte among those already written, 0 for none.
unsigned DistanceToEqual(const unsigned char* byte, int k) {
  // Stops at byte 5, as byte 6 also holds exponent bits. The result is at most 5, which leaves 6
  // free as a code of its own.
  for (int i = k + 1; i <= 5; ++i) {
    if (byte[i] == byte[k]) return i - k;
  }
  return 0;
}

}  // namespace

// Each member points to the one before it, so their order matters. The struct stays on the heap,
// so moving a PrcBits leaves these pointers valid.
struct PrcBits::Stream {
  std::vector<unsigned char> bytes;
  QvWriteStreamDevice device{AppendTo, &bytes};
  QvSerializationCallback stream{device};
  QvgSerialization writer;
  Stream() { writer.SetSerializationCallback(&stream); }

  static std::size_t AppendTo(std::size_t count, const void* source, void* bytes) {
    const auto from = static_cast<const unsigned char*>(source);
    auto& to = *static_cast<std::vector<unsigned char>*>(bytes);
    to.insert(to.end(), from, from + count);
    return count;
  }
};

PrcBits::PrcBits() : m_stream(std::make_unique<Stream>()) {}
PrcBits::PrcBits(PrcBits&&) = default;
PrcBits::~PrcBits() = default;

const std::vector<unsigned char>& PrcBits::Bytes() const {
  m_stream->stream.Flush();
  return m_stream->bytes;
}

void PrcBits::Bits(unsigned value, unsigned count) {
  m_stream->writer.add_bits(value, count);
  m_count += count;
}

void PrcBits::UInt(unsigned value) {
  // The false value is put in before counting, so the bit count fits what is really written.
  if (m_numberCount++ == m_falseIndex) value = m_falseValue;
  m_stream->writer.add_unsigned_integer(value);
  // A group is 9 bits and the end mark 1: 300 takes two groups, 19 bits, and 0 takes 1 bit.
  for (m_count += 1; value != 0; value >>= 8) m_count += 9;
}

void PrcBits::Int(int value) {
  // The reader takes the sign from the top bit of the last group, so a group more is needed
  // where that bit would tell the wrong sign.
  long long rest = value;
  // 128 gives the group 0x80, whose top bit reads as negative, so a group of 0 follows; -1 needs
  // only 0xFF.
  bool topBit = false;
  while (rest != (topBit ? -1 : 0)) {
    Bit(true);
    Char(rest & 0xFF);
    topBit = (rest & 0x80) != 0;
    rest >>= 8;
  }
  Bit(false);
}

void PrcBits::Double(double value) {
  static const DoubleCodes codes;
  std::uint64_t word = 0;
  std::memcpy(&word, &value, sizeof word);
  const bool negative = word >> 63;
  const std::uint64_t magnitude = word & ~(std::uint64_t{1} << 63);

  const auto frequent = codes.values.find(magnitude);
  if (frequent != codes.values.end()) {
    WriteCode(*this, frequent->second);
    // Zero has no sign bit, so -0.0 is written just as 0.0.
    if (magnitude != 0) Bit(negative);
    return;
  }
  WriteCode(*this, codes.exponents[magnitude >> 52]);
  Bit(negative);
  const bool hasMantissa = magnitude << 12 != 0;
  Bit(hasMantissa);
  if (!hasMantissa) return;
  // These 4 bits leave 48 of the mantissa, the six bytes 5 to 0 below.
  Bits((magnitude >> 48) & 0xF, 4);

  // Repeated bytes are stored as real files do it, so that readers meet every short form.
  unsigned char byte[7];
  for (int k = 0; k < 7; ++k) byte[k] = magnitude >> (8 * k);
  // A byte in full starts with a 1 bit, while the short codes 0 to 6 start with a 0 in their 4
  // bits. The bytes 99 99 99 99 99 9A after B9 become a full 99, then code 6 and 9A: 21 bits
  // instead of 54.
  for (int k = 5; k >= 0; --k) {
    if (k > 0 && AllRepeat(byte, k, 0)) return Bits(0, 4);
    if (k > 0 && AllRepeat(byte, k, 1)) {
      Bits(6, 4);
      return Char(byte[0]);
    }
    if (const unsigned distance = DistanceToEqual(byte, k)) {
      Bits(distance, 4);
    } else {
      Bit(true);
      Char(byte[k]);
    }
  }
}

void PrcBits::Doubles(const std::vector<double>& values) {
  for (const double value : values) Double(value);
}

void PrcBits::Text(const PrcText& value) {
  Bit(value.has_value());
  if (!value) return;
  UInt(value->size());
  for (const char c : *value) Char(c);
}

// Of 19 bits, two bytes go over whole and the top 3 bits of the third are shifted down by 5. The
// other stream is flushed by this, and its numbers do not join this one's NumberCount.
void PrcBits::Append(const PrcBits& bits) {
  const std::vector<unsigned char>& bytes = bits.Bytes();
  const std::size_t whole = bits.m_count / 8;
  for (std::size_t i = 0; i < whole; ++i) Char(bytes[i]);
  if (const unsigned rest = bits.m_count % 8) Bits(bytes[whole] >> (8 - rest), rest);
}
