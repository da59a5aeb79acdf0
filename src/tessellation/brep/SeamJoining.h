#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvStatus.h"

class QvArrayOfStripes;
class QvFace;
class QvGraphicParameters;
class QvSolidFaceTessDataLClosed;
class QvgSurface;

/// Gives a record the loops that are closed in the parameter plane.  Loops that pass a seam are cut
/// there, and joined along the bounds of the domain: two rims of a tube become one outline, with
/// both sides of the seam.  `crossed` tells for each of the record's loops whether it passes one,
/// `closed` in which directions the surface has seams.  The other loops are copied.
///
/// A face that has nothing but holes goes all round its surface: its outline is the domain.  So it
/// is where the loops contradict each other: the mesher works with the face's own loops, and the
/// outline only tells where to put points inside.
enum_QvStatus CalculateFromLoops(const QvFace& face, const bool closed[2],
                                 const QvGraphicParameters& settings,
                                 const QvTArray<bool>& crossed,
                                 QvSolidFaceTessDataLClosed& record);

/// Closes the gaps of a loop in the parameter plane, as round a pole.
enum_QvStatus stCloseLoopStripesIn2d(const QvgSurface& surface, const QvGraphicParameters& settings,
                                     const QvArrayOfStripes& loop);
