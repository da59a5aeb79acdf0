#pragma once

#include <cstdint>

#include "foundation/QvArrays.h"

class Qv3DTessData;
class QvArrayOfEdgeTri;
class QvDeserialization;
class QvTessIndexClaims;

/// One face of a stored tessellation: which stretches of the tessellation's triangle and wire
/// indexes are its own, how these are to be read, and how the face looks.
///
/// A face is made of entities: single triangles, fans (all triangles share the first vertex) and
/// strips (each triangle shares two vertices with the one before).  There are twelve kinds of
/// them, each with its bit in UsedEntities; the entities of a face follow one another in the order
/// of the bits.  QvTessDataIteratorTriangleNormal hands out their triangles.
class QvFaceTessData {
 public:
  /// A kind's bit is one of the first three, moved up by one or both of the others.
  enum EKind : unsigned short {
    kTriangles = 0x0002,
    kFans = 0x0004,
    kStrips = 0x0008,
    kOneNormalShift = 4,  // one normal for a triangle, and for each fan or strip that says so
    kTexturedShift = 8    // texture indexes stand before each point
  };

  // What the face looks like.

  /// Indexes into the session's line styles: one for the whole face, or one for each entity.
  QvTArray<unsigned short>& EntitiesInitialLineAttr() { return m_lineAttributes; }
  const QvTArray<unsigned short>& EntitiesInitialLineAttr() const { return m_lineAttributes; }
  bool IsMulticolor() const { return m_lineAttributes.GetSize() > 1; }

  /// The behaviour flags of the face's graphics.
  unsigned short Behaviour() const { return m_behaviour; }
  void SetBehaviour(unsigned short behaviour) { m_behaviour = behaviour; }

  /// Vertex colours: a byte that is odd when they have an alpha, then red, green, blue (and alpha)
  /// for each vertex of each entity.  Empty for none.
  QvTArray<unsigned char>& ArrayPointsColor() { return m_colors; }
  const QvTArray<unsigned char>& ArrayPointsColor() const { return m_colors; }
  bool HasPointsColors() const { return m_colors.GetSize() > 1; }
  unsigned int ColorStride() const { return HasPointsColors() && m_colors[0] & 1 ? 4 : 3; }
  std::uint64_t ComputeNeededNumberOfColor() const;

  // The triangles.

  unsigned short UsedEntities() const { return m_usedEntities; }
  void SetUsedEntities(unsigned short kinds) { m_usedEntities = kinds; }
  bool HasTexturedEntities() const { return (m_usedEntities & 0xEE00) != 0; }

  /// Where the face begins in the tessellation's triangle indexes.
  unsigned int StartTriangles() const { return m_startTriangles; }
  void SetStartTriangles(unsigned int position) { m_startTriangles = position; }

  /// For each used kind the number of its entities; for fans and strips, each one's number of
  /// vertices too, with kOneNormal when they share one normal.
  QvTArray<unsigned int>& SizeTriangleEntities() { return m_triangleSizes; }
  const QvTArray<unsigned int>& SizeTriangleEntities() const { return m_triangleSizes; }
  static constexpr unsigned int kOneNormal = 0x40000000;
  static constexpr unsigned int kSizeMask = 0x3FFFFFFF;

  /// How many texture indexes a vertex of a textured entity has.
  unsigned short NumberOfUVCoordinates() const { return m_uvCoordinates; }
  void SetNumberOfUVCoordinates(unsigned short count) { m_uvCoordinates = count; }

  std::uint64_t GetNumberOfFacets() const;
  std::uint64_t NumberOfEntities() const;

  // The wires: its outline, or lines drawn on it.

  /// Where the face begins in the tessellation's wire indexes.
  unsigned int StartWire() const { return m_startWire; }
  void SetStartWire(unsigned int position) { m_startWire = position; }
  /// For each wire its number of points, with the flags below.
  QvTArray<unsigned short>& SizeWires() { return m_wireSizes; }
  const QvTArray<unsigned short>& SizeWires() const { return m_wireSizes; }
  static constexpr unsigned short kWireSizeMask = 0x3FFF;
  static constexpr unsigned short kWireNotDrawn = 0x4000;
  static constexpr unsigned short kWireClosing = 0x8000;  // the last wire of a loop

  /// Gives a face without wires its outline.  First the edges at its border are added to the
  /// table; they are free unless another face of the same table has them too.
  int PreComputeStripes(const Qv3DTessData& tessellation, int face, QvArrayOfEdgeTri& edges) const;
  int ComputeStripes(Qv3DTessData& tessellation, int face, QvArrayOfEdgeTri& edges);

  /// Reads the face's record, behind its type code.  A face has at most one colour for each of
  /// the tessellation's `storedIndexes`.  1, or 0 with the reader's error set.
  int Deserialize2(QvDeserialization* reader, unsigned int storedIndexes);

  /// Whether all that the face refers to is there.  Wrong normals and texture coordinates become
  /// the first one, and fans and strips without a triangle lose their vertices.
  bool CheckConsistencyAtReading(Qv3DTessData& tessellation, QvTessIndexClaims& claims);
  /// Leaves no triangle, wire or colour.
  void ReSet();

 private:
  bool CheckTriangles(Qv3DTessData& tessellation, QvTessIndexClaims& claims);

  QvTArray<unsigned short> m_lineAttributes;
  QvTArray<unsigned char> m_colors;
  unsigned int m_startWire = 0;
  QvTArray<unsigned short> m_wireSizes;
  unsigned short m_usedEntities = 0;
  unsigned int m_startTriangles = 0;
  QvTArray<unsigned int> m_triangleSizes;
  unsigned short m_behaviour = 1;
  unsigned short m_uvCoordinates = 0;
};
