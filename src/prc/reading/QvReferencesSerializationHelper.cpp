/*
 * Finds entities by a 64-bit key with the type code in the upper half and the identifier in the
 * lower. Adding takes the identifier from the caller, whereas replacing derives it from the entity
 * through `GetUniqueIdentifier`, so a replacement works only where both give the same number.
 */
#include "prc/reading/QvReferencesSerializationHelper.h"

#include "prc/model/QvPRCBase.h"
#include "prc/model/QvStep.h"

void QvReferencesSerializationHelper::AddEntityByIdentifier(QvPRCAllBase* entity,
                                                            unsigned int identifier) {
  m_entities[Key(entity->GetSerializationType2(), identifier)] = entity;
}

int QvReferencesSerializationHelper::ReplaceDeserializedEntity(QvPRCAllBase* replacement,
                                                               const QvPRCAllBase* replaced,
                                                               unsigned int none) {
  if (!replacement || !replaced) return -1;
  const unsigned int type = replaced->GetSerializationType2();
  const unsigned int identifier = GetUniqueIdentifier(*replaced, none);
  const auto place = m_entities.find(Key(type, identifier));
  // An entity without an identifier is refused even if an entry is stored under `none`.
  if (identifier == none || place == m_entities.end()) return -1;
  // The replacement must lead to the same key, or a lookup would yield an entity of another type
  // or identifier.
  if (replacement->GetSerializationType2() != type) return -1;
  if (GetUniqueIdentifier(*replacement, none) != identifier) return -1;
  place->second = replacement;
  return 0;
}

QvPRCAllBase* QvReferencesSerializationHelper::GetEntityByTypeIdentifier(
    unsigned int type, unsigned int identifier) const {
  const auto found = m_entities.find(Key(type, identifier));
  return found == m_entities.end() ? nullptr : found->second.Value();
}

unsigned int QvReferencesSerializationHelper::GetUniqueIdentifier(const QvPRCAllBase& entity,
                                                                  unsigned int none) {
  // A step goes by its source's identifier; without a source it ends with `none` and never reaches
  // the cast below.
  if (const auto* step = QvCast<QvStep>(&entity)) {
    return step->Source() ? step->Source()->ModellerData().PrcId() : none;
  }
  const auto* base = QvCast<QvPRCBase>(&entity);
  return base ? base->ModellerData().PrcId() : none;
}
