/// The three forms in which text meets the host: wide characters (names), UTF-8 (variants and
/// metadata) and the C library's multibyte form of the current locale (file names, reports).
///
///     char utf8[6 * kLongestName + 1];
///     WideStringToUTF8(name, utf8);
#pragma once

#include <cstddef>

/// Decodes one character and returns the number of bytes it took.  Texts of other programs are
/// read leniently: continuation bytes are not checked.  What is no character at all (a lead byte
/// 0xFE or 0xFF, or a sequence cut by the end of the text) gives the value -1.
int UTF8ToWideChar(const char* bytes, wchar_t& value);

/// Writes the 1 to 6 bytes of one character, without a terminator, and returns their number.
int WideCharToUTF8(wchar_t value, char* out);

/// Decodes at most `count` characters (all of them when `count` is negative) and a terminator;
/// `out` holds one character more than that.  Returns the number of characters.
int UTF8ToWideString(const char* text, wchar_t* out, int count = -1);

inline int UTF8toWide16String(const char* text, wchar_t* out, int count = -1) {
  return UTF8ToWideString(text, out, count);
}

/// Encodes a whole text and a terminator; `out` holds 6 bytes for each character and one more.
/// Returns the number of bytes without the terminator.
int WideStringToUTF8(const wchar_t* text, char* out);

/// Encodes what fits into `size` bytes with a terminator; a negative size stands for no limit, and
/// a null `out` only counts.  Returns the bytes that the whole text takes with its terminator.
int Wide16toUTF8String(const wchar_t* text, char* out, int size);

/// What the buffers of AtoW and WtoA hold: characters for the one, bytes for the other.
constexpr std::size_t kLocaleTextSize = 1024;

/// Converts a multibyte text, cut where the buffer of kLocaleTextSize characters ends.  `out` is
/// always terminated.  Returns the number of characters, or -1 where the text holds bytes that
/// are no character of the locale; `out` then has what stands before them.
std::size_t AtoW(const char* text, wchar_t* out);

/// The way back, cut between characters where the buffer of kLocaleTextSize bytes ends.
std::size_t WtoA(const wchar_t* text, char* out);

// The same for buffers of any size, the terminator included.  AtoWex returns 1, and WtoAex the
// size; both return 0, and write nothing, without a text or without room.
int AtoWex(const char* text, wchar_t* out, int size);
int WtoAex(const wchar_t* text, char* out, int size);

/// Converts to the locale's form, whatever the name says: it is UTF-8 where the locale's is.  One
/// byte of `size` stays unused; a negative size is taken without its sign.  A null `out` only
/// counts the bytes.  Returns what WtoAex returns.
int WidetoUTF8String(const wchar_t* text, char* out, int size);

std::size_t QueryAtoWBufSize(const char* text);      // in bytes: four for each of the text's
std::size_t QueryWtoABufSize(const wchar_t* text);   // the number of characters

// A copy that the caller deletes, or null for a null or empty text.  The last two convert.
char* NewStr(const char* text);
wchar_t* NewStr(const wchar_t* text);
wchar_t* NewStrW(const char* text);
char* NewStrA(const wchar_t* text);

/// Writes into a buffer of `size` characters.  Returns their number, or -1 where they don't fit.
int e3sprintf(wchar_t* buffer, std::size_t size, const wchar_t* format, ...);

// Each returns `out`.  A null text counts as an empty one in the first and the last.  The others
// copy at most `count` - 1 characters and a terminator; without a text or room they return null.
wchar_t* strcpyW(wchar_t* out, const wchar_t* text);
wchar_t* strcpynW(wchar_t* out, const wchar_t* text, int count);
char* strcpynA(char* out, const char* text, int count);
wchar_t* strcatW(wchar_t* out, const wchar_t* text);

/// Removes the spaces and tabs at both ends, in place.  Returns `text`.
wchar_t* AllTrim(wchar_t* text);

/// Compares two texts by the values of their characters: -1, 0 or 1.
int e3wcscmp(const wchar_t* a, const wchar_t* b);

/// Compares two texts ignoring case: -1, 0 or 1.  The shorter of two texts that begin alike is
/// the smaller.
int my_wcscasecmp(const wchar_t* a, const wchar_t* b);
int my_wcsncasecmp(const wchar_t* a, const wchar_t* b, unsigned int n);   // at most n characters
