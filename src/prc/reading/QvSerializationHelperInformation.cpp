/*
 * Reads a file structure's table entry and turns its offsets into section sizes. The sizes do not
 * follow the offsets by themselves: `CalculateSizesForUncompress` has to run once the offsets are
 * in place.
 */
#include "prc/reading/QvSerializationHelperInformation.h"

#include "prc/reading/QvgDeserialization.h"

int QvSerializationHelperInformation::DeserializeUncompressed(QvgDeserialization* reader) {
  unsigned int mark = 0, count = 0;
  if (!m_fileStructureUUID.DeserializeUncompressed(reader) ||
      !reader->get_unsigned_integer_32_header(&mark) ||
      !reader->get_unsigned_integer_32_header(&count)) {
    return reader->Fail();
  }
  if (mark == 2) m_fileUUIDStatus.status = 3;
  // The first offset is the header's, so a single one leaves no section.
  if (count < 2) return reader->Fail();

  m_startOffsets.ReSet();
  for (unsigned int i = 0; i < count; ++i) {
    unsigned int offset = 0;
    // A count larger than the data fails here at the first missing offset.
    if (!reader->get_unsigned_integer_32_header(&offset)) return reader->Fail();
    m_startOffsets.Add(offset);
  }
  return 1;
}

void QvSerializationHelperInformation::CalculateSizesForUncompress(unsigned int end) {
  m_sizes.ReSet();
  const int count = static_cast<int>(m_startOffsets.GetSize());
  for (int i = 1; i < count; ++i) {
    const unsigned int next = i + 1 < count ? m_startOffsets[i + 1] : end;
    m_sizes.Add(next - m_startOffsets[i]);
  }
}
