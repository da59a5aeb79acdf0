/*
 * Keeps the records sorted by identifier, without duplicates, so that adding and finding can both
 * use a binary search.
 */
#include "prc/model/QvArrayOfPRCBaseWithFileStructure.h"

#include <algorithm>

static auto stFindPlace(const std::vector<QvPRCBaseWithFileStructure>& records,
                        const QvSerializationUUID& uuid) {
  return std::lower_bound(records.begin(), records.end(), uuid,
                          [](const QvPRCBaseWithFileStructure& record,
                             const QvSerializationUUID& wanted) { return record.UUID() < wanted; });
}

int QvArrayOfPRCBaseWithFileStructure::AddUniqueSorted(const QvPRCBaseWithFileStructure& record) {
  if (!record.UUID().IsValid()) return -1;
  auto place = stFindPlace(m_records, record.UUID());
  if (place == m_records.end() || place->UUID() != record.UUID()) {
    // Inserting at the lower bound keeps the order. Records behind it move up by one, so positions
    // handed out earlier may no longer fit.
    place = m_records.insert(place, record);
  }
  return static_cast<int>(place - m_records.begin());
}

int QvArrayOfPRCBaseWithFileStructure::GetIndex(const QvSerializationUUID& uuid) const {
  const auto place = stFindPlace(m_records, uuid);
  // The lower bound may be the next greater identifier, hence the second comparison.
  const bool found = place != m_records.end() && place->UUID() == uuid;
  return found ? static_cast<int>(place - m_records.begin()) : -1;
}

const QvPRCBaseWithFileStructure& QvArrayOfPRCBaseWithFileStructure::Get(int index) const {
  // Static, because the caller gets a reference that must outlive the call.
  static const QvPRCBaseWithFileStructure none;
  return index >= 0 && index < static_cast<int>(m_records.size()) ? m_records[index] : none;
}
