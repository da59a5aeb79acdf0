#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvStatus.h"
#include "geometry/core/QvMemoryManageableObject.h"
#include "tessellation/data/QvTessBoundingSphere.h"

class QvMatrix;
class QvPoolOfPoints;
class QvSolidFaceTessData;
class QvgBoundingBox;

/// The faces of one body, as they were cut: a record for each, null for one that failed, and the
/// pool that they share.
class QvArrayOfTessData : public QvMemoryManageableObject {
 public:
  QvArrayOfTessData();
  ~QvArrayOfTessData() override;

  QvSArray<QvPtr<QvSolidFaceTessData>>& TessData() { return m_tessData; }
  const QvSArray<QvPtr<QvSolidFaceTessData>>& TessData() const { return m_tessData; }
  const QvPtr<QvSolidFaceTessData>& operator[](int i) const { return m_tessData[i]; }
  unsigned int GetNumberOfTessData() const { return m_tessData.GetSize(); }
  /// Answers its index.
  unsigned int AddTessData(const QvPtr<QvSolidFaceTessData>& record);
  /// Lets go of all records, as before the next body.
  void ReSet();

  const QvPtr<QvPoolOfPoints>& PoolOfPoints() const { return m_pool; }
  void SetPoolOfPoints(const QvPtr<QvPoolOfPoints>& pool);

  /// The box of all faces, moved by `matrix` when there is one.  -1 as soon as one has no box.
  enum_QvStatus EvaluateBox(QvgBoundingBox& box, const QvMatrix* matrix) const;

  /// The box of each face, moved by `matrix` when there is one; empty for one that failed.
  void EvaluateBoxes(QvSArray<QvgBoundingBox>& boxes, const QvMatrix* matrix) const;
  /// Brings entries, one for each face, into the order of the sizes of their boxes.
  void SortBoxesBySize(QvTArray<int>& entries) const;

  /// The ball around the boxes of all faces; empty until it is calculated or set.
  QvTessBoundingSphere& GetBSphere() { return m_sphere; }
  const QvTessBoundingSphere& GetBSphere() const { return m_sphere; }
  void SetBSphere(const QvTessBoundingSphere& sphere) { m_sphere = sphere; }
  /// Each face gets its own too.  With `force` also when they are known.  Fails for a single face
  /// that is missing.
  enum_QvStatus CalculateBSphere(bool force);

 private:
  QvSArray<QvPtr<QvSolidFaceTessData>> m_tessData;
  QvPtr<QvPoolOfPoints> m_pool;
  QvTessBoundingSphere m_sphere;
};
