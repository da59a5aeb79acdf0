/// Tells about a call that the host refuses: on standard error, so that the scene on standard
/// output stays whole.
#pragma once

namespace headless {

void Complain(const char* format, ...) __attribute__((format(printf, 1, 2)));

}  // namespace headless
