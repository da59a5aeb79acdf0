/*
 * Looks up corners, texture coordinates, colours and index places for one triangle at a time. Each
 * form that hands out a triangle first moves on through NextTriangle, directly or by way of the
 * plain GetNext, which leaves three vertices in m_corners; the rest is read from those. The forms
 * therefore share one position and can be mixed. SelectUV sets what the uv forms give: m_uvCount
 * coordinates in a row from m_firstUV.
 */
#include "tessellation/data/QvTessDataIteratorTriangleNormal.h"

#include "prc/graphics/QvTextureApplication.h"
#include "tessellation/data/Qv3DTessData.h"

// The colours begin one byte in, behind the flag byte that gDeserializationRGBA puts first.
QvTessDataIteratorTriangleNormal::QvTessDataIteratorTriangleNormal(
    const QvFaceTessData& face, const Qv3DTessData& tessellation, unsigned short style, bool allUV)
    : QvTessDataIterator(face, tessellation),
      m_colors(face.HasPointsColors() ? face.GetPointsColor() + 1 : nullptr),
      m_colorStride(face.ColorStride()),
      m_face(face),
      m_tessellation(tessellation) {
  if (face.NumberOfUVCoordinates() > 0) SelectUV(style, allUV);
}

void QvTessDataIteratorTriangleNormal::SelectUV(unsigned short style, bool allUV) {
  const QvTArray<unsigned short>& styles = m_face.EntitiesInitialLineAttr();
  // A face without styles leaves 0xFFFF standing, and then no UV coordinate counts unless allUV is
  // set.
  if (style == 0xFFFF && styles.GetSize() > 0) style = styles[0];
  m_firstUV = 0;
  m_uvCount = allUV ? m_face.NumberOfUVCoordinates() : 0;
  if (allUV || style == 0xFFFF) return;
  const QvPtr<QvTextureApplication> texture = QvTextureApplication::OfLineStyle(style);
  const int used = texture ? texture->UVCoordinatesIndex() : -1;
  // A style without texture arrives here as -1 and leaves the count at 0, as does an index beyond
  // the face's coordinates.
  if (used < 0 || used >= m_face.NumberOfUVCoordinates()) return;
  m_firstUV = used;
  m_uvCount = 1;
}

// Switching off selects by the face's first style, whatever style the constructor was given.
void QvTessDataIteratorTriangleNormal::SetAlwaysGetAllUV(bool on) { SelectUV(0xFFFF, on); }

enum_QvStatus QvTessDataIteratorTriangleNormal::GetNext(int corners[6], int uv[],
                                                        const unsigned char* colors[3]) {
  if (QvFailed(GetNext(corners))) return kStatusSevere;
  for (const unsigned int corner : m_corners) {
    const unsigned int* const textures = IsTextured() ? Textures(corner) + m_firstUV : nullptr;
    for (unsigned int i = 0; i < m_uvCount; ++i) {
      *uv++ = textures ? static_cast<int>(textures[i]) : -1;
    }
  }
  if (colors) GetColors(colors);
  return kStatusOk;
}

enum_QvStatus QvTessDataIteratorTriangleNormal::GetNext(const float* corners[6],
                                                        const unsigned char* colors[3]) {
  int places[6];
  if (QvFailed(GetNext(places))) return kStatusSevere;
  for (int i = 0; i < 6; i += 2) {
    // Places count single floats, not points, so they are added to the pointer unscaled.
    corners[i] = m_tessellation.GetCoords() + places[i];
    corners[i + 1] = m_tessellation.GetNormals() + places[i + 1];
  }
  if (colors) GetColors(colors);
  return kStatusOk;
}

enum_QvStatus QvTessDataIteratorTriangleNormal::GetNext(const float* corners[6],
                                                        QvTArray<const float*>& uv,
                                                        const unsigned char* colors[3]) {
  if (QvFailed(GetNext(corners, colors))) return kStatusSevere;
  uv.SetSize(static_cast<int>(3 * m_uvCount));
  const float** next = uv.begin();
  for (const unsigned int corner : m_corners) {
    // With m_firstUV 1 and m_uvCount 1, uv gets three pointers: coordinate 1 of each corner in
    // turn.
    for (unsigned int i = m_firstUV; i < m_firstUV + m_uvCount; ++i) {
      *next++ = IsTextured() ? m_tessellation.GetTextureUV() + Textures(corner)[i] : nullptr;
    }
  }
  return kStatusOk;
}

enum_QvStatus QvTessDataIteratorTriangleNormal::GetTriIndice(int places[6]) {
  if (!NextTriangle()) return kStatusSevere;
  const unsigned int* const first = m_tessellation.TriangleIndices().begin();
  for (int i = 0; i < 3; ++i) {
    // PointIndex points into the triangle indexes, so its distance from their beginning is the
    // place.
    places[2 * i] = static_cast<int>(PointIndex(m_corners[i]) - first);
    places[2 * i + 1] = static_cast<int>(NormalIndex(m_corners[i]) - first);
  }
  return kStatusOk;
}
