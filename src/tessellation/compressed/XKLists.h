#pragma once

#include <algorithm>
#include <vector>

/// Many short lists that grow side by side, in one piece of memory.
///
///     XKLists<int> lists;
///     XKLists<int>::List mine;
///     lists.Add(mine, 5);
///     const int five = lists.At(mine, 0);
template <class T>
class XKLists {
 public:
  struct List {
    unsigned int first = 0;
    unsigned int size = 0;
  };

  void Add(List& list, const T& value) {
    // A list has room for a power of two.  A full one moves to the end, into twice the room.
    if ((list.size & (list.size - 1)) == 0) {
      const unsigned int first = static_cast<unsigned int>(m_values.size());
      m_values.resize(first + std::max(2 * list.size, 1u));
      std::copy_n(m_values.begin() + list.first, list.size, m_values.begin() + first);
      list.first = first;
    }
    m_values[list.first + list.size++] = value;
  }
  const T& At(const List& list, unsigned int i) const { return m_values[list.first + i]; }

 private:
  std::vector<T> m_values;
};
