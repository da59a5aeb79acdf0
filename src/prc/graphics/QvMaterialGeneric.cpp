#include "prc/graphics/QvMaterialGeneric.h"

#include <algorithm>

#include "prc/graphics/QvDataHash.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvGraphicsDeserializationHelper.h"

void QvMaterialGeneric::UpdateColorIndexes(const QvTArray<int>& newIndexes) {
  for (int& color : m_colors) color = QvGraphicsDeserializationHelper::Entry(newIndexes, color);
}

bool QvMaterialGeneric::EqualData(const QvMaterial& other) const {
  const auto* generic = QvCast<QvMaterialGeneric>(&other);
  if (generic == this) return true;
  return generic && std::equal(std::begin(m_colors), std::end(m_colors), generic->m_colors) &&
         m_shininess == generic->m_shininess &&
         std::equal(std::begin(m_alphas), std::end(m_alphas), generic->m_alphas);
}

std::size_t QvMaterialGeneric::DataHash() const {
  return QvDataHash(this, m_shininess, QvListHash(this, m_colors), QvListHash(this, m_alphas));
}

int QvMaterialGeneric::Deserialize2(QvDeserialization* reader) {
  if (!QvPRCBase::Deserialize2(reader)) return 0;
  for (int& color : m_colors) {
    unsigned int number = 0;
    if (!reader->Read(number)) return 0;
    color = static_cast<int>(number - 1);  // 0 is none
  }
  for (float* value : {&m_shininess, &m_alphas[0], &m_alphas[1], &m_alphas[2], &m_alphas[3]}) {
    double read = 0;
    if (!reader->Read(read)) return 0;
    *value = static_cast<float>(read);
  }
  return reader->CheckSchemaForNewData(kPrcMaterial) ? 1 : reader->Fail();
}
