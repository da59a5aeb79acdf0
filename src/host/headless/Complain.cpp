/*
 * Writes one prefixed line to standard error and ends it itself, so that formats need no line end.
 */
#include "host/headless/Complain.h"

#include <cstdarg>
#include <cstdio>

namespace headless {

void Complain(const char* format, ...) {
  std::fputs("headless: ", stderr);
  va_list arguments;
  va_start(arguments, format);
  std::vfprintf(stderr, format, arguments);
  va_end(arguments);
  std::fputc('\n', stderr);
}

}  // namespace headless
