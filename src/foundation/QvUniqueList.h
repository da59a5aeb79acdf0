#pragma once

#include <unordered_set>

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"

/// Shared objects in the order in which they were added, each once.  Adding costs the same
/// however long the list is.
///
///     QvUniqueList<QvMarkup> markups;
///     set->GetMarkups(markups);
///     for (const QvPtr<QvMarkup>& markup : markups) ...
template <class T>
class QvUniqueList {
 public:
  /// Whether the object was new.
  bool Add(const QvPtr<T>& object) {
    if (!m_known.insert(object.Value()).second) return false;
    m_objects.Add(object);
    return true;
  }

  bool Has(const T& object) const { return m_known.count(&object) > 0; }
  unsigned int GetSize() const { return m_objects.GetSize(); }
  const QvPtr<T>& operator[](int i) const { return m_objects[i]; }
  const QvPtr<T>* begin() const { return m_objects.begin(); }
  const QvPtr<T>* end() const { return m_objects.end(); }

 private:
  QvSArray<QvPtr<T>> m_objects;
  std::unordered_set<const T*> m_known;
};
