#pragma once

#include "foundation/QvArrays.h"
#include "tessellation/delaunay/DlMeshState.h"

/// Finds the vertex that already stands at a place, so that each place gets one vertex.
class DlVertexIndex {
 public:
  /// Has room for so many vertices; more only make it slower.
  DlVertexIndex(const DlMeshState& mesh, unsigned int count);

  /// The first vertex within 1e-6 of the place, also across a seam; 0 for none.
  unsigned int Find(const QvgVector2d& uv) const;
  void Add(unsigned int vertex);

 private:
  // Fits the vertices of one cell into one bucket.  Cells are so small that no more than some
  // dozens of vertices can share one, and so large that a search mostly needs a single one.
  static constexpr double kCell = 8e-6;

  std::size_t Bucket(double column, double row) const;
  void FindNear(const QvgVector2d& near, const QvgVector2d& uv, unsigned int& found) const;

  const DlMeshState& m_mesh;
  QvTArray<unsigned int> m_buckets;  // the last vertex of each, or 0; a power of two of them
  QvTArray<unsigned int> m_next;     // by vertex: the one before it in the same bucket, or 0
};
