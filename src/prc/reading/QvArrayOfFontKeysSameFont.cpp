#include "prc/reading/QvArrayOfFontKeysSameFont.h"

#include <algorithm>
#include <tuple>

#include "prc/reading/QvDeserialization.h"
#include "text/FontLib.h"

static std::tuple<int, int, int> stOrder(const QvFontKey& key) {
  return {key.FontStyleIndex(), key.FontSizeIndex(), key.GetAttributes()};
}

// The first key that does not stand before the given one.
std::vector<QvFontKey>::const_iterator QvArrayOfFontKeysSameFont::PlaceOf(
    const QvFontKey& key) const {
  return std::find_if(m_keys.begin(), m_keys.end(),
                      [&](const QvFontKey& other) { return stOrder(other) >= stOrder(key); });
}

int QvArrayOfFontKeysSameFont::FindFontKeyIndex(const QvFontKey& key) const {
  const auto place = PlaceOf(key);
  const bool isThere = place != m_keys.end() && stOrder(*place) == stOrder(key);
  return isThere ? static_cast<int>(place - m_keys.begin()) : -1;
}

int QvArrayOfFontKeysSameFont::AddFontKeyUsed(const QvFontKey& key) {
  if (FindFontKeyIndex(key) >= 0) return 0;
  m_keys.insert(PlaceOf(key), key);
  return 1;
}

int QvArrayOfFontKeysSameFont::Deserialize2(QvDeserialization* reader) {
  if (!reader->get_string(m_family)) return 0;
  if (!reader->Read(m_charSet)) return 0;
  if (m_charSet > 31) m_charSet = kNoCharSet;
  int family = -1;
  return reader->ReadList([&] {
    unsigned int size = 0;  // one more than the size; 0 for no font
    char attributes = 0;
    if (!reader->get_unsigned_integer(&size) || !reader->get_character(&attributes)) return 0;
    QvFontKey key;
    // Not before a key needs it: a file without keys asks for no fonts.
    if (size != 0 && family < 0) family = FontLibFindFontFamily(m_family);
    if (size != 0 &&
        FontLibFindFontKey(family, static_cast<unsigned short>(size - 1), attributes, key)) {
      if (key.GetFontFamilyName() != m_family) {
        key.AddAttributes(kFontStretched);
        if (m_family == kSymbolFontName) key.AddAttributes(kFontLacksSymbols);
      }
      FontLibCreateTextByVector(key, L"a");  // which opens the font
    }
    m_keys.push_back(key);
    return 1;
  });
}
