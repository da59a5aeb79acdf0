/// Reports a fault of the program itself to the person at the screen and returns once the report
/// is closed.  Without a display, or without GTK+ 2, the text goes to standard error.
///
///     e3Error("Invalid index[%d] in access to collection", index);
#pragma once

/// The text is cut at 255 bytes.  Reports made while one is open are dropped.
void e3Error(const char* format, ...) __attribute__((format(printf, 1, 2)));
