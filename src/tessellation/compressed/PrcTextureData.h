#pragma once

#include "foundation/QvStatus.h"
#include "foundation/QvgVector.h"
#include "tessellation/compressed/QvBitSet.h"
#include "tessellation/compressed/XKLists.h"
#include "tessellation/compressed/XKSupply.h"

class QvDeserialization;

/// The texture coordinates of a compressed tessellation.  A corner uses one that its vertex had
/// before, or a new one, which is stored as the distance from the mean of the corners before it.
///
/// They are packed in the order in which they will be read:
///
///     PrcTextureData packed;
///     packed.SetTolerance(0.001);
///     packed.Init({&mesh.Vertex(a).textures, ...}, corners);   // for each triangle
///     packed.Compact(widths);
///
/// IsKnown, Numbers, and Distances with their widths or Values, are what a file needs then.
class PrcTextureData {
 public:
  /// Those that a vertex has received, in their order.
  using List = XKLists<QvgVector2d>::List;

  /// 1, or 0 with the reader's error set.
  int Deserialize(QvDeserialization* reader);

  /// The coordinates of the next triangle, corner by corner.
  enum_QvStatus ComputeUVTexture(List* const (&vertices)[3], QvgVector2d (&corners)[3]);

  /// How far off, in u and in v, a corner may be that is packed from now on.  0 keeps the
  /// coordinates themselves, in single precision.  Comes before the first triangle.
  enum_QvStatus SetTolerance(double tolerance);
  /// Packs the coordinates of the next triangle.  `corners` become what the reader will find; the
  /// next ones are expected from there, so that no error grows.  Fails, and adds nothing, for
  /// coordinates that are no numbers, or more than 2^29 tolerances from where they are expected.
  enum_QvStatus Init(List* const (&vertices)[3], QvgVector2d (&corners)[3]);
  /// Ends the packing.  `widths` gets the block with the width of each distance.
  enum_QvStatus Compact(QvBitSet& widths);

  const QvBitSet& IsKnown() const { return m_isKnown; }
  const QvTArray<unsigned int>& Numbers() const { return m_numbers.values; }
  const QvTArray<int>& Distances() const { return m_distances.values; }
  const QvTArray<float>& Values() const { return m_values.values; }

  /// Whether readers take both for the same: they differ by no more than single precision does.
  static bool IsEqual(const QvgVector2d& a, const QvgVector2d& b);
  /// The number of equal coordinates that the vertex has; or -1, and then it has these now.
  int GetRefOrAddTextureList(List& vertex, const QvgVector2d& corner);

 private:
  bool TakeNew(const QvgVector2d& expected, QvgVector2d& corner);
  enum_QvStatus InitPlain(List* const (&vertices)[3], QvgVector2d (&corners)[3]);
  enum_QvStatus InitRounded(List* const (&vertices)[3], QvgVector2d (&corners)[3]);
  int FindNear(const List& vertex, const QvgVector2d& corner) const;
  void AddKnown(int number);

  QvBitSet m_isKnown;                // for each corner
  XKSupply<unsigned int> m_numbers;  // of known ones in the list of their vertex
  double m_tolerance = 0.0;          // the step of the distances; 0 when plain values are stored
  XKSupply<int> m_distances;
  XKSupply<float> m_values;
  XKLists<QvgVector2d> m_coordinates;
};
