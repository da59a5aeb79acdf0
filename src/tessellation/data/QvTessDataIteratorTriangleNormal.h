#pragma once

#include "foundation/QvStatus.h"
#include "tessellation/data/QvTessDataIterator.h"

/// Hands out the triangles of a face one by one, whatever mix of triangles, fans and strips it is
/// stored as.
///
///     QvTessDataIteratorTriangleNormal triangles(face, tessellation);
///     int corners[6];  // the point and the normal of each corner
///     while (!QvFailed(triangles.GetNext(corners))) {
///       const float* firstPoint = tessellation.Coords().begin() + corners[0];
///
/// Each form of GetNext answers 0 with a triangle, and -1 when there is none left.
class QvTessDataIteratorTriangleNormal : public QvTessDataIterator {
 public:
  /// Of the face's UV coordinates, those count that the texture of a line style uses: of the face's
  /// first one, when `style` is 0xFFFF.  With `allUV` all of them do.
  QvTessDataIteratorTriangleNormal(const QvFaceTessData& face, const Qv3DTessData& tessellation,
                                   unsigned short style = 0xFFFF, bool allUV = false);

  enum_QvStatus GetNext(int corners[6]);
  /// `colors` gets the red, green, blue (and alpha) of each corner, or nulls.
  enum_QvStatus GetNext(int corners[6], const unsigned char* colors[3]);
  /// `textures` gets the list of each corner, or nulls: as many places in the texture coordinates
  /// as the face has UV coordinates, whichever count.
  enum_QvStatus GetNext(int corners[6], const unsigned int* textures[3],
                        const unsigned char* colors[3]);

  /// How many UV coordinates of a corner count.
  unsigned int NumberOfUVCoordinates() const { return m_uvCount; }
  void SetAlwaysGetAllUV(bool on);
  /// `uv` gets their places, corner by corner: 3 x NumberOfUVCoordinates() numbers, -1 for a
  /// triangle without texture.
  enum_QvStatus GetNext(int corners[6], int uv[], const unsigned char* colors[3] = nullptr);

  /// The same triangles as pointers to the numbers themselves, null where there are none.
  enum_QvStatus GetNext(const float* corners[6], const unsigned char* colors[3] = nullptr);
  enum_QvStatus GetNext(const float* corners[6], QvTArray<const float*>& uv,
                        const unsigned char* colors[3] = nullptr);

  /// The same triangles as the places of their indexes in the tessellation's triangle indexes.
  enum_QvStatus GetTriIndice(int places[6]);

 private:
  void SelectUV(unsigned short style, bool allUV);
  bool NextTriangle();
  void GetColors(const unsigned char* colors[3]) const;

  unsigned int m_triangle = 0;      // of the current entity, the next one
  unsigned int m_triangles = 0;     // how many it has
  unsigned int m_corners[3] = {};   // the vertices of the triangle
  const unsigned char* m_colors;    // null for none
  unsigned int m_colorStride;
  const QvFaceTessData& m_face;
  const Qv3DTessData& m_tessellation;
  unsigned int m_firstUV = 0;  // those that count stand in a row
  unsigned int m_uvCount = 0;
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

inline enum_QvStatus QvTessDataIteratorTriangleNormal::GetNext(int corners[6]) {
  if (!NextTriangle()) return kStatusSevere;
  const auto set = [&](int i) {
    corners[2 * i] = static_cast<int>(Point(m_corners[i]));
    corners[2 * i + 1] = static_cast<int>(Normal(m_corners[i]));
  };
  set(0);  // a loop would not be unrolled
  set(1);
  set(2);
  return kStatusOk;
}

inline void QvTessDataIteratorTriangleNormal::GetColors(const unsigned char* colors[3]) const {
  for (int i = 0; i < 3; ++i) {
    colors[i] = m_colors ? m_colors + (FirstVertex() + m_corners[i]) * m_colorStride : nullptr;
  }
}

inline enum_QvStatus QvTessDataIteratorTriangleNormal::GetNext(int corners[6],
                                                               const unsigned char* colors[3]) {
  if (QvFailed(GetNext(corners))) return kStatusSevere;
  GetColors(colors);
  return kStatusOk;
}

inline enum_QvStatus QvTessDataIteratorTriangleNormal::GetNext(int corners[6],
                                                               const unsigned int* textures[3],
                                                               const unsigned char* colors[3]) {
  if (QvFailed(GetNext(corners, colors))) return kStatusSevere;
  for (int i = 0; i < 3; ++i) textures[i] = IsTextured() ? Textures(m_corners[i]) : nullptr;
  return kStatusOk;
}
