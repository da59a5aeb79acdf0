/*
 * Writes numbers bit by bit to a stream and computes checks over bytes. The flag for lost bits,
 * once set, keeps a later stream out.
 */
#include "prc/reading/QvgSerialization.h"

#include <cstring>

#include "prc/reading/QvgDeserialization.h"

void QvgSerialization::SetSerializationCallback(QvSerializationCallback* stream) {
  if (!m_stream && !m_hasLostBits) m_stream = stream;
}

void QvgSerialization::add_bits(unsigned int value, unsigned int count) {
  if (m_stream) m_stream->add_bits(value, count);
  else m_hasLostBits = true;
}

void QvgSerialization::add_unsigned_integer(unsigned int value) {
  // 300 is 0x12C: a 1 and 0x2C, a 1 and 0x01, then the closing 0, 19 bits in all. 0 is the closing
  // bit alone.
  for (; value != 0; value >>= 8) {
    add_bits(1, 1);
    add_bits(value & 0xFF, 8);
  }
  add_bits(0, 1);
}

static void stAddToCRC(const unsigned char* bytes, std::size_t length, unsigned int& crc,
                       unsigned int& sum) {
  for (std::size_t i = 0; i < length; ++i) {
    sum += bytes[i];
    for (unsigned int bits = bytes[i], count = 0; count < 8; ++count, bits >>= 1) {
      crc = crc >> 1 | ((crc ^ crc << 8 ^ bits << 15) & 0x8000);
    }
  }
}

int QvCalculateCRC(const unsigned char* first, std::size_t firstLength, const unsigned char* second,
                   std::size_t secondLength, unsigned int& crc, unsigned int& sum) {
  if ((!first && firstLength > 0) || (!second && secondLength > 0)) return -1;
  crc = 0xFFFFFFFF;
  sum = 0;
  stAddToCRC(first, firstLength, crc, sum);
  // Goes on from the crc and sum of the first piece, so the place of the cut does not matter.
  stAddToCRC(second, secondLength, crc, sum);
  return 0;
}

unsigned int QvgReadPersistentIdAsUnsigned(const unsigned char* bytes) {
  unsigned int value = 0;
  // Copied, as the bytes need not be aligned for a number.
  if (bytes) std::memcpy(&value, bytes, sizeof value);
  return value;
}

unsigned int QvgSerialization::ClassesVersion() {
  return QvgDeserialization::CurrentClassesVersion();
}
