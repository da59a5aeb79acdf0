#pragma once

#include "foundation/QvPtr.h"
#include "foundation/QvStatus.h"
#include "foundation/QvgVector.h"

class QvFace;
class QvGraphicParameters;
class QvLoop;
class QvTopoContext;
class QvgDomain;

// Questions about single loops, for callers who cut no faces.  The loops have a surface.

/// Finds out anew how the loops of a face run, where the context puts the outer one first; else
/// nothing happens.  A loop of which that can't be told has an unknown sense then, and so has one
/// that crosses itself, if `refuseCrossing` asks for that test.  `changed` tells whether any sense
/// is another one now; `smallestArea`, if given, becomes twice the smallest area of a loop in the
/// parameter plane, and stays as large as a double can be without loops.
void CalculateLoopsOrientations(QvFace& face, QvTopoContext& context, bool& changed,
                                bool refuseCrossing = false, double* smallestArea = nullptr);

/// Whether a place lies inside a loop.  The first call cuts the loop, to within the chord height,
/// and keeps it in `settings`, which must be null; give them again to ask for further places.  -1
/// for a loop that can't be cut.
enum_QvStatus IsPointInLoopWithLoopTessellate(QvTopoContext& context, const QvgDomain& domain,
                                              QvLoop& loop, double chordHeight,
                                              QvPtr<QvGraphicParameters>& settings,
                                              const QvgVector2d& uv, bool& isInside);
