#pragma once

#include "foundation/QvArrays.h"

class QvgCurve;
class QvgInterval;
class QvgSurface;

/// Where a shape may bend sharply, by growing parameters: all such places, and those where its
/// direction itself may jump.  Between two of them it is smooth: a detail that nobody has seen yet
/// lies in a piece whose middle nobody has looked at.
struct QvgBreaks {
  QvTArray<double> all, kinks;
};

/// Adds the places of a surface strictly within `range` of u (`axis` 0) or v (1): the knots of
/// splines, and of what the surface is made of or follows.  An empty range has none.  Curves tell
/// theirs with QvgCurve::GetBreaks.
///
///     QvgBreaks breaks;
///     QvgFindBreaks(surface, 0, surface.GetDomain().Range(0), breaks);
void QvgFindBreaks(const QvgSurface& surface, int axis, const QvgInterval& range,
                   QvgBreaks& breaks);

/// The same by the surface's analytic parameters, for a kind that has no formula for its lines, and
/// so can't ask them: an offset, for example.  Others tell none.
void QvgFindAnalyticBreaks(const QvgSurface& surface, int analyticAxis, const QvgInterval& range,
                           QvgBreaks& breaks);

/// Adds the places where a curve in the parameter plane passes those of the surface.  Each of them
/// is searched for, so whoever needs the kinks alone says so.
void QvgFindBreaksAlong(const QvgSurface& surface, const QvgCurve& curve, const QvgInterval& range,
                        QvgBreaks& breaks, bool kinksOnly = false);
