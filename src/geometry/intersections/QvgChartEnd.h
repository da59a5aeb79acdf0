#pragma once

#include "geometry/intersections/QvgChartPoint.h"

class QvgSurface;

/// Where a curve on two surfaces ends: it lies on both at `on`, and towards `off` it leaves one of
/// them over an edge.  `end` is the point on that edge, and `found` tells whether there is one.
/// Answers -1 when `off` lies on neither surface, and no edge lies that way.
///
///     QV_RETURN_IF_FAILED(QvgFindChartEnd(surfaces, chart[last], beyond, found, end));
enum_QvStatus QvgFindChartEnd(const QvgSurface* const (&surfaces)[2], const QvgChartPoint& on,
                              const QvgChartPoint& off, bool& found, QvgChartPoint& end);
