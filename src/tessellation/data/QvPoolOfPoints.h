#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvStatus.h"
#include "foundation/QvgVector.h"
#include "geometry/core/QvMemoryManageableObject.h"

class QvMatrix;
class QvgBoundingBox;

/// The numbers of a pool.  Storage that is lent to it (SetDataArray) is not freed, and copies have
/// their own.
class QvPoolNumbers : public QvTArray<float> {
 public:
  QvPoolNumbers() = default;
  QvPoolNumbers(const QvPoolNumbers& other) : QvTArray(other) {}
  QvPoolNumbers& operator=(const QvPoolNumbers& other);
  ~QvPoolNumbers() {
    if (isLent) Release();
  }

  bool isLent = false;
};

/// The 3D points that all faces of a body share, in single precision.  A point on an edge stands
/// here once, and both faces name it by its index: the place of its x, that is 3 x its number.
///
///     const int index = pool.Add(point);
///     const float* xyz = pool.GetRealAt(index);
class QvPoolOfPoints : public QvKind<QvPoolOfPoints, QvMemoryManageableObject, kTypePoolOfPoints> {
 public:
  QvPoolOfPoints() = default;
  virtual QvPoolOfPoints* Clone() const { return new QvPoolOfPoints(*this); }

  /// Appends a point; answers its index.
  int Add(float x, float y, float z) { return Append(m_coords, x, y, z); }
  int Add(const QvgVector3d& point) { return Append(m_coords, point); }

  /// x, y and z of each point in turn.
  QvTArray<float>& Coord() { return m_coords; }
  const QvTArray<float>& Coord() const { return m_coords; }
  const float* GetData() const { return m_coords.begin(); }
  /// The index is not checked.
  float* GetRealAt(int index) { return m_coords.begin() + index; }
  const float* GetRealAt(int index) const { return m_coords.begin() + index; }
  unsigned int GetNumberOfPoints() const { return m_coords.GetSize() / 3; }
  QvgVector3d Point3d(int index) const {
    const float* const p = GetRealAt(index);
    return {p[0], p[1], p[2]};
  }

  // Points come in phases: outlines first, then what lies inside the faces, then lines drawn on
  // them.  A later run with fewer phases cuts the pool back.  These are the first indexes of the
  // later phases, -1 as long as there is none.
  int StartIndexNonWire() const { return m_startNonWire; }
  void SetStartIndexNonWire(unsigned int index) { m_startNonWire = static_cast<int>(index); }
  int StartIndexIso() const { return m_startIso; }
  void SetStartIndexIso(unsigned int index) { m_startIso = static_cast<int>(index); }

  /// Empties the pool and keeps its storage.
  virtual void ReSet() { m_coords.ReSet(); }
  /// Gives back storage that is not in use.
  virtual void AdjustSize() { m_coords.FreeExtra(); }

  /// Moves every point.
  virtual void Transform(const QvMatrix& matrix);
  /// Scales every point, seen from the origin.
  void Scale(double factor);
  /// The box of the points, moved by `matrix` when there is one.
  void EvaluateBox(QvgBoundingBox& box, const QvMatrix* matrix) const;

  // ---- Merging: for callers; no import needs it ------------------------------------------------
  //
  // Points are one when they fall into the same cell of a grid as fine as the tolerance: so two
  // that are very close, on either side of a cell's border, stay apart.  With a tolerance of 0 or
  // less only equal points are one.

  /// Gives each point the id of the first one in its cell.
  void HashVertexPool(float tolerance, int* ids) const;
  /// The number of that first point, for each one.  True when every point is alone.
  bool GetCoincidentPoints(float tolerance, QvTArray<int>& map) const;
  /// `result` is a new pool of the points that stand for themselves in `map`; `newIndex` tells
  /// their indexes there, and -1 for the others.
  void MakeNewPoolOfPoints(const QvTArray<int>& map, QvTArray<int>& newIndex,
                           QvPtr<QvPoolOfPoints>& result) const;
  /// `result` is a new pool of the different points, and this one loses its own; or this very pool,
  /// when every point is alone.  `newIndex` tells where each point is there.
  void MakeNewPoolOfPointsWithHashTable(float tolerance, QvTArray<int>& newIndex,
                                        QvPtr<QvPoolOfPoints>& result);
  /// The same for a plain list.  A tolerance that is not below `referenceTolerance` becomes a tenth
  /// of it, unless that is 0.
  static void st_HashPoolOfPoint(float tolerance, QvTArray<float>& coordinates,
                                 QvTArray<int>& newIndex, double referenceTolerance);

  // ---- For callers; no import needs it ----------------------------------------------------------

  /// The first index of a further phase, which nothing here makes.
  int StartIndexTriangulated() const { return m_startTriangulated; }
  void SetStartIndexTriangulated(unsigned int index) {
    m_startTriangulated = static_cast<int>(index);
  }

  /// Whether all numbers are lent.  Such a pool is not moved by `Transform`, and takes no further
  /// points.
  bool IsMapped() const { return m_coords.isLent; }
  virtual void SetMapped(bool mapped) { m_coords.isLent = mapped; }

 protected:
  static int Append(QvTArray<float>& list, float x, float y, float z) {
    const unsigned int index = list.Add(x);
    list.Add(y);
    list.Add(z);
    return static_cast<int>(index);
  }
  static int Append(QvTArray<float>& list, const QvgVector3d& v) {
    return Append(list, static_cast<float>(v.x), static_cast<float>(v.y), static_cast<float>(v.z));
  }

 private:
  QvPoolNumbers m_coords;
  int m_startNonWire = -1;
  int m_startIso = -1;
  int m_startTriangulated = 0;
};

/// A pool that has the normals of triangles too.  They are counted for themselves, since a point on
/// an edge has one for each face.
class QvNormalizedPoolOfPoints
    : public QvKind<QvNormalizedPoolOfPoints, QvPoolOfPoints, kTypeNormalizedPoolOfPoints> {
 public:
  int AddPoint(const QvgVector3d& point) { return QvPoolOfPoints::Add(point); }
  /// Appends a normal; answers its index, the place of its x.
  int AddNormal(float x, float y, float z) { return Append(m_normals, x, y, z); }
  int AddNormal(const QvgVector3d& normal) { return Append(m_normals, normal); }
  using QvPoolOfPoints::Add;
  /// Appends both; answers the point's index.
  int Add(const QvgVector3d& point, const QvgVector3d& normal) {
    AddNormal(normal);
    return AddPoint(point);
  }

  QvTArray<float>& Normals() { return m_normals; }
  const QvTArray<float>& Normals() const { return m_normals; }
  const float* GetNormalData() const { return m_normals.begin(); }
  float* GetNormalAt(int index) { return m_normals.begin() + index; }
  const float* GetNormalAt(int index) const { return m_normals.begin() + index; }
  unsigned int GetNumberOfNormals() const { return m_normals.GetSize() / 3; }
  void ReverseNormal(unsigned int index);
  /// Gives the normals room for as many as there are points, and cuts off those beyond.  Answers
  /// the number of floats.
  unsigned int SynchronizeNormalsArray();

  // See QvPoolOfPoints.
  void HashNormalPool(float tolerance, int* ids) const;
  bool GetCoincidentNormals(float tolerance, QvTArray<int>& map) const;
  /// Merges points and normals, each with a tolerance of its own.
  void MakeNewNormalizedPoolOfPointsWithHashTable(float pointTolerance, float normalTolerance,
                                                  QvTArray<int>& pointIndex,
                                                  QvTArray<int>& normalIndex,
                                                  QvPtr<QvNormalizedPoolOfPoints>& result);

  // See QvPoolOfPoints.
  QvNormalizedPoolOfPoints* Clone() const override { return new QvNormalizedPoolOfPoints(*this); }
  void ReSet() override;
  void AdjustSize() override;
  void Transform(const QvMatrix& matrix) override;  // normals are turned, and not moved
  void SetMapped(bool mapped) override;

 private:
  QvPoolNumbers m_normals;
};

/// See QvPoolOfPoints::HashVertexPool.
void HashVertex(float tolerance, const QvTStructArray<QvgVector3d>& points, int* ids);

/// Coordinates as whole numbers of `bits` bits: 0 is the minimum of the box, the largest number its
/// maximum.  `values` holds x, y and z in turn.
void QvGridFromPool(const float* values, int count, const QvgBoundingBox& box, unsigned int bits,
                    unsigned int* out);
void QvPoolFromGrid(const unsigned int* values, unsigned int count, const QvgBoundingBox& box,
                    unsigned int bits, float* out);
