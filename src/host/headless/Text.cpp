/*
 * Turns numbers into digits and texts into valid UTF-8. Both Utf8 functions send each character
 * through Append, which alone decides what is replaced by U+FFFD. Printable is a separate step
 * that works on finished UTF-8.
 */
#include "host/headless/Text.h"

#include <charconv>
#include <cstdio>

namespace headless {

namespace {

template <class T>
std::string ShortestDigits(T value) {
  char digits[32];
  // to_chars writes no closing zero, so its end pointer bounds the string.
  return std::string(digits, std::to_chars(digits, digits + sizeof digits, value).ptr);
}

bool IsCharacter(unsigned long value) {
  return value < 0x110000 && (value < 0xD800 || value > 0xDFFF);
}

void Append(std::string& text, unsigned long value) {
  if (!IsCharacter(value)) value = 0xFFFD;
  if (value < 0x80) {
    text += static_cast<char>(value);
    return;
  }
  const int more = value < 0x800 ? 1 : value < 0x10000 ? 2 : 3;   // bytes behind the first
  constexpr unsigned char kLead[] = {0, 0xC0, 0xE0, 0xF0};
  // U+20AC has more = 2: the lead is 0xE0 | 0x2 = 0xE2, then 0x82 and 0xAC follow.
  text += static_cast<char>(kLead[more] | value >> 6 * more);
  for (int i = more - 1; i >= 0; --i) text += static_cast<char>(0x80 | (value >> 6 * i & 0x3F));
}

}  // namespace

std::string Digits(float value) { return ShortestDigits(value); }
std::string Digits(double value) { return ShortestDigits(value); }

std::string Utf8(const std::wstring& text) {
  std::string bytes;
  for (const wchar_t character : text) Append(bytes, static_cast<unsigned long>(character));
  return bytes;
}

std::string Utf8(const char* text) {
  std::string bytes;
  const auto* next = reinterpret_cast<const unsigned char*>(text ? text : "");
  while (*next) {
    const unsigned char lead = *next++;
    // 0xC0 and 0xC1 could only start overlong forms, and leads from 0xF5 on lie beyond U+10FFFF.
    const int more = lead < 0x80 ? 0 : lead < 0xC2 ? -1 : lead < 0xE0 ? 1 : lead < 0xF0 ? 2
                     : lead < 0xF5 ? 3 : -1;
    constexpr unsigned long kSmallest[] = {0, 0x80, 0x800, 0x10000};
    unsigned long value = more > 0 ? lead & (0x3F >> more) : lead;
    int taken = 0;
    // The closing zero is no continuation byte, so a cut-off sequence never reads past the end.
    while (taken < more && (next[taken] & 0xC0) == 0x80) {
      value = value << 6 | (next[taken++] & 0x3F);
    }
    const bool good = more >= 0 && taken == more && value >= kSmallest[more];
    Append(bytes, good ? value : 0xFFFD);
    // After a bad sequence only its lead is skipped: E2 82 41 gives U+FFFD twice, then "A".
    if (good) next += taken;
  }
  return bytes;
}

std::string Printable(const std::string& utf8) {
  std::string printable;
  for (const char character : utf8) {
    const auto byte = static_cast<unsigned char>(character);
    // Bytes from 0x80 on pass unchanged, and so do quotes and backslashes.
    if (byte >= 0x20 && byte != 0x7F) {
      printable += character;
      continue;
    }
    char code[8];
    std::snprintf(code, sizeof code, "\\u%04x", byte);
    printable += code;
  }
  return printable;
}

}  // namespace headless
