#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvStatus.h"
#include "tessellation/data/QvTessDataIterator.h"

/// Hands out the outline of each entity of a face: of a triangle, a fan or a strip.
class QvTessDataIteratorEntitiesBounds : public QvTessDataIterator {
 public:
  QvTessDataIteratorEntitiesBounds(const QvFaceTessData& face, const Qv3DTessData& tessellation)
      : QvTessDataIterator(face, tessellation) {}

  /// Fills `loop` with the points of the next outline; the last one leads back to the first.
  /// 0, or -1 when there is none left.
  enum_QvStatus GetNext(QvTArray<int>& loop);
};
