#pragma once

#include <type_traits>

#include "foundation/QvgCountedObject.h"
#include "geometry/core/QvgGuarded.h"

/// A kind whose copies are made through its base: it states its type code as with QvKind, and gets
/// the base's `virtual enum_QvStatus Copy(Base*& out) const`, which answers 301 when it cannot be
/// copied.  The class needs a copy constructor, which the compiler's own mostly is.
///
///     class QvgMathPolynom1d
///         : public QvgCopiedKind<QvgMathPolynom1d, QvgMathFunction1d, kTypeMathPolynom1d> {
template <class Self, class Base, unsigned int type>
class QvgCopiedKind : public QvKind<Self, Base, type> {
 private:
  template <class Class, class Root>
  static Root* RootOf(enum_QvStatus (Class::*)(Root*&) const);

 public:
  using QvKind<Self, Base, type>::QvKind;
  /// The class that declares the operation: QvgCurve for every curve.
  using CopyRoot = std::remove_pointer_t<decltype(RootOf(&Base::Copy))>;

  enum_QvStatus Copy(CopyRoot*& out) const override {
    return QvgGuarded([&] { out = new Self(static_cast<const Self&>(*this)); });
  }
};
