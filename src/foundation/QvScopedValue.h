#pragma once

#include <type_traits>
#include <utility>

/// Sets a value for the length of a scope, and puts the old one back whatever is thrown.
///
/// This is how state is held that all of a process shares: one struct, whose initial values are
/// those that hold outside of any scope, and which nobody changes but through this class.
///
///     const QvScopedValue precise(theTessState.precision3d, 1e-6);   // not an unnamed one
template <class T>
class [[nodiscard]] QvScopedValue {
 public:
  QvScopedValue(T& place, std::common_type_t<T> value)
      : m_place(place), m_saved(std::exchange(place, std::move(value))) {}
  ~QvScopedValue() { m_place = std::move(m_saved); }
  QvScopedValue(const QvScopedValue&) = delete;
  QvScopedValue& operator=(const QvScopedValue&) = delete;

 private:
  T& m_place;
  T m_saved;
};
