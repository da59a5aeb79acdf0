/*
 * Reads the link from one fill pattern to the next, after the base class's data.
 */
#include "prc/graphics/QvPattern.h"

#include "prc/reading/QvDeserialization.h"

int QvPattern::Deserialize2(QvDeserialization* reader) {
  if (!QvPRCBase::Deserialize2(reader)) return 0;
  unsigned int next = 0;
  if (!reader->Read(next)) return 0;
  // The unsigned 0 wraps round and ends as -1; 1 becomes 0.
  m_next = static_cast<int>(next - 1);  // 0 is none
  return reader->CheckSchemaForNewData(kPrcPattern) ? 1 : reader->Fail();
}
