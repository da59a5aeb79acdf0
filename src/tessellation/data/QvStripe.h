#pragma once

#include "tessellation/data/QvPoolOfPoints.h"

/// A place in a face's parameter plane, in single precision.
class QvPoint2dTess {
 public:
  QvPoint2dTess() = default;
  explicit QvPoint2dTess(const QvgVector2d& uv) { Set(uv.x, uv.y); }
  QvPoint2dTess(float pu, float pv) : u(pu), v(pv) {}
  void Set(double pu, double pv) {
    u = static_cast<float>(pu);
    v = static_cast<float>(pv);
  }
  operator QvgVector2d() const { return {u, v}; }
  bool operator==(const QvPoint2dTess& o) const { return u == o.u && v == o.v; }
  bool operator!=(const QvPoint2dTess& o) const { return !(*this == o); }

  float u = 0.0f;
  float v = 0.0f;
};

/// A run of points of one face: an edge as the face sees it, a piece of a loop, or a line drawn on
/// the face.  Each point is an index into the body's pool and a place in the face's parameter
/// plane.
///
/// Closure points close the face's outline in the parameter plane alone, along a seam or round a
/// pole.  The outline runs over those before, the stripe's own points and those after.
class QvStripe : public QvMemoryManageableObject {
 public:
  QvStripe() = default;
  /// A new stripe with the same points and drawing state, of no edge.
  QvStripe* Clone() const;

  unsigned int GetNumberOfPoints() const { return m_indexes.GetSize(); }
  /// The index in the pool of the i-th point.
  int GetRealIndexInPool(int i) const { return m_indexes[i]; }
  QvTArray<int>& GetPoint3dIndex() { return m_indexes; }
  const QvTArray<int>& GetPoint3dIndex() const { return m_indexes; }
  QvTStructArray<QvPoint2dTess>& Points2d() { return m_points2d; }
  const QvTStructArray<QvPoint2dTess>& Points2d() const { return m_points2d; }
  /// u, v, x, y and z of the i-th point.
  void GetNthPoint(int i, float out[5], const QvPoolOfPoints& pool) const;

  // All of these answer the point's index in the pool.
  int AddPoint(int index, const QvPoint2dTess& uv);
  int AddPoint(const QvgVector3d& point, const QvPoint2dTess& uv, QvPoolOfPoints& pool) {
    return AddPoint(pool.Add(point), uv);
  }
  /// A point that has no place in the parameter plane: the stripe is not shade-able any more.
  int AddPoint(const QvgVector3d& point, QvPoolOfPoints& pool);
  int ReplacePoint(int i, int index, const QvPoint2dTess& uv);
  /// The later points move up.
  int InsertPointAt(unsigned int i, int index, const QvPoint2dTess& uv);
  /// False when there is no such point.
  bool SetPoint2d(unsigned int i, float u, float v);

  QvTStructArray<QvPoint2dTess>& GetPointsForClosure2d(bool before) {
    return before ? m_closureBefore : m_closureAfter;
  }
  const QvTStructArray<QvPoint2dTess>& GetPointsForClosure2d(bool before) const {
    return before ? m_closureBefore : m_closureAfter;
  }
  void InsertPointForClosure2d(const QvPoint2dTess& uv, bool before) {
    GetPointsForClosure2d(before).Add(uv);
  }

  /// Makes room for `count` points.
  void Allocate(unsigned int count);
  /// Exactly that much room: points beyond it are lost.
  void SetDataSize(unsigned int count);
  /// Whether every point has its place in the parameter plane.
  bool IsShadeAble() const { return m_points2d.GetSize() == m_indexes.GetSize(); }
  /// Turns the whole outline round, closure points included.
  void Reverse();
  /// The box of the points, moved by `matrix` when there is one.
  void EvaluateBox(QvgBoundingBox& box, const QvPoolOfPoints& pool, const QvMatrix* matrix) const;

  /// An edge that two faces share is drawn by the one that cut it first.
  enum EDrawn : unsigned char { kDrawn = 1, kNotDrawn = 2, kUndecided = 3 };
  EDrawn MustBeDrawn() const { return m_drawn; }
  /// Decides it; what is decided already is only added to, so that both make it undecided again.
  void SetMustBeDrawn(EDrawn value) {
    m_drawn = m_drawn == kUndecided ? value : static_cast<EDrawn>(m_drawn | value);
  }

  /// The ordinal of the edge (QvEdgeTessellationMap), or -1.
  int GetEdgeIndice() const { return m_edge; }
  void SetEdgeIndice(int edge) { m_edge = edge; }

 private:
  QvTArray<int> m_indexes;
  QvTStructArray<QvPoint2dTess> m_points2d;
  QvTStructArray<QvPoint2dTess> m_closureBefore;
  QvTStructArray<QvPoint2dTess> m_closureAfter;
  EDrawn m_drawn = kUndecided;
  int m_edge = -1;
};

/// The stripes of one loop, one behind the other, or of one line on a face.  Copies share the
/// stripes.
class QvArrayOfStripes : public QvMemoryManageableObject {
 public:
  QvArrayOfStripes() = default;
  /// A new array with stripes of its own.
  QvArrayOfStripes* Clone() const { return new QvArrayOfStripes(DeepCopy()); }
  QvArrayOfStripes DeepCopy() const;

  const QvSArray<QvPtr<QvStripe>>& Stripes() const { return m_stripes; }
  QvSArray<QvPtr<QvStripe>>& StripesNoConst() { return m_stripes; }
  unsigned int Size() const { return m_stripes.GetSize(); }
  unsigned int AddStripe(const QvPtr<QvStripe>& stripe) { return m_stripes.Add(stripe); }
  void RemoveAll() { m_stripes = {}; }

  unsigned int GetNumberOfPoints() const;
  /// False without stripes.
  bool IsShadeAble() const;
  void EvaluateBox(QvgBoundingBox& box, const QvPoolOfPoints& pool, const QvMatrix* matrix) const;

 private:
  QvSArray<QvPtr<QvStripe>> m_stripes;
};
