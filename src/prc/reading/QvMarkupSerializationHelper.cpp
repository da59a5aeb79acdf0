#include "prc/reading/QvMarkupSerializationHelper.h"

#include "markup/MarkupFonts.h"
#include "prc/reading/QvDeserialization.h"
#include "text/FontLib.h"

// The sizes and attributes in which one font family is used.
int QvMarkupSerializationHelper::ReadFontKeys(QvDeserialization& reader) {
  QvString name;
  unsigned int characterSet = 0;
  if (!reader.get_string(name)) return 0;
  if (!reader.Read(characterSet)) return 0;
  int family = -1;
  return reader.ReadList([&] {
    unsigned int size = 0;  // one more than the size; 0 for no font
    char attributes = 0;
    if (!reader.get_unsigned_integer(&size) || !reader.get_character(&attributes)) return 0;
    QvFontKey key;
    // Not before a key needs it: a file without keys asks for no fonts.
    if (size != 0 && family < 0) family = FontLibFindFontFamily(name);
    if (size != 0 && FontLibFindFontKey(family, static_cast<unsigned short>(size - 1), attributes, key)) {
      if (key.GetFontFamilyName() != name) key.AddAttributes(kFontStretched);
      FontLibCreateTextByVector(key, L"a");  // which opens the font
    }
    m_fontKeys.push_back(key);
    return 1;
  });
}

int QvMarkupSerializationHelper::DeserializePublic(QvDeserialization* reader) {
  QvString defaultFont;
  if (!reader->get_string(defaultFont)) return 0;
  if (!defaultFont.IsEmpty()) gInitFontMGR(defaultFont);
  return reader->ReadList([&] { return ReadFontKeys(*reader); });
}
