/*
 * Keeps the schemas a file carries by type code, and has the reader run one only when it names a
 * version above the reader's own.
 */
#include "prc/reading/QvgSchemaMap.h"

#include <algorithm>

#include "prc/reading/QvgDeserialization.h"

int QvgSchemaMap::Deserialize2(QvgDeserialization* reader) {
  unsigned int count = 0;
  if (!reader->Read(count)) return 0;
  // The count comes from the file and reserves no memory, so a false one ends at the first read
  // that fails.
  for (unsigned int i = 0; i < count; ++i) {
    unsigned int type = 0;
    QvgSchema schema;
    if (!reader->get_unsigned_integer(&type) || !schema.Deserialize2(reader)) {
      return reader->Fail();
    }
    m_schemas[type] = std::move(schema);  // a second schema for a type replaces the first
  }
  return 1;
}

int QvgSchemaMap::TreatNewData(unsigned int type, QvgDeserialization* reader) const {
  const auto found = m_schemas.find(type);
  if (found == m_schemas.end()) return 1;
  const auto& versions = found->second.Versions();
  const bool tellsNews = std::any_of(versions.begin(), versions.end(), [](unsigned int version) {
    return version > QvgDeserialization::CurrentClassesVersion();
  });
  if (tellsNews && !reader->DeserializeFromSchema(found->second)) return reader->Fail();
  return 1;
}
