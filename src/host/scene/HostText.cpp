/*
 * Converts text between wide characters, UTF-8 and the multibyte form of the locale, and adds
 * helpers to copy, trim and compare. The UTF-8 routines work by bit arithmetic, one character at a
 * time, and don't depend on the locale. The locale routines share stToWide and stToNarrow, which
 * follow the current LC_CTYPE and take the room of the buffer including its terminator. Copies are
 * made with new[], so they are released with delete[].
 */
#include "host/scene/HostText.h"

#include <algorithm>
#include <climits>
#include <cstdarg>
#include <cstdlib>
#include <cstring>
#include <cwchar>
#include <cwctype>

// Continuation bytes in the place of a lead byte count as the start of a pair.
static int stSequenceLength(unsigned char lead) {
  // Each limit is the first lead byte of the next length: 0xE2 lies below 0xF0 and starts 3 bytes.
  // 0xFE and 0xFF come out as 6, so the decoder has to sort them out itself.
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
  // Set before the early returns, which leave it as the result.
  value = -1;
  if (lead >= 0xFE) return 1;

  // The mask keeps the payload of the lead byte. For E2 82 AC it is 0x0F: the bits go from 2 to
  // 0x82 and then to 0x20AC.
  unsigned int bits = lead & (0x7F >> length);
  for (int i = 1; i < length; ++i) {
    // The terminator is not counted as read, so the caller's next step finds it and stops there.
    if (bytes[i] == 0) return i;
    bits = bits << 6 | (static_cast<unsigned char>(bytes[i]) & 0x3F);
  }
  value = static_cast<wchar_t>(bits);
  return length;
}

int WideCharToUTF8(wchar_t value, char* out) {
  // Six bytes carry 31 bits at most, 1 in the lead and 5 times 6 after it. The value -1 is
  // therefore written as 0x7FFFFFFF.
  const unsigned int bits = static_cast<unsigned int>(value) & 0x7FFFFFFF;
  if (bits < 0x80) {
    out[0] = static_cast<char>(bits);
    return 1;
  }
  const int length = bits < 0x800 ? 2 : bits < 0x10000 ? 3 : bits < 0x200000 ? 4
                     : bits < 0x4000000 ? 5 : 6;
  const unsigned int leadMark = 0xFF00u >> length;   // as many ones as there are bytes
  // The cast drops what stands above the low eight bits. 0xE9 gives 0xC0 | 3 = 0xC3, and then 0x80
  // | 0x29 = 0xA9.
  out[0] = static_cast<char>(leadMark | bits >> 6 * (length - 1));
  for (int i = 1; i < length; ++i)
    out[i] = static_cast<char>(0x80 | (bits >> 6 * (length - 1 - i) & 0x3F));
  return length;
}

int UTF8ToWideString(const char* text, wchar_t* out, int count) {
  // A negative `count` never equals `written`, so then the end of the text alone stops the loop.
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

int Wide16toUTF8String(const wchar_t* text, char* out, int size) {
  // Starts with the terminator and goes on counting after the buffer is full.
  int needed = 1;
  int written = 0;
  bool fits = true;
  for (; *text != 0; ++text) {
    char bytes[6];
    const int length = WideCharToUTF8(*text, bytes);
    needed += length;
    // The strict comparison leaves a byte for the terminator: with a size of 3, "abc" is cut to
    // "ab". Once false, `fits` stays false, so a shorter character cannot slip in after one that
    // was dropped.
    fits = fits && (size < 0 || length < size - written);
    if (out == nullptr || !fits) continue;
    std::memcpy(out + written, bytes, length);
    written += length;
  }
  if (out != nullptr && size != 0) out[written] = 0;
  return needed;
}

// Both convert what fits into `room` units, the terminator among them, and return the number of
// units without it, or -1 where something could not be converted.
static std::size_t stToWide(const char* text, wchar_t* out, std::size_t room) {
  // `room` must be at least 1, as room - 1 is unsigned and would wrap; the callers see to that.
  std::mbstate_t state = {};
  const std::size_t size = std::strlen(text);
  std::size_t read = 0;
  std::size_t written = 0;
  bool valid = true;
  while (read < size && written < room - 1) {
    const std::size_t used = std::mbrtowc(&out[written], text + read, size - read, &state);
    // mbrtowc reports invalid and incomplete characters as -1 and -2, which as std::size_t exceed
    // whatever is left of the text.
    valid = used <= size - read;
    if (!valid) break;
    read += used;
    ++written;
  }
  out[written] = 0;
  return valid ? written : static_cast<std::size_t>(-1);
}

static std::size_t stToNarrow(const wchar_t* text, char* out, std::size_t room) {
  std::mbstate_t state = {};
  std::size_t written = 0;
  bool valid = true;
  for (; *text != 0; ++text) {
    char bytes[MB_LEN_MAX];
    // Converted aside first, because wcrtomb knows nothing of the room. A character that does not
    // fit ends the loop with `valid` still true, so a cut text returns its length and not -1.
    const std::size_t used = std::wcrtomb(bytes, *text, &state);
    valid = used <= sizeof bytes;
    if (!valid || used > room - 1 - written) break;
    std::memcpy(out + written, bytes, used);
    written += used;
  }
  out[written] = 0;
  return valid ? written : static_cast<std::size_t>(-1);
}

std::size_t AtoW(const char* text, wchar_t* out) {
  return text == nullptr || out == nullptr ? 0 : stToWide(text, out, kLocaleTextSize);
}

std::size_t WtoA(const wchar_t* text, char* out) {
  return text == nullptr || out == nullptr ? 0 : stToNarrow(text, out, kLocaleTextSize);
}

int AtoWex(const char* text, wchar_t* out, int size) {
  // A negative size has to stop here, since it would become a huge std::size_t in stToWide.
  if (text == nullptr || out == nullptr || size <= 0) return 0;
  stToWide(text, out, size);
  return 1;
}

int WtoAex(const wchar_t* text, char* out, int size) {
  if (text == nullptr || out == nullptr || size <= 0) return 0;
  stToNarrow(text, out, size);
  return size;
}

int WidetoUTF8String(const wchar_t* text, char* out, int size) {
  if (out == nullptr)
    return text == nullptr ? 0 : static_cast<int>(std::wcstombs(nullptr, text, 0));
  if (size == 0) return 0;
  // With a size of 1 or -1, WtoAex is given no room and writes nothing; this line then supplies
  // the terminator, as it does for a null text.
  out[0] = 0;
  return WtoAex(text, out, std::abs(size) - 1);
}

std::size_t QueryAtoWBufSize(const char* text) { return 4 * std::strlen(text); }

std::size_t QueryWtoABufSize(const wchar_t* text) { return std::wcslen(text); }

template <class Character>
static Character* stCopy(const Character* text, std::size_t length) {
  if (text == nullptr || length == 0) return nullptr;
  Character* copy = new Character[length + 1];
  std::copy(text, text + length, copy);
  copy[length] = 0;
  return copy;
}

char* NewStr(const char* text) { return stCopy(text, text == nullptr ? 0 : std::strlen(text)); }

wchar_t* NewStr(const wchar_t* text) {
  return stCopy(text, text == nullptr ? 0 : std::wcslen(text));
}

wchar_t* NewStrW(const char* text) {
  if (text == nullptr || *text == 0) return nullptr;
  // A character takes at least one byte, so there are never more characters than bytes.
  const std::size_t room = std::strlen(text) + 1;
  wchar_t* copy = new wchar_t[room];
  stToWide(text, copy, room);
  return copy;
}

char* NewStrA(const wchar_t* text) {
  if (text == nullptr || *text == 0) return nullptr;
  // MB_CUR_MAX is the most bytes that a character takes in the current locale, so nothing is cut.
  const std::size_t room = MB_CUR_MAX * std::wcslen(text) + 1;
  char* copy = new char[room];
  stToNarrow(text, copy, room);
  return copy;
}

int e3sprintf(wchar_t* buffer, std::size_t size, const wchar_t* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const int written = std::vswprintf(buffer, size, format, arguments);
  va_end(arguments);
  return written;
}

wchar_t* strcpyW(wchar_t* out, const wchar_t* text) {
  return out == nullptr ? nullptr : std::wcscpy(out, text == nullptr ? L"" : text);
}

template <class Character>
static Character* stCopyPart(Character* out, const Character* text, int count) {
  if (out == nullptr || text == nullptr || count <= 0) return nullptr;
  int copied = 0;
  // A `count` of 1 copies no character and leaves an empty text.
  for (; copied < count - 1 && text[copied] != 0; ++copied) out[copied] = text[copied];
  out[copied] = 0;
  return out;
}

wchar_t* strcpynW(wchar_t* out, const wchar_t* text, int count) {
  return stCopyPart(out, text, count);
}

char* strcpynA(char* out, const char* text, int count) { return stCopyPart(out, text, count); }

wchar_t* strcatW(wchar_t* out, const wchar_t* text) {
  return text == nullptr ? out : std::wcscat(out, text);
}

wchar_t* AllTrim(wchar_t* text) {
  if (text == nullptr) return nullptr;
  const wchar_t* const start = text + std::wcsspn(text, L" \t");
  std::size_t length = std::wcslen(start);
  while (length != 0 && (start[length - 1] == L' ' || start[length - 1] == L'\t')) --length;
  // The two ranges overlap, hence a move and not a copy. In a text of blanks alone `start` is the
  // terminator and the length 0.
  std::wmemmove(text, start, length);
  text[length] = 0;
  return text;
}

int e3wcscmp(const wchar_t* a, const wchar_t* b) {
  const int order = std::wcscmp(a, b);
  // Only the sign of wcscmp's result is defined, so it is brought to -1, 0 or 1.
  return (order > 0) - (order < 0);
}

int my_wcsncasecmp(const wchar_t* a, const wchar_t* b, unsigned int n) {
  for (; n != 0; --n, ++a, ++b) {
    // Tested before folding, so that neither pointer passes its terminator: two ended texts are
    // equal, and a single ended one is the smaller.
    if (*a == 0 || *b == 0) return (*a != 0) - (*b != 0);
    const std::wint_t foldedA = std::towlower(*a);
    const std::wint_t foldedB = std::towlower(*b);
    if (foldedA != foldedB) return static_cast<int>(foldedA) < static_cast<int>(foldedB) ? -1 : 1;
  }
  return 0;
}

int my_wcscasecmp(const wchar_t* a, const wchar_t* b) { return my_wcsncasecmp(a, b, UINT_MAX); }
