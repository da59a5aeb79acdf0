#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvStatus.h"
#include "tessellation/data/QvTessDataIterator.h"

/// Hands out the outline of each entity of a face, cut at its corners: the three sides of a
/// triangle; the first side of a fan, its rim and its last side; the ends and the sides of a strip.
class QvTessDataIteratorEntitiesEdges : public QvTessDataIterator {
 public:
  QvTessDataIteratorEntitiesEdges(const QvFaceTessData& face, const Qv3DTessData& tessellation)
      : QvTessDataIterator(face, tessellation) {}

  /// Fills `piece` with the points of the next piece.  0, or -1 when there is none left.
  enum_QvStatus GetNext(QvTArray<unsigned int>& piece);

 private:
  unsigned int m_piece = 0;   // of the current entity, the next one
  unsigned int m_pieces = 0;  // how many it has
};
