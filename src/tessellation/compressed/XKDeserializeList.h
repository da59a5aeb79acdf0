#pragma once

#include <algorithm>
#include <cstring>

#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvXKDeserialization.h"
#include "tessellation/compressed/THuffman.h"

// The forms in which a compressed tessellation has its lists.  Each answers 1, or 0 with the
// reader's error set.

/// Numbers of `bits` bits in a block with codes.
template <class T>
int XKDeserializeBlock(QvDeserialization* reader, unsigned int bits, QvTArray<T>& values) {
  QvBitSet block;
  if (!block.Deserialize(reader)) return 0;
  return THuffman(block, bits).Decompresser(values) ? 1 : reader->Fail();
}

/// The same numbers behind their count, in as many bytes as T has, the lowest first.
template <class T>
int XKDeserializePlain(QvDeserialization* reader, QvTArray<T>& values) {
  return reader->ReadValues(values, [reader](T& value) {
    unsigned int bytes = 0;
    if (!reader->get_bits(8 * sizeof(T), &bytes)) return 0;
    value = static_cast<T>(sizeof(T) == 2 ? __builtin_bswap16(bytes) : bytes);
    return 1;
  });
}

/// Either of them, as one bit says.
template <class T>
int XKDeserializeList(QvDeserialization* reader, unsigned int bits, QvTArray<T>& values) {
  bool isBlock = false;
  if (!reader->get_boolean(&isBlock)) return reader->Fail();
  return isBlock ? XKDeserializeBlock(reader, bits, values) : XKDeserializePlain(reader, values);
}

/// Numbers that each have a width of their own.  Narrow ones are 0, and take a bit all the same.
inline int XKDeserializeIntegers(QvDeserialization* reader, const QvTArray<signed char>& widths,
                                 QvTArray<int>& values) {
  QvXKDeserialization compact(reader);
  values = QvTArray<int>(widths.GetSize());
  int* value = values.begin();
  for (const signed char width : widths) {
    if (!compact.GetIntFromBinary(std::max<int>(width, 1), *value++)) return reader->Fail();
  }
  return 1;
}

/// A number in single precision, the lowest byte first.
inline int XKDeserializeFloat(QvDeserialization* reader, float& value) {
  unsigned int bytes = 0;
  if (!reader->get_bits(32, &bytes)) return reader->Fail();
  bytes = __builtin_bswap32(bytes);
  std::memcpy(&value, &bytes, sizeof value);
  return 1;
}
