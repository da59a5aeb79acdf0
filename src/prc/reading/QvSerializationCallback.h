#pragma once

#include <cstddef>
#include <vector>

#include "prc/reading/QvWriteStreamDevice.h"

/// Packs bits into bytes, most significant first, and hands full buffers to a device.  After a
/// short write the rest is lost, and every `Flush` answers 0.
class QvSerializationCallback {
 public:
  /// `device` must outlive the stream.
  explicit QvSerializationCallback(QvWriteStreamDevice& device, std::size_t bufferSize = 1000000);

  /// Appends the `count` low bits of `value`, 1 to 32 of them.
  void add_bits(unsigned int value, unsigned int count);

  /// Completes the last byte with 0 bits and writes out what is buffered.  Answers how many bytes
  /// were written since the last flush.
  std::size_t Flush();

  /// True as long as no bit was added.
  bool IsEmpty() const { return m_isEmpty; }

 private:
  void WriteBuffer();

  QvWriteStreamDevice& m_device;
  std::size_t m_bufferSize = 0;
  std::vector<unsigned char> m_buffer;  // whole bytes that are not yet written
  unsigned int m_currentByte = 0;
  unsigned int m_bitsUsed = 0;  // of the current byte, 0 to 7
  std::size_t m_written = 0;    // since the last flush
  bool m_isEmpty = true;
  bool m_failed = false;
};
