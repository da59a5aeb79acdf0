#pragma once

#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgSurface.h"
#include "tessellation/data/QvStripe.h"

/// An edge of a refined mesh: its points, from its start to its end, and their places on the faces
/// beside it.
///
///     const QvEdgeTess* const rim = mesh.GetEdgeTess(edge);
///     for (const int index : rim->pointIndices) ... pool->Point3d(index) ...
///
/// The first face lies to the left of the edge, seen from where faces are seen, and the second to
/// its right.  On a seam both are one, and that of a whole ring may begin at another of its points.
struct QvEdgeTess {
  /// Takes the places on one side from a face's finished outline, and the first time the points,
  /// too.  `isAlong` tells that the stripe runs along the edge.
  void Take(const QvStripe& stripe, bool isAlong, bool isFirst, const QvgSurface* surface);

  QvTArray<int> pointIndices;  // in the pool of the mesh; none before that is done
  /// One for each point; none on a side that has no mesh.
  QvTStructArray<QvgVector2d> uvFirst, uvSecond;
  QvPtr<const QvgSurface> surfaceFirst, surfaceSecond;
  QvPtr<QvgCurve> curve;  // on which further points are found
};
