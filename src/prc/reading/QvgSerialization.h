#pragma once

#include <cstddef>

#include "prc/reading/QvgDeserialization.h"

class QvSerializationCallback;

/// Writes numbers as QvgDeserialization reads them.
///
///     std::vector<unsigned char> bytes;
///     QvWriteStreamDeviceBuffer device(&bytes);
///     QvSerializationCallback stream(device);
///     QvgSerialization writer;
///     writer.SetSerializationCallback(&stream);
///     writer.add_unsigned_integer(300);
///     writer.Flush();
class QvgSerialization {
public:
  static constexpr unsigned int ClassesVersion() {
    return QvgDeserialization::CurrentClassesVersion();
  }

  /// Sets where the bits go, once, before the first of them; `stream` must outlive the writer.
  /// Bits written before are lost, and the target then stays unset: half a text is worse than none.
  void SetSerializationCallback(QvSerializationCallback* stream);

  /// Appends the `count` low bits of `value` (1 to 32); the bits above them must be 0.
  void add_bits(unsigned int value, unsigned int count);

  void add_unsigned_integer(unsigned int value);

  /// Completes the last byte with 0 bits; answers how many bytes were written since the last flush.
  std::size_t Flush();

  bool IsEmpty() const;

private:
  QvSerializationCallback* m_stream = nullptr;
  bool m_lost = false;  // bits came before the stream
};
