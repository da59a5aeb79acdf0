/*
 * Holds the slow path of the bit source, taken when the window has too few bits, with whole-byte
 * reading and clearing.
 */
#include "prc/reading/QvGenericDeserialization.h"

bool QvGenericDeserialization::NeedMore(unsigned int count) {
  for (Refill(); m_bitCount < count; Refill()) {
    if (m_next == m_end && !GetNextInflatedBuffer()) return false;
  }
  return true;
}

int QvGenericDeserialization::get_block_header(std::size_t count, unsigned char* destination) {
  for (std::size_t i = 0; i < count; ++i) {
    unsigned int byte = 0;
    if (!get_bits(8, &byte)) return 0;
    destination[i] = static_cast<unsigned char>(byte);
  }
  return 1;
}

void QvGenericDeserialization::ClearBits() {
  // The window can hold more bits than m_bitCount counts, and Refill ORs new bytes into it, so
  // stale bits would spoil them.
  m_window = 0;
  m_bitCount = 0;
  m_next = m_end = nullptr;
}
