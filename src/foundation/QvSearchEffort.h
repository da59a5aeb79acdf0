#pragma once

/// What the present import may still spend on the nearest points of splines, in steps of some 100
/// nanoseconds.  Edges that are nowhere near their surface make each search thousands of times as long.
/// Once it is used up, searches find nothing, and the faces that need them fail.  Without an import there is
/// no end.
struct QvSearchEffort {
  unsigned long long left = ~0ULL;

  /// False when nothing is left.
  bool Spend(unsigned long long steps) {
    left = left > steps ? left - steps : 0;
    return left > 0;
  }
};
inline QvSearchEffort theSearchEffort;
