#pragma once

#include "brep/QvLoop.h"

/// A loop that the importer made.
class QvComputedLoop : public QvKind<QvComputedLoop, QvLoop, kTypeComputedLoop> {
 public:
  // See QvLoop.
  bool IsComputed() const override { return true; }
};

/// The boundary of a face that was stored without one: round the domain of its surface.
class QvOuterLoop : public QvKind<QvOuterLoop, QvComputedLoop, kTypeOuterLoop> {
 public:
  /// Adds such a loop to the face, as its outer one.  Sides that a closed surface joins share an
  /// edge, and sides that shrink to a point are left out.  The edges have no curves in space.
  /// 200 without a surface; after a failure the face is unchanged.
  static enum_QvStatus AddToFace(QvFace& face);

  // See QvLoop.
  bool IsVisible() const override { return false; }
};
