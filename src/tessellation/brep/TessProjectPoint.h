#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvStatus.h"
#include "foundation/QvgVector.h"
#include "tessellation/data/QvTessellatedPoint.h"

class QvgDomain;
class QvgSurface;

/// The tolerance for finding the places of a line's points: fine enough to tell them apart.
double stToleranceForPoints(const QvTStructArray<QvTessellatedPoint>& points, double tolerance);

/// Finds the places of a point on a surface: all of them on a seam or at a pole, with the one
/// nearest to `guess` first, if it is given.  A guess makes it a search from there, which costs far
/// less and mostly finds one place; `seamCrossing` lets that lie beyond the seam.  -1 when there is
/// none.
enum_QvStatus qvstep_ProjectPoint(const QvgSurface& surface, const QvgVector3d& point,
                                  double tolerance, const QvgVector2d* guess, bool seamCrossing,
                                  QvTStructArray<QvgVector2d>& places);

/// The same, with a second try at ten times the tolerance.
enum_QvStatus TessProjectPoint(const QvgSurface& surface, const QvgVector3d& point,
                               double tolerance, const QvgVector2d* guess, bool seamCrossing,
                               QvTStructArray<QvgVector2d>& places);

/// A pole or a tip lies on every line that leads to it.  Where point `i` is one, it comes to that
/// of its neighbour.
void stLeavePole(const QvgSurface& surface, double tolerance, unsigned int i,
                 unsigned int neighbour, QvTStructArray<QvTessellatedPoint>& points);

/// How far apart two places on a surface may lie whose points are `tolerance` apart; of the same
/// order in u and v.  `domain` is the face's; the flags tell in which directions it is closed.
double EvaluateTolUVWithTol3d(const QvgSurface& surface, double tolerance, const QvgDomain& domain,
                              bool closedU, bool closedV);
/// The same with one for each direction, where the surface may run faster along one of them.
/// Answers their mean.
double EvaluateTolUVWithTol3d(const QvgSurface& surface, double tolerance, const QvgDomain& domain,
                              bool closedU, bool closedV, QvgVector2d& tolUV);
