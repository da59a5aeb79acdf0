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

/// Encodes a whole text and a terminator; `out` holds 6 bytes for each character and one more.
/// Returns the number of bytes without the terminator.
int WideStringToUTF8(const wchar_t* text, char* out);

/// What the buffers of AtoW and WtoA hold: characters for the one, bytes for the other.
constexpr std::size_t kLocaleTextSize = 1024;

/// Converts a multibyte text, cut where the buffer of kLocaleTextSize characters ends.  `out` is
/// always terminated.  Returns the number of characters, or -1 where the text holds bytes that
/// are no character of the locale; `out` then has what stands before them.
std::size_t AtoW(const char* text, wchar_t* out);

/// The way back, cut between characters where the buffer of kLocaleTextSize bytes ends.
std::size_t WtoA(const wchar_t* text, char* out);

/// Compares two texts ignoring case: -1, 0 or 1.  The shorter of two texts that begin alike is
/// the smaller.
int my_wcscasecmp(const wchar_t* a, const wchar_t* b);
