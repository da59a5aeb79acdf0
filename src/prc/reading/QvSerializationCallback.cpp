/*
 * Gathers bits in a partial byte and completed bytes in a buffer, which is written once it reaches
 * its limit. What stays below the limit goes out only with `Flush`, so writing has to end with
 * that call.
 */
#include "prc/reading/QvSerializationCallback.h"

#include <algorithm>

#include "foundation/QvStatus.h"

QvSerializationCallback::QvSerializationCallback(QvWriteStreamDevice& device,
                                                 std::size_t bufferSize)
    : m_device(device), m_bufferSize(bufferSize) {}

void QvSerializationCallback::add_bits(unsigned int value, unsigned int count) {
  m_isEmpty = false;
  while (count > 0) {
    const unsigned int taken = std::min(count, 8 - m_bitsUsed);
    count -= taken;
    // Adding 5 in 3 bits and then 0x1FF in 9 takes 5 of the 9 first, which completes 10111111, and
    // leaves 1111 with `m_bitsUsed` at 4. As `taken` is at least 1, the shift stays below 32 even
    // for 32 bits.
    m_currentByte = m_currentByte << taken | (value >> count & ((1u << taken) - 1));
    m_bitsUsed += taken;
    if (m_bitsUsed < 8) return;

    m_buffer.push_back(static_cast<unsigned char>(m_currentByte));
    m_currentByte = 0;
    m_bitsUsed = 0;
    if (m_buffer.size() >= m_bufferSize) WriteBuffer();
  }
}

void QvSerializationCallback::WriteBuffer() {
  if (!m_failed && m_device.Write(m_buffer.size(), m_buffer.data()) != m_buffer.size()) {
    QvReported(kStatusSevere);
    m_failed = true;
  }
  m_written += m_buffer.size();
  m_buffer.clear();
}

std::size_t QvSerializationCallback::Flush() {
  if (m_bitsUsed > 0) add_bits(0, 8 - m_bitsUsed);
  WriteBuffer();
  const std::size_t written = m_failed ? 0 : m_written;
  m_written = 0;
  return written;
}
