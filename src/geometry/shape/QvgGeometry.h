#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
#include "foundation/QvStatus.h"
#include "foundation/QvTypeCodes.h"
#include "geometry/core/QvgObjectWithAdditionalData.h"

class QvMapPtrToPtr;
class QvgAxis2Placement;
class QvgVector3d;

/// How a curve or surface goes on beyond its ends, as files store it.  Values without a name here
/// are stored too, and extend nothing.
enum EQvgExtendType : unsigned char {
  kExtendNone = 0,
  // A B-spline goes on as the polynomial of its last span.
  kExtendCurved = 2,
  kExtendCurvedToo = 12,
  // A B-spline goes on straight.
  kExtendStraight = 4,
  kExtendStraightToo = 6,
};

/// What curves (QvgCurve) and surfaces (QvgSurface) have in common.
class QvgGeometry : public QvKind<QvgGeometry, QvgObjectWithAdditionalData, kTypeGeometry> {
 public:
  /// Whether the geometry has ends; every kind has.  A line without ends lies over
  /// [-12345, 12345].
  virtual bool IsBounded() const { return true; }
  /// Moves the geometry: first the factors along the axes of space, if given, then the placement.
  /// Answers -1 for what cannot be moved.
  virtual enum_QvStatus Transform(const QvgAxis2Placement& placement, const QvgVector3d* scale);
  /// Whether the geometry may be extended beyond its ends.
  virtual bool CanBeExtended() const { return GetExtendType() != kExtendNone; }
  /// Appends the curves and surfaces from which this one is made; most kinds have none.
  virtual enum_QvStatus GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const;

  EQvgExtendType GetExtendType() const { return EQvgExtendType(m_flags & ~kOnExtension); }
  /// Only the first type stays: another one later answers 20.  Clears "can be evaluated on
  /// extension", so set the type before that.
  enum_QvStatus SetExtendType(EQvgExtendType type);
  bool CanBeEvaluatedOnExtended() const { return m_flags & kOnExtension; }
  /// Answers -1 without an extend type.
  enum_QvStatus SetCanBeEvaluatedOnExtended(bool can);

  /// Counts how often the geometry and all of its parts are used: each value of the map is a
  /// number, and grows by 1 for each way that leads to its key.
  enum_QvStatus AddGeometryInNbRefMap(QvMapPtrToPtr& uses) const;

 private:
  static constexpr unsigned char kOnExtension = 1;  // the other bits hold the extend type

  unsigned char m_flags = 0;
};

/// Before a curve or surface that others may hold is changed: gives `pointer` a copy of its own
/// when it shares the object, and answers the object for writing.  Null when there is none, or no
/// copy can be made.
///
///     if (QvgCurve* curve = MakeQvCstPtrMutable(m_curve)) curve->Reverse();
template <class Shape>
Shape* MakeQvCstPtrMutable(QvPtr<const Shape>& pointer) {
  if (pointer && pointer->IsShared()) {
    Shape* copy = nullptr;
    if (QvFailed(QvReported(pointer->Copy(copy)))) return nullptr;
    pointer = copy;
  }
  return const_cast<Shape*>(pointer.Value());
}
