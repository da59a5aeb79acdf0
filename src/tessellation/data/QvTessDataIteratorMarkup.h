#pragma once

#include <cstddef>

#include "foundation/QvMatrix.h"
#include "foundation/QvgVector.h"
#include "tessellation/data/QvMarkupTessData.h"

/// Walks the entries of a markup's drawing, in the order in which they are drawn.  Whatever a file
/// has put there, it stays within the drawing: an entry that reaches beyond ends the walk.
///
///     QvTessDataIteratorMarkup entry(drawing);
///     while (entry.Next()) {
///       if (entry.Kind() != kMarkupPolyLine) continue;
///       for (unsigned int i = 0; i < entry.PointCount(); ++i) Draw(entry.Point(i));
///     }
///
/// The start and the end of a block are entries too, with what the block encloses between them.
class QvTessDataIteratorMarkup {
 public:
  explicit QvTessDataIteratorMarkup(const QvMarkupTessData& drawing)
      : m_codes(drawing.SizeWire().begin()),
        m_codesEnd(drawing.SizeWire().end()),
        m_coords(drawing.Coords().begin()),
        m_coordsEnd(drawing.Coords().end()),
        m_nextEntry(m_codes),
        m_nextCoord(m_coords) {}

  /// Steps to the next entry; false when there is none.
  bool Next();
  /// Whether the walk has come to the end of the drawing, and not to an entry that reaches beyond.
  bool IsAtEnd() const { return m_codesEnd - m_nextEntry < 2; }

  /// An EMarkupTessEntry, or a kind of which nothing is known.
  unsigned int Kind() const { return m_kind; }
  /// For blocks, and for what holds until it is ended: dashes and widths of lines.
  bool IsBegin() const { return m_kind == kMarkupLineStipple ? m_wordCount > 0 : m_coordCount > 0; }

  unsigned int CoordCount() const { return m_coordCount; }
  const float* Coords() const { return m_entryCoords; }
  /// 0 beyond the entry's coordinates, as for the words.
  float Coord(unsigned int i) const { return i < m_coordCount ? m_entryCoords[i] : 0.0f; }
  unsigned int PointCount() const { return m_coordCount / 3; }
  QvgVector3d Point(unsigned int i) const {
    const float* point = m_entryCoords + std::size_t{3} * i;
    return {point[0], point[1], point[2]};
  }
  /// That of the start of a block that is placed by one.
  QvMatrix Matrix() const;
  unsigned int WordCount() const { return m_wordCount; }
  unsigned int Word(unsigned int i) const { return i < m_wordCount ? m_entry[2 + i] : 0; }

  /// Steps from the start of a block to its end; one that never ends takes the rest of the drawing.
  void LeaveBlock();

  /// Where the entry's code word and its first coordinate stand in the drawing.
  unsigned int WordPlace() const { return static_cast<unsigned int>(m_entry - m_codes); }
  unsigned int CoordPlace() const { return static_cast<unsigned int>(m_entryCoords - m_coords); }

 private:
  const unsigned int* m_codes;
  const unsigned int* m_codesEnd;
  const float* m_coords;
  const float* m_coordsEnd;

  const unsigned int* m_entry = nullptr;
  const float* m_entryCoords = nullptr;
  unsigned int m_kind = 0;
  unsigned int m_wordCount = 0;
  unsigned int m_coordCount = 0;
  const unsigned int* m_nextEntry;
  const float* m_nextCoord;
};
