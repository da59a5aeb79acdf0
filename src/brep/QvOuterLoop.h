#pragma once

#include "brep/QvLoop.h"

class QvgDomain;

/// A loop that the importer made.
class QvComputedLoop : public QvKind<QvComputedLoop, QvLoop, kTypeComputedLoop> {
 public:
  // See QvLoop.
  bool IsComputed() const override { return true; }
};

/// The boundary of a face that was stored without one: round its domain.
class QvOuterLoop : public QvKind<QvOuterLoop, QvComputedLoop, kTypeOuterLoop> {
 public:
  /// Adds such a loop to the face, as its outer one.  200 without a surface; after a failure the
  /// face is unchanged.
  static enum_QvStatus AddToFace(QvFace& face);
  /// Fills an empty loop with the sides of `domain`, which the surface has.  Where a direction, u
  /// or v, is joined at its two bounds, the sides there share an edge.  Sides that keep within
  /// `tolerance` of a point are left out.  The edges have no curves in space.
  static enum_QvStatus AddSidesOfDomain(const QvgSurface& surface, const QvgDomain& domain,
                                        const bool isJoined[2], double tolerance, QvLoop& loop);

  // See QvLoop.
  bool IsVisible() const override { return false; }
};
