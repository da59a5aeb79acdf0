#pragma once

#include "foundation/QvStatus.h"

/// Runs a step that may throw, as calls into OpenCASCADE and allocations do, and turns an
/// exception into the status 301, reported for the caller's line.
///
///     return QvgGuarded([&] { out = new QvgTransform(*this); });
template <class Step>
enum_QvStatus QvgGuarded(Step step, const char* file = __builtin_FILE(),
                         unsigned int line = __builtin_LINE()) {
  try {
    step();
    return kStatusOk;
  } catch (...) {
    return QvReported(kStatusException, file, line);
  }
}
