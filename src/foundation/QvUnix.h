#pragma once

#include <sys/stat.h>

#include <cstddef>
#include <cstdio>
#include <memory>

/// The C library for wide texts.  Narrow texts here are in the multibyte encoding of the
/// process's locale, which is the host's affair; a character that it cannot spell ends the
/// converted text.  Texts out of files go through QvUnicode.h instead.

/// Holds the last text converted into it.
struct UnixCharHandlerA {
  std::unique_ptr<char[]> text;
};
struct UnixCharHandlerW {
  std::unique_ptr<wchar_t[]> text;
};
struct UnixCharHandlerU {
  std::unique_ptr<short[]> text;
};
struct UnixCharHandlerWtoU {
  std::unique_ptr<wchar_t[]> text;
};

/// The converted text, which lasts until the next conversion into the same holder.  Null, with
/// the holder untouched, for a text of 0x3FFFFFFF characters or more.
char* qvConvWToAscii(const wchar_t* text, UnixCharHandlerA& holder);
wchar_t* qvConvAsciiToW(const char* text, UnixCharHandlerW& holder);

/// The same with units of 16 bits, which are written with their high byte first and read in the
/// machine's own order.  A character above U+FFFF keeps its low 16 bits alone.
short* yxConvWideToUTF16(const wchar_t* text, UnixCharHandlerU& holder);
short* yxConvAsciiToUTF16(const char* text, UnixCharHandlerU& holder);
wchar_t* yxConvUTF16ToWide(const short* units, UnixCharHandlerWtoU& holder);

/// Write at most `max` characters, and fill up with zeros; a text that is as long has no zero at
/// its end.  Always 1.
int UnicodeToANSI(const wchar_t* text, char* out, int max);
int ANSIToUnicode(const char* text, wchar_t* out, int max);

/// Lasts until the same variable is asked for again.  Null when it is not set.
const wchar_t* qvGetenv(const wchar_t* name);

/// The directory of the host's program, cut to `size` characters with its zero.  It comes from the
/// variable ZENX_EXEC_CMD, which is not read again once it has named one.
bool GetZentrixPathW(wchar_t* buffer, int size, const wchar_t* reserved = nullptr);
bool PathRemoveSepW(wchar_t* path);  // cuts it at the last '\', or else at the last '/'

int kzd_GetCodePage();  // always 0
bool kzd_IsJapaneseCodePage(int codePage);

// A path that the locale cannot spell fails like a missing one, so that no other file is met.
std::FILE* qvUnixFOpen(const wchar_t* path, const wchar_t* mode);
int qvUnixTstat(const wchar_t* path, struct stat* status);
std::FILE* vrel_tmpfile();

/// Splits "usr/lib/libx.so.1" into "usr/lib", "libx.so" and "1".  Every buffer has room for
/// kPathPart characters; a longer part is cut.
const std::size_t kPathPart = 1024;
void AgenSplitPath(const char* path, char* directory, char* name, char* extension);
void UnixGenSplitPath(const wchar_t* path, wchar_t* directory, wchar_t* name, wchar_t* extension);

int qv_lstrlen(const wchar_t* text);           // in bytes
wchar_t* qvUnixWcsdup(const wchar_t* text);    // the caller frees it with free
wchar_t* qvUnixWcstok(wchar_t* text, const wchar_t* delimiters);  // null goes on in the last text
int Qvwtoi(const wchar_t* text);               // 0 without a number
long Qvwtol(const wchar_t* text);
wchar_t* strtolower(wchar_t* text);            // in place, characters up to 255
wchar_t* strtoupper(wchar_t* text);

/// Formats into an array, at most 2048 characters of it, with "%s" for wide texts.  Gives the
/// length, or -1 when the text had to be cut.
int qvUnixFormatInto(wchar_t* buffer, std::size_t size, const wchar_t* format, ...);
template <std::size_t size, class... Arguments>
int qvUnixswprintf(wchar_t (&buffer)[size], const wchar_t* format, Arguments... arguments) {
  return qvUnixFormatInto(buffer, size < 2048 ? size : 2048, format, arguments...);
}

/// One character from a stream of UTF-8, and the number of its bytes.  Those of more than three
/// bytes, and the end of the stream, give '?'.
int read_utf8(std::FILE* file, int* count);
