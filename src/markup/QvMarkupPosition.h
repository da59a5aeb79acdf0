#pragma once

#include <optional>

#include "foundation/QvPtr.h"
#include "foundation/QvStatus.h"
#include "foundation/QvgVector.h"
#include "geometry/core/QvMemoryManageableObject.h"

class QvDeserialization;
class QvMarkup;
class QvMarkupLinkedItem;
class QvgSurface;

/// A point of the box that a markup's text fills, from the top left to the bottom right.
enum EAnchorPointType : int {
  kAnchorNone = -1,
  kAnchorTopLeft = 0,
  kAnchorTopCenter = 1,
  kAnchorTopRight = 2,
  kAnchorMiddleLeft = 10,
  kAnchorCenter = 11,
  kAnchorMiddleRight = 12,
  kAnchorBottomLeft = 20,
  kAnchorBottomCenter = 21,
  kAnchorBottomRight = 22,
};

/// Where a markup is attached, or where the line of a leader runs.  Files hold no positions: their
/// drawings are in place.
class QvMarkupPosition
    : public QvKind<QvMarkupPosition, QvMemoryManageableObject, kTypeMarkupPosition> {
 public:
  /// A new, free copy of the same kind.
  virtual QvMarkupPosition* Clone() const = 0;

  /// -1, with `point` untouched, when the position does not know its point in space.  So here.
  virtual enum_QvStatus Position3d(QvgVector3d& point) const;
  /// The plane on which the position lies; null for none.
  virtual const QvgSurface* Plane() const { return nullptr; }
  /// The same point in the parameters of that plane; null for none.
  virtual const QvgVector2d* Position2d() const { return nullptr; }
  /// How far the point lies above that plane.
  virtual double OffSet() const { return 0.0; }

  /// Positions have no record of their own: reads nothing, and answers 1.
  virtual int Deserialize(QvDeserialization*) { return 1; }
};

/// A position that is a point in a plane, which it does not know.
class QvMarkupPosition2d
    : public QvKind<QvMarkupPosition2d, QvMarkupPosition, kTypeMarkupPosition2d> {
 public:
  QvgVector2d& Position() { return m_position; }
  const QvgVector2d& Position() const { return m_position; }

  // See QvMarkupPosition.
  QvMarkupPosition* Clone() const override { return new QvMarkupPosition2d(*this); }
  const QvgVector2d* Position2d() const override { return &m_position; }

 private:
  QvgVector2d m_position;
};

/// A position that is a point in space.
class QvMarkupPosition3d
    : public QvKind<QvMarkupPosition3d, QvMarkupPosition, kTypeMarkupPosition3d> {
 public:
  QvgVector3d& Position() { return m_position; }
  const QvgVector3d& Position() const { return m_position; }

  // See QvMarkupPosition.
  QvMarkupPosition* Clone() const override { return new QvMarkupPosition3d(*this); }
  enum_QvStatus Position3d(QvgVector3d& point) const override;

 private:
  QvgVector3d m_position;
};

/// A position that is where another markup is attached.
class QvMarkupPositionReference
    : public QvKind<QvMarkupPositionReference, QvMarkupPosition, kTypeMarkupPositionReference> {
 public:
  /// The link to the other markup; copies share it.
  QvPtr<QvMarkupLinkedItem>& Reference() { return m_reference; }
  const QvPtr<QvMarkupLinkedItem>& Reference() const { return m_reference; }
  /// The other markup; null when there is no link, or one to something else.
  QvMarkup* MarkupReferenced() const;
  /// Whether there is one, with a drawing.
  bool IsInitialised() const;

  // What the position was made for.  Neither moves it.
  EAnchorPointType AttachType() const { return m_attachType; }
  void SetAttachType(EAnchorPointType type) { m_attachType = type; }
  void SetOffsetToReference(const QvgVector2d& offset) { m_offsetToReference = offset; }

  // See QvMarkupPosition.  All of them fail when the markups refer to each other in a ring.
  QvMarkupPosition* Clone() const override { return new QvMarkupPositionReference(*this); }
  /// On a plane, the other markup must have a drawing with a text in place.
  enum_QvStatus Position3d(QvgVector3d& point) const override;
  const QvgSurface* Plane() const override;
  /// Found once: from then on the position keeps its place in the plane, whatever becomes of the
  /// other markup's.
  const QvgVector2d* Position2d() const override;
  double OffSet() const override;

 private:
  const QvMarkupPosition* AttachReferenced() const;
  const QvMarkupPosition* Origin() const;

  QvPtr<QvMarkupLinkedItem> m_reference;
  EAnchorPointType m_attachType = kAnchorNone;
  QvgVector2d m_offsetToReference;
  mutable std::optional<QvgVector2d> m_position2d;
};
