#include "geometry/core/QvgAdditionalData.h"

// Records read themselves, with the reader of the room above.
#include "prc/reading/QvgDeserialization.h"

// The behaviour of a record that stays behind when its owner is copied.
constexpr int kNotCopied = 2;

int QvgAdditionalData::Deserialize(QvgDeserialization* reader) {
  int behaviour = 0;
  if (!reader->get_unsigned_integer(&m_identifier)) return reader->Fail();
  if (!reader->get_integer(&behaviour)) return reader->Fail();
  m_copied = behaviour != kNotCopied;
  m_serialized = true;
  return 1;
}

// Reads a count, then that many values.  The list grows as they arrive: a false count ends where
// the data ends.
template <class T>
static int stReadValues(QvgDeserialization* reader, int (QvgDeserialization::*read)(T*, bool),
                        QvTArray<T>& values) {
  unsigned int count = 0;
  if (!reader->get_unsigned_integer(&count)) return reader->Fail();
  for (unsigned int i = 0; i < count; ++i) {
    T value = 0;
    if (!(reader->*read)(&value, true)) return reader->Fail();
    values.Add(value);
  }
  return 1;
}

int QvgAdditionalDataBaseTypes::Deserialize(QvgDeserialization* reader) {
  return QvgAdditionalData::Deserialize(reader) &&
         stReadValues(reader, &QvgDeserialization::get_integer, m_iValues) &&
         stReadValues(reader, &QvgDeserialization::get_double, m_dValues) &&
         stReadValues(reader, &QvgDeserialization::get_character, m_cValues);
}

int QvgAdditionalDataBaseTypes::DeserializeOneLong(QvgDeserialization* reader) {
  if (!QvgAdditionalData::Deserialize(reader)) return 0;
  m_iValues.SetSize(1);
  return reader->get_integer(&m_iValues[0]) ? 1 : reader->Fail();
}

int QvgAdditionalDataBaseTypes::DeserializeThreeDoubles(QvgDeserialization* reader) {
  if (!QvgAdditionalData::Deserialize(reader)) return 0;
  m_dValues.SetSize(3);
  for (double& value : m_dValues) {
    if (!reader->get_double(&value)) return reader->Fail();
  }
  return 1;
}

int QvgAdditionalDataBaseTypes::DeserializePointer(QvgDeserialization* reader) {
  return QvgAdditionalData::Deserialize(reader);
}
