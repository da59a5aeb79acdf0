#pragma once

class QvgDeserialization;

/// The 128-bit identifier of a file structure or of an application: four words, all 0 for none.
class QvSerializationUUID {
 public:
  QvSerializationUUID() = default;
  QvSerializationUUID(unsigned int word0, unsigned int word1, unsigned int word2,
                      unsigned int word3)
      : m_words{word0, word1, word2, word3} {}

  unsigned int& operator[](int i) { return m_words[i]; }
  unsigned int operator[](int i) const { return m_words[i]; }

  bool IsValid() const { return *this != QvSerializationUUID(); }

  /// -1, 0 or 1: the first word that differs decides.
  int Compare(const QvSerializationUUID& other) const;
  bool operator==(const QvSerializationUUID& other) const { return Compare(other) == 0; }
  bool operator!=(const QvSerializationUUID& other) const { return Compare(other) != 0; }
  bool operator<(const QvSerializationUUID& other) const { return Compare(other) < 0; }

  /// Reads the four words as they stand in a section, or in the headers outside of them.
  int DeserializeCompressed(QvgDeserialization* reader);
  int DeserializeUncompressed(QvgDeserialization* reader);

 private:
  unsigned int m_words[4] = {};
};
