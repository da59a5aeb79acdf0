#include "tessellation/compressed/THuffman.h"

#include <algorithm>

int THuffman::ReadCodes(bool areSigned) {
  unsigned int count = 0, lengthBits = 0;
  if (!m_block.GetValue(m_bits + 1, count) || !m_block.GetValue(8, lengthBits)) return 0;
  if (count > 0xFFFF || lengthBits > 32) return 0;
  for (unsigned int i = 0; i < count; ++i) {
    if (!ReadCode(lengthBits, /*isOnlyOne=*/count == 1, areSigned)) return 0;
  }

  std::sort(m_codes.begin(), m_codes.end(),
            [](const PlacedCode& a, const PlacedCode& b) { return a.first < b.first; });
  const auto isStartOf = [](const PlacedCode& a, const PlacedCode& b) {
    return b.first <= a.Last();
  };
  return std::adjacent_find(m_codes.begin(), m_codes.end(), isStartOf) == m_codes.end();
}

int THuffman::ReadCode(unsigned int lengthBits, bool isOnlyOne, bool isSigned) {
  unsigned int number = 0, length = 0, bits = 0;
  if (!m_block.GetValue(m_bits, number) || !m_block.GetValue(lengthBits, length)) return 0;
  if (length > 32 || !m_block.GetValue(length, bits)) return 0;
  if (isOnlyOne) {
    if (length != 1 && length != 2) return 0;
    length = bits = 1;  // each value of the list is but the mark
  } else if (length == 0) {
    return 1;  // it does not occur
  } else if (length == 1) {
    length = bits = 2;  // in the list a 0 follows the mark
  }

  PlacedCode placed;
  placed.first = 0x80000000 | bits << (32 - length);
  placed.code.length = static_cast<unsigned char>(length);
  if (isSigned && number >> (m_bits - 1)) number -= 1u << m_bits;
  placed.code.number = static_cast<unsigned short>(number);
  m_codes.push_back(placed);
  return 1;
}

// A longer table finds more codes at once, but takes longer to fill than a short list to decode.
void THuffman::FillStarts(unsigned int count) {
  constexpr unsigned int kLongestStart = 14;
  unsigned int startBits = 1;
  while (startBits < kLongestStart && count >> startBits != 0) ++startBits;
  m_startShift = 32 - startBits;
  m_starts.assign(std::size_t{1} << startBits, Code());
  for (const PlacedCode& placed : m_codes) {
    if (placed.code.length > startBits + 1) continue;
    const unsigned int first = placed.first << 1 >> m_startShift;
    const unsigned int last = placed.Last() << 1 >> m_startShift;
    std::fill(m_starts.begin() + first, m_starts.begin() + last + 1, placed.code);
  }
}

THuffman::Code THuffman::FindCode(unsigned int next) const {
  const auto isBefore = [](unsigned int bits, const PlacedCode& placed) {
    return bits < placed.first;
  };
  const auto behind = std::upper_bound(m_codes.begin(), m_codes.end(), next, isBefore);
  if (behind == m_codes.begin() || next > behind[-1].Last()) return Code();
  return behind[-1].code;
}
