#pragma once

#include <vector>

#include "prc/model/QvPRCBase.h"
#include "prc/reading/QvSerializationUUID.h"

/// The name, attributes and identifiers that one file structure gave a shared resource.
class QvPRCBaseWithFileStructure : public QvPRCBase {
 public:
  QvPRCBaseWithFileStructure() = default;  // of no file structure
  QvPRCBaseWithFileStructure(const QvSerializationUUID& uuid, const QvPRCBase& base)
      : QvPRCBase(base), m_uuid(uuid) {}

  const QvSerializationUUID& UUID() const { return m_uuid; }

  bool operator==(const QvPRCBaseWithFileStructure& other) const {
    return QvPRCBase::operator==(other) && m_uuid == other.m_uuid;
  }
  bool operator!=(const QvPRCBaseWithFileStructure& other) const { return !(*this == other); }

 private:
  QvSerializationUUID m_uuid;
};

/// One such record for each file structure that uses the resource, in the order of identifiers.
class QvArrayOfPRCBaseWithFileStructure {
 public:
  /// The position of the file structure's record; an earlier one stays.  -1 for an identifier of
  /// zeros, which names no file structure.
  int AddUniqueSorted(const QvPRCBaseWithFileStructure& record);

  /// The position of the record, or -1.
  int GetIndex(const QvSerializationUUID& uuid) const;
  /// An empty record for a position outside the list, so that Get(GetIndex(uuid)) always works.
  const QvPRCBaseWithFileStructure& Get(int index) const;
  const std::vector<QvPRCBaseWithFileStructure>& SortedValues() const { return m_records; }

 private:
  std::vector<QvPRCBaseWithFileStructure> m_records;
};
