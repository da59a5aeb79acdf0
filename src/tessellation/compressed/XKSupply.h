#pragma once

#include "foundation/QvArrays.h"

/// A list of the file that is used up from front to back.
///
///     int face = 0;
///     if (!m_faces.Take(face)) return kStatusSevere;
template <class T>
struct XKSupply {
  QvTArray<T> values;
  unsigned int next = 0;

  bool IsUsedUp() const { return next >= values.GetSize(); }
  /// False when nothing is left; the output is then unchanged.
  bool Take(T& value) {
    if (IsUsedUp()) return false;
    value = values.begin()[next++];
    return true;
  }
};
