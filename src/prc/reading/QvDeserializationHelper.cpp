/*
 * Lets records refer to entities by identifier, within a file structure or across the whole file.
 * AddEntityByIdentifier fills the table of one file structure, and GetEntityByIdentifier looks
 * there or, by UUID, in another helper's table. Targets that are yet to be read go through
 * LinkLater into queues of the top helper, which are worked off behind the last file structure.
 * Questions about the whole file climb to the top helper through m_parent.
 */
#include "prc/reading/QvDeserializationHelper.h"

#include "prc/model/QvPRCAllBase.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvUniqueIdForPdf.h"
#include "prc/reading/QvUniqueNameForPdf.h"

QvDeserializationHelper::QvDeserializationHelper() = default;
QvDeserializationHelper::~QvDeserializationHelper() = default;

void QvDeserializationHelper::CreateHelperForUserData() { m_registersEntities = true; }

unsigned short QvDeserializationHelper::GetLineStyleFromIndex(unsigned int index) const {
  // Index 0 wraps around and arrives as -1, index 1 arrives as 0.
  const int style = m_graphicsMaps.GetLineStyleToSet(static_cast<int>(index - 1));
  // Entities keep 16 bits of it.  What does not fit must not become somebody else's style.
  return style < 0 || style >= QvGraphics::kNone ? QvGraphics::kNone
                                                 : static_cast<unsigned short>(style);
}

// From version 7043 on 0 stands for no identifier.
unsigned int QvDeserializationHelper::InvalidIdentifier() const {
  return m_config.FileVersion() <= 7042 ? 0xFFFFFFFF : 0;
}

int QvDeserializationHelper::AddEntityByIdentifier(QvPRCAllBase* entity) {
  // An uncounted entity would dangle in the table once its owner is gone. Skipping it is no error,
  // hence the 1.
  const bool canBeNamed = entity->CountRef() > 0 && entity != m_currentParentData;
  if (!m_registersEntities || !canBeNamed) return 1;
  const unsigned int none = InvalidIdentifier();
  const unsigned int identifier = m_entities.GetUniqueIdentifier(*entity, none);
  if (identifier == none) return 0;
  m_entities.AddEntityByIdentifier(entity, identifier);
  // The new name is built from the present one, so registering the same entity twice would append
  // the suffix twice.
  if (m_createZentrixNames) entity->SetName(GetNameFromIdentifier(*entity));
  return 1;
}

QvString QvDeserializationHelper::GetNameFromIdentifier(const QvPRCAllBase& entity) const {
  const unsigned int none = InvalidIdentifier();
  const unsigned int identifier = m_entities.GetUniqueIdentifier(entity, none);
  if (identifier == none) return QvString(L"");
  // The UUID is this helper's, so the entity must belong to this file structure.
  const QvUniqueIdForPdf id(m_information.FileStructureUUID(), entity.GetSerializationType2(),
                            identifier);
  return QvString(entity.HasName() ? entity.NameVal() : L"") + L"." + id.ConvertToString();
}

QvPRCAllBase* QvDeserializationHelper::GetEntityByIdentifier(const QvUniqueIdForPdf& id) {
  // This also stops 0xFFFFFFFF, which means none up to version 7042.
  if (id.Identifier() > 0x7FFFFFFF) return nullptr;
  const bool isOwn = id.SerializationUUID() == m_information.FileStructureUUID();
  // An unknown UUID gives position -1, for that a null helper, and so a null entity.
  const QvDeserializationHelper* holder =
      isOwn ? this : GetHelperAtIndex(FindInAllHelpers(id.SerializationUUID()));
  return holder ? holder->m_entities.GetEntityByTypeIdentifier(id.Type(), id.Identifier())
                : nullptr;
}

QvPRCAllBase* QvDeserializationHelper::CheckFromUniqueName(const QvString& name) {
  QvSArray<QvUniqueIdForPdf> ids;
  return QvUniqueNameForPdf::RetrieveIdsFromUniqueName(name, ids) ? GetEntityByIdentifier(ids[0])
                                                                  : nullptr;
}

void QvDeserializationHelper::LinkLater(QvPRCAllBase* owner, const QvUniqueIdForPdf& id,
                                        const std::function<void(QvPRCAllBase&)>& link,
                                        bool isList) {
  if (owner->CountRef() == 0) return;  // a value of its owner, see below
  // The queue is the top helper's, but `this` goes along, because the id is looked up from the
  // file structure that names it.
  QvDeserializationHelper& file = m_parent ? *m_parent : *this;
  (isList ? file.m_waitingLists : file.m_waitingLinks).push_back({this, owner, id, link});
}

bool QvDeserializationHelper::IsAnyWaiting() const {
  const QvDeserializationHelper& file = m_parent ? *m_parent : *this;
  return !file.m_waitingLinks.empty() || !file.m_waitingLists.empty();
}

// Values of their owners stay out of these lists, as they stay out of the table of entities.
void QvDeserializationHelper::AddNeedTessPtr(unsigned int index, QvPRCAllBase* entity) {
  if (index != 0 && entity->CountRef() > 0) m_tessellations.AddNeedTessPtr(index, entity);
}

void QvDeserializationHelper::AddNeedBodyPtrOnContext(unsigned int context, unsigned int body,
                                                      QvPRCAllBase* entity) {
  if (entity->CountRef() > 0) m_contexts.AddNeedBodyPtr(context, body, entity);
}

int QvDeserializationHelper::FindInAllHelpers(const QvSerializationUUID& uuid) const {
  if (m_parent) return m_parent->FindInAllHelpers(uuid);
  // Only the top helper's map is filled. Where two file structures share a UUID, the first one
  // keeps it.
  const auto found = m_fileStructuresByUUID.find(uuid);
  return found == m_fileStructuresByUUID.end() ? -1 : found->second;
}

QvDeserializationHelper* QvDeserializationHelper::GetHelperAtIndex(int index) const {
  if (m_parent) return m_parent->GetHelperAtIndex(index);
  // Callers may pass the -1 of FindInAllHelpers, or count up until null comes back.
  const bool isValid = index >= 0 && static_cast<std::size_t>(index) < m_fileStructures.size();
  return isValid ? m_fileStructures[index].get() : nullptr;
}
