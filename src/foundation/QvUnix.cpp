/*
 * Stands in for C library and path calls on wide texts, mostly by converting the arguments to the
 * locale's encoding and calling the narrow function. Each converted text lives in a holder: a
 * local one where the text is needed only during the call, a static one where the caller keeps the
 * pointer. The program directory, the environment values and the position of the tokenizer stay in
 * static storage between calls.
 */
#include "foundation/QvUnix.h"

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <cstdarg>
#include <cstdlib>
#include <cstring>
#include <cwchar>
#include <iterator>
#include <map>
#include <string>
#include <type_traits>

#include "foundation/QvFormat.h"
#include "foundation/QvString.h"

namespace {

const std::size_t kLongestText = 0x3FFFFFFF;

// Measures without writing, since wcstombs fails on the first character that the locale lacks. It
// sets errno itself, so that a caller who sees a failed open or stat finds a reason there.
bool stCanSpell(const wchar_t* text) {
  if (std::wcstombs(nullptr, text, 0) != static_cast<std::size_t>(-1)) return true;
  errno = EILSEQ;
  return false;
}

// Without one trailing slash, which names the same place.
std::string stWithoutSlash(std::string path) {
  if (path.size() > 1 && path.back() == '/') path.pop_back();
  return path;
}

// "usr/lib/" gives "usr", "/usr" gives "/", and a path without a slash, or an empty one, gives
// ".".
std::string stDirectory(const std::string& path) {
  if (path == "/") return path;
  const std::string place = stWithoutSlash(path);
  const std::size_t slash = place.rfind('/');
  if (slash == std::string::npos) return ".";
  return slash == 0 ? "/" : place.substr(0, slash);
}

std::string stBaseName(const std::string& path) {
  if (path.empty()) return ".";
  const std::string place = stWithoutSlash(path);
  // Without a slash, npos + 1 wraps to 0 and the whole path is kept; for "/" the result is empty.
  return place.substr(place.rfind('/') + 1);
}

void stCopyPart(const std::string& part, char* buffer) {
  // `copy` returns the number of characters written, at most kPathPart - 1, which is where the
  // zero goes.
  buffer[part.copy(buffer, kPathPart - 1)] = 0;
}

template <class Character>
short* stWriteUnits(const Character* text, std::size_t length, UnixCharHandlerU& holder) {
  if (length + 1 > kLongestText) return nullptr;
  holder.text = std::make_unique<short[]>(length + 1);
  for (std::size_t i = 0; i < length; ++i) {
    // Going through the unsigned type stops sign extension: a char of 0xE9 becomes 0x00E9, not
    // 0xFFE9.
    const unsigned int unit = static_cast<std::make_unsigned_t<Character>>(text[i]);
    const unsigned char bytes[] = {static_cast<unsigned char>(unit >> 8),
                                   static_cast<unsigned char>(unit)};
    // Copying bytes fixes the order whatever the machine: 'A' is stored as 0x00 0x41, which a
    // little-endian machine reads as the short 0x4100.
    std::memcpy(&holder.text[i], bytes, 2);
  }
  return holder.text.get();
}

}  // namespace

char* qvConvWToAscii(const wchar_t* text, UnixCharHandlerA& holder) {
  const std::size_t size = std::wcslen(text) + 1;
  if (size > kLongestText) return nullptr;
  // make_unique fills the buffer with zeros and the last byte is never offered to wcstombs, so the
  // text is ended even when the conversion stops early.
  holder.text = std::make_unique<char[]>(6 * size);  // no multibyte character is longer
  std::wcstombs(holder.text.get(), text, 6 * size - 1);
  return holder.text.get();
}

wchar_t* qvConvAsciiToW(const char* text, UnixCharHandlerW& holder) {
  const std::size_t size = std::strlen(text) + 1;
  if (size > kLongestText) return nullptr;
  // A multibyte text never has more characters than bytes, so its byte length is room enough.
  holder.text = std::make_unique<wchar_t[]>(size);
  std::mbstowcs(holder.text.get(), text, size - 1);
  return holder.text.get();
}

short* yxConvWideToUTF16(const wchar_t* text, UnixCharHandlerU& holder) {
  return stWriteUnits(text, std::wcslen(text), holder);
}

short* yxConvAsciiToUTF16(const char* text, UnixCharHandlerU& holder) {
  return stWriteUnits(text, std::strlen(text), holder);
}

wchar_t* yxConvUTF16ToWide(const short* units, UnixCharHandlerWtoU& holder) {
  std::size_t length = 0;
  while (units[length]) ++length;
  holder.text = std::make_unique<wchar_t[]>(length + 1);
  // The cast keeps units from 0x8000 up from turning negative. Pairs are not joined: each half
  // becomes a wide character of its own.
  for (std::size_t i = 0; i < length; ++i) holder.text[i] = static_cast<unsigned short>(units[i]);
  return holder.text.get();
}

int UnicodeToANSI(const wchar_t* text, char* out, int max) {
  UnixCharHandlerA narrow;
  std::strncpy(out, qvConvWToAscii(text, narrow), max);
  return 1;
}

int ANSIToUnicode(const char* text, wchar_t* out, int max) {
  UnixCharHandlerW wide;
  std::wcsncpy(out, qvConvAsciiToW(text, wide), max);
  return 1;
}

bool GetZentrixPathW(wchar_t* buffer, int size, const wchar_t*) {
  static std::string directory;
  if (!buffer || size < 1) return false;
  // Only a directory that was found is kept, so a call that fails for want of the variable or a
  // slash looks again next time. "/opt/app/run" gives "/opt/app".
  if (directory.empty()) {
    const char* program = std::getenv("ZENX_EXEC_CMD");
    const char* slash = program ? std::strrchr(program, '/') : nullptr;
    if (!slash) return false;
    directory.assign(program, slash);
  }
  UnixCharHandlerW wide;
  std::wcsncpy(buffer, qvConvAsciiToW(directory.c_str(), wide), size);
  // wcsncpy leaves no zero when the directory fills the buffer.
  buffer[size - 1] = 0;
  return true;
}

bool PathRemoveSepW(wchar_t* path) {
  // A backslash wins even when a slash comes later: "a\b/c" is cut to "a".
  wchar_t* separator = std::wcsrchr(path, L'\\');
  if (!separator) separator = std::wcsrchr(path, L'/');
  if (separator) *separator = 0;
  return separator != nullptr;
}

int kzd_GetCodePage() { return 0; }

bool kzd_IsJapaneseCodePage(int codePage) {
  static const int kJapanese[] = {932,   10001, 20290, 50220, 50221,
                                  50222, 50930, 50931, 50939, 51932};
  return std::find(std::begin(kJapanese), std::end(kJapanese), codePage) != std::end(kJapanese);
}

const wchar_t* qvGetenv(const wchar_t* name) {
  if (!name) return nullptr;
  UnixCharHandlerA narrow;
  const char* value = std::getenv(qvConvWToAscii(name, narrow));
  if (!value) return nullptr;
  // One holder for each name, so asking for one variable leaves the texts of others alone; map
  // entries do not move when more are added.
  static std::map<std::wstring, UnixCharHandlerW> values;
  return qvConvAsciiToW(value, values[name]);
}

std::FILE* qvUnixFOpen(const wchar_t* path, const wchar_t* mode) {
  // The conversion would cut the path at such a character, and the shorter path might name another
  // file.
  if (!stCanSpell(path)) return nullptr;
  UnixCharHandlerA narrowPath;
  UnixCharHandlerA narrowMode;
  return std::fopen(qvConvWToAscii(path, narrowPath), qvConvWToAscii(mode, narrowMode));
}

int qvUnixTstat(const wchar_t* path, struct stat* status) {
  if (!stCanSpell(path)) return -1;
  UnixCharHandlerA narrow;
  return stat(qvConvWToAscii(path, narrow), status);
}

std::FILE* vrel_tmpfile() { return std::tmpfile(); }

// Null is split like an empty path: the directory is "." and both other parts are empty. A leading
// dot counts as the separator, so ".profile" has an empty name and the extension "profile".
void AgenSplitPath(const char* path, char* directory, char* name, char* extension) {
  const std::string whole(path ? path : "");
  stCopyPart(stDirectory(whole), directory);

  std::string base = stBaseName(whole);
  // Cut before the dot is looked for, so an extension beyond the limit is lost and the name fills
  // its buffer.
  base.resize(std::min(base.size(), kPathPart - 1));
  const std::size_t dot = base.rfind('.');
  stCopyPart(base.substr(0, dot), name);
  stCopyPart(dot == std::string::npos ? "" : base.substr(dot + 1), extension);
}

void UnixGenSplitPath(const wchar_t* path, wchar_t* directory, wchar_t* name, wchar_t* extension) {
  UnixCharHandlerA narrow;
  // The split works on bytes in the locale's encoding, so kPathPart limits bytes here, not wide
  // characters.
  char parts[3][kPathPart];
  AgenSplitPath(path ? qvConvWToAscii(path, narrow) : nullptr, parts[0], parts[1], parts[2]);
  std::wcscpy(directory, QvString(parts[0]));
  std::wcscpy(name, QvString(parts[1]));
  std::wcscpy(extension, QvString(parts[2]));
}

int qv_lstrlen(const wchar_t* text) {
  return static_cast<int>(std::wcslen(text) * sizeof(wchar_t));
}

wchar_t* qvUnixWcsdup(const wchar_t* text) { return wcsdup(text); }

wchar_t* qvUnixWcstok(wchar_t* text, const wchar_t* delimiters) {
  // One position serves all callers: starting on a second text abandons the first, and the very
  // first call must pass a text, not null. The text itself is changed, as wcstok writes zeros over
  // delimiters.
  static wchar_t* position = nullptr;
  return std::wcstok(text, delimiters, &position);
}

int Qvwtoi(const wchar_t* text) { return static_cast<int>(Qvwtol(text)); }

long Qvwtol(const wchar_t* text) { return text ? std::wcstol(text, nullptr, 10) : 0; }

wchar_t* strtolower(wchar_t* text) {
  for (wchar_t* c = text; c && *c; ++c) {
    // tolower is defined only for values of an unsigned char and EOF, so other characters are left
    // as they are; wchar_t may be signed, hence the lower bound.
    if (*c > 0 && *c <= 255) *c = std::tolower(*c);
  }
  return text;
}

wchar_t* strtoupper(wchar_t* text) {
  for (wchar_t* c = text; c && *c; ++c) {
    if (*c > 0 && *c <= 255) *c = std::toupper(*c);
  }
  return text;
}

int qvUnixFormatInto(wchar_t* buffer, std::size_t size, const wchar_t* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  const int length = QvFormatInto(buffer, size, format, arguments);
  va_end(arguments);
  return length;
}

int read_utf8(std::FILE* file, int* count) {
  unsigned char bytes[7];
  // At the end of the stream EOF becomes 0xFF, which reads as a lead with six bytes to follow, so
  // the result is '?' with a count of 7.
  bytes[0] = static_cast<unsigned char>(std::getc(file));
  *count = 1;
  if (bytes[0] < 0x80) return bytes[0];

  bytes[(*count)++] = static_cast<unsigned char>(std::getc(file));
  // Each further one bit in the lead asks for another byte, seven in all at most, which is the
  // size of the array. Longer characters are read whole, so the stream stands at the next one even
  // when the result is '?'.
  for (int bit = 0x20; bit > 1 && (bytes[0] & bit); bit >>= 1) {
    bytes[(*count)++] = static_cast<unsigned char>(std::getc(file));
  }
  if (*count == 2) return (bytes[0] & 0x1F) << 6 | (bytes[1] & 0x3F);
  if (*count == 3) {
    // 0xE2 0x82 0xAC gives 0x2000 | 0x80 | 0x2C = 0x20AC.
    return (bytes[0] & 0x0F) << 12 | (bytes[1] & 0x3F) << 6 | (bytes[2] & 0x3F);
  }
  return '?';
}
