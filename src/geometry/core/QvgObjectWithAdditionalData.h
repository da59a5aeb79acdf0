#pragma once

#include <memory>

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
#include "foundation/QvTypeCodes.h"
#include "foundation/QvgCountedObject.h"

class QvgAdditionalData;

/// The records of one object, in the order in which they were added.  Identifiers may repeat;
/// a search finds the first.  Copied only through MakeCopy, since not every record is.
class QvgArrayOfAdditionalData : public QvgMemoryObject {
 public:
  QvgArrayOfAdditionalData() = default;
  QvgArrayOfAdditionalData(const QvgArrayOfAdditionalData&) = delete;
  QvgArrayOfAdditionalData& operator=(const QvgArrayOfAdditionalData&) = delete;

  QvSArray<QvPtr<QvgAdditionalData>>& AdditionalData() { return m_records; }
  const QvSArray<QvPtr<QvgAdditionalData>>& AdditionalData() const { return m_records; }

  /// -1 when there is none.
  int FindAdditionalDataIndex(unsigned int identifier) const;
  /// Empty when there is none.
  QvPtr<QvgAdditionalData> FindAdditionalData(unsigned int identifier) const;

  /// A new list with copies of the records that go along with a copied owner; null when none
  /// does.
  QvgArrayOfAdditionalData* MakeCopy() const;

 private:
  QvSArray<QvPtr<QvgAdditionalData>> m_records;
};

/// The base of every entity and every geometry: whatever their own fields don't hold is attached
/// to them as a record with an identifier (QvgAdditionalData.h).
///
///     curve->AddAdditionalData(new QvgAdditionalDataBaseTypes(110, true, false));
///     if (curve->FindAdditionalData(110)) ...
///
/// A copy of the object gets copies of the records that allow it.
class QvgObjectWithAdditionalData
    : public QvKindRoot<QvgObjectWithAdditionalData, QvgCountedObjectWithType,
                        kTypeObjectWithAdditionalData> {
 public:
  QvgObjectWithAdditionalData() = default;
  QvgObjectWithAdditionalData(const QvgObjectWithAdditionalData& other);
  QvgObjectWithAdditionalData& operator=(const QvgObjectWithAdditionalData& other);

  /// Null while the object carries no record.
  QvgArrayOfAdditionalData* ArrayOfAdditionalData() { return m_additionalData.get(); }
  const QvgArrayOfAdditionalData* ArrayOfAdditionalData() const { return m_additionalData.get(); }

  // See QvgArrayOfAdditionalData.
  int FindAdditionalDataIndex(unsigned int identifier) const;
  QvPtr<QvgAdditionalData> FindAdditionalData(unsigned int identifier) const;
  /// Empty when the object carries no record at all.
  QvPtr<QvgAdditionalData> GetAdditionalDataAtIndex(int index) const;

  /// Null is ignored.
  void AddAdditionalData(QvgAdditionalData* record);
  void RemoveAdditionalDataAtIndex(int index);
  /// Removes the first record with that identifier, if there is one.
  void RemoveAdditionalData(unsigned int identifier);

  /// Takes over `array`, which may be null.  The old list is deleted unless `keepOld` says that
  /// the caller has taken charge of it.
  void SetArrayOfAdditionalData(QvgArrayOfAdditionalData* array, bool keepOld);

 private:
  std::unique_ptr<QvgArrayOfAdditionalData> m_additionalData;
};
