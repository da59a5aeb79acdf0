#pragma once

#include <vector>

#include "geometry/nurbs/QvgSplineNet.h"
#include "tests/support/Random.h"

// Random B-splines, and what is true of them, calculated in another way and with twice the digits.

/// Knots that rise at random over [from, to], of random multiplicity; full at the ends.
QvgKnots RandomKnots(Random& random, unsigned int degree, unsigned int spans, double from = 0.0,
                     double to = 1.0);
/// Control points that follow the parameters, so that the shape stays smooth, and random weights.
/// Without `v` the net is that of a curve.
QvgSplineNet RandomNet(Random& random, const QvgKnots& u, const QvgKnots* v, bool hasWeights);

/// The derivative (i, j) of the spline, from the definition of its basis functions.  `sides` tells
/// which spans count on a knot: those below it, or else those above.
QvgVector3d ReferencePoint(const QvgSplineNet& net, const QvgVector2d& uv, int i = 0, int j = 0,
                           bool below = true);
