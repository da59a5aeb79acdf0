#pragma once

#include <string>
#include <unordered_map>

#include "foundation/QvString.h"

/// A key of a QvMapStringToPtr with its value.
struct QvMapStringToPtrData {
  explicit QvMapStringToPtrData(const QvString& ownKey) : key(ownKey) {}
  QvMapStringToPtrData(const QvMapStringToPtrData&) = delete;
  ~QvMapStringToPtrData() {
    if (m_pFCallBackFreeData) m_pFCallBackFreeData(value);
  }

  QvString key;
  void* value = nullptr;

  /// Receives the value of each entry that goes, of every map, null values too.  None at first.
  static inline void (*m_pFCallBackFreeData)(void* value) = nullptr;
};

/// Finds a pointer by a text.  The map does not own the values; m_pFCallBackFreeData may free them.
///
/// The null and the empty text share one entry, which is found only with the kind of text that
/// made it.
class QvMapStringToPtr {
 public:
  /// The entry of a key, or null.
  QvMapStringToPtrData* Search(const QvString& key);
  /// Null when the key is absent.
  void* GetValueAt(const QvString& key);

  /// The entry of a key, made with a null value when the key is new.
  QvMapStringToPtrData* Insert(const QvString& key, bool& isNew);
  /// Answers 1, or 0 when the key has a value that is not to be overwritten.
  int SetAt(const QvString& key, void* value, bool overwrite);

  void Terminate() { m_entries.clear(); }

 private:
  std::unordered_map<std::wstring, QvMapStringToPtrData> m_entries;
};
