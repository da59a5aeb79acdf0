#include "prc/reading/QvgDeserialization.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "foundation/QvgMath.h"
#include "prc/reading/QvDeserializationCallback.h"
#include "prc/reading/QvDoubleCodes.h"

namespace {

constexpr unsigned int kLongestCode = 22;
constexpr unsigned int kShortCode = 11;  // found with one look; longer ones are rare exponents
constexpr unsigned int kCodeCount = std::size(kDoubleCodes);

struct DoubleCodeTables {
  struct Leaf {
    std::uint64_t value = 0;     // the frequent double, or the exponent at its place
    std::uint32_t firstKey = 0;  // the code, filled up with 0 bits to the longest length
    std::uint8_t length = 0;
    bool hasMantissa = false;
  };
  Leaf leaves[kCodeCount];
  std::uint16_t leafOfStart[1 << kShortCode] = {};  // the first leaf whose code starts like this
  bool isComplete = false;  // every sequence of bits starts with exactly one code
};

constexpr DoubleCodeTables stMakeTables() {
  DoubleCodeTables tables;
  std::uint32_t nextKey = 0;
  bool inOrder = true;
  for (unsigned int i = 0; i < kCodeCount; ++i) {
    const QvDoubleCode& code = kDoubleCodes[i];
    DoubleCodeTables::Leaf& leaf = tables.leaves[i];
    std::uint32_t key = 0;
    for (const char* bit = code.bits; *bit; ++bit, ++leaf.length) key = key << 1 | (*bit == '1');
    leaf.firstKey = key << (kLongestCode - leaf.length);
    leaf.hasMantissa = code.kind == kBiasedExponent;
    leaf.value = leaf.hasMantissa ? code.meaning << 52 : code.meaning;

    inOrder = inOrder && leaf.firstKey == nextKey;
    nextKey = leaf.firstKey + (1u << (kLongestCode - leaf.length));
    constexpr unsigned int kTail = kLongestCode - kShortCode;
    for (std::uint32_t start = (leaf.firstKey + (1u << kTail) - 1) >> kTail;
         start << kTail < nextKey; ++start) {
      tables.leafOfStart[start] = static_cast<std::uint16_t>(i);
    }
  }
  tables.isComplete = inOrder && nextKey == 1u << kLongestCode;
  return tables;
}

constexpr DoubleCodeTables kTables = stMakeTables();
static_assert(kTables.isComplete, "a code is missing, doubled or out of order");

// The code that `bits`, the next 22, begin with.
const DoubleCodeTables::Leaf& stFindLeaf(std::uint32_t bits) {
  const DoubleCodeTables::Leaf* leaf =
      kTables.leaves + kTables.leafOfStart[bits >> (kLongestCode - kShortCode)];
  if (leaf->length <= kShortCode) return *leaf;
  // Up to some thousand long codes share their start.
  const auto isBefore = [](std::uint32_t key, const DoubleCodeTables::Leaf& other) {
    return key < other.firstKey;
  };
  return *(std::upper_bound(leaf, std::end(kTables.leaves), bits, isBefore) - 1);
}

}  // namespace

QvgDeserialization::QvgDeserialization(QvReadStreamDevice& device, unsigned int firstBlockSize,
                                       bool)
    : m_source(std::make_unique<QvDeserializationCallback>(device, firstBlockSize)) {}

QvgDeserialization::QvgDeserialization(const unsigned char* bytes, std::size_t count, bool)
    : m_source(std::make_unique<QvDeserializationBuffer>(bytes, count)) {}

QvgDeserialization::QvgDeserialization(std::unique_ptr<QvGenericDeserialization> source)
    : m_source(source ? std::move(source)
                      : std::make_unique<QvDeserializationBuffer>(nullptr, 0)) {}

QvgDeserialization::~QvgDeserialization() = default;

int QvgDeserialization::get_boolean(bool* value, bool) {
  int bit = 0;
  if (!get_reference_bit(&bit)) return 0;
  *value = bit != 0;
  return 1;
}

int QvgDeserialization::get_boolean(int* value, bool) { return get_reference_bit(value); }

int QvgDeserialization::get_reference_bit(int* value, bool) {
  unsigned int bit = 0;
  if (!get_bits(1, &bit)) return 0;
  *value = static_cast<int>(bit);
  return 1;
}

int QvgDeserialization::get_character(char* value, bool) {
  unsigned int bits = 0;
  if (!get_bits(8, &bits)) return 0;
  *value = static_cast<char>(bits);
  return 1;
}

int QvgDeserialization::get_precision(unsigned int* value, bool) { return get_bits(4, value); }

// Reads groups of a 1 bit and eight bits, the lowest byte first, up to a 0 bit.  `width` becomes
// the number of bits that came.
static int stReadGroups(QvGenericDeserialization& source, std::uint32_t& value,
                        unsigned int& width) {
  for (width = 0; source.Need(1); width += 8) {
    if (source.Peek(1) == 0) {
      source.Drop(1);
      return 1;
    }
    if (width == 32) return source.Fail(kReadErrorCorrupt);  // no number of a file is wider
    if (!source.Need(9)) return 0;
    value |= static_cast<std::uint32_t>(source.Peek(9) & 0xFF) << width;
    source.Drop(9);
  }
  return 0;
}

int QvgDeserialization::get_unsigned_integer(unsigned int* value, bool) {
  std::uint32_t read = 0;
  unsigned int width = 0;
  if (!stReadGroups(*m_source, read, width)) return 0;
  *value = read;
  return 1;
}

int QvgDeserialization::get_integer(int* value, bool) {
  std::uint32_t read = 0;
  unsigned int width = 0;
  if (!stReadGroups(*m_source, read, width)) return 0;
  // The writer left out the groups that only repeat the sign.
  const bool isNegative = width > 0 && (read >> (width - 1) & 1) != 0;
  if (isNegative && width < 32) read |= ~std::uint32_t{0} << width;
  *value = static_cast<int>(read);
  return 1;
}

int QvgDeserialization::get_id(unsigned int* value, bool) {
  int isOfSecondRange = 0;
  unsigned int offset = 0;
  if (!get_reference_bit(&isOfSecondRange) || !get_unsigned_integer(&offset)) return 0;
  *value = (isOfSecondRange ? 1000000u : 10000u) + offset;
  return 1;
}

// Reads the 48 low bits of `bits`, whose upper 16 are known.  A byte is stored, or it repeats one
// above it.
static int stReadMantissaBytes(QvGenericDeserialization& source, std::uint64_t& bits) {
  // Most coordinates use all of their digits: six stored bytes in a row, taken at once.
  constexpr std::uint64_t kSixStoredBytes = 0x20100804020100;  // the 1 before each of them
  if (source.BitCount() < 54) source.Refill();
  if (source.BitCount() >= 54) {
    const std::uint64_t stored = source.Peek(54);
    if ((stored & kSixStoredBytes) == kSixStoredBytes) {
      for (unsigned int i = 0; i < 6; ++i) bits |= (stored >> 9 * i & 0xFF) << 8 * i;
      source.Drop(54);
      return 1;
    }
  }

  const auto byteAt = [&bits](unsigned int index) { return bits >> 8 * index & 0xFF; };
  for (unsigned int index = 6; index-- > 0;) {
    if (!source.Need(4)) return 0;
    if (source.Peek(1)) {
      if (!source.Need(9)) return 0;
      bits |= (source.Peek(9) & 0xFF) << 8 * index;
      source.Drop(9);
      continue;
    }
    const unsigned int repeat = static_cast<unsigned int>(source.Peek(4));
    source.Drop(4);
    if (repeat == 0 || repeat == 6) {  // the byte above goes on to the end, or to the last but one
      const unsigned int end = repeat == 0 ? 0 : 1;
      for (unsigned int i = index + 1; i-- > end;) bits |= byteAt(i + 1) << 8 * i;
      unsigned int lastByte = 0;
      if (repeat == 6 && !source.get_bits(8, &lastByte)) return 0;
      bits |= lastByte;
      return 1;
    }
    if (index + repeat > 5) return source.Fail(kReadErrorCorrupt);  // 7 is no code at all
    bits |= byteAt(index + repeat) << 8 * index;
  }
  return 1;
}

// Takes the code that the next bits begin with; null when the data ends within it.
static const DoubleCodeTables::Leaf* stReadCode(QvGenericDeserialization& source) {
  if (source.BitCount() < kLongestCode) source.Refill();
  for (;;) {
    // Near the end of the data fewer bits than the longest code may be there, and the missing ones
    // show as 0.  A code that is found within the bits that are there is right all the same.
    const auto bits = static_cast<std::uint32_t>(source.Peek(kLongestCode));
    const DoubleCodeTables::Leaf& leaf = stFindLeaf(bits);
    if (leaf.length <= source.BitCount()) {
      source.Drop(leaf.length);
      return &leaf;
    }
    if (!source.Need(source.BitCount() + 1)) return nullptr;
  }
}

int QvgDeserialization::get_double(double* value, bool) {
  QvGenericDeserialization& source = *m_source;
  const DoubleCodeTables::Leaf* leaf = stReadCode(source);
  if (!leaf) return 0;

  std::uint64_t bits = leaf->value;
  unsigned int field = 0;
  if (!leaf->hasMantissa) {
    if (bits != 0) {  // 0 has no sign
      if (!source.get_bits(1, &field)) return 0;
      bits |= std::uint64_t{field} << 63;
    }
  } else {
    if (!source.get_bits(2, &field)) return 0;
    bits |= std::uint64_t{field >> 1} << 63;
    const bool isPowerOfTwo = (field & 1) == 0;
    if (!isPowerOfTwo) {
      if (!source.get_bits(4, &field)) return 0;
      bits |= std::uint64_t{field} << 48;
      if (!stReadMantissaBytes(source, bits)) return 0;
    }
  }
  std::memcpy(value, &bits, sizeof bits);
  return 1;
}

// The digits of a fraction, the last one first: 41 stands for .14.
static double stFraction(unsigned int digits) {
  double fraction = 0.0;
  for (double divisor = 10.0; digits != 0; digits /= 10, divisor *= 10.0) {
    fraction = (digits % 10) / divisor + fraction;
  }
  return fraction;
}

int QvgDeserialization::get_loose_double(double* value, bool) {
  int isNotZero = 0, isNegative = 0, isSpecial = 0;
  if (!get_reference_bit(&isNotZero)) return 0;
  if (!isNotZero) {
    *value = 0.0;
    return 1;
  }
  if (!get_reference_bit(&isNegative) || !get_reference_bit(&isSpecial)) return 0;

  double magnitude = 1.0;
  if (!isSpecial) {
    unsigned int integer = 0, fraction = 0;
    if (!get_unsigned_integer(&integer) || !get_unsigned_integer(&fraction)) return 0;
    magnitude = integer + stFraction(fraction);
  } else {
    int isNotOne = 0, isInfinite = 0;
    if (!get_reference_bit(&isNotOne)) return 0;
    if (isNotOne) {
      if (!get_reference_bit(&isInfinite)) return 0;
      if (isInfinite) magnitude = QvgMath::Infinite();
      else if (!get_double(&magnitude)) return 0;
    }
  }
  *value = isNegative ? -magnitude : magnitude;
  return 1;
}

int QvgDeserialization::get_unsigned_integer_32_header(unsigned int* value, bool) {
  unsigned char bytes[4] = {};
  if (!get_block_header(4, bytes)) return 0;
  *value = UChar4AsU32(bytes);
  return 1;
}

int QvgDeserialization::DeserializeAdditionalData(QvgAdditionalData**) { return Fail(); }
