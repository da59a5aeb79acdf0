#pragma once

#include <cstddef>
#include <type_traits>
#include <utility>

#include "foundation/QvStrongAssertFailed.h"
#include "foundation/QvgCountedObject.h"

/// A counted pointer that does not know the class of its object.  QvPtr adds the class.
class QvPtrQvgCountedObject {
 public:
  QvPtrQvgCountedObject() = default;
  explicit QvPtrQvgCountedObject(QvgCountedObject* object) : m_object(object) { Inc(); }
  QvPtrQvgCountedObject(const QvPtrQvgCountedObject& other) : m_object(other.m_object) { Inc(); }
  QvPtrQvgCountedObject(QvPtrQvgCountedObject&& other) noexcept
      : m_object(std::exchange(other.m_object, nullptr)) {}
  ~QvPtrQvgCountedObject() { Dec(); }

  // The old object goes last: it may hold the very pointer that is assigned.
  QvPtrQvgCountedObject& operator=(QvPtrQvgCountedObject other) noexcept {
    std::swap(m_object, other.m_object);
    return *this;
  }

  /// Gives up the object without deleting it: free again, with count 0.  Only for the object's
  /// sole holder.
  QvgCountedObject* Release() {
    if (m_object) m_object->m_count = 0;
    return std::exchange(m_object, nullptr);
  }

 protected:
  QvgCountedObject* m_object = nullptr;

 private:
  void Inc() {
    if (m_object) m_object->AddHolder();
  }
  void Dec() {
    if (m_object && m_object->RemoveHolder()) delete std::exchange(m_object, nullptr);
  }
};

/// Shares an object derived from QvgCountedObject; the last pointer to let go deletes it.
///
///     QvPtr<QvStyle> style = new QvStyle;
///     if (style) style->SetWidth(0.5);
///
/// T may be merely declared where a pointer is a member, is copied, assigned from another one,
/// emptied, tested or destroyed.  Reaching the object needs the whole class.
template <class T>
class QvPtr : public QvPtrQvgCountedObject {
 public:
  QvPtr() = default;
  QvPtr(std::nullptr_t) {}
  QvPtr(T* object)
      : QvPtrQvgCountedObject(
            const_cast<QvgCountedObject*>(static_cast<const QvgCountedObject*>(object))) {}
  template <class U, class = std::enable_if_t<std::is_convertible_v<U*, T*>>>
  QvPtr(const QvPtr<U>& other) : QvPtr(other.Value()) {}

  /// The object, or null.
  T* Value() const { return static_cast<T*>(m_object); }
  operator T*() const { return Value(); }
  explicit operator bool() const { return m_object != nullptr; }

  /// The object; a strong assertion when there is none.
  T* operator->() const {
    if (!m_object) CallStrongAssertFailed();
    return Value();
  }
  T& operator*() const { return *operator->(); }

  // See QvPtrQvgCountedObject.
  T* Release() { return static_cast<T*>(QvPtrQvgCountedObject::Release()); }
};

/// The same for an object that its holders only read.
template <class T>
using QvCstPtr = QvPtr<const T>;

/// Takes over an object that an operation hands out through a `T*&`: the pointer holds it once the
/// call is over, also where a failure leaves the function at once.
///
///     QvPtr<QvgCurve> iso;
///     QV_RETURN_IF_FAILED(surface.CreateIso(value, tol, /*isU=*/true, QvOut(iso)));
///
/// The operation finds null in its output.  Where it sets nothing, the pointer ends up empty.
template <class Pointer, class T>
class QvTakenOver {
 public:
  explicit QvTakenOver(Pointer& holder) : m_holder(holder) {}
  ~QvTakenOver() { m_holder = m_object; }
  QvTakenOver(const QvTakenOver&) = delete;
  QvTakenOver& operator=(const QvTakenOver&) = delete;

  operator T*&() && { return m_object; }

 private:
  Pointer& m_holder;
  T* m_object = nullptr;
};

template <class T>
QvTakenOver<QvPtr<T>, T> QvOut(QvPtr<T>& pointer) {
  return QvTakenOver<QvPtr<T>, T>(pointer);
}

/// Keeps an object alive for the length of a scope, and never deletes it.  With it a function
/// that was handed a plain pointer, perhaps to an object that nobody counts, can pass the object
/// through temporary counted pointers.
class QvPtrProtect {
 public:
  explicit QvPtrProtect(const QvgCountedObject* object) : m_object(object) { object->AddHolder(); }
  ~QvPtrProtect() { m_object->RemoveHolder(); }
  QvPtrProtect(const QvPtrProtect&) = delete;
  QvPtrProtect& operator=(const QvPtrProtect&) = delete;

 private:
  const QvgCountedObject* m_object;
};

template <class T, class = void>
struct QvHasCloneOperation : std::false_type {};
template <class T>
struct QvHasCloneOperation<T, std::void_t<decltype(std::declval<const T&>().Clone())>>
    : std::true_type {};

/// A new, free copy of `source`.  A class with subclasses has a virtual Clone(), and the copy is
/// then of the same subclass.
template <class T>
T* Clone(const T& source) {
  if constexpr (QvHasCloneOperation<T>::value) {
    return static_cast<T*>(source.Clone());
  } else {
    return new T(source);
  }
}

/// Owns an object alone: copying the pointer copies the object.  Given an object that somebody
/// else already holds, it keeps a copy of it.
///
/// A class with such a member needs the whole T where its constructors, destructor and
/// assignments are defined: with a merely declared T, define them in the source file.
template <class T>
class QvPtrHas {
 public:
  QvPtrHas() = default;
  QvPtrHas(T* object) { Take(object); }
  QvPtrHas(const QvPtrHas& other) { Take(other.m_object); }
  QvPtrHas(QvPtrHas&& other) noexcept : m_object(std::exchange(other.m_object, nullptr)) {}
  ~QvPtrHas() { Delete(m_object); }

  QvPtrHas& operator=(T* object) {
    if (object != m_object) {
      QvPtrHas taken(object);
      std::swap(m_object, taken.m_object);
    }
    return *this;
  }
  QvPtrHas& operator=(const QvPtrHas& other) { return *this = other.m_object; }
  QvPtrHas& operator=(QvPtrHas&& other) noexcept {
    if (&other != this) Delete(std::exchange(m_object, std::exchange(other.m_object, nullptr)));
    return *this;
  }

  /// The object, or null.
  T* Value() const { return m_object; }
  operator T*() const { return m_object; }

  /// The object; a strong assertion when there is none.
  T* operator->() const {
    if (!m_object) CallStrongAssertFailed();
    return m_object;
  }
  T& operator*() const { return *operator->(); }

 private:
  void Take(T* object) {
    if (!object) return;
    m_object = object->IsOwned() ? Clone(*object) : object;
    if (m_object) m_object->m_count = -1;
  }
  static void Delete(T* object) {
    if (!object) return;
    object->m_count = 0;
    delete object;
  }

  T* m_object = nullptr;
};
