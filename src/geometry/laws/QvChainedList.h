#pragma once

#include <utility>

#include "foundation/QvPtr.h"

/// One cell of a list or a stack.
template <class T>
struct QvNextNode {
  T value;
  QvNextNode* next = nullptr;
};

template <class T>
class QvChainedListPosition;

/// A list that grows at its end, and is walked with a position:
///
///     QvPtr<QvgLaw> law;
///     for (QvChainedListPosition<QvPtr<QvgLaw>> at(list); at.GetNext(law);) ...
template <class T>
class QvChainedList {
 public:
  QvChainedList() = default;
  QvChainedList(const QvChainedList&) = delete;
  QvChainedList& operator=(const QvChainedList&) = delete;
  ~QvChainedList() { RemoveAll(); }

  void Add(const T& value) {
    QvNextNode<T>* added = new QvNextNode<T>{value};
    (m_head ? m_tail->next : m_head) = added;
    m_tail = added;
  }
  void RemoveAll() {
    m_tail = nullptr;
    while (m_head) delete std::exchange(m_head, m_head->next);  // in a loop: lists can be long
  }

  void Swap(QvChainedList& other) {
    std::swap(m_head, other.m_head);
    std::swap(m_tail, other.m_tail);
  }

  int NbData() const {
    int count = 0;
    for (const QvNextNode<T>* node = m_head; node; node = node->next) ++count;
    return count;
  }
  bool IsEmpty() const { return !m_head; }
  bool IsSingle() const { return m_head && !m_head->next; }
  QvNextNode<T>* First() const { return m_head; }
  QvNextNode<T>* Last() const { return m_tail; }

 private:
  friend class QvChainedListPosition<T>;

  QvNextNode<T>* m_head = nullptr;
  QvNextNode<T>* m_tail = nullptr;
};

/// Where a walk stands: on an element, or behind the last one.
template <class T>
class QvChainedListPosition {
 public:
  explicit QvChainedListPosition(const QvChainedList<T>& list)
      : m_list(const_cast<QvChainedList<T>*>(&list)), m_current(list.m_head) {}

  bool IsEnd() const { return !m_current; }
  /// The element; false, with `out` untouched, at the end.
  bool Get(T& out) const {
    if (m_current) out = m_current->value;
    return m_current;
  }
  /// The same, and steps on.
  bool GetNext(T& out) {
    if (!Get(out)) return false;
    m_current = m_current->next;
    return true;
  }
  /// Steps on, and tells whether there is another element.
  bool Next() {
    if (m_current) m_current = m_current->next;
    return m_current;
  }

  // Neither does anything at the end.
  void Replace(const T& value) {
    if (m_current) m_current->value = value;
  }
  /// Stands on the element before the removed one; on the new first one when the first was removed.
  void Remove() {
    if (!m_current) return;
    QvNextNode<T>* before = nullptr;
    if (m_current != m_list->m_head) {
      before = m_list->m_head;
      while (before && before->next != m_current) before = before->next;
      if (!before) return;
    }
    QvNextNode<T>* removed = m_current;
    (before ? before->next : m_list->m_head) = removed->next;
    if (removed == m_list->m_tail) m_list->m_tail = before;
    m_current = before ? before : m_list->m_head;
    delete removed;
  }

 private:
  QvChainedList<T>* m_list;
  QvNextNode<T>* m_current;
};

/// Last in, first out.
template <class T>
class QvStack {
 public:
  QvStack() = default;
  QvStack(const QvStack&) = delete;
  QvStack& operator=(const QvStack&) = delete;
  ~QvStack() {
    while (m_top) delete std::exchange(m_top, m_top->next);
  }

  bool IsEmpty() const { return !m_top; }
  QvNextNode<T>* Top() const { return m_top; }
  void Push(const T& value) { m_top = new QvNextNode<T>{value, m_top}; }
  /// False, with `out` untouched, when there is nothing.
  bool Pop(T& out) {
    if (!m_top) return false;
    out = m_top->value;
    delete std::exchange(m_top, m_top->next);
    return true;
  }

 private:
  QvNextNode<T>* m_top = nullptr;
};

/// The element of the list that equals the object; where there is none, the object is added.
template <class T>
QvPtr<T> AddUnique(QvChainedList<QvPtr<T>>& list, const QvPtr<T>& object) {
  for (const QvNextNode<QvPtr<T>>* node = list.First(); node; node = node->next)
    if (*node->value == *object) return node->value;
  list.Add(object);
  return object;
}
