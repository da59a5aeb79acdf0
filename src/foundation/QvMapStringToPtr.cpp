/*
 * Entries are filed under the text of their key and keep the key itself, by which Search tells
 * null from empty. SetAt builds on Insert.
 */
#include "foundation/QvMapStringToPtr.h"

static std::wstring stText(const QvString& key) { return key.IsNull() ? L"" : key.val(); }

QvMapStringToPtrData* QvMapStringToPtr::Search(const QvString& key) {
  const auto found = m_entries.find(stText(key));
  return found != m_entries.end() && found->second.key == key ? &found->second : nullptr;
}

void* QvMapStringToPtr::GetValueAt(const QvString& key) {
  const QvMapStringToPtrData* entry = Search(key);
  return entry ? entry->value : nullptr;
}

QvMapStringToPtrData* QvMapStringToPtr::Insert(const QvString& key, bool& isNew) {
  // Entries cannot be copied, so one is built in place, and only for a new text.
  const auto inserted = m_entries.try_emplace(stText(key), key);
  isNew = inserted.second;
  return &inserted.first->second;
}

int QvMapStringToPtr::SetAt(const QvString& key, void* value, bool overwrite) {
  bool isNew = false;
  QvMapStringToPtrData* entry = Insert(key, isNew);
  if (!isNew && !overwrite) return 0;
  // A replaced value does not reach the callback, which runs when an entry is destroyed.
  entry->value = value;
  return 1;
}
