/*
 * Compares and reads the identifiers one word at a time, from the first to the last.
 */
#include "prc/reading/QvSerializationUUID.h"

#include "prc/reading/QvgDeserialization.h"

int QvSerializationUUID::Compare(const QvSerializationUUID& other) const {
  for (int i = 0; i < 4; ++i) {
    if (m_words[i] != other[i]) return m_words[i] < other[i] ? -1 : 1;
  }
  return 0;
}

int QvSerializationUUID::DeserializeCompressed(QvgDeserialization* reader) {
  for (unsigned int& word : m_words) {
    // Words read before a failure stay overwritten, so the identifier counts only after a 1.
    if (!reader->Read(word)) return 0;
  }
  return 1;
}

int QvSerializationUUID::DeserializeUncompressed(QvgDeserialization* reader) {
  for (unsigned int& word : m_words) {
    if (!reader->get_unsigned_integer_32_header(&word)) return reader->Fail();
  }
  return 1;
}
