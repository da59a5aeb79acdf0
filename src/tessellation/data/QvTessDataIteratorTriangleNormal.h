#pragma once

#include "tessellation/data/QvTessDataIterator.h"

/// Hands out the triangles of a face one by one, whatever mix of triangles, fans and strips it is
/// stored as.
///
///     QvTessDataIteratorTriangleNormal triangles(face, tessellation);
///     int corners[6];  // the point and the normal of each corner
///     while (triangles.GetNext(corners) == 0) {
///       const float* firstPoint = tessellation.Coords().begin() + corners[0];
///
/// GetNext answers 0 with a triangle, and -1 when there is none left.
class QvTessDataIteratorTriangleNormal : public QvTessDataIterator {
 public:
  QvTessDataIteratorTriangleNormal(const QvFaceTessData& face, const Qv3DTessData& tessellation);

  int GetNext(int corners[6]);
  /// `colors` gets the red, green, blue (and alpha) of each corner, or nulls.
  int GetNext(int corners[6], const unsigned char* colors[3]);
  /// `textures` gets the list of each corner, or nulls: as many places in the texture coordinates
  /// as the face has UV coordinates.
  int GetNext(int corners[6], const unsigned int* textures[3], const unsigned char* colors[3]);

 private:
  bool NextTriangle();

  unsigned int m_triangle = 0;      // of the current entity, the next one
  unsigned int m_triangles = 0;     // how many it has
  unsigned int m_corners[3] = {};   // the vertices of the triangle
  const unsigned char* m_colors;    // null for none
  unsigned int m_colorStride;
};

// Inline, since millions of triangles go through them.

inline bool QvTessDataIteratorTriangleNormal::NextTriangle() {
  if (m_triangle == m_triangles) {
    if (!NextEntity()) return false;
    m_triangle = 0;
    m_triangles = Vertices() - 2;
  }
  const unsigned int k = m_triangle++;
  m_corners[0] = Shape() == QvFaceTessData::kFans ? 0 : k;
  m_corners[1] = k + 1;
  m_corners[2] = k + 2;
  if (Shape() == QvFaceTessData::kStrips && k % 2 == 1) {
    // Each second triangle of a strip turns the other way round.
    std::swap(m_corners[IsTextured() ? 1 : 0], m_corners[2]);
  }
  return true;
}

inline int QvTessDataIteratorTriangleNormal::GetNext(int corners[6]) {
  if (!NextTriangle()) return -1;
  const auto set = [&](int i) {
    corners[2 * i] = static_cast<int>(Point(m_corners[i]));
    corners[2 * i + 1] = static_cast<int>(Normal(m_corners[i]));
  };
  set(0);  // a loop would not be unrolled
  set(1);
  set(2);
  return 0;
}

inline int QvTessDataIteratorTriangleNormal::GetNext(int corners[6], const unsigned char* colors[3]) {
  if (GetNext(corners) != 0) return -1;
  for (int i = 0; i < 3; ++i) {
    colors[i] = m_colors ? m_colors + (FirstVertex() + m_corners[i]) * m_colorStride : nullptr;
  }
  return 0;
}

inline int QvTessDataIteratorTriangleNormal::GetNext(int corners[6], const unsigned int* textures[3],
                                              const unsigned char* colors[3]) {
  if (GetNext(corners, colors) != 0) return -1;
  for (int i = 0; i < 3; ++i) textures[i] = IsTextured() ? Textures(m_corners[i]) : nullptr;
  return 0;
}
