#pragma once

/// How far a product has been read: the lowest level that is still to come.
using EReadingMode = int;
constexpr EReadingMode kReadingUnknown = -2;
constexpr EReadingMode kReadingNotLoaded = -1;
constexpr EReadingMode kReadingFullyLoaded = 4;
constexpr EReadingMode kReadingFailed = 5;

/// When exact geometry may be let go.  The lower the number, the more is kept.
enum EKeepGeometryOption {
  kKeepGeometry = 0,
  kReleaseTessellatedGeometry = 2,  // and skip a geometry section that nothing needs
  kNoGeometryYet = 3                // of a product that was not read
};
