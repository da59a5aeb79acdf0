#pragma once

#include "geometry/core/QvgCopiedKind.h"
#include "geometry/shape/QvgGeometry.h"

/// A kind of curve or surface: it states its type code, and gets its Copy.
///
///     class QvgLine : public QvgShapeKind<QvgLine, QvgCurve, kTypeGeomLine> {
///      public:
///       using QvgShapeKind::QvgShapeKind;   // the constructors of QvgCurve
template <class Self, class Base, unsigned int type>
class QvgShapeKind : public QvgCopiedKind<Self, Base, type> {
 public:
  using QvgCopiedKind<Self, Base, type>::QvgCopiedKind;
  /// QvgCurve or QvgSurface.
  using Shape = typename QvgCopiedKind<Self, Base, type>::CopyRoot;
};
