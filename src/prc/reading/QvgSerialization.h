#pragma once

#include <cstddef>

#include "prc/reading/QvSerializationCallback.h"

/// Writes numbers as QvgDeserialization reads them.  The system writes no files: it makes the text
/// forms of identifiers with this.
///
///     QvTArray<unsigned char> bytes;
///     QvWriteStreamDeviceBuffer device(&bytes);
///     QvSerializationCallback stream(device);
///     QvgSerialization writer;
///     writer.SetSerializationCallback(&stream);
///     writer.add_unsigned_integer(300);
///     writer.Flush();
class QvgSerialization {
 public:
  /// Sets where the bits go.  `stream` must outlive the writer.  Only the first stream counts, and
  /// it must come before the first bit: a text without its start would be a wrong one.
  void SetSerializationCallback(QvSerializationCallback* stream);

  /// Appends the `count` low bits of `value`, 1 to 32 of them.  Without a stream they are lost.
  void add_bits(unsigned int value, unsigned int count);
  void add_unsigned_integer(unsigned int value);

  /// Completes the last byte with 0 bits; answers how many bytes were written since the last flush.
  std::size_t Flush() { return m_stream ? m_stream->Flush() : 0; }

  /// True as long as no bit was added.
  bool IsEmpty() const { return m_stream ? m_stream->IsEmpty() : !m_hasLostBits; }

  /// The version of the format that it writes.
  static unsigned int ClassesVersion();

 private:
  QvSerializationCallback* m_stream = nullptr;
  bool m_hasLostBits = false;
};

/// Two checks over the bytes of two pieces, one after the other: a word that depends on their
/// order, and their sum.  0, or -1 with nothing changed when bytes are missing.
int QvCalculateCRC(const unsigned char* first, std::size_t firstLength, const unsigned char* second,
                   std::size_t secondLength, unsigned int& crc, unsigned int& sum);

/// The first four bytes of a persistent identifier as one number, in the machine's byte order; 0
/// for null.
unsigned int QvgReadPersistentIdAsUnsigned(const unsigned char* bytes);
