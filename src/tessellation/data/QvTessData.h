#pragma once

#include "tessellation/data/QvPoolOfPoints.h"

/// What is made when exact geometry is cut into pieces: the base of a face's record
/// (QvSolidFaceTessData) and of a curve's (QvWireframeTessData).  Records share their points.
class QvTessData : public QvKind<QvTessData, QvMemoryManageableObject, kTypeTessData> {
 public:
  QvTessData() = default;
  explicit QvTessData(const QvPtr<QvPoolOfPoints>& pool) : m_pool(pool) {}
  /// A new record, which the caller owns.  It shares the pool.
  virtual QvTessData* Clone() const { return new QvTessData(*this); }

  const QvPtr<QvPoolOfPoints>& PoolOfPoints() const { return m_pool; }
  void SetPoolOfPoints(const QvPtr<QvPoolOfPoints>& pool) { m_pool = pool; }
  unsigned int GetNumberOfPoints() const { return m_pool ? m_pool->GetNumberOfPoints() : 0; }
  /// The point of that number, from 0 on.  False, with nothing changed, when there is none.
  bool GetNthPoint(unsigned int number, float& x, float& y, float& z) const;
  /// x, y and z of each point in turn; null without a pool.
  const QvTArray<float>* GetPointsData() const { return m_pool ? &m_pool->Coord() : nullptr; }
  /// Scales the points of all records that share them.
  void ScalePoolOfPoints(double factor) {
    if (m_pool) m_pool->Scale(factor);
  }

  /// The box of the record's points, moved by `matrix` when there is one.  -1 without a pool.
  virtual enum_QvStatus EvaluateBox(QvgBoundingBox& box, const QvMatrix* matrix) const;

 private:
  QvPtr<QvPoolOfPoints> m_pool;
};

/// A curve as a line through all points of its pool.  That of several curves in a row tells where
/// each begins.
class QvWireframeTessData : public QvKind<QvWireframeTessData, QvTessData, kTypeWireframeTessData> {
 public:
  using QvKind::QvKind;

  /// The number of the first point of each piece; empty for a single one.
  QvTArray<unsigned int>& StartStripesIndexes() { return m_starts; }
  const QvTArray<unsigned int>& StartStripesIndexes() const { return m_starts; }

  // See QvTessData.
  QvWireframeTessData* Clone() const override { return new QvWireframeTessData(*this); }

 private:
  QvTArray<unsigned int> m_starts;
};
