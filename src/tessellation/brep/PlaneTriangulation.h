#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvStatus.h"
#include "foundation/QvgVector.h"

class QvPoolOfPoints;
class QvTriangle;

// Triangles in a plane anywhere in space, cut along lines.  `segments` holds the ends of the lines
// in pairs; each line becomes a chain of edges, as far as it lies inside.  Points that the pool
// does not have are added to it, also those where lines cross each other or the outline.  The new
// triangles have no normals, and `out` is replaced.

/// Cuts a triangle, whose parts turn as it did.  Without segments nothing happens.  1 when it can't
/// be cut, as one without area.
///
///     QvTStructArray<QvTriangle> parts;
///     if (!QvFailed(SubdivideToSeg(triangle, pool, segments, parts))) ...
enum_QvStatus SubdivideToSeg(const QvTriangle& triangle, QvPoolOfPoints& pool,
                             const QvTStructArray<QvgVector3d>& segments,
                             QvTStructArray<QvTriangle>& out);

/// Fills a polygon, which may have dents, with triangles that turn counterclockwise about `normal`.
/// Points closer than the tolerance are one.  Without segments nothing happens.  1 on a failure, -1
/// when the first two points of the polygon are the same.
///
/// `chains`, if given, are three places in the polygon, between which it runs almost straight: no
/// triangle lies on one chain alone.
enum_QvStatus TriangulatePlaneOuterLoopWithInsertedSeg(
    QvPoolOfPoints& pool, const QvgVector3d& normal, const unsigned int* chains, double tolerance,
    const QvTStructArray<QvgVector3d>& polygon, const QvTStructArray<QvgVector3d>& segments,
    QvTStructArray<QvTriangle>& out);
