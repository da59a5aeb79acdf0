#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvStatus.h"
#include "foundation/QvgVector.h"

class QvgBSplineCurve;
class QvgBSplineSurface;
class QvgDomain;
class QvgInterval;

// Functions that make a B-spline through given points, which takes the derivatives given there.
// The caller owns the result.  Lists that don't fit together and parameters that don't rise answer
// -1, and then nothing is made.
//
//     QvPtr<QvgBSplineCurve> rail;
//     QV_RETURN_IF_FAILED(MakeCv5QuinticSpline(3, knots, {}, points, tangents, seconds, range,
//                                              QvOut(rail)));

/// A curve of degree 5 that has the point and both derivatives given at each knot.  It leaves out
/// the knots that `range` does not need, and so covers `range` and at each end up to a span more.
/// `knotInfo` is not used.
enum_QvStatus MakeCv5QuinticSpline(unsigned int dimension, const QvTArray<double>& knots,
                                   const QvTArray<int>& knotInfo,
                                   const QvTStructArray<QvgVector3d>& points,
                                   const QvTStructArray<QvgVector3d>& firstDerivatives,
                                   const QvTStructArray<QvgVector3d>& secondDerivatives,
                                   const QvgInterval& range, QvgBSplineCurve*& curve);

/// A surface of degree 5 in both directions over `domain`, which the knots must cover.  At each u
/// knot it passes through six points, whose v are spread evenly over the domain, and has the
/// u-derivatives given there.  `data` lists for each knot the six points, the six first and the six
/// second derivatives; for the last one the second derivatives come first, and the points last.
enum_QvStatus MakeQuinticSplineSurfaceFromFilletCatia(const QvTStructArray<QvgVector3d>& data,
                                                      const QvTArray<double>& uKnots,
                                                      const QvgDomain& domain,
                                                      QvgBSplineSurface*& surface);
