/*
 * Reads an entity's identifiers straight into the members, in the newer or the older form of the
 * record.
 */
#include "prc/model/QvModellerData.h"

#include "prc/reading/QvDeserialization.h"

int QvModellerData::Deserialize(QvDeserialization* reader) {
  // For 7042 and below, the first two members keep what they held before.
  const bool hasModellerIds = reader->FileVersion() > 7042;
  if (hasModellerIds && (!reader->get_unsigned_integer(&m_nonPersistentId) ||
                         !reader->get_unsigned_integer(&m_persistentId))) {
    return reader->Fail();
  }
  return reader->Read(m_prcId);
}

int QvModellerData::DeserializeOld(QvDeserialization* reader) {
  return reader->Read(m_persistentId);
}
