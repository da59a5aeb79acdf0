#pragma once

#include <vector>

#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"

/// Reads a record by itself, from the bytes that a file of `version` has for it:
///
///     RecordReader reader(wires.Body(8137));
///     Qv3DWireTessData record;
///     ASSERT_EQ(1, record.Deserialize2(reader));
class RecordReader {
 public:
  explicit RecordReader(std::vector<unsigned char> bytes, unsigned version = 8137)
      : m_bytes(std::move(bytes)), m_reader(m_bytes.data(), m_bytes.size()) {
    m_helper.Config().SetFileVersion(version);
    m_reader.SetHelper(&m_helper);
  }

  operator QvDeserialization*() { return &m_reader; }
  QvDeserialization* operator->() { return &m_reader; }
  QvDeserializationHelper& Helper() { return m_helper; }

 private:
  std::vector<unsigned char> m_bytes;
  QvDeserializationHelper m_helper;
  QvDeserialization m_reader;
};
