#include "tessellation/compressed/QvBitSet.h"

#include <algorithm>

#include "prc/reading/QvDeserialization.h"

// The first bit becomes the last.
static unsigned int stReversed(unsigned int word) {
  word = (word >> 1 & 0x55555555) | (word & 0x55555555) << 1;
  word = (word >> 2 & 0x33333333) | (word & 0x33333333) << 2;
  word = (word >> 4 & 0x0F0F0F0F) | (word & 0x0F0F0F0F) << 4;
  return __builtin_bswap32(word);
}

int QvBitSet::Deserialize(QvDeserialization* reader) {
  const auto readWord = [reader](unsigned int& word) {
    unsigned int bytes = 0;
    if (!reader->get_bits(32, &bytes)) return 0;
    word = stReversed(__builtin_bswap32(bytes));  // the lowest byte comes first
    return 1;
  };
  unsigned int usedInLast = 0;
  if (!reader->ReadValues(m_words, readWord)) return 0;
  if (!reader->Read(usedInLast)) return 0;

  const unsigned int wordCount = m_words.GetSize();
  usedInLast = std::min(usedInLast, 32u);
  const std::uint64_t used = wordCount > 0 ? (wordCount - 1) * std::uint64_t{32} + usedInLast : 0;
  m_words.Add(0);
  m_position = m_end = 0;
  if (used == 0) return 1;

  // Whoever asked for a few bits more than a block says it has, always got the last one again.
  // Here he does up to the end of its last word.
  m_end = wordCount * std::uint64_t{32};
  if (usedInLast == 32) return 1;
  const bool lastBit = m_words.begin()[(used - 1) / 32] >> (31 - (used - 1) % 32) & 1;
  const unsigned int unused = 0xFFFFFFFF >> usedInLast;
  unsigned int& lastWord = m_words.begin()[wordCount - 1];
  lastWord = lastBit ? lastWord | unused : lastWord & ~unused;
  return 1;
}

bool QvBitSet::GetValue(unsigned int count, unsigned int& value) {
  const unsigned int bits = stReversed(Peek());
  if (!Drop(count)) return false;
  value = count < 32 ? bits & ((1u << count) - 1) : bits;
  return true;
}

void QvBitSet::AddBit(bool bit) {
  if (m_end % 32 == 0) m_words.Add(0);
  if (bit) m_words.end()[-1] |= 0x80000000u >> m_end % 32;
  m_position = ++m_end;  // nothing can be taken yet
}

void QvBitSet::AddValue(unsigned int value, unsigned int count) {
  for (unsigned int i = 0; i < count; ++i) AddBit(value >> i & 1);
}

void QvBitSet::AddRemaindedBit() {
  if (m_end % 32 == 0) m_words.Add(0);
  m_words.Add(0);
  m_position = 0;
}

QvTArray<unsigned int> QvBitSet::Words() const {
  QvTArray<unsigned int> words(static_cast<unsigned int>(m_end / 32 + 1));
  const unsigned int count = std::min(words.GetSize(), m_words.GetSize());
  std::transform(m_words.begin(), m_words.begin() + count, words.begin(), stReversed);
  return words;
}
