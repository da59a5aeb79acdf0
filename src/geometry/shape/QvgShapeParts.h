#pragma once

#include "foundation/QvArrays.h"
#include "geometry/core/QvgAxis2Placement.h"
#include "geometry/shape/QvgGeometry.h"

class QvgApproxParameters;
class QvgBSplineCurve;
class QvgBSplineSurface;
class QvgCurve;
class QvgDomain;
class QvgInterval;
class QvgParam1d;
class QvgSurface;
struct QvgProjPtOnSurf;

// What shapes do with their parts: the curves and surfaces that they are made of, such as the
// profile of a surface of revolution.
//
// Parts are shared, with copies of the shape and with others.  So a part is never changed itself: a
// changed copy replaces it, and only when all steps have succeeded.  With its parts a shape drops
// what it has learned from them, above all the B-spline in which its projections start:
//
//     QvPtr<const QvgCurve> first = m_first, second = m_second;
//     QV_RETURN_IF_FAILED(QvgScalePart(first, factor));
//     QV_RETURN_IF_FAILED(QvgScalePart(second, factor));
//     SetCurves(first, second);   // which drops the B-spline

// ---- Changes -----------------------------------------------------------------------------------
//
// Each of these answers 200 for a missing part, and leaves `part` as it was when it fails.

/// Replaces the part by a copy on which `change(copy)` has succeeded.
template <class Shape, class Change>
enum_QvStatus QvgChangePart(QvPtr<const Shape>& part, Change change) {
  if (!part) return QvReported(kStatusNullPointer);
  QvPtr<Shape> copy;
  QV_RETURN_IF_FAILED(part->Copy(QvOut(copy)));
  QV_RETURN_IF_FAILED(change(*copy));
  part = copy;
  return kStatusOk;
}

/// Makes the part `factor` times as large.  Its parameters stay, also where they are lengths.
template <class Shape>
enum_QvStatus QvgScalePart(QvPtr<const Shape>& part, double factor) {
  const QvgVector3d scale(factor, factor, factor);
  return QvgChangePart(part,
                       [&](Shape& own) { return own.Transform(QvgAxis2Placement(), &scale); });
}

/// The same, but the part's own dimensions take the factor up, and its parameter grows with them
/// where it is a length.  For a shape whose own parameter grows too; see
/// QvgSurface::AnalyticFindDependantLengthParameters.
enum_QvStatus QvgScalePartAndParameter(QvPtr<const QvgCurve>& part, double factor);

/// Makes the part reach over `range` too, in the way that `shape`, which is made of it, goes on.
/// Answers -1 for a part that can't: 22 would say that the shape has nothing to extend.
template <class Shape, class Range>
enum_QvStatus QvgExtendPart(QvPtr<const Shape>& part, const Range& range,
                            const QvgGeometry& shape) {
  const EQvgExtendType type = shape.GetExtendType();
  return QvgChangePart(part, [&](Shape& own) {
    const enum_QvStatus status = own.ExtendTo(range, type == kExtendNone ? nullptr : &type);
    return status == kStatusUndefinedFunction ? kStatusSevere : status;
  });
}

/// The mapping of a shape's parameter that is the curve's own: it covers the same interval, and
/// repeats as the curve does.
enum_QvStatus QvgMappingLike(const QvgCurve& part, QvPtr<QvgParam1d>& mapping);

/// A B-spline that can take the part's place, with the same point at the same parameter.  That of
/// MakeQvNurb may have its shape alone, or weights that the settings don't allow; then the part is
/// approximated.
enum_QvStatus QvgMakeSplineOfPart(const QvgCurve& part, const QvgInterval& range,
                                  const QvgApproxParameters& settings, double& deviation,
                                  QvgBSplineCurve*& out);

/// A distance along the normal of `surface`, as a canonical length along Su x Sv of the shape
/// beneath: parameters that run backwards or are exchanged turn the normal, and so does a mirror.
double QvgOffsetOfShape(const QvgSurface& surface, double distance);

// ---- Projections that start in a B-spline ------------------------------------------------------

/// Settings for a B-spline of `surface` that only tells where searches start: a thousandth of the
/// size of its parts, and of a length of the model, which may count in metres.
enum_QvStatus QvgSettingsForStarts(const QvgSurface& surface, QvgApproxParameters& settings);
/// Their tolerance, for a surface of that size in its simple frame.
double QvgToleranceForStarts(const QvgSurface& surface, double size);

/// Whether there is a spline, and it ends where the surface does.  Otherwise the nearest point of
/// the spline may lie beyond the surface, and hide a foot within.
bool QvgIsSplineOver(const QvgBSplineSurface* spline, const QvgDomain& adomain);
/// Makes such a spline with these settings, unless `spline` is one.
enum_QvStatus QvgPrepareSpline(const QvgSurface& surface, const QvgDomain& adomain,
                               QvCstPtr<QvgBSplineSurface>& spline);
/// Adds the feet that the surface's own search finds from the nearest points of `spline`, which has
/// the same parameters and lies close to it.  What else is asked for is that of
/// QvgSurface::AnalyticPointSolve.  A search that fails costs its foot alone, and one that is known
/// already is not added again.
enum_QvStatus QvgSolveFromSpline(const QvgSurface& surface, const QvgBSplineSurface& spline,
                                 const QvgDomain& adomain, bool nearestOnly,
                                 const QvgVector3d& apoint, double halfTol, double tol,
                                 bool onExtension, QvTStructArray<QvgVector2d>& solutions);
/// The same from any places, given by their parameters alone.
enum_QvStatus QvgSolveFromStarts(const QvgSurface& surface,
                                 const QvTStructArray<QvgProjPtOnSurf>& starts,
                                 const QvgDomain& adomain, bool nearestOnly,
                                 const QvgVector3d& apoint, double halfTol, double tol,
                                 bool onExtension, QvTStructArray<QvgVector2d>& solutions);
/// The same from the nearest points of `base`, which has the same parameters, to `sources`: what
/// becomes `apoint` when the base becomes the surface.
enum_QvStatus QvgSolveFromBase(const QvgSurface& surface, const QvgSurface& base,
                               const QvTStructArray<QvgVector3d>& sources,
                               const QvgDomain& adomain, bool nearestOnly,
                               const QvgVector3d& apoint, double halfTol, double tol,
                               bool onExtension, QvTStructArray<QvgVector2d>& solutions);
/// Whether one of the feet is the point itself: then no other can be nearer.
bool QvgIsFootAt(const QvgSurface& surface, const QvgVector3d& apoint, double tol,
                 const QvTStructArray<QvgVector2d>& solutions);
