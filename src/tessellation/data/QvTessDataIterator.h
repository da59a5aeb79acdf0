#pragma once

#include <cstddef>

#include "tessellation/data/QvTessEntityRuns.h"

class Qv3DTessData;

/// Steps from entity to entity of a face: the base of what hands out its triangles and outlines.
/// It trusts the face, as reading has checked it, and allocates nothing.
class QvTessDataIterator {
 public:
  /// The number of the entity that was handed out last, or that the last triangle belongs to;
  /// -1 before the first.  All kinds count together, and so do entities without a triangle.
  int GetCurrentEntity() const { return m_entity; }

 protected:
  QvTessDataIterator(const QvFaceTessData& face, const Qv3DTessData& tessellation);

  /// Moves to the next entity that has a triangle, or answers false.
  bool NextEntity() {
    if (m_left == 0 && !NextRun()) return false;
    --m_left;
    ++m_entity;
    m_firstVertex = m_nextVertex;
    m_nextVertex += m_run.vertices;
    m_normals = m_next;
    m_points = m_next + m_pointOffset;
    m_next += m_length;
    return true;
  }

  // The current entity.  Its vertices count from 0.
  unsigned short Shape() const { return m_run.shape; }
  bool IsTextured() const { return m_run.textured; }
  unsigned int Vertices() const { return m_run.vertices; }
  std::size_t FirstVertex() const { return m_firstVertex; }  // counted over the whole face
  unsigned int Point(unsigned int vertex) const { return *PointIndex(vertex); }
  unsigned int Normal(unsigned int vertex) const { return *NormalIndex(vertex); }
  const unsigned int* PointIndex(unsigned int vertex) const {
    return m_points + std::size_t{vertex} * m_stride;
  }
  const unsigned int* NormalIndex(unsigned int vertex) const {
    return m_run.oneNormal ? m_normals : m_normals + std::size_t{vertex} * m_stride;
  }
  const unsigned int* Textures(unsigned int vertex) const {
    return PointIndex(vertex) - m_run.uvCoordinates;
  }

 private:
  bool NextRun();

  QvTessEntityRuns m_run;
  const unsigned int* m_next;      // the first index of the next entity
  std::size_t m_length = 0;        // the number of indexes of each entity of the run
  unsigned int m_pointOffset = 0;  // from the start of an entity to its first point
  unsigned int m_stride = 0;       // from vertex to vertex
  unsigned int m_left = 0;         // entities of the run still to come
  int m_entity = -1;
  const unsigned int* m_points = nullptr;
  const unsigned int* m_normals = nullptr;
  std::size_t m_firstVertex = 0;
  std::size_t m_nextVertex = 0;
};
