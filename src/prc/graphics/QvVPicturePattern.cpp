/*
 * Makes, compares, hashes and reads patterns built on a markup drawing. EqualData and DataHash use
 * only its coordinates and follow m_drawing unchecked, so they need a pattern that Create or a
 * successful Deserialize2 has filled.
 */
#include "prc/graphics/QvVPicturePattern.h"

#include <algorithm>

#include "prc/graphics/QvDataHash.h"
#include "prc/reading/QvDeserialization.h"
#include "tessellation/data/QvMarkupTessData.h"

enum_QvStatus QvVPicturePattern::Create(const QvPtr<QvMarkupTessData>& drawing,
                                        const QvgVector2d& boxSize,
                                        QvPtr<QvVPicturePattern>& pattern) {
  if (!drawing) return kStatusNullPointer;
  // Put as a negation so that NaN, which fails every comparison, is refused too.
  if (!(boxSize.x > 0 && boxSize.y > 0)) return kStatusSevere;
  pattern = new QvVPicturePattern;
  pattern->m_boxSize = boxSize;
  pattern->m_drawing = drawing;
  return kStatusOk;
}

bool QvVPicturePattern::EqualData(const QvPattern& other) const {
  const auto* picture = QvCast<QvVPicturePattern>(&other);
  if (!picture) return false;
  const QvTArray<float>&a = m_drawing->Coords(), &b = picture->m_drawing->Coords();
  // With both ends given, drawings with different numbers of coordinates are unequal, and neither
  // array is read past its end.
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](float x, float y) { return QvgMath::IsEqual(x, y); });
}

std::size_t QvVPicturePattern::DataHash() const {
  std::size_t hash = m_drawing->Coords().GetSize();
  for (const float value : m_drawing->Coords()) {
    hash = QvDataHash(this, hash, QvHashCell(value, QvgMath::ZeroTol()));
  }
  return hash;
}

int QvVPicturePattern::Deserialize2(QvDeserialization* reader) {
  if (!QvPattern::Deserialize2(reader)) return 0;
  if (!m_boxSize.Deserialize(reader)) return 0;
  QvPtr<QvBaseTessData> drawing;
  if (!reader->DeserializeQvTessData2(drawing)) return 0;
  // The record may hold another kind of tessellation; the cast then gives null and the read fails.
  m_drawing = QvCast<QvMarkupTessData>(drawing.Value());
  if (!m_drawing) return reader->Fail();
  return reader->CheckSchemaForNewData(kPrcVPicturePattern) ? 1 : reader->Fail();
}
