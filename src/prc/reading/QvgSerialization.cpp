#include "prc/reading/QvgSerialization.h"

void QvgSerialization::SetSerializationCallback(QvSerializationCallback* stream) {
  if (!m_stream && !m_hasLostBits) m_stream = stream;
}

void QvgSerialization::add_bits(unsigned int value, unsigned int count) {
  if (m_stream) m_stream->add_bits(value, count);
  else m_hasLostBits = true;
}

void QvgSerialization::add_unsigned_integer(unsigned int value) {
  for (; value != 0; value >>= 8) {
    add_bits(1, 1);
    add_bits(value & 0xFF, 8);
  }
  add_bits(0, 1);
}
