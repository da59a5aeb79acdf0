#include "tests/support/PrcSections.h"

#include <stdexcept>

#include "prc/reading/QvDeserializationGzip.h"
#include "tests/support/PrcDeflate.h"
#include "tests/support/PrcModel.h"

PrcSections::PrcSections(std::vector<unsigned char> file) : m_bytes(std::move(file)) {
  try {
    Find();
  } catch (const std::out_of_range&) {
    m_sections.clear();  // the headers lead out of the file
  }
}

// The first header lists the offsets of each file structure, of which the first one is that of its
// own header, and then the start and the end of the model's section.
void PrcSections::Find() {
  std::vector<std::size_t> starts;  // positions among the offsets
  std::size_t word = kPrcFileStructureCount;
  for (unsigned files = PrcGetWord(m_bytes, word); files > 0; --files) {
    word += kPrcOffsetCount - kPrcFileStructureCount;
    for (unsigned i = 0, count = PrcGetWord(m_bytes, word); i < count; ++i) {
      PrcGetWord(m_bytes, word += 4);
      if (i > 0) starts.push_back(m_offsets.size());
      m_offsets.push_back(word);
    }
  }
  starts.push_back(m_offsets.size());
  m_offsets.insert(m_offsets.end(), {word + 4, word + 8});

  for (const std::size_t i : starts) {
    const std::size_t begin = PrcGetWord(m_bytes, m_offsets[i]);
    const std::size_t end = PrcGetWord(m_bytes, m_offsets[i + 1]);
    if (m_offsets.back() < begin && begin < end && end <= m_bytes.size()) {
      m_sections.push_back({begin, end});
    }
  }
}

std::vector<unsigned char> PrcSections::Inflate(std::size_t i, std::size_t limit) const {
  std::vector<unsigned char> section;
  QvDeserializationGzip::InflateOneShot(Stored(i), StoredSize(i), section, limit);
  return section;
}

void PrcSections::Replace(std::size_t i, const std::vector<unsigned char>& section) {
  const std::vector<unsigned char> stored = PrcDeflate(section, /*level=*/1);
  const auto [begin, end] = m_sections[i];
  const std::size_t longer = stored.size() - (end - begin);  // may wrap, and then wraps back
  for (const std::size_t word : m_offsets) {
    const unsigned offset = PrcGetWord(m_bytes, word);
    if (offset >= end) PrcSetWord(m_bytes, word, offset + longer);
  }
  for (Range& range : m_sections) {
    if (range.begin >= end) range.begin += longer;
    if (range.end >= end) range.end += longer;
  }
  m_bytes.erase(m_bytes.begin() + begin, m_bytes.begin() + end);
  m_bytes.insert(m_bytes.begin() + begin, stored.begin(), stored.end());
}
