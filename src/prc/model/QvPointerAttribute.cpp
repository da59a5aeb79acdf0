/*
 * Hangs objects on entities as additional data, found again by identifier. One kind of record
 * shares its object with others, the other copies an object that is already held. The free
 * functions at the end use the sharing kind.
 */
#include "prc/model/QvPointerAttribute.h"

#include "prc/model/QvRepresentationItem.h"
#include "prc/reading/QvDeserialization.h"

int QvPointerAttribute::Deserialize(QvDeserialization* reader) {
  if (!QvgAdditionalData::Deserialize(reader)) return 0;
  bool isPresent = false;
  if (!reader->Read(isPresent)) return 0;
  // An absent object is no error: the record is complete and `m_object` stays as it was.
  if (!isPresent) return 1;
  QvPtr<QvRepresentationItem> item;
  if (!reader->DeserializeRepresentationItem(item)) return 0;
  m_object = item;
  return 1;
}

void QvPHasAttribute::SetValue(QvMemoryManageableObject* object) {
  // An object that this record already has counts as held; without this check, setting it again
  // would replace it by a copy or by null.
  if (object == m_object) return;
  if (object && object->IsOwned()) {
    const auto* item = QvCast<QvRepresentationItem>(object);
    object = item ? item->Clone() : nullptr;
  }
  m_object = object;
}

int QvPHasAttribute::Deserialize(QvDeserialization* reader) {
  bool isPresent = false;
  if (!QvgAdditionalData::Deserialize(reader)) return 0;
  return reader->Read(isPresent);
}

void qvstep_SetAsAdditionalData(QvgObjectWithAdditionalData& owner, unsigned int identifier,
                                QvMemoryManageableObject* object) {
  const QvPtr<QvMemoryManageableObject> held = object;  // perhaps only by the record that goes
  // Goes first, so that the new record takes the place of the old one.
  owner.RemoveAdditionalData(identifier);
  owner.AddAdditionalData(
      new QvPointerAttribute(identifier, object, /*copied=*/true, /*serialized=*/false));
}

QvMemoryManageableObject* qvstep_GetAsAdditionalData(const QvgObjectWithAdditionalData& owner,
                                                     unsigned int identifier) {
  const QvPtr<QvgAdditionalData> record = owner.FindAdditionalData(identifier);
  const auto* attribute = QvCast<QvPointerAttribute>(record.Value());
  // The caller gets a plain pointer, and must hold the object itself if it is to outlive the
  // record.
  return attribute ? attribute->GetGenericAttribute() : nullptr;
}

void qvstep_RemoveAsAdditionalData(QvgObjectWithAdditionalData& owner, unsigned int identifier) {
  owner.RemoveAdditionalData(identifier);
}
