#pragma once

#include <type_traits>

#include "geometry/core/QvgGuarded.h"
#include "geometry/shape/QvgGeometry.h"

class QvgCurve;
class QvgSurface;

/// What each kind of curve or surface shares: it states its type code, and gets its Copy.  The
/// class needs a copy constructor, which the compiler's own mostly is.
///
///     class QvgLine : public QvgShapeKind<QvgLine, QvgCurve, kTypeGeomLine> {
///      public:
///       using QvgShapeKind::QvgShapeKind;   // the constructors of QvgCurve
template <class Self, class Base, unsigned int type>
class QvgShapeKind : public QvKind<Self, Base, type> {
 public:
  using QvKind<Self, Base, type>::QvKind;
  /// QvgCurve or QvgSurface.
  using Shape = std::conditional_t<std::is_base_of_v<QvgCurve, Base>, QvgCurve, QvgSurface>;

  // See QvgCurve and QvgSurface.
  enum_QvStatus Copy(Shape*& out) const override {
    return QvgGuarded([&] { out = new Self(static_cast<const Self&>(*this)); });
  }
};
