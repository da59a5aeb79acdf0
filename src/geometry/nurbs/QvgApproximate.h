#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvStatus.h"
#include "foundation/QvgVector.h"

class CCurveNode;
class CSurfNode;
class QvgApproxParameters;
class QvgBSplineCurve;
class QvgBSplineSurface;
class QvgCurve;
class QvgDomain;
class QvgInterval;
class QvgSurfOfRevolution;
class QvgSurface;

// Functions that make a B-spline which follows another shape.  The caller owns the result; on a
// failure it is as it was.  Most callers want MakeQvNurb of the curve or surface itself, which uses
// these where no exact form serves.

/// A cubic without weights that stays within `tolerance` of the curve at the same parameter.
enum_QvStatus QvApproximateCurve(const QvgCurve& curve, const QvgInterval& interval,
                                 const double& tolerance, QvgBSplineCurve*& result);

/// A surface of cubics without weights that stays within `tolerance` of `surface` at the same
/// (u, v), as far as the budget of control points allows: 40,000 without `maxCtrlPoints`.
/// `deviation` tells the largest distance that is left, in any case.
///
/// There are knots at `uBreaks` and `vBreaks`.  Where `surface` has no derivatives, those of
/// `guide` stand in.  All of these may be null.
enum_QvStatus QvApproxSurface(const QvgSurface& surface, const QvgDomain& domain,
                              const double& tolerance, const QvTArray<double>* uBreaks,
                              const QvTArray<double>* vBreaks, const QvgSurface* guide,
                              QvgBSplineSurface*& result,
                              const unsigned int* maxCtrlPoints = nullptr,
                              double* deviation = nullptr);

/// The same for who needs the tolerance kept: answers -1, without a surface, where the budget ends
/// before that.
enum_QvStatus QvApproximateSurface(const QvgSurface& surface, const QvgDomain& domain,
                                   const double& tolerance, QvgBSplineSurface*& result);

/// The same two for who wants to see where they put knots, with the point and derivatives there.
/// The nodes are the caller's; `makeSurface` tells whether there is to be a surface, too.  The flag
/// of the curve is not used.
enum_QvStatus QvApproximateCurve(const QvgCurve& curve, const QvgInterval& interval,
                                 const double& tolerance, bool, QvgBSplineCurve*& result,
                                 CCurveNode*& nodes);
enum_QvStatus QvApproximateSurface(const QvgSurface& surface, const QvgDomain& domain,
                                   const double& tolerance, bool makeSurface,
                                   QvgBSplineSurface*& result, CSurfNode*& nodes);

/// An arc about the origin in the plane z = 0, without weights and of degree 9.  Its parameter is
/// the angle, in degrees.  The settings must ask for this: NonRational, or PiecewiseBezier of
/// degree 9; otherwise -1.  An arc without sweep leaves `deviation` as it is.
enum_QvStatus QvApproximateCircle(double radius, double startAngle, double endAngle,
                                  const QvgApproxParameters& settings, double& deviation,
                                  QvgBSplineCurve*& curve);

/// The surface that `profile` sweeps when it turns by `angle` degrees, made of such arcs.  u is the
/// angle in degrees, v the parameter of the profile.  `deviation` is raised to that of the result.
enum_QvStatus QvApproximateSurfOfRevolution(const QvgBSplineCurve* profile,
                                            const QvgVector3d& axisPoint,
                                            const QvgVector3d& axisDirection, double angle,
                                            const QvgApproxParameters& settings,
                                            QvgBSplineSurface*& surface, double& deviation);

/// The surface that `profile` sweeps when its point `origin` runs along `path`:
/// path(u) + profile(v) - origin, exactly.
enum_QvStatus QvApproximateSurfFormCurves(QvgVector3d origin, const QvgBSplineCurve* path,
                                          const QvgBSplineCurve* profile,
                                          QvgBSplineSurface*& surface);

/// Whether the surface is a net of Bezier patches: each inner knot counts as often as the degree.
bool QvBSplineSurfaceIsPiecewiseBezier(const QvgBSplineSurface& surface);

/// Careful: recognises none, and answers -1 for every surface, with `revolution` untouched.
enum_QvStatus QvIsNurbSurfaceSurfOfRevolution(const QvgBSplineSurface* surface, double tolerance,
                                              bool& isRevolution,
                                              QvgSurfOfRevolution*& revolution);
