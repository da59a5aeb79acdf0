#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <random>
#include <vector>

extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t* data, std::size_t size, std::size_t maxSize);

/// Changes an inflated section of a file so that most of its fields stay what they are.
///
///     std::minstd_rand random(seed);
///     Change(section, random);

using Bytes = std::vector<unsigned char>;
using Random = std::minstd_rand;

inline std::size_t Below(std::size_t limit, Random& random) { return random() % limit; }

using Bits = std::vector<bool>;

inline Bits BitsOf(const Bytes& bytes) {
  Bits bits;
  for (const unsigned char byte : bytes) {
    for (int bit = 7; bit >= 0; --bit) bits.push_back(byte >> bit & 1);
  }
  return bits;
}

inline Bytes BytesOf(const Bits& bits) {
  Bytes bytes((bits.size() + 7) / 8);
  for (std::size_t i = 0; i < bits.size(); ++i) bytes[i / 8] |= bits[i] << (7 - i % 8);
  return bytes;
}

// Some small, some at the limits.
inline unsigned AnyNumber(Random& random) {
  const unsigned number = Below(3, random) == 0 ? 1u << Below(32, random) : Below(300, random);
  return number - Below(2, random);
}

// A number is groups of a 1 bit and a byte, up to a 0 bit.
inline Bits Written(unsigned number) {
  Bits bits;
  for (; number != 0; number >>= 8) {
    bits.push_back(true);
    for (int bit = 7; bit >= 0; --bit) bits.push_back(number >> bit & 1);
  }
  bits.push_back(false);
  return bits;
}

// Fields start at any bit, so here a section changes by bits, and what follows stays as it is.
// Where a number starts by chance, it becomes another one; or any bits take the place of others.
inline void ChangeBits(Bytes& bytes, Random& random) {
  Bits bits = BitsOf(bytes);
  const std::size_t begin = Below(bits.size() + 1, random);
  std::size_t end = begin;
  Bits added;
  if (Below(3, random) != 0) {
    while (end < bits.size() && bits[end]) end += 9;
    ++end;
    added = Written(AnyNumber(random));
  } else {
    end += Below(37, random);
    added.resize(Below(37, random));
    for (std::size_t i = 0; i < added.size(); ++i) added[i] = Below(2, random) == 0;
  }
  bits.erase(bits.begin() + begin, bits.begin() + std::min(end, bits.size()));
  bits.insert(bits.begin() + begin, added.begin(), added.end());
  bytes = BytesOf(bits);
}

inline void Change(Bytes& bytes, Random& random) {
  if (Below(3, random) != 0) return ChangeBits(bytes, random);
  const std::size_t size = bytes.size();
  bytes.resize(size + 4096);
  bytes.resize(LLVMFuzzerMutate(bytes.data(), size, bytes.size()));
}
