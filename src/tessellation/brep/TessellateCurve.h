#pragma once

#include <vector>

#include "tessellation/brep/CurveAtSeams.h"
#include "tessellation/data/QvTessellatedPoint.h"

class QvGraphicParameters;
class QvgCurve;
class QvgDomain;
class QvgSurface;

// Curves are cut into pieces that stay within the chord height of the settings, and whose two
// halves turn by at most half of their angle.  Kinks get a point of their own, and a curve at most
// 100,000 points.  `points` is replaced; each point knows its parameter, and stands in no pool yet.

/// The axis about which a surface turns.  An edge may be almost straight, and yet be bent in the
/// surface's parameters: close beside a tip or a pole it goes half round, and on the inner side of a
/// torus both ways of bending may cancel out.  There it gets more points.
struct TurnAxis {
  QvgVector3d point, direction;
  double tubeAt = 0.0;  // of a torus: how far the middle of its tube is from the axis
};
using TurnAxes = std::vector<TurnAxis>;

/// A curve in space, over `interval` or all of it; an interval may run backwards.  Points have no
/// place on a face yet, but those that the curve knows (see EdgePlaces.h).
enum_QvStatus TessellateCurve(const QvgCurve* curve, const QvgInterval* interval,
                              const QvGraphicParameters& settings,
                              QvTStructArray<QvTessellatedPoint>& points,
                              const TurnAxes& axes = {});

/// A curve in the parameter plane of a surface, as it runs in space.  With `intoDomain` points
/// beyond the domain come back into it, by whole periods in the directions in which the surface is
/// closed.  What lies within `error` of a seam comes onto it, as CurveAtSeams tells.
enum_QvStatus OutputTessellatedArraysFromUV(const QvgSurface* surface, const QvgDomain& domain,
                                            bool closedU, bool closedV, const QvgCurve& curve,
                                            const QvGraphicParameters& settings, bool intoDomain,
                                            QvTStructArray<QvTessellatedPoint>& points,
                                            const TurnAxes& axes = {},
                                            const UVCurveError& error = {});

/// The line of constant u or v between two places, within `domain` or the surface's own.  The
/// parameter is the coordinate that varies.
enum_QvStatus CurveTesselateIsoUVArrays(const QvgSurface& surface, const QvgDomain* domain,
                                        const QvPoint2dTess& from, const QvPoint2dTess& to,
                                        const QvGraphicParameters& settings,
                                        QvTStructArray<QvTessellatedPoint>& points);

/// Where a surface has a place that may lie beyond its domain: in a closed direction a whole period
/// back, else at the border.  What rounding alone has carried out comes back to the border, too.
QvgVector2d stPlaceOnSurface(const QvgSurface& surface, const QvgVector2d& uv);

/// Brings a place into a domain: by whole periods where it wraps, else to the nearer bound, unless
/// that stands for none.  -1, with `uv` untouched, for an empty domain and for what is no number.
enum_QvStatus MyClampPoint2d(QvgVector2d& uv, const QvgDomain& domain, bool wrapU, bool wrapV);
