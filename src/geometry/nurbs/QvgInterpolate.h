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

/// A cubic through the points.  With a tangent for each point it has them too; they are derivatives
/// by the curve's own parameter.  Without, two points give a line and three a parabola.
///
/// `parameters`, when given, are those of the points, and without tangents become the knots of the
/// curve when there are four points or more.  Otherwise the distances between the points tell them:
/// from 0 to 1, but for a line or parabola to the whole length.
enum_QvStatus QvgSplineCurveInterpolation(unsigned int dimension,
                                          const QvTStructArray<QvgVector3d>& points,
                                          const QvTStructArray<QvgVector3d>& tangents,
                                          QvgBSplineCurve*& curve, QvTArray<double>* parameters);

/// A cubic with a point at each knot, without curvature at its ends.
enum_QvStatus QvgSatCubicSplineCurveInterpolation(unsigned int dimension,
                                                  const QvTArray<double>& knots,
                                                  const QvTStructArray<QvgVector3d>& points,
                                                  QvgBSplineCurve*& curve);

/// A cubic with a point at each knot, and the two tangents given at its ends.  Without tangents it
/// must be periodic: then it ends in the direction and curvature with which it begins.
enum_QvStatus QvgProeBiCubicSplineCurveInterpolation(
    unsigned int dimension, const QvTArray<double>& knots,
    const QvTStructArray<QvgVector3d>& points, const QvTStructArray<QvgVector3d>* endTangents,
    bool periodic, QvgBSplineCurve*& curve);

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

/// A surface of degree 3 that has the point, both derivatives and the mixed one given wherever a u
/// and a v knot meet.  Lists run along u first: the one of (i, j) is entry j * uKnots + i.  Without
/// `twists` the mixed derivatives are 0.  `dimension` is not used.
enum_QvStatus QvgMakeCubicSplineSurfInterpolation(
    unsigned int dimension, const QvTArray<double>& uKnots, const QvTArray<double>& vKnots,
    const QvTStructArray<QvgVector3d>& points, const QvTStructArray<QvgVector3d>& uDerivatives,
    const QvTStructArray<QvgVector3d>& vDerivatives, const QvTStructArray<QvgVector3d>& twists,
    QvgBSplineSurface*& surface);

/// A surface of degree 3 that has the points.  These run along v first: the one of (i, j) is entry
/// i * vKnots + j.  A direction has tangents at both ends, or else is periodic:
///
///     uTangents   for each v knot at the first u knot, then for each at the last one
///     vTangents   for each u knot at the first v knot, then for each at the last one
///     twists      mixed derivatives at the corners: v last changes first
///
/// Without twists one direction must be periodic, and they are 0 where both have tangents.
enum_QvStatus QvgProeBiCubicSplineSurfInterpolation(
    const QvTArray<double>& uKnots, const QvTArray<double>& vKnots,
    const QvTStructArray<QvgVector3d>& points, const QvTStructArray<QvgVector3d>* uTangents,
    const QvTStructArray<QvgVector3d>* vTangents, const QvTStructArray<QvgVector3d>* twists,
    bool periodicU, bool periodicV, QvgBSplineSurface*& surface);
