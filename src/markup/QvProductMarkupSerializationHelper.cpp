/*
 * Reads the four lists of a markup block in a fixed order, links, leaders, markups and
 * annotations, and stops with 0 at the first that fails. Meanwhile the reader's helper knows this
 * object as the current markups, so a link whose target is still unknown can be noted here. After
 * the last list these links get their targets from the table of entities.
 */
#include "markup/QvProductMarkupSerializationHelper.h"

#include <unordered_map>

#include "foundation/QvScopedValue.h"
#include "markup/QvAnnotationEntity.h"
#include "markup/QvMarkup.h"
#include "markup/QvMarkupLeader.h"
#include "markup/QvMarkupLinkedItem.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"

// The table of entities holds what was read: markups, annotations and views find it there.
template <class T>
static int stReadEntity(QvDeserialization* reader) {
  const QvPtr<T> entity = new T;
  return entity->Deserialize2(reader);
}

int QvProductMarkupSerializationHelper::Deserialize2(QvDeserialization* reader) {
  // Has to come before the first list, since links are read first and may already have to be
  // noted.
  const QvScopedValue scope(reader->Helper()->CurrentMarkups(), this);
  if (!reader->ReadTypedList(kPrcMarkupLinkedItem,
                             [&] { return stReadEntity<QvMarkupLinkedItem>(reader); })) {
    return 0;
  }
  if (!reader->ReadTypedList(kPrcMarkupLeader,
                             [&] { return stReadEntity<QvMarkupLeader>(reader); })) {
    return 0;
  }
  const auto readMarkup = [&] {
    QvPtr<QvMarkup> markup;
    if (!reader->DeserializeQvMarkup2(markup)) return 0;
    // A markup that is null without an error is left out, so the index of GetMarkup counts only
    // those kept.
    if (markup) m_markups.push_back(markup);
    return 1;
  };
  const auto readAnnotation = [&] {
    QvPtr<QvAnnotationEntity> entity;
    if (!reader->DeserializeQvAnnotationEntity2(entity)) return 0;
    if (entity) m_annotationEntities.Add(entity);
    return 1;
  };
  if (!reader->ReadList(readMarkup) || !reader->ReadList(readAnnotation)) return 0;
  ResolveDereferencedEntities(*reader->Helper());
  return 1;
}

QvMarkup* QvProductMarkupSerializationHelper::GetMarkup(int index) const {
  const bool exists = index >= 0 && static_cast<std::size_t>(index) < m_markups.size();
  return exists ? m_markups[index].Value() : nullptr;
}

void QvProductMarkupSerializationHelper::AddReferencedEntity(
    const QvPtr<QvStepEntityReference>& reference, const QvUniqueIdForPdf& id) {
  m_referencedEntities.push_back({reference, id});
}

// Only links between markups can run ahead.  The markup that lists such a link becomes the father
// of its target.
void QvProductMarkupSerializationHelper::ResolveDereferencedEntities(
    QvDeserializationHelper& helper) {
  if (m_referencedEntities.empty()) return;
  std::unordered_map<const QvStepEntityReference*, QvMarkup*> fathers;
  for (const QvPtr<QvMarkup>& markup : m_markups) {
    for (const QvPtr<QvMarkupLinkedItem>& item : markup->LinkedItems()) {
      // If two markups list the same link, emplace keeps the first as the father.
      fathers.emplace(item.Value(), markup.Value());
    }
  }
  for (const ReferencedEntity& waiting : m_referencedEntities) {
    auto* item = QvCast<QvMarkupLinkedItem>(waiting.reference.Value());
    auto* target = QvCast<QvMarkup>(helper.GetEntityByIdentifier(waiting.id));
    // A target that is unknown or no markup is not an error: the link just stays without one. A
    // link that already has a target keeps it.
    if (!item || !target || item->Reference()) continue;
    item->SetReference(target);
    const auto father = fathers.find(item);
    // A link that no markup of the block lists gets its target but no father here.
    if (father != fathers.end()) item->AddReferenceOnFather(father->second, /*withOccurence=*/true);
  }
}
