#pragma once

#include "geometry/core/QvgDomain.h"

class QvPoolOfPoints;
class QvStripe;
class QvgSurface;

// A surface that is closed in one direction has a seam there: the lines at the minimum and at the
// maximum of the domain are one in space.  A loop that passes it gets two points there, one on each
// line.

/// A seam between two neighbouring points of a loop.
struct SeamCrossing {
  int axis = 0;              // 0: the seam at the bounds of u; 1: of v
  bool overMaximum = false;  // the loop leaves the domain there, and comes back at the minimum
  double t = 0.0;            // how far it is on the way, from 0 to 1
  QvgVector2d place;         // where the loop leaves the domain
  /// Where it comes back.
  QvgVector2d Return(const QvgDomain& domain) const {
    QvgVector2d uv = place;
    uv[axis] = overMaximum ? domain.Min()[axis] : domain.Max()[axis];
    return uv;
  }
};

/// Finds where the way from `from` to `to` passes the seam that `crossing` names by its axis and
/// its side.  `closed` tells the directions in which the surface is closed.  With a chord height
/// the place on a sphere is that of the way in space, where the one in the parameter plane is too
/// far from it.  -1 when the way does not meet the seam within the domain.
enum_QvStatus stFindPointOnSeam(const QvgSurface& surface, const QvgDomain& domain,
                                const bool closed[2], const QvgVector2d& from,
                                const QvgVector2d& to, const double* chordHeight,
                                SeamCrossing& crossing);

/// Where a point of an edge lies on a face that has the places of its neighbours: `t` tells how far
/// it is on the way from the one to the other, from 0 to 1.
QvgVector2d stPlaceBetween(const QvgSurface& surface, const QvgVector2d& from,
                           const QvgVector2d& to, double t, const QvgVector3d& point,
                           double tolerance);

/// Gives the stripe of another face the point that this one has added to their edge: `added`,
/// between `before` and `after`.  All three are indexes in the pool.  The stripe may have other
/// points at the same places, up to the tolerance.  `surface` is that of the other face.
void stInsertSeamPointInStripe(int added, int before, int after, const QvPoolOfPoints& pool,
                               double tolerance, const QvgSurface& surface, QvStripe& stripe);
