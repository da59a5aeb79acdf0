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
