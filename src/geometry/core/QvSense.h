#pragma once

/// Which way one thing runs along another: a coedge along its edge, a loop round its face, a
/// face's surface in its shell.  Files store these very numbers.
enum class QvSense : signed char {
  kOpposite = 0,
  kSame = 1,
  kUnknown = 2,
};

/// Any other number is an unknown sense.
constexpr QvSense QvSenseFromFile(int stored) {
  return stored == 0 || stored == 1 ? static_cast<QvSense>(stored) : QvSense::kUnknown;
}

/// An unknown sense stays unknown.
constexpr QvSense Opposite(QvSense sense) {
  return sense == QvSense::kUnknown ? sense
         : sense == QvSense::kSame  ? QvSense::kOpposite
                                    : QvSense::kSame;
}
