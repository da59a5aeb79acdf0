#pragma once

#include <vector>

#include "prc/reading/QvArrayOfFontKeysSameFont.h"

class QvDeserialization;
class QvMarkup;

/// The fonts that the markups of a file structure name.
class QvMarkupSerializationHelper {
 public:
  /// Reads the table of fonts and their sizes, and opens those fonts.  1, or 0 with the reader's
  /// error set.
  int DeserializePublic(QvDeserialization* reader);

  const std::vector<QvArrayOfFontKeysSameFont>& FontKeysSameFont() const { return m_fonts; }

  /// By its number in the table, from 0: the keys of all fonts count, one font after the other.
  /// One that the table lacks draws nothing.
  QvFontKey GetFontKey(unsigned int index) const;

  /// The markup for which fonts are asked, as the caller has set it; not owned, and null at first.
  QvMarkup* CurrentMarkup() const { return m_currentMarkup; }
  void SetCurrentMarkup(QvMarkup* markup) { m_currentMarkup = markup; }

 private:
  std::vector<QvArrayOfFontKeysSameFont> m_fonts;
  std::vector<unsigned int> m_firstKeys;  // the number of each font's first key
  QvMarkup* m_currentMarkup = nullptr;
};
