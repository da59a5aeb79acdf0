#include "prc/reading/QvReferencesSerializationHelper.h"

#include "prc/model/QvPRCBase.h"
#include "prc/model/QvStep.h"

void QvReferencesSerializationHelper::AddEntityByIdentifier(QvPRCAllBase* entity,
                                                            unsigned int identifier) {
  m_entities[Key(entity->GetSerializationType2(), identifier)] = entity;
}

QvPRCAllBase* QvReferencesSerializationHelper::GetEntityByTypeIdentifier(
    unsigned int type, unsigned int identifier) const {
  const auto found = m_entities.find(Key(type, identifier));
  return found == m_entities.end() ? nullptr : found->second.Value();
}

unsigned int QvReferencesSerializationHelper::GetUniqueIdentifier(const QvPRCAllBase& entity,
                                                                  unsigned int none) {
  if (const auto* step = QvCast<QvStep>(&entity)) {
    return step->Source() ? step->Source()->ModellerData().PrcId() : none;
  }
  const auto* base = QvCast<QvPRCBase>(&entity);
  return base ? base->ModellerData().PrcId() : none;
}
