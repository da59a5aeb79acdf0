#include "tessellation/data/QvTessDataIteratorMarkup.h"

constexpr unsigned int kExtraData = 0x04000000;
constexpr unsigned int kReserved = 0x10000000;

bool QvTessDataIteratorMarkup::Next() {
  // A code word by itself, of a kind that nobody writes, is a single word.
  while (!IsAtEnd() && (*m_nextEntry & (kReserved | kMarkupMatrix | kExtraData)) == kReserved) {
    ++m_nextEntry;
  }
  if (IsAtEnd()) return false;
  const unsigned int code = m_nextEntry[0];
  const unsigned int kind = code & (code & kExtraData ? kMarkupKind : kMarkupMatrix);
  unsigned int words = code & kMarkupWordCount;
  unsigned int coords = m_nextEntry[1];
  if (QvIsMarkupBlock(kind)) {
    // The start of a block counts what the block encloses.  Its own are a matrix or a point.
    words = 0;
    if (coords > 0) coords = kind == kMarkupMatrix ? 16 : 3;
  }
  if (words > m_codesEnd - m_nextEntry - 2 || coords > m_coordsEnd - m_nextCoord) return false;

  m_kind = kind;
  m_wordCount = words;
  m_coordCount = coords;
  m_entry = m_nextEntry;
  m_entryCoords = m_nextCoord;
  m_nextEntry += 2 + words;
  m_nextCoord += coords;
  return true;
}

QvMatrix QvTessDataIteratorMarkup::Matrix() const {
  QvMatrix matrix;
  for (unsigned int i = 0; i < 16; ++i) matrix[i] = Coord(i);
  return matrix;
}

// The length that stands at its start is not asked: a block that never ends has the file's own.
void QvTessDataIteratorMarkup::LeaveBlock() {
  const unsigned int kind = m_kind;
  for (unsigned int open = 1; open > 0 && Next();) {
    if (m_kind == kind) open += IsBegin() ? 1 : -1;
  }
}
