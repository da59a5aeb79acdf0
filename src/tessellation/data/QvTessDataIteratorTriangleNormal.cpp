#include "tessellation/data/QvTessDataIteratorTriangleNormal.h"

QvTessDataIteratorTriangleNormal::QvTessDataIteratorTriangleNormal(
    const QvFaceTessData& face, const Qv3DTessData& tessellation)
    : QvTessDataIterator(face, tessellation),
      m_colors(face.HasPointsColors() ? face.ArrayPointsColor().begin() + 1 : nullptr),
      m_colorStride(face.ColorStride()) {}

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

int QvTessDataIteratorTriangleNormal::GetNext(int corners[6]) {
  if (!NextTriangle()) return -1;
  for (int i = 0; i < 3; ++i) {
    corners[2 * i] = static_cast<int>(Point(m_corners[i]));
    corners[2 * i + 1] = static_cast<int>(Normal(m_corners[i]));
  }
  return 0;
}

int QvTessDataIteratorTriangleNormal::GetNext(int corners[6], const unsigned char* colors[3]) {
  if (GetNext(corners) != 0) return -1;
  for (int i = 0; i < 3; ++i) {
    colors[i] = m_colors ? m_colors + (FirstVertex() + m_corners[i]) * m_colorStride : nullptr;
  }
  return 0;
}

int QvTessDataIteratorTriangleNormal::GetNext(int corners[6], const unsigned int* textures[3],
                                              const unsigned char* colors[3]) {
  if (GetNext(corners, colors) != 0) return -1;
  for (int i = 0; i < 3; ++i) textures[i] = IsTextured() ? Textures(m_corners[i]) : nullptr;
  return 0;
}
