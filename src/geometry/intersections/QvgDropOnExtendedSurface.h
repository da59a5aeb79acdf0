#pragma once

#include "foundation/QvgVector.h"

class QvgSurface;

/// The place (u, v) of a point on a surface, also beyond the surface's edge.  Made for points that
/// come from elsewhere, so that some may lie off the surface.  See also QvgDropPointOnSurface.
///
///     QvgVector2d uv, other;
///     bool found = false;
///     QV_RETURN_IF_FAILED(QvgDropOnExtendedSurface(surface, point, nullptr, uv, other, found,
///                                                  /*requireOnSurface=*/true,
///                                                  /*tryExtensions=*/true));
///     if (found) ...                      // otherwise the surface is nowhere near
///
/// With `requireOnSurface` the surface comes within 5e-5 of the point, and of several places the
/// one nearest to the middle of the domain counts.  `tryExtensions` also searches from the edges of
/// splines.  `guess`, if given, is tried first.
///
/// Without `requireOnSurface` any point has a place: the nearest one inside the domain, and -1 when
/// there is none.  A second place at the same point is `other`, or (-12345, -12345) where there is
/// none.
///
/// Without `tolerance` it is 1e-8.
enum_QvStatus QvgDropOnExtendedSurface(const QvgSurface& surface, const QvgVector3d& point,
                                       const double* tolerance, QvgVector2d& uv,
                                       QvgVector2d& other, bool& found, bool requireOnSurface,
                                       bool tryExtensions, const QvgVector2d* guess = nullptr);
