#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvStatus.h"
#include "foundation/QvTypeCodes.h"
#include "geometry/core/QvMemoryManageableObject.h"

class QvDeserialization;
class QvFaceTessData;
class QvMatrix;
class QvgBoundingBox;

/// A stored tessellation: the triangles of a part, the lines of a wire, or the drawing of a
/// markup.  Whoever refers to a point names the place of its x in the coordinates: 3 x number.
class QvBaseTessData : public QvKind<QvBaseTessData, QvMemoryManageableObject, kTypeBaseTessData> {
 public:
  /// The points: x, y and z of each in a row.
  QvTArray<float>& Coords() { return m_coords; }
  const QvTArray<float>& Coords() const { return m_coords; }
  const float* GetCoords() const { return FirstOf(m_coords); }
  unsigned int GetCoordsSize() const { return m_coords.GetSize(); }
  /// Whether a reference leads to a whole point.
  bool HasPoint(unsigned int index) const {
    return index % 3 == 0 && index < m_coords.GetSize() && m_coords.GetSize() - index >= 3;
  }

  /// Where the record comes from and what it knows.
  bool IsFaceTopology() const { return Bit(0x01); }
  void SetIsFaceTopology(bool value) { SetBit(0x01, value); }
  bool TessIsCalculated() const { return Bit(0x02); }
  void SetTessIsCalculated(bool value) { SetBit(0x02, value); }
  bool IsLoopTopology() const { return Bit(0x04); }
  void SetIsLoopTopology(bool value) { SetBit(0x04, value); }
  /// Read from the highly compressed form.
  bool TessIsPrc() const { return Bit(0x80); }
  void SetTessIsPrc(bool value) { SetBit(0x80, value); }

  /// Reads the record's body, behind its type code.  1, or 0 with the reader's error set.
  virtual int Deserialize2(QvDeserialization* reader);

  // What only some kinds have; the others answer none.

  /// The first of `count` faces in a row, or null.
  virtual const QvFaceTessData* GetFaceTessData(unsigned int& count) const {
    count = 0;
    return nullptr;
  }
  virtual QvFaceTessData* GetFaceTessDataNotConst(unsigned int& count) {
    count = 0;
    return nullptr;
  }
  virtual const QvFaceTessData* GetAtFaceTessData(int) const { return nullptr; }
  virtual unsigned int GetNumberFaceTessData() const { return 0; }
  unsigned int GetNumberOfFaces() const { return GetNumberFaceTessData(); }
  /// The triangles of all faces, and the entities that these are stored as.
  virtual unsigned int GetNumberOfFacets() const { return 0; }
  virtual unsigned int GetNumberEntities() const { return 0; }

  /// The first element of a list, or null when there is none.
  virtual const float* GetNormals() const { return nullptr; }
  virtual unsigned int GetNormalSize() const { return 0; }
  virtual const float* GetTextureUV() const { return nullptr; }
  virtual unsigned int GetTextureUVSize() const { return 0; }
  virtual const unsigned int* GetTriangleIndices() const { return nullptr; }
  virtual const unsigned int* GetWireIndices() const { return nullptr; }
  virtual const unsigned int* GetStartStripesIndexes() const { return nullptr; }

  /// Leaves no point, and no index that leads to one.
  virtual void ReSetData() { m_coords.ReSet(); }

  /// The box of the points, moved by `matrix` when there is one.  -1 without points.
  virtual enum_QvStatus EvaluateBox(QvgBoundingBox& box, const QvMatrix* matrix) const;

 protected:
  template <class T>
  static const T* FirstOf(const QvTArray<T>& list) {
    return list.GetSize() > 0 ? list.begin() : nullptr;
  }

 private:
  bool Bit(unsigned char mask) const { return (m_behaviour & mask) != 0; }
  void SetBit(unsigned char mask, bool value) {
    m_behaviour = value ? m_behaviour | mask : m_behaviour & ~mask;
  }

  QvTArray<float> m_coords;
  unsigned char m_behaviour = 0;
};
