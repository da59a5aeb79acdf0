#pragma once

#include <vector>

#include "text/QvFontKey.h"

class QvDeserialization;

/// The fonts that the markups of a file structure name.
class QvMarkupSerializationHelper {
 public:
  /// Reads the table of fonts and their sizes, and opens those fonts.  1, or 0 with the reader's error set.
  int DeserializePublic(QvDeserialization* reader);

  /// By its number in the table, from 0.  One that the table lacks draws nothing.
  QvFontKey GetFontKey(unsigned int index) const {
    return index < m_fontKeys.size() ? m_fontKeys[index] : QvFontKey();
  }

 private:
  int ReadFontKeys(QvDeserialization& reader);

  std::vector<QvFontKey> m_fontKeys;  // those of all families, one after the other
};
