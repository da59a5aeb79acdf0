#pragma once

#include <type_traits>

#include "foundation/QvgMemoryObject.h"

/// An object that pointers share.  It counts its own holders:
///    0  free: whoever made it deletes it, or hands it to a pointer;
///    n  held by n QvPtr (foundation/QvPtr.h); the last one to let go deletes it;
///   -1  owned by exactly one QvPtrHas, whatever else points to it.
/// A copy is a new, free object.  One thread only.
class QvgCountedObject : public QvgMemoryObject {
 public:
  QvgCountedObject() = default;
  QvgCountedObject(const QvgCountedObject&) : QvgMemoryObject() {}
  QvgCountedObject& operator=(const QvgCountedObject&) { return *this; }
  virtual ~QvgCountedObject() = default;

  bool IsOwned() const { return m_count != 0; }
  bool IsShared() const { return m_count > 1; }
  int CountRef() const { return m_count; }

 private:
  friend class QvPtrQvgCountedObject;
  friend class QvPtrProtect;
  template <class T>
  friend class QvPtrHas;

  // An owned object keeps its -1: a second owner that came and went would otherwise bring the
  // count to 0 and delete what the first one still holds.
  void AddHolder() const {
    if (m_count >= 0) ++m_count;
  }
  // True when the last holder has gone.
  bool RemoveHolder() const { return m_count > 0 && --m_count == 0; }

  mutable int m_count = 0;
};

/// A counted object that knows its kind at run time.  Classes don't write these operations:
/// they state their codes once, with QvKind.
class QvgCountedObjectWithType : public QvgCountedObject {
 public:
  /// The code of the object's class (foundation/QvTypeCodes.h).
  virtual unsigned int GetType() const = 0;
  /// Whether `type` is the code of the object's class or of one of its bases.
  virtual bool IsKindOf(unsigned int type) const = 0;
  /// The code under which files store the object; 0 for what is never stored by itself.
  virtual unsigned int GetSerializationType2() const { return 0; }
};

/// States the type code of a class, and the code under which files store it:
///
///     class QvPlanarThing : public QvKind<QvPlanarThing, QvThing, kTypePlanarThing, 77> {
///      public:
///       explicit QvPlanarThing(int size) : QvKind(size) {}   // reaches QvThing(int)
///
/// Without a fourth argument the stored code is that of the base.  A class without a code of its
/// own derives from its base directly.
constexpr int kStoredAsBase = -1;

template <class Self, class Base, unsigned int type, int storedType = kStoredAsBase>
class QvKind : public Base {
 public:
  using Base::Base;
  using KindClass = Self;
  static constexpr unsigned int kKind = type;

  unsigned int GetType() const override { return type; }
  bool IsKindOf(unsigned int other) const override {
    return other == type || Base::IsKindOf(other);
  }
  unsigned int GetSerializationType2() const override {
    if constexpr (storedType == kStoredAsBase) {
      return Base::GetSerializationType2();
    } else {
      return storedType;
    }
  }
};

/// The same for a class that ends the chain: it answers to its own code alone.
template <class Self, class Base, unsigned int type>
class QvKindRoot : public Base {
 public:
  using Base::Base;
  using KindClass = Self;
  static constexpr unsigned int kKind = type;

  unsigned int GetType() const override { return type; }
  bool IsKindOf(unsigned int other) const override { return other == type; }
};

/// `object` when it is of that kind, else null.  `object` may be null.
inline const QvgCountedObjectWithType* Qv_Cast_Ptr_Function(const QvgCountedObjectWithType* object,
                                                            unsigned int type) {
  return object && object->IsKindOf(type) ? object : nullptr;
}

/// The checked cast to a class that states its kind; null when `object` is none.
///
///     if (const QvPlane* plane = QvCast<QvPlane>(surface)) ...
template <class T>
const T* QvCast(const QvgCountedObjectWithType* object) {
  static_assert(std::is_same_v<typename T::KindClass, T>,
                "this class has no type code of its own, so that nothing tells it from its base");
  return static_cast<const T*>(Qv_Cast_Ptr_Function(object, T::kKind));
}
template <class T>
T* QvCast(QvgCountedObjectWithType* object) {
  return const_cast<T*>(QvCast<T>(static_cast<const QvgCountedObjectWithType*>(object)));
}
