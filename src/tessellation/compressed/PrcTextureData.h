#pragma once

#include "foundation/QvStatus.h"
#include "foundation/QvgVector.h"
#include "tessellation/compressed/QvBitSet.h"
#include "tessellation/compressed/XKLists.h"
#include "tessellation/compressed/XKSupply.h"

class QvDeserialization;

/// The texture coordinates of a compressed tessellation.  A corner uses one that its vertex had
/// before, or a new one, which is stored as the distance from the mean of the corners before it.
class PrcTextureData {
 public:
  /// Those that a vertex has received, in their order.
  using List = XKLists<QvgVector2d>::List;

  /// 1, or 0 with the reader's error set.
  int Deserialize(QvDeserialization* reader);

  /// The coordinates of the next triangle, corner by corner.
  enum_QvStatus ComputeUVTexture(List* const (&vertices)[3], QvgVector2d (&corners)[3]);

 private:
  bool TakeNew(const QvgVector2d& expected, QvgVector2d& corner);

  QvBitSet m_isKnown;                // for each corner
  XKSupply<unsigned int> m_numbers;  // of known ones in the list of their vertex
  double m_tolerance = 0.0;          // the step of the distances; 0 when plain values are stored
  XKSupply<int> m_distances;
  XKSupply<float> m_values;
  XKLists<QvgVector2d> m_coordinates;
};
