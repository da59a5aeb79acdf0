#pragma once

#include <unistd.h>

#include <cstddef>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>

#include <gtest/gtest.h>

#include "foundation/QvString.h"

/// A copy of an installed font that a test changes, under another name as long as the old one:
///
///     ChangedFont font("DejaVuSans.ttf", "DejaVuSans", "BrokenSans");   // with its path
///     font.bytes[font.TableStart("glyf")] = 0;
///     AddFontDirectory(font.Install(), /*syncAfter=*/false);
class ChangedFont {
 public:
  ChangedFont(const std::string& path, const std::string& oldName, const std::string& newName)
      : m_name(newName) {
    std::ifstream original(path, std::ios::binary);
    bytes.assign(std::istreambuf_iterator<char>(original), {});
    Replace(oldName, newName);
    Replace(Wide(oldName), Wide(newName));
  }

  /// Where a table stands in `bytes`, and how long it is.
  int TableStart(const char* table) const { return Number(Entry(table) + 8); }
  int TableLength(const char* table) const { return Number(Entry(table) + 12); }
  void ReplaceTable(const char* table, const std::string& content) {
    bytes.resize((bytes.size() + 3) / 4 * 4);
    const std::size_t entry = Entry(table), values[] = {bytes.size(), content.size()};
    for (int i = 0; i < 8; ++i) {
      bytes[entry + 8 + i] = static_cast<char>(values[i / 4] >> (24 - i % 4 * 8));
    }
    bytes += content;
  }

  /// Writes the font to a directory of its own, which it answers.
  QvString Install() const {
    // Another run of the tests may have the file open: it is replaced, not written to.  Another
    // user's folder can't be changed.
    const std::filesystem::path folder = testing::TempDir();
    const std::filesystem::path directory =
        folder / ("fonts_" + m_name + '_' + std::to_string(getuid()));
    const std::filesystem::path written = folder / (m_name + '.' + std::to_string(getpid()));
    std::ofstream(written, std::ios::binary) << bytes;
    std::filesystem::create_directories(directory);
    std::filesystem::rename(written, directory / (m_name + ".ttf"));
    return directory.wstring().c_str();
  }

  std::string bytes;

 private:
  static std::string Wide(const std::string& name) {
    std::string wide;
    for (char c : name) wide += {'\0', c};
    return wide;
  }
  void Replace(const std::string& from, const std::string& to) {
    for (std::size_t i; (i = bytes.find(from)) != std::string::npos;) {
      bytes.replace(i, from.size(), to);
    }
  }
  std::size_t Entry(const char* table) const { return bytes.find(table); }
  int Number(std::size_t at) const {
    int value = 0;
    for (std::size_t i = at; i < at + 4; ++i) {
      value = value << 8 | static_cast<unsigned char>(bytes[i]);
    }
    return value;
  }

  std::string m_name;
};
