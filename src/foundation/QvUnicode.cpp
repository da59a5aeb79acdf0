/*
 * Converts zero-ended texts between UTF-8, UTF-16 and 32-bit characters, and carries them into and
 * out of QvString. The two ways of producing an allocated UTF-8 text share one template, which
 * walks its source twice through a reader: once to measure, once to write. UTF-16 reaches a
 * QvString by way of UTF-8, so half a pair is caught on the first leg. Whole-text buffers come
 * from allocate and go back through freemem, and a failure leaves its reason in one static code.
 */
#include "foundation/QvUnicode.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <memory>

#include "foundation/QvString.h"

namespace {

int s_lastError = 0;

const unsigned int kLongestEncoding = 6;

unsigned int stEncodedLength(unsigned int value) {
  if (value < 0x80) return 1;
  if (value < 0x800) return 2;
  if (value < 0x10000) return 3;
  if (value < 0x200000) return 4;
  if (value < 0x4000000) return 5;
  // Beyond the six-byte range the length is that of U+FFFD, 3, which is what the encoder writes
  // instead; measuring and writing must agree on this.
  return value <= 0x7FFFFFFF ? 6 : stEncodedLength(0xFFFD);
}

// Reads UTF-16 up to its zero unit, a pair at a time.
struct Utf16Reader {
  const unsigned short* units;

  // False at the end of the text and at half a pair, which `broken` tells apart.
  bool Next(unsigned int& value) {
    value = *units;
    if (value == 0) return false;
    ++units;
    if (value < 0xD800 || value > 0xDFFF) return true;
    // After a high half at the end of the text this reads the zero unit, which is no low half, so
    // the reader stops without passing the end.
    const unsigned int low = *units;
    broken = value > 0xDBFF || low < 0xDC00 || low > 0xDFFF;
    if (broken) return false;
    ++units;
    // Each half carries ten bits: 0xD83D 0xDE00 gives 0x3D << 10 | 0x200 = 0xF600, and so 0x1F600.
    value = 0x10000 + ((value & 0x3FF) << 10 | (low & 0x3FF));
    return true;
  }
  bool broken = false;
};

struct Utf32Reader {
  const wchar_t* characters;

  bool Next(unsigned int& value) {
    value = static_cast<unsigned int>(*characters);
    if (value == 0) return false;
    ++characters;
    return true;
  }
  // Stays false, as no 32-bit character is refused; stToUTF8 asks every reader for it.
  bool broken = false;
};

template <class T>
T* stAllocate(std::size_t count) {
  // The limit keeps the byte count within the int that allocate takes. Dividing first avoids an
  // overflow in the product.
  void* memory = count <= INT_MAX / sizeof(T)
                     ? allocate(nullptr, static_cast<int>(count * sizeof(T)))
                     : nullptr;
  if (!memory) s_lastError = kUtuNoMemory;
  return static_cast<T*>(memory);
}

// Measures the text first, so that its buffer is exact from the start.
template <class Reader>
char* stToUTF8(const Reader& start) {
  unsigned int value = 0;
  std::size_t length = 0;
  Reader measure = start;
  while (measure.Next(value)) length += stEncodedLength(value);
  if (measure.broken) {
    s_lastError = kUtuSurrogate;
    return nullptr;
  }
  char* text = stAllocate<char>(length + 1);
  if (!text) return nullptr;
  char* end = text;
  for (Reader reader = start; reader.Next(value);) {
    // The room given is nominal: the first pass has already made the buffer long enough for what
    // is written here.
    g_ConvertCharacterUTF32ToUTF8(value, end, kLongestEncoding, &end);
  }
  *end = 0;
  return text;
}

// Takes over the buffer and frees it, so the caller must not touch it afterwards. A null text
// passes through, and freeing it does nothing.
void stTakeText(wchar_t* text, QvString& s) {
  s.Set(text);
  freemem(text);
}

}  // namespace

int g_GetUTULastErrorCode() { return s_lastError; }

void g_SetUTULastErrorCode(int code) { s_lastError = code; }

int g_ConvertCharacterUTF8ToUTF32(const unsigned char* p, unsigned int count,
                                  const unsigned char** next) {
  if (count == 0) return -1;
  const unsigned int lead = p[0];
  if (lead < 0x80) {
    *next = p + 1;
    return static_cast<int>(lead);
  }
  if (lead < 0xC0) {
    *next = p;
    return -2;
  }
  // The lead's leading ones give the length, capped at six, so 0xFE and 0xFF count as six-byte
  // leads too. For 0xE2 0x82 0xAC the length is 3 and the lead leaves 2; then 2 << 6 | 2 = 0x82,
  // and 0x82 << 6 | 0x2C = 0x20AC.
  unsigned int length = 2;
  while (length < kLongestEncoding && (lead & (0x80 >> length))) ++length;
  unsigned int value = lead & (0x7F >> length);
  for (unsigned int i = 1; i < length; ++i) {
    // Tested byte by byte, not up front, so a wrong byte before the cut gives -3 rather than -1,
    // and nothing at or past `count` is read.
    if (i == count) return -1;
    if ((p[i] & 0xC0) != 0x80) return -3;
    value = value << 6 | (p[i] & 0x3F);
  }
  *next = p + length;
  return static_cast<int>(value);
}

int g_ConvertCharacterUTF32ToUTF8(unsigned int value, char* out, unsigned int room, char** next) {
  if (value > 0x7FFFFFFF) value = 0xFFFD;
  const unsigned int length = stEncodedLength(value);
  *next = out + length;
  if (length > room) return 2;
  // Fills from the last byte backwards, six bits at a time, until only the lead's bits remain:
  // 0x20AC gives 0xAC, 0x82 and a rest of 2.
  for (unsigned int i = length - 1; i > 0; --i) {
    out[i] = static_cast<char>((value & 0x3F) | 0x80);
    value >>= 6;
  }
  // The cast to char keeps the low byte alone: for length 3, 0xFF00 >> 3 is 0x1FE0, so the marker
  // is 0xE0.
  const unsigned int marker = length == 1 ? 0 : 0xFF00 >> length;
  out[0] = static_cast<char>(marker | value);
  return 0;
}

char* g_ConvertStringUnicodeToUTF8(const wchar_t* text, char** result) {
  return *result = stToUTF8(Utf32Reader{text});
}

char* g_ConvertStringUTF16ToUTF8(const unsigned short* text, char** result) {
  return *result = stToUTF8(Utf16Reader{text});
}

wchar_t* g_ConvertStringUTF8ToUnicode(const unsigned char* text, wchar_t** result) {
  *result = nullptr;
  const unsigned char* const end = text + std::strlen(reinterpret_cast<const char*>(text));
  // Each decoded character uses up one byte that is no continuation, so this count bounds what the
  // loop writes, even when it stops at a malformed byte.
  const std::size_t count = std::count_if(
      text, end, [](unsigned char byte) { return (byte & 0xC0) != 0x80; });  // first bytes
  wchar_t* const characters = stAllocate<wchar_t>(count + 1);
  if (!characters) return nullptr;
  wchar_t* out = characters;
  while (text != end) {
    const int value =
        g_ConvertCharacterUTF8ToUTF32(text, static_cast<unsigned int>(end - text), &text);
    if (value < 0) {
      s_lastError = value == -1   ? kUtuCutShort
                    : value == -2 ? kUtuStrayContinuation
                                  : kUtuMissingContinuation;
      freemem(characters);
      return nullptr;
    }
    *out++ = static_cast<wchar_t>(value);
  }
  *out = 0;
  return *result = characters;
}

int g_ConvertStringUnicodeToUTF8WithoutAllocateMemory(const wchar_t* text, char* out) {
  char* end = out;
  for (; *text; ++text) {
    g_ConvertCharacterUTF32ToUTF8(static_cast<unsigned int>(*text), end, kLongestEncoding, &end);
  }
  *end = 0;
  return static_cast<int>(end - out);
}

void g_CopyUTF8ToQVString(const char* utf8, QvString& s) {
  wchar_t* text = nullptr;
  if (utf8) g_ConvertStringUTF8ToUnicode(reinterpret_cast<const unsigned char*>(utf8), &text);
  stTakeText(text, s);
}

void g_CopyUTF16ToQVString(const unsigned short* utf16, QvString& s) {
  char* utf8 = nullptr;
  if (utf16) g_ConvertStringUTF16ToUTF8(utf16, &utf8);
  g_CopyUTF8ToQVString(utf8, s);
  freemem(utf8);
}

QvString* g_GetQVStringWithUTF8(const char* utf8) {
  QvString text;
  g_CopyUTF8ToQVString(utf8, text);
  return text.IsNull() ? nullptr : new QvString(text);
}

char* g_GetUTF8String(const QvString& s) {
  char* utf8 = nullptr;
  if (s.IsNull() || !g_ConvertStringUnicodeToUTF8(s, &utf8)) return nullptr;
  // Copied because callers use delete[], while the converted text belongs to freemem.
  const std::size_t size = std::strlen(utf8) + 1;
  char* copy = new char[size];
  std::memcpy(copy, utf8, size);
  freemem(utf8);
  return copy;
}

std::string QvToUTF8(const QvString& s) {
  const std::unique_ptr<char[]> utf8(g_GetUTF8String(s));
  return utf8 ? utf8.get() : "";
}

int g_CopyQVStringToUTF8(const QvString& s, char* out) {
  return g_ConvertStringUnicodeToUTF8WithoutAllocateMemory(s.IsNull() ? L"" : s.val(), out);
}

void* allocate(void* p, int size) { return std::realloc(p, static_cast<std::size_t>(size)); }

int freemem(void* p) {
  std::free(p);
  return 0;
}
