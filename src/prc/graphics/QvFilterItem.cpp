/*
 * Reads the lists of layers and entities behind a filter, and answers whether an entity passes.
 * Entities are held through reference objects; those created here go through
 * AddStepEntityReference, which also registers them with the session if there is one. Null entries
 * are skipped when a list is built or copied.
 */
#include "prc/graphics/QvFilterItem.h"

#include <algorithm>

#include "prc/model/QvStepEntityReference.h"
#include "prc/model/QvStepSession.h"
#include "prc/reading/QvDeserialization.h"

int QvLayerFilterItem::Deserialize2(QvDeserialization* reader) {
  bool inclusive = false;
  if (!reader->Read(inclusive)) return 0;
  SetIsInclusive(inclusive);
  return reader->ReadValues(m_values);
}

QvEntityFilterItem::QvEntityFilterItem() = default;
QvEntityFilterItem::~QvEntityFilterItem() = default;

QvEntityFilterItem::QvEntityFilterItem(const QvSArray<QvPtr<QvStep>>& entities, bool inclusive)
    : QvKind(inclusive) {
  for (const QvPtr<QvStep>& entity : entities) {
    // Unlike AddEntity, this takes entities of any kind and doesn't look for duplicates.
    if (entity) AddStepEntityReference(new QvStepEntityReference(entity));
  }
}

QvEntityFilterItem::QvEntityFilterItem(const QvEntityFilterItem& other) : QvKind(other) {
  for (const QvPtr<QvStepEntityReference>& reference : other.m_references) {
    if (reference) AddStepEntityReference(new QvStepEntityReference(*reference));
  }
}

QvEntityFilterItem& QvEntityFilterItem::operator=(const QvEntityFilterItem& other) {
  if (&other == this) return *this;
  QvFilterItem::operator=(other);
  // The temporary makes and registers new reference objects, and its list is then taken over, so
  // none is shared with the other filter.
  m_references = QvEntityFilterItem(other).m_references;
  return *this;
}

bool QvEntityFilterItem::IsEntityAllowed(const QvStep& entity) {
  return entity.IsKindOf(kTypeRepresentationItem) || entity.IsKindOf(kTypeProductOccurence);
}

enum_QvStatus QvEntityFilterItem::AddEntity(const QvPtr<QvStep>& entity) {
  if (!entity || !IsEntityAllowed(*entity)) return kStatusSevere;
  // An entity that is listed already isn't added again, yet the call still succeeds.
  if (!IsListed(entity)) AddStepEntityReference(new QvStepEntityReference(entity));
  return kStatusOk;
}

void QvEntityFilterItem::AddStepEntityReference(QvStepEntityReference* reference) {
  if (!reference) return;
  m_references.Add(reference);
  // A filter may name the very occurrence that holds it.
  if (thepStepSession) thepStepSession->AddReferenceToCut(reference);
}

bool QvEntityFilterItem::IsListed(const QvStep* entity) const {
  return entity && std::any_of(m_references.begin(), m_references.end(), [&](const auto& listed) {
           // The entities are compared, so a different reference object to the same entity is a
           // match.
           return listed && listed->Reference() == entity;
         });
}

bool QvEntityFilterItem::IsEntityInFilter(const QvPtr<QvStep>& entity, bool flag) const {
  return Answer(IsListed(entity), flag);
}

bool QvEntityFilterItem::IsAllInFilter(bool flag) const {
  // Only an empty list treats all entities alike, and they then get the answer for an unlisted
  // one. With any entry the result is false for either flag.
  return m_references.GetSize() == 0 && Answer(/*isListed=*/false, flag);
}

int QvEntityFilterItem::Deserialize2(QvDeserialization* reader) {
  bool inclusive = false;
  if (!reader->Read(inclusive)) return 0;
  SetIsInclusive(inclusive);
  return reader->ReadRecords(kPrcEntityReference, m_references);
}
