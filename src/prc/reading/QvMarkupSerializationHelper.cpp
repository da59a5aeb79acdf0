#include "prc/reading/QvMarkupSerializationHelper.h"

#include "foundation/QvString.h"
#include "prc/reading/QvDeserialization.h"

// The sizes and attributes in which one font family is used.
static int stReadFontKeys(QvDeserialization& reader) {
  QvString family;
  unsigned int characterSet = 0;
  if (!reader.get_string(family)) return 0;
  if (!reader.Read(characterSet)) return 0;
  return reader.ReadList([&] {
    unsigned int size = 0;
    char attributes = 0;
    return reader.get_unsigned_integer(&size) && reader.get_character(&attributes);
  });
}

int QvMarkupSerializationHelper::DeserializePublic(QvDeserialization* reader) {
  QvString defaultFamily;
  if (!reader->get_string(defaultFamily)) return 0;
  return reader->ReadList([&] { return stReadFontKeys(*reader); });
}
