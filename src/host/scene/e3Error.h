/// Reports a fault of the program itself to the person at the screen and returns once the report
/// is closed.  Without a display, or without GTK+ 2, the text goes to standard error.
///
///     e3Error("Invalid index[%d] in access to collection", index);
#pragma once

/// The text is cut at 255 bytes.  Reports made while one is open are dropped.
void e3Error(const char* format, ...) __attribute__((format(printf, 1, 2)));
void e3Error(const wchar_t* format, ...);

/// Reports an assertion that failed; `comment` may be null.
void e3ASSERT(const char* file, int line, const char* comment);

// Show a text as it is.  Both return 0.
int _e3Error(const char* text);
int _e3Error(const wchar_t* text);
