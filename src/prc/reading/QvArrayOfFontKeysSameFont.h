#pragma once

#include <vector>

#include "foundation/QvString.h"
#include "text/QvFontKey.h"

class QvDeserialization;

/// The keys with which a file structure uses one font.  Who makes such a list keeps it sorted by
/// style, size and attributes:
///
///     QvArrayOfFontKeysSameFont keys;
///     keys.SetFont(L"Sans", characterSet);
///     if (keys.AddFontKeyUsed(key)) ...   // it was new
class QvArrayOfFontKeysSameFont {
 public:
  static constexpr unsigned int kNoCharSet = 0x40000000;

  void SetFont(const QvString& family, unsigned int charSet) {
    m_family = family;
    m_charSet = charSet;
  }
  const QvString& FontFamilyName() const { return m_family; }
  unsigned int CharSet() const { return m_charSet; }
  const std::vector<QvFontKey>& FontKeys() const { return m_keys; }

  /// The place of an equal key, whatever its family; -1 for none.
  int FindFontKeyIndex(const QvFontKey& key) const;
  /// Enters a key at its place.  1, or 0 when an equal one is there.
  int AddFontKeyUsed(const QvFontKey& key);

  /// Reads the font with its keys, and opens it.  1, or 0 with the reader's error set.
  int Deserialize2(QvDeserialization* reader);

 private:
  std::vector<QvFontKey>::const_iterator PlaceOf(const QvFontKey& key) const;

  QvString m_family;
  unsigned int m_charSet = kNoCharSet;
  std::vector<QvFontKey> m_keys;
};
