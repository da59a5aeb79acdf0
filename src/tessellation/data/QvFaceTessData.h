#pragma once

#include <cstdint>

#include "foundation/QvArrays.h"
#include "foundation/QvStatus.h"
#include "prc/model/QvModellerData.h"

class Qv3DTessData;
class QvArrayOfEdgeTri;
class QvDeserialization;
class QvSolidFaceTessData;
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
  void AddEntitiesInitialLineAttr(unsigned short style) { m_lineAttributes.Add(style); }
  bool IsMulticolor() const { return m_lineAttributes.GetSize() > 1; }

  /// The behaviour flags of the face's graphics.
  unsigned short Behaviour() const { return m_behaviour; }
  void SetBehaviour(unsigned short behaviour) { m_behaviour = behaviour; }

  /// Vertex colours: a byte that is odd when they have an alpha, then red, green, blue (and alpha)
  /// for each vertex of each entity.  Empty for none.
  QvTArray<unsigned char>& ArrayPointsColor() { return m_colors; }
  const QvTArray<unsigned char>& ArrayPointsColor() const { return m_colors; }
  const unsigned char* GetPointsColor() const { return m_colors.begin(); }
  bool HasPointsColors() const { return m_colors.GetSize() > 1; }
  unsigned int ColorStride() const { return HasPointsColors() && m_colors[0] & 1 ? 4 : 3; }
  std::uint64_t ComputeNeededNumberOfColor() const;

  /// The identifiers that the authoring system gave the face; 0 from a file, which has none.
  QvModellerData& ModellerData() { return m_modellerData; }
  const QvModellerData& ModellerData() const { return m_modellerData; }

  // The triangles.

  unsigned short UsedEntities() const { return m_usedEntities; }
  void SetUsedEntities(unsigned short kinds) { m_usedEntities = kinds; }
  bool HasTexturedEntities() const { return (m_usedEntities & 0xEE00) != 0; }

  /// Where the face begins in the tessellation's triangle indexes.
  unsigned int StartTriangles() const { return m_startTriangles; }
  void SetStartTriangle(unsigned int position) { m_startTriangles = position; }

  /// For each used kind the number of its entities; for fans and strips, each one's number of
  /// vertices too, with kOneNormal when they share one normal.
  QvTArray<unsigned int>& SizeTriangleEntities() { return m_triangleSizes; }
  const QvTArray<unsigned int>& SizeTriangleEntities() const { return m_triangleSizes; }
  static constexpr unsigned int kOneNormal = 0x40000000;
  static constexpr unsigned int kSizeMask = 0x3FFFFFFF;

  /// One of these numbers, with and without its flag; 0 beyond the last one.
  unsigned int NumberTriangleEntity(unsigned int i) const {
    return i < m_triangleSizes.GetSize() ? m_triangleSizes.begin()[i] : 0;
  }
  unsigned int SizeTriangleEntity(unsigned int i) const {
    return NumberTriangleEntity(i) & kSizeMask;
  }
  unsigned int NumberOfTriangleEntities() const { return m_triangleSizes.GetSize(); }
  bool IsSingleTriangleNormal(unsigned int i) const {
    return (m_triangleSizes[i] & kOneNormal) != 0;
  }
  void SetIsSingleTriangleNormal(unsigned int i, bool on) {
    m_triangleSizes[i] = on ? m_triangleSizes[i] | kOneNormal : m_triangleSizes[i] & ~kOneNormal;
  }

  /// How many texture indexes a vertex of a textured entity has.
  unsigned short NumberOfUVCoordinates() const { return m_uvCoordinates; }
  void SetNumberOfUVCoordinates(unsigned short count) { m_uvCoordinates = count; }

  std::uint64_t GetNumberOfFacets() const;
  /// Counts those of the given kinds, of all unless some are given.
  std::uint64_t NumberOfEntities(unsigned short kinds = 0xFFFF) const;

  /// Finds an entity by its number: its first index in the tessellation's `indexes`, its vertices,
  /// whether they share one normal, and its kind.  Null, 0 and false when there is none.  Always 0.
  enum_QvStatus GetEntity(const unsigned int* indexes, std::uint64_t number,
                          const unsigned int*& entity, unsigned int& vertices, bool& oneNormal,
                          unsigned short& kind) const;
  unsigned int GetEntityNumberOfFacets(std::uint64_t number) const;

  // The wires: its outline, or lines drawn on it.

  /// Where the face begins in the tessellation's wire indexes.
  unsigned int StartWire() const { return m_startWire; }
  void SetStartWire(unsigned int position) { m_startWire = position; }
  /// For each wire its number of points, with the flags below.
  QvTArray<unsigned short>& GetSizeWire() { return m_wireSizes; }
  const QvTArray<unsigned short>& GetSizeWire() const { return m_wireSizes; }
  static constexpr unsigned short kWireSizeMask = 0x3FFF;
  static constexpr unsigned short kWireNotDrawn = 0x4000;
  static constexpr unsigned short kWireClosing = 0x8000;  // the last wire of a loop

  unsigned int NumberOfWire() const { return m_wireSizes.GetSize(); }
  unsigned int NumberOfLoop() const;
  unsigned int SizeWire(unsigned int i) const { return m_wireSizes[i] & kWireSizeMask; }
  bool IsWireNotDrawn(unsigned int i) const { return (m_wireSizes[i] & kWireNotDrawn) != 0; }
  void SetIsWireNotDrawn(unsigned int i, bool on) { SetWireFlag(i, kWireNotDrawn, on); }
  bool IsWireClosing(unsigned int i) const { return (m_wireSizes[i] & kWireClosing) != 0; }
  void SetIsWireClosing(unsigned int i, bool on) { SetWireFlag(i, kWireClosing, on); }

  /// Gives a face without wires its outline.  First the edges at its border are added to the
  /// table; they are free unless another face of the same table has them too.  Files may have a
  /// point anew for each strip: `firsts` gives, for the number of each point, that of the one that
  /// stands for all its copies.
  enum_QvStatus PreComputeStripes(const Qv3DTessData& tessellation, int face,
                                  QvArrayOfEdgeTri& edges,
                                  const QvTArray<int>* firsts = nullptr) const;
  enum_QvStatus ComputeStripes(Qv3DTessData& tessellation, int face, QvArrayOfEdgeTri& edges);

  /// Makes this the record of a face that was cut from exact geometry: its triangles and outline
  /// are appended to those of `tessellation`.  `points` gives, for the number of each point in the
  /// face's pool, its number in the tessellation; normals keep theirs.
  void Populate(Qv3DTessData& tessellation, const QvSolidFaceTessData& face,
                const QvTArray<unsigned int>& points);

  /// Reads the face's record, behind its type code.  A face has at most one colour for each of
  /// the tessellation's `storedIndexes`.  1, or 0 with the reader's error set.
  int Deserialize2(QvDeserialization* reader, unsigned int storedIndexes);

  /// Whether all that the face refers to is there.  Wrong normals and texture coordinates become
  /// the first one, and fans and strips without a triangle lose their vertices and
  /// their colours.
  bool CheckConsistencyAtReading(Qv3DTessData& tessellation, QvTessIndexClaims& claims);
  /// Leaves no triangle, wire or colour.
  void ReSet();

 private:
  void DropColorsWithoutTriangle();
  bool CheckTriangles(Qv3DTessData& tessellation, QvTessIndexClaims& claims);
  void SetWireFlag(unsigned int i, unsigned short flag, bool on) {
    m_wireSizes[i] = on ? m_wireSizes[i] | flag : m_wireSizes[i] & ~flag;
  }

  QvTArray<unsigned short> m_lineAttributes;
  QvTArray<unsigned char> m_colors;
  unsigned int m_startWire = 0;
  QvTArray<unsigned short> m_wireSizes;
  unsigned short m_usedEntities = 0;
  unsigned int m_startTriangles = 0;
  QvTArray<unsigned int> m_triangleSizes;
  QvModellerData m_modellerData;
  unsigned short m_behaviour = 1;
  unsigned short m_uvCoordinates = 0;
};
