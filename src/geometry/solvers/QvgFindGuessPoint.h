#pragma once

#include "foundation/QvgVector.h"

class QvgDomain;
class QvgSurface;

/// The place (u, v) of a point that lies on a surface, or near it.  Without `other` it is the
/// nearest one, and may lie beyond the surface's edge.  With `other` the point has to lie on the
/// surface, within 5e-9; a second place that it has there, as on a seam, is then `other`, or
/// (-12345, -12345) where there is none.  Answers -1 when nothing is found.
enum_QvStatus QvgDropPointOnSurface(const QvgSurface& surface, const QvgVector3d& point,
                                    QvgVector2d& uv, double* distance = nullptr,
                                    QvgVector2d* other = nullptr);

/// Where to start searching for a point that lies between two known ones: at the part `t`, from 0
/// to 1, of the way from uvA to uvB.  On a closed surface that is the short way, over the seam, and
/// the guess lies in `domain` where both others do.
QvgVector2d QvgFindGuessPoint(const QvgDomain& domain, const QvgVector2d& uvA,
                              const QvgVector2d& uvB, double t, const QvgSurface& surface);
