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
  static constexpr unsigned short kStyleOfFace = 0xFFFF;

  /// Of the texture coordinates that a vertex may have, hands out all of them, or those that the
  /// texture of the line style `style` uses.
  QvTessDataIteratorTriangleNormal(const QvFaceTessData& face, const Qv3DTessData& tessellation,
                                   unsigned short style = kStyleOfFace, bool allUV = false);

  int GetNext(int corners[6]);
  /// `colors` gets the red, green, blue (and alpha) of each corner, or nulls.
  int GetNext(int corners[6], const unsigned char* colors[3]);
  /// `textures` gets, corner by corner, NumberOfUVCoordinates() places in the texture coordinates,
  /// or -1 where the triangle has none.
  int GetNext(int corners[6], int* textures, const unsigned char* colors[3]);

  unsigned int NumberOfUVCoordinates() const { return m_uvCount; }

 private:
  bool NextTriangle();

  unsigned int m_triangle = 0;      // of the current entity, the next one
  unsigned int m_triangles = 0;     // how many it has
  unsigned int m_corners[3] = {};   // the vertices of the triangle
  unsigned int m_firstUV = 0;       // of the texture coordinates of a vertex, the first one used
  unsigned int m_uvCount = 0;
  const unsigned char* m_colors;    // null for none
  unsigned int m_colorStride;
};
