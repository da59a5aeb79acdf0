#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

/// The compressed sections of a written file: those of each file structure, then the model's.
/// Fuzzers change them, and benchmarks compare with what it takes to inflate them.
///
///     PrcSections file(model.Write());
///     file.Replace(1, Damaged(file.Inflate(1)));
///     const ImportedScene scene(file.Bytes());
class PrcSections {
 public:
  /// Any bytes will do: where the headers make no sense, sections are missing.
  explicit PrcSections(std::vector<unsigned char> file);

  const std::vector<unsigned char>& Bytes() const { return m_bytes; }

  std::size_t Count() const { return m_sections.size(); }
  const unsigned char* Stored(std::size_t i) const { return m_bytes.data() + m_sections[i].begin; }
  std::size_t StoredSize(std::size_t i) const { return m_sections[i].end - m_sections[i].begin; }

  /// Up to `limit` bytes of a section; none when its stream is damaged.
  std::vector<unsigned char> Inflate(std::size_t i, std::size_t limit = SIZE_MAX) const;

  /// Gives the file another section, and moves all that lies behind it.
  void Replace(std::size_t i, const std::vector<unsigned char>& section);

 private:
  void Find();

  struct Range {
    std::size_t begin;
    std::size_t end;
  };
  std::vector<unsigned char> m_bytes;
  std::vector<std::size_t> m_offsets;  // the places of the words that hold offsets
  std::vector<Range> m_sections;
};
