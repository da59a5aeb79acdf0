/*
 * Makes, compares and reads fills that name a colour or a material by index. One flag tells which
 * table the index belongs to, and SetIndex keeps flag and index in step. A picture fill is built
 * from the bottom up, each material entering the session's table before the next refers to it.
 */
#include "prc/graphics/QvSolidPattern.h"

#include "prc/graphics/QvDataHash.h"
#include "prc/graphics/QvMaterialGeneric.h"
#include "prc/graphics/QvTextureApplication.h"
#include "prc/graphics/QvTextureDefinition.h"
#include "prc/model/QvStepSession.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvGraphicsDeserializationHelper.h"

QvPtr<QvSolidPattern> QvSolidPattern::Create(int picture, const QvgVector2d& size,
                                             const QvgVector2d& origin, double angle,
                                             double scale) {
  QvTextureContent content;
  content.picture = picture;
  content.mapping.type = QvMappingType::kStored;
  content.function = QvTextureDefinition::kReplace;
  content.transformation.emplace().Set(origin, /*centre=*/{}, angle, size * scale,
                                       /*flipS=*/false, /*flipT=*/false);
  // The picture lies over a material without any colour.
  QvMaterials& materials = thepStepSession->Materials();
  // Insert answers the index of an equal material if there is one, so repeated calls need not add
  // entries.
  const int beneath = materials.Insert(new QvMaterialGeneric, /*fileStructure=*/nullptr);
  const int material = materials.Insert(QvTextureApplication::Create(beneath, content),
                                        /*fileStructure=*/nullptr);
  return new QvSolidPattern(material, /*isMaterial=*/true);
}

// Without an index it is no material either.
void QvSolidPattern::SetIndex(int index) {
  m_index = index;
  // The flag can be cleared here but not set, so it must have its value before the call.
  m_isMaterial = m_isMaterial && index != -1;
}

int QvSolidPattern::ColorIndex() const {
  if (!m_isMaterial) return m_index;
  const QvMaterials& materials = thepStepSession->Materials();
  return materials.ValidIndex(m_index) ? materials.Value(m_index)->ColorIndex() : -1;
}

void QvSolidPattern::UpdateIndexes(const QvTArray<int>& colors, const QvTArray<int>& materials) {
  // The old flag picks the list before SetIndex can change it. A material whose new index is -1
  // stops being one.
  SetIndex(QvGraphicsDeserializationHelper::Entry(m_isMaterial ? materials : colors, m_index));
}

bool QvSolidPattern::EqualData(const QvPattern& other) const {
  const auto* solid = QvCast<QvSolidPattern>(&other);
  return solid && m_isMaterial == solid->m_isMaterial && m_index == solid->m_index;
}

// Takes in the same two members that EqualData compares, so equal patterns have equal hashes, as
// the session table needs.
std::size_t QvSolidPattern::DataHash() const { return QvDataHash(this, m_isMaterial, m_index); }

int QvSolidPattern::Deserialize2(QvDeserialization* reader) {
  if (!QvPattern::Deserialize2(reader)) return 0;
  unsigned int number = 0;
  if (!reader->Read(m_isMaterial, number)) return 0;
  // The subtraction is unsigned: 5 becomes 4, and 0 wraps round to the value that converts to -1.
  SetIndex(static_cast<int>(number - 1));  // 0 is none
  return reader->CheckSchemaForNewData(kPrcSolidPattern) ? 1 : reader->Fail();
}
