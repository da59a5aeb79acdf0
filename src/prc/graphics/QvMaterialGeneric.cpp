/*
 * Fills, renumbers, compares, hashes and reads plain materials, whose colours are indexes and not
 * values. Set() stores its colours in the session's table at once. Deserialize2() leaves the file
 * structure's indexes instead, so UpdateColorIndexes() has to translate them before the colours
 * are looked up in the session.
 */
#include "prc/graphics/QvMaterialGeneric.h"

#include <algorithm>

#include "prc/graphics/QvDataHash.h"
#include "prc/model/QvStepSession.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvGraphicsDeserializationHelper.h"

void QvMaterialGeneric::Set(const QvRgbColor& ambient, const QvRgbColor& diffuse,
                            const QvRgbColor& emissive, const QvRgbColor& specular,
                            float shininess, float ambientAlpha, float diffuseAlpha,
                            float emissiveAlpha, float specularAlpha) {
  // The getters go by position, so the order here and in `alphas` must stay ambient, diffuse,
  // emissive, specular. StoreColor() returns three times a colour's position: the third colour in
  // the table has index 6.
  int* index = m_colors;
  for (const QvRgbColor* color : {&ambient, &diffuse, &emissive, &specular}) {
    *index++ = static_cast<int>(thepStepSession->RgbColors().StoreColor(*color));
  }
  m_shininess = shininess;
  const float alphas[] = {ambientAlpha, diffuseAlpha, emissiveAlpha, specularAlpha};
  std::copy(std::begin(alphas), std::end(alphas), m_alphas);
}

void QvMaterialGeneric::UpdateColorIndexes(const QvTArray<int>& newIndexes) {
  // Works in place: a second call would take the new indexes for old ones.
  for (int& color : m_colors) color = QvGraphicsDeserializationHelper::Entry(newIndexes, color);
}

bool QvMaterialGeneric::EqualData(const QvMaterial& other) const {
  // Null for a material of another kind, which the test below turns into false.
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
    // The unsigned 0 wraps round to the largest number and becomes -1 in the cast; 7 becomes 6.
    color = static_cast<int>(number - 1);  // 0 is none
  }
  for (float* value : {&m_shininess, &m_alphas[0], &m_alphas[1], &m_alphas[2], &m_alphas[3]}) {
    double read = 0;
    if (!reader->Read(read)) return 0;
    *value = static_cast<float>(read);
  }
  return reader->CheckSchemaForNewData(kPrcMaterial) ? 1 : reader->Fail();
}
