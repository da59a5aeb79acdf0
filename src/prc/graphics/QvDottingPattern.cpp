/*
 * Creates, compares, hashes and reads a fill of dots with a pitch, a zigzag flag and a colour
 * index. The colour that was read is replaced in UpdateIndexes by its entry in the list of
 * colours.
 */
#include "prc/graphics/QvDottingPattern.h"

#include "foundation/QvgMath.h"
#include "prc/graphics/QvDataHash.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvGraphicsDeserializationHelper.h"

enum_QvStatus QvDottingPattern::Create(double pitch, QvPtr<QvDottingPattern>& pattern) {
  // The negated test refuses NaN along with 0 and negative values; the caller's pattern then stays
  // untouched.
  if (!(pitch > 0)) return kStatusInvalidInput;
  pattern = new QvDottingPattern;
  pattern->m_pitch = pitch;
  return kStatusOk;
}

void QvDottingPattern::UpdateIndexes(const QvTArray<int>& colors, const QvTArray<int>&) {
  m_color = QvGraphicsDeserializationHelper::Entry(colors, m_color);
}

bool QvDottingPattern::EqualData(const QvPattern& other) const {
  const auto* dots = QvCast<QvDottingPattern>(&other);
  return dots && m_zigzag == dots->m_zigzag && m_color == dots->m_color &&
         QvgMath::IsEqual(m_pitch, dots->m_pitch);
}

std::size_t QvDottingPattern::DataHash() const {
  // EqualData compares the pitch within a tolerance, so a coarse cell is hashed: the exact value
  // would separate nearly equal patterns.
  return QvDataHash(this, m_zigzag, m_color, QvHashCell(m_pitch, QvgMath::ZeroTol()));
}

int QvDottingPattern::Deserialize2(QvDeserialization* reader) {
  if (!QvPattern::Deserialize2(reader)) return 0;
  if (!reader->Read(m_pitch, m_zigzag)) return 0;
  if (!reader->Read(m_color)) return 0;  // counts from 0, unlike all others
  return reader->CheckSchemaForNewData(kPrcDottingPattern) ? 1 : reader->Fail();
}
