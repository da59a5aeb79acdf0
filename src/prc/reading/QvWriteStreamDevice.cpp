/*
 * Lets a byte array serve as a write device: the base class calls back through functions that turn
 * the handle into the object again. Seeking only moves the position; the array grows on the next
 * write.
 */
#include "prc/reading/QvWriteStreamDevice.h"

#include <algorithm>
#include <limits>

QvWriteStreamDeviceBuffer::QvWriteStreamDeviceBuffer(QvTArray<unsigned char>* bytes)
    : QvWriteStreamDevice(
          [](std::size_t count, const void* source, void* handle) {
            return static_cast<QvWriteStreamDeviceBuffer*>(handle)->WriteBytes(count, source);
          },
          this,
          [](long long offset, ESeekOrigin origin, void* handle) {
            auto& device = *static_cast<QvWriteStreamDeviceBuffer*>(handle);
            const long long size = device.m_bytes.GetSize();
            device.m_position = QvSeekPosition(device.m_position, size, offset, origin);
            return 0;
          },
          [](void* handle) { return static_cast<QvWriteStreamDeviceBuffer*>(handle)->m_position; }),
      m_bytes(*bytes) {}

std::size_t QvWriteStreamDeviceBuffer::WriteBytes(std::size_t count, const void* source) {
  constexpr long long most = std::numeric_limits<int>::max();
  // A write is taken whole or not at all. Subtracting from the limit avoids an overflow that
  // adding `count` could cause.
  if (m_position < 0 || m_position > most || count > std::size_t(most - m_position)) return 0;
  const long long size = m_bytes.GetSize(), end = m_position + static_cast<long long>(count);
  if (end > size) {
    m_bytes.SetSize(static_cast<int>(end));
    // With 10 bytes and position 12, bytes 10 and 11 become 0; without a gap the range is empty.
    std::fill(m_bytes.begin() + size, m_bytes.begin() + std::max(size, m_position), 0);
  }
  std::copy_n(static_cast<const unsigned char*>(source), count, m_bytes.begin() + m_position);
  m_position = end;
  return count;
}
