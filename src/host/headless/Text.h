/// Numbers and texts as the host prints them.
#pragma once

#include <string>

namespace headless {

/// The shortest digits that read back to the same bits.
std::string Digits(float value);
std::string Digits(double value);

/// UTF-8, whatever the characters: those that are none become U+FFFD.
std::string Utf8(const std::wstring& text);
std::string Utf8(const char* text);

/// With control characters as JSON escapes them.
std::string Printable(const std::string& utf8);

}  // namespace headless
