#pragma once

#include <locale.h>

/// While it lives, the C library reads and writes numbers with a point in this thread, whatever the
/// host's locale: files are the same everywhere.
///
///     const QvPlainNumbers plainNumbers;  // not an unnamed one
///     std::sscanf(text, "(%g,%g)", &x, &y);
///
/// It takes all of the "C" locale.  Call nothing of the host inside, and convert no letters.
class [[nodiscard]] QvPlainNumbers {
 public:
  QvPlainNumbers() : m_before(uselocale(Locale())) {}
  ~QvPlainNumbers() { uselocale(m_before); }
  QvPlainNumbers(const QvPlainNumbers&) = delete;
  QvPlainNumbers& operator=(const QvPlainNumbers&) = delete;

  /// For the calls that take a locale themselves.
  static locale_t Locale() {
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    return plain;
  }

 private:
  locale_t m_before;
};
