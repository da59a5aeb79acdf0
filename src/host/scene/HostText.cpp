#include "host/scene/HostText.h"

#include <climits>
#include <cstring>
#include <cwchar>
#include <cwctype>

// Continuation bytes in the place of a lead byte count as the start of a pair.
static int stSequenceLength(unsigned char lead) {
  if (lead < 0x80) return 1;
  if (lead < 0xE0) return 2;
  if (lead < 0xF0) return 3;
  if (lead < 0xF8) return 4;
  if (lead < 0xFC) return 5;
  return 6;
}

int UTF8ToWideChar(const char* bytes, wchar_t& value) {
  const unsigned char lead = static_cast<unsigned char>(bytes[0]);
  const int length = stSequenceLength(lead);
  if (length == 1) {
    value = lead;
    return 1;
  }
  value = -1;
  if (lead >= 0xFE) return 1;

  unsigned int bits = lead & (0x7F >> length);
  for (int i = 1; i < length; ++i) {
    if (bytes[i] == 0) return i;
    bits = bits << 6 | (static_cast<unsigned char>(bytes[i]) & 0x3F);
  }
  value = static_cast<wchar_t>(bits);
  return length;
}

int WideCharToUTF8(wchar_t value, char* out) {
  const unsigned int bits = static_cast<unsigned int>(value) & 0x7FFFFFFF;
  if (bits < 0x80) {
    out[0] = static_cast<char>(bits);
    return 1;
  }
  const int length = bits < 0x800 ? 2 : bits < 0x10000 ? 3 : bits < 0x200000 ? 4
                     : bits < 0x4000000 ? 5 : 6;
  const unsigned int leadMark = 0xFF00u >> length;   // as many ones as there are bytes
  out[0] = static_cast<char>(leadMark | bits >> 6 * (length - 1));
  for (int i = 1; i < length; ++i)
    out[i] = static_cast<char>(0x80 | (bits >> 6 * (length - 1 - i) & 0x3F));
  return length;
}

int UTF8ToWideString(const char* text, wchar_t* out, int count) {
  int written = 0;
  while (*text != 0 && written != count) text += UTF8ToWideChar(text, out[written++]);
  out[written] = 0;
  return written;
}

int WideStringToUTF8(const wchar_t* text, char* out) {
  int written = 0;
  for (; *text != 0; ++text) written += WideCharToUTF8(*text, out + written);
  out[written] = 0;
  return written;
}

std::size_t AtoW(const char* text, wchar_t* out) {
  if (text == nullptr || out == nullptr) return 0;
  std::mbstate_t state = {};
  const std::size_t size = std::strlen(text);
  std::size_t read = 0;
  std::size_t written = 0;
  bool valid = true;
  while (read < size && written < kLocaleTextSize - 1) {
    const std::size_t used = std::mbrtowc(&out[written], text + read, size - read, &state);
    valid = used <= size - read;
    if (!valid) break;
    read += used;
    ++written;
  }
  out[written] = 0;
  return valid ? written : static_cast<std::size_t>(-1);
}

std::size_t WtoA(const wchar_t* text, char* out) {
  if (text == nullptr || out == nullptr) return 0;
  std::mbstate_t state = {};
  std::size_t written = 0;
  bool valid = true;
  for (; *text != 0; ++text) {
    char bytes[MB_LEN_MAX];
    const std::size_t used = std::wcrtomb(bytes, *text, &state);
    valid = used <= sizeof bytes;
    if (!valid || used > kLocaleTextSize - 1 - written) break;
    std::memcpy(out + written, bytes, used);
    written += used;
  }
  out[written] = 0;
  return valid ? written : static_cast<std::size_t>(-1);
}

int my_wcscasecmp(const wchar_t* a, const wchar_t* b) {
  for (;; ++a, ++b) {
    if (*a == 0 || *b == 0) return (*a != 0) - (*b != 0);
    const std::wint_t foldedA = std::towlower(*a);
    const std::wint_t foldedB = std::towlower(*b);
    if (foldedA != foldedB) return static_cast<int>(foldedA) < static_cast<int>(foldedB) ? -1 : 1;
  }
}
