/*
 * Lays a texture definition over a material, both named by index in the tables of the current
 * session, so thepStepSession must be set before they are looked up. Definition and colours are
 * fetched through the indexes at each call, and a changed index takes effect at once. When a
 * record is read, its definition index goes through the reader's maps, while those of the material
 * and the next texture wait for their setters.
 */
#include "prc/graphics/QvTextureApplication.h"

#include "prc/graphics/QvCategory1LineStyle.h"
#include "prc/graphics/QvDataHash.h"
#include "prc/graphics/QvMaterialGeneric.h"
#include "prc/graphics/QvTextureDefinition.h"
#include "prc/model/QvStepSession.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"

enum_QvStatus QvTextureApplication::Create(int material, int definition, int uvCoordinates,
                                           QvPtr<QvTextureApplication>& texture) {
  // Both indexes are checked before anything is made, so on failure `texture` keeps what it held.
  if (!thepStepSession->Materials().ValidIndex(material)) return kStatusSevere;
  if (!thepStepSession->TextureDefinitions().ValidIndex(definition)) return kStatusSevere;
  texture = new QvTextureApplication;
  texture->m_material = material;
  texture->m_definition = definition;
  texture->m_uvCoordinates = uvCoordinates;
  return kStatusOk;
}

QvPtr<QvTextureApplication> QvTextureApplication::OfLineStyle(int style) {
  const QvCategory1LineStyles& styles = thepStepSession->LineStyles();
  if (!styles.ValidIndex(style)) return nullptr;
  const QvPtr<QvMaterial> material = styles.Value(style)->Material();
  return QvCast<QvTextureApplication>(material);
}

QvPtr<QvTextureApplication> QvTextureApplication::Create(int material,
                                                         const QvTextureContent& content) {
  const QvPtr<QvTextureApplication> texture = new QvTextureApplication;
  texture->m_material = material;
  // The material index goes in unchecked: -1 gives a texture without colours. Insert returns the
  // index under which TextureDefinition() finds the definition later.
  texture->m_definition = thepStepSession->TextureDefinitions().Insert(
      new QvTextureDefinition(content), /*fileStructure=*/nullptr);
  return texture;
}

const QvTextureDefinition& QvTextureApplication::TextureDefinition() const {
  // Static, because the caller gets a reference that must outlive this call.
  static const QvTextureDefinition none;
  const QvTextureDefinitions& definitions = thepStepSession->TextureDefinitions();
  return definitions.ValidIndex(m_definition) ? *definitions.Value(m_definition) : none;
}

// A texture over a texture has no colours: names in a ring would never end.
const QvMaterialGeneric* QvTextureApplication::Colors() const {
  const QvMaterials& materials = thepStepSession->Materials();
  if (!materials.ValidIndex(m_material)) return nullptr;
  return QvCast<QvMaterialGeneric>(materials.Value(m_material).Value());
}

bool QvTextureApplication::EqualData(const QvMaterial& other) const {
  const auto* texture = QvCast<QvTextureApplication>(&other);
  return texture && m_uvCoordinates == texture->m_uvCoordinates &&
         m_material == texture->m_material && m_definition == texture->m_definition &&
         m_next == texture->m_next;
}

// Takes in the same four fields as EqualData. A field that only the hash knew would give equal
// textures different hashes.
std::size_t QvTextureApplication::DataHash() const {
  return QvDataHash(this, m_uvCoordinates, m_material, m_definition, m_next);
}

int QvTextureApplication::Deserialize2(QvDeserialization* reader) {
  if (!QvPRCBase::Deserialize2(reader)) return 0;
  // The order here is that of the record. A stored 3 becomes index 2, and a stored 0 wraps round
  // to -1.
  for (int* index : {&m_material, &m_definition, &m_next, &m_uvCoordinates}) {
    unsigned int number = 0;
    if (!reader->Read(number)) return 0;
    *index = static_cast<int>(number - 1);  // 0 is none
  }
  m_definition = reader->Helper()->GraphicsMaps().GetTextureDefinitionToSet(m_definition);
  return reader->CheckSchemaForNewData(kPrcTextureApplication) ? 1 : reader->Fail();
}
