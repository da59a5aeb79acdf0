#pragma once

#include "foundation/QvStatus.h"
#include "geometry/core/QvgDomain.h"
#include "tessellation/data/QvTessellatedPoint.h"

class QvgCurve;
class QvgSurface;

/// A surface with its seams: the bounds of its domain, in the directions in which it is closed.
/// Their values are those that stripes keep, in single precision.
struct SurfaceSeams {
  SurfaceSeams(const QvgSurface& surface, bool closedU, bool closedV);

  const QvgSurface& surface;
  bool isClosed[2];
  QvgDomain domain;
};

/// The points of one coedge, in the direction of the loop, on their way into a stripe.
///
/// Points that came from a curve in space have no place on the face yet.  They get one by one
/// projection after another, each guided by the last, so that they make a line that does not jump.
/// A point on a seam has a place at both ends of the domain, and takes the one on the side from
/// which the line arrives.
struct STmpStripe {
  /// Finds the places from the first point to the last.  `start` is where the coedge before it
  /// ended, or null.  `seamTolerance` is a length in space.
  enum_QvStatus Calculate2d(const QvgVector2d* start, const SurfaceSeams& seams,
                            double projectionTolerance, double seamTolerance);
  /// The same from the middle point outwards, with nothing to go by.  -1 when the middle point has
  /// several places, or lies on a seam.
  enum_QvStatus Calculate2dSecure(const SurfaceSeams& seams, double projectionTolerance,
                                  double seamTolerance);

  QvTStructArray<QvTessellatedPoint> points;
  QvPtr<QvgCurve> curve;         // of the edge, when it has one in space
  bool addToEdgeMap = false;     // they are new, and the neighbours need them
  bool reversed = false;         // they run against the edge
  bool ownTessellation = true;   // this face is the first that cuts the edge, and draws it
};
