#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvStatus.h"
#include "foundation/QvgVector.h"

class QvSolidFaceTessData;
class QvgSurface;

/// Fills a face with triangles.  Its record holds the boundary loops and the inner points, each
/// with its place in the surface's parameter plane; the record gets triangles whose corners are
/// these points, and the pool a normal for each of them.  Holes stay open, seams close, and
/// triangles and normals point to the face's side.
///
///     if (QvFailed(DelaunayMesh(surface, record))) ...   // this face has none
///
/// The boundary is kept: where a triangulation cannot take one of its segments, points are added on
/// the segment's straight line, so that the face beyond leaves no gap.  A face without area is no
/// failure, and gets no triangles.  On a failure the record is as it was.
///
/// `places`, if given, gets the surface's parameters at each point of the pool that the face uses,
/// by the point's number.  With `divideByStripes` the lines of the last inner array become edges as
/// well, and `regions` gets a number for each new triangle: from 1 on, the same within what loops
/// and lines enclose.  A record that wants no normals gets neither.
enum_QvStatus DelaunayMesh(const QvgSurface& surface, QvSolidFaceTessData& record,
                           QvTStructArray<QvgVector2d>* places = nullptr,
                           bool divideByStripes = false, QvTArray<unsigned int>* regions = nullptr);

/// The same for a record of any origin: one that is not shadeable stays as it is, without failure.
enum_QvStatus Mesh(const QvgSurface& surface, QvSolidFaceTessData& record);
