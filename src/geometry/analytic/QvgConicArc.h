#pragma once

#include "foundation/QvStatus.h"

class QvgApproxParameters;
class QvgBSplineCurve;
class QvgCurve;
class QvgInterval;

/// The piece of a parabola or hyperbola between two s, as an exact B-spline with weights over
/// [0, 1]: its ends, its directions there and its middle fix it.  Answers 22 when the settings
/// allow no weights.
enum_QvStatus QvgMakeConicArc(const QvgCurve& conic, const QvgInterval& interval,
                              const QvgApproxParameters& settings, double& error,
                              QvgBSplineCurve*& out);
