#pragma once

#include <cstdarg>
#include <cstddef>
#include <string>

/// Every format of this system goes through here.  In them "%s" and "%c" take wide texts and
/// characters, and "I64" marks a 64-bit number; the C library says "%ls", "%lc" and "ll".

/// The same format in the C library's words.
std::wstring QvPlatformFormat(const wchar_t* format);

/// The formatted text, as long as it gets.
std::wstring QvFormatText(const wchar_t* format, va_list arguments);

/// Formats into a buffer of `size` characters, at least one.  Gives the length of the text, or -1
/// when it did not fit and was cut.
int QvFormatInto(wchar_t* buffer, std::size_t size, const wchar_t* format, va_list arguments);

/// Whether two formats take the same arguments.  One that comes from outside is only safe to use
/// in place of a built-in one when they do.
bool QvSameArguments(const wchar_t* format, const wchar_t* other);
