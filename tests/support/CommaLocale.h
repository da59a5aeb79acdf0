#pragma once

#include <gtest/gtest.h>

#include <clocale>
#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

/// The host writes numbers with a comma, as in Germany or France, while this lives.  The locale is
/// made here, since a system may have none like that.
///
///     const CommaLocale comma;
class CommaLocale {
 public:
  CommaLocale() {
    std::string folder = testing::TempDir() + "localesXXXXXX";
    if (mkdtemp(folder.data())) m_folder = folder;
    std::filesystem::create_directory(m_folder / "comma");
    // As the C library keeps them: six entries, where each begins, and what they are.
    const std::uint32_t head[] = {0x20031114, 6, 32, 34, 36, 40, 44, 48};
    const char entries[] = ",\0.\0\3\3\0\0,\0\0\0.\0\0\0UTF-8";
    std::ofstream(m_folder / "comma" / "LC_NUMERIC", std::ios::binary)
        .write(reinterpret_cast<const char*>(head), sizeof head)
        .write(entries, sizeof entries);
    setenv("LOCPATH", m_folder.c_str(), /*replace=*/1);
    std::setlocale(LC_NUMERIC, "comma");
    unsetenv("LOCPATH");
    EXPECT_STREQ(",", std::localeconv()->decimal_point) << "the C library refused the locale";
  }
  ~CommaLocale() {
    std::setlocale(LC_NUMERIC, "C");
    std::filesystem::remove_all(m_folder);
  }
  CommaLocale(const CommaLocale&) = delete;
  CommaLocale& operator=(const CommaLocale&) = delete;

 private:
  std::filesystem::path m_folder;
};
