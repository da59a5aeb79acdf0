/*
 * Reads the fonts of a file structure and finds a font key by its running number over all fonts.
 */
#include "prc/reading/QvMarkupSerializationHelper.h"

#include <algorithm>

#include "markup/MarkupFonts.h"
#include "prc/reading/QvDeserialization.h"

int QvMarkupSerializationHelper::DeserializePublic(QvDeserialization* reader) {
  QvString defaultFont;
  if (!reader->get_string(defaultFont)) return 0;
  if (!defaultFont.IsEmpty()) gInitFontMGR(defaultFont);
  unsigned int keys = 0;
  return reader->ReadList([&] {
    // Noted before the font adds its own keys: fonts with 2, 0 and 3 keys get the first numbers 0,
    // 2 and 2.
    m_firstKeys.push_back(keys);
    m_fonts.emplace_back();
    const int isRead = m_fonts.back().Deserialize2(reader);
    keys += static_cast<unsigned int>(m_fonts.back().FontKeys().size());
    return isRead;
  });
}

QvFontKey QvMarkupSerializationHelper::GetFontKey(unsigned int index) const {
  // Lands behind the last font that starts at or before `index`. With first numbers 0, 2 and 2,
  // index 2 gives the third font, place 0, and skips the one without keys.
  const auto next = std::upper_bound(m_firstKeys.begin(), m_firstKeys.end(), index);
  if (next == m_firstKeys.begin()) return QvFontKey();
  const std::size_t font = next - m_firstKeys.begin() - 1;
  const std::vector<QvFontKey>& keys = m_fonts[font].FontKeys();
  const unsigned int place = index - m_firstKeys[font];
  return place < keys.size() ? keys[place] : QvFontKey();
}
