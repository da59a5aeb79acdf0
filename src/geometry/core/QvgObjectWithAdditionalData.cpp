/*
 * Keeps an optional list of records on an object; the owner answers searches and removals by
 * passing them to the list. Adding a record creates the list when it is missing, and removing the
 * last one through the owner deletes it. The list has a single owner, while its records are held
 * by QvPtr and can outlive it in a caller's hands. A copied owner gets clones in a list of its
 * own.
 */
#include "geometry/core/QvgObjectWithAdditionalData.h"

#include "geometry/core/QvgAdditionalData.h"

int QvgArrayOfAdditionalData::FindAdditionalDataIndex(unsigned int identifier) const {
  int index = 0;
  for (const auto& record : m_records) {
    if (record->Identifier() == identifier) return index;
    ++index;
  }
  return -1;
}

QvPtr<QvgAdditionalData> QvgArrayOfAdditionalData::FindAdditionalData(
    unsigned int identifier) const {
  const int index = FindAdditionalDataIndex(identifier);
  return index < 0 ? nullptr : m_records[index];
}

QvgArrayOfAdditionalData* QvgArrayOfAdditionalData::MakeCopy() const {
  std::unique_ptr<QvgArrayOfAdditionalData> copy;
  for (const auto& record : m_records) {
    if (!record->Copied()) continue;
    // Made at the first record that is copied, so a list whose records all refuse gives null and
    // not an empty copy.
    if (!copy) copy.reset(new QvgArrayOfAdditionalData);
    copy->m_records.Add(record->Clone());
  }
  return copy.release();
}

static QvgArrayOfAdditionalData* stCopyOf(const QvgArrayOfAdditionalData* records) {
  return records ? records->MakeCopy() : nullptr;
}

QvgObjectWithAdditionalData::QvgObjectWithAdditionalData(const QvgObjectWithAdditionalData& other)
    : QvKindRoot(other), m_additionalData(stCopyOf(other.ArrayOfAdditionalData())) {}

QvgObjectWithAdditionalData& QvgObjectWithAdditionalData::operator=(
    const QvgObjectWithAdditionalData& other) {
  // Without the test, assigning an object to itself would drop the records that refuse to be
  // copied.
  if (&other != this) m_additionalData.reset(stCopyOf(other.ArrayOfAdditionalData()));
  return *this;
}

int QvgObjectWithAdditionalData::FindAdditionalDataIndex(unsigned int identifier) const {
  return m_additionalData ? m_additionalData->FindAdditionalDataIndex(identifier) : -1;
}

QvPtr<QvgAdditionalData> QvgObjectWithAdditionalData::FindAdditionalData(
    unsigned int identifier) const {
  return m_additionalData ? m_additionalData->FindAdditionalData(identifier) : nullptr;
}

QvPtr<QvgAdditionalData> QvgObjectWithAdditionalData::GetAdditionalDataAtIndex(int index) const {
  return m_additionalData ? m_additionalData->AdditionalData()[index] : nullptr;
}

void QvgObjectWithAdditionalData::AddAdditionalData(QvgAdditionalData* record) {
  if (!record) return;
  const QvPtr<QvgAdditionalData> held(record);  // it also goes when there is no room for it
  if (!m_additionalData) m_additionalData.reset(new QvgArrayOfAdditionalData);
  m_additionalData->AdditionalData().Add(held);
}

void QvgObjectWithAdditionalData::RemoveAdditionalDataAtIndex(int index) {
  if (!m_additionalData) return;
  m_additionalData->AdditionalData().RemoveAt(index);
  if (m_additionalData->AdditionalData().Size() == 0) m_additionalData.reset();
}

void QvgObjectWithAdditionalData::RemoveAdditionalData(unsigned int identifier) {
  const int index = FindAdditionalDataIndex(identifier);
  // Of the identifiers 5, 7, 5, removing 5 leaves 7, 5.
  if (index >= 0) RemoveAdditionalDataAtIndex(index);
}

void QvgObjectWithAdditionalData::SetArrayOfAdditionalData(QvgArrayOfAdditionalData* array,
                                                           bool keepOld) {
  // Resetting the pointer to the list it already holds would delete that list and keep its
  // address.
  if (array == m_additionalData.get()) return;
  // This gives up the old list without deleting it, so the reset below finds nothing to delete.
  if (keepOld) m_additionalData.release();
  m_additionalData.reset(array);
}
