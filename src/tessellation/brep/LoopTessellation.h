#pragma once

#include "foundation/QvPtr.h"
#include "foundation/QvStatus.h"

class QvArrayOfStripes;
class QvFace;
class QvGraphicParameters;
class QvLoop;
class QvPoolOfPoints;
class QvSolidFaceTessData;
class QvTopoContext;
class QvgSurface;
struct CoEdgeCutting;

/// Cuts the loops of a face into stripes, which the record gets with their senses and with the
/// index of the outer loop; loops that are only a vertex are passed over.  The face learns those of
/// them that it did not know.  After a failure the record has the loops done so far.
///
/// A face that goes round its surface gets another record, whose loops closed in the parameter
/// plane are not those of the face.
enum_QvStatus TessellateLoops(QvFace& face, const QvTopoContext& context,
                              const QvGraphicParameters& settings,
                              QvPtr<QvSolidFaceTessData>& record);

/// Whether the loop takes nothing away from the surface: a point, a way round a domain whose sides
/// all lie on seams, or a seam of a ball or a ring that it follows there and back.  Such a seam
/// need not lie where the parameters begin.
bool BoundsNothing(const QvgSurface& surface, const QvLoop& loop);

/// Cuts one loop, which is closed in the parameter plane.  `stripes` is replaced.
enum_QvStatus stTessellateLoopNoGapsNoSense(const CoEdgeCutting& how, QvPoolOfPoints& pool,
                                            QvArrayOfStripes& stripes);
