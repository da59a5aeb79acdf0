#pragma once

#include <cmath>
#include <cstddef>
#include <functional>
#include <type_traits>

/// For `Entry::DataHash()` of the session's tables: the same for equal values, -0.0 and 0.0
/// included.  What holds a value that is no number equals only itself, so the hash is then the
/// object's own: else all such entries would be compared with each other.
///
///     return QvDataHash(this, m_width, m_pattern, m_color);
template <class... Values>
std::size_t QvDataHash(const void* object, const Values&... values) {
  std::size_t hash = 0;
  const auto add = [&](const auto& value) {
    const std::size_t own = value == value ? std::hash<std::decay_t<decltype(value)>>()(value)
                                           : std::hash<const void*>()(object);
    hash ^= own + 0x9e3779b97f4a7c15 + (hash << 6) + (hash >> 2);
  };
  (add(values), ...);
  return hash;
}

/// The same for a list of numbers.
template <class List>
std::size_t QvListHash(const void* object, const List& list) {
  std::size_t hash = 0;
  for (const auto& value : list) hash = QvDataHash(object, hash, value);
  return hash;
}

/// What stands in the hash for a number that equals others within a tolerance: the cell, a thousand
/// times as wide, in which it lies.  Equal numbers nearly always share one; else an entry is stored
/// twice, which nobody sees.  No cell begins at a round number.
inline double QvHashCell(double value, double tolerance) {
  return std::floor(value / (1000 * tolerance) + 0.37);
}
