#pragma once

#include "foundation/QvStatus.h"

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
enum_QvStatus DelaunayMesh(const QvgSurface& surface, QvSolidFaceTessData& record);

/// The same for a record of any origin: one that is not shadeable stays as it is, without failure.
enum_QvStatus Mesh(const QvgSurface& surface, QvSolidFaceTessData& record);
