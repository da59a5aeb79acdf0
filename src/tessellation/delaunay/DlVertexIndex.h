#pragma once

#include "foundation/QvArrays.h"
#include "tessellation/delaunay/DlMeshState.h"

/// Finds the vertex that already stands at a place, so that each place gets one vertex.
class DlVertexIndex {
 public:
  /// Has room for so many vertices; more only make it slower.  `near` is how far apart two places
  /// may be along u and along v, and still be one.
  DlVertexIndex(const DlMeshState& mesh, unsigned int count,
                const QvgVector2d& near = {1e-6, 1e-6});

  /// The first vertex near the place, also across a seam; 0 for none.
  unsigned int Find(const QvgVector2d& uv) const;
  void Add(unsigned int vertex);

 private:
  std::size_t Bucket(double column, double row) const;
  void FindNear(const QvgVector2d& near, const QvgVector2d& uv, unsigned int& found) const;

  const DlMeshState& m_mesh;
  const QvgVector2d m_near;
  // The vertices of one cell stand in one bucket.  Cells are so small that no more than some dozens
  // of vertices can share one, and so large that a search mostly needs a single one.
  const QvgVector2d m_cell;
  QvTArray<unsigned int> m_buckets;  // the last vertex of each, or 0; a power of two of them
  QvTArray<unsigned int> m_next;     // by vertex: the one before it in the same bucket, or 0
};
