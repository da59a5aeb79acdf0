#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvStatus.h"
#include "tessellation/data/QvTessellatedPoint.h"

class QvgCurve;
class QvgSurface;

// Some curves know where their points lie on the faces beside them, which saves the search.  An
// intersection curve runs on two surfaces, and the edge along a fillet on the fillet and on its
// support, in this order.  Points keep both places when they are turned and shared, and each face
// asks for its own.
//
// What a file says of its surfaces proves nothing, and the ends of an edge move to their vertices:
// a known place counts where the surface has the point there.

/// Whether points of the curve bring places.
bool stKnowsPlaces(const QvgCurve& curve);
/// Notes them on the point that the curve has just evaluated.
void stKeepPlaces(const QvgCurve& curve, QvTessellatedPoint& point);

/// Which of the places that the points of an edge may know are those on `surface`, 0 or 1; -1 for
/// neither.  Two surfaces are the same when they are one object or have the same identifier.  When
/// both are, nothing tells them apart.
int stFindKnownSurface(const QvgCurve* curve, const QvgSurface& surface);

/// TessProjectPoint for a point that may know its place.
enum_QvStatus stFindPlaces(const QvgSurface& surface, const QvTessellatedPoint& point, int known,
                           double tolerance, const QvgVector2d* guess, bool seamCrossing,
                           QvTStructArray<QvgVector2d>& places);

/// An arc across a fillet runs straight in its parameters: the ends are sought, and the points
/// between them know their places from then on, as the first ones of the two.  False, with nothing
/// done, for other edges.
bool stPlaceArcAcross(const QvgCurve* curve, const QvgSurface& surface, double tolerance,
                      const QvgVector2d* guess, bool seamCrossing,
                      QvTStructArray<QvTessellatedPoint>& points);
