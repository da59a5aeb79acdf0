#pragma once

#include <Geom_BezierSurface.hxx>

#include "foundation/QvgVector.h"
#include "geometry/shape/QvgProjectedPoint.h"

/// Searches the place on one Bezier patch, over [0, 1] x [0, 1], where the way to `point` stands
/// upright, by Newton's method from the patch's middle.  `perUnit` is how often the patch's width
/// goes into one unit of the surface's own u and v: the search counts in those, so that steps in
/// both directions compare.  The result has the patch's parameters and the surface's derivatives.
///
/// False when the search leaves the patch, or leads nowhere.
bool stSolveOnPatch(const Geom_BezierSurface& patch, const QvgVector3d& point, double tol,
                    const QvgVector2d& perUnit, QvgProjPtOnSurf& result);
