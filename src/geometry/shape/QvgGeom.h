#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvgVector.h"

class QvgAxis2Placement;
class QvgCurve;
class QvgSurface;

// Points, lines, segments, planes and circles, and how curves and surfaces bend.
//
// A line is a point and a direction, and its parameter t counts lengths of that direction:
// point + t direction.  A plane is a point and a normal.  Neither direction needs unit length,
// unless it says so.  Functions that fail leave their results as they were.

// --- Points -------------------------------------------------------------------------------------

/// Answers 20 for a line without direction.
enum_QvStatus QvgGeomClosestPoint_LinePoint(const QvgVector3d& linePoint,
                                            const QvgVector3d& direction, const QvgVector3d& point,
                                            double& t);
enum_QvStatus QvgGeomDistance_LinePoint(const QvgVector3d& linePoint, const QvgVector3d& direction,
                                        const QvgVector3d& point, double& distance);
/// The normal is not zero.
enum_QvStatus QvgGeomClosestPoint_PlanePoint(const QvgVector3d& planePoint,
                                             const QvgVector3d& normal, const QvgVector3d& point,
                                             QvgVector3d& closest);
/// Answers -1 for a plane without normal.
enum_QvStatus QvgGeomDistance_PlanePoint(const QvgVector3d& planePoint, const QvgVector3d& normal,
                                         const QvgVector3d& point, double& distance);
/// `t` is 0 at `start` and 1 at `end`.  Answers 20 for a segment without length.
enum_QvStatus QvgGeomClosestPoint_SegmentPoint(const QvgVector3d& start, const QvgVector3d& end,
                                               const QvgVector3d& point, double& distance,
                                               double& t, QvgVector3d* closest = nullptr);
/// The point's coordinates in the XY plane of the placement.
enum_QvStatus QvgGeomProj_PointOnPlane(const QvgAxis2Placement& placement,
                                       const QvgVector3d& point, QvgVector2d& uv);
/// What is left of the vector without its part along the normal, which has unit length here.
enum_QvStatus QvgGeomProj_VectorOnPlane(const QvgVector3d& vector, const QvgVector3d& normal,
                                        QvgVector3d& out);

// --- Lines and planes ---------------------------------------------------------------------------

/// Answers 302 for a line along the plane.
enum_QvStatus QvgGeomIntersect_LinePlane(const QvgVector3d& linePoint,
                                         const QvgVector3d& direction,
                                         const QvgVector3d& planePoint, const QvgVector3d& normal,
                                         double& t);
/// The parameters where the two lines are closest.  Answers 303 for parallel lines.
enum_QvStatus QvgGeomClosestPoint_LineLine(const QvgVector3d& point1, const QvgVector3d& direction1,
                                           const QvgVector3d& point2, const QvgVector3d& direction2,
                                           double& t1, double& t2);
/// The same: the point half way between the two places.
enum_QvStatus QvgGeomClosestPoint_LineLine(const QvgVector3d& point1, const QvgVector3d& direction1,
                                           const QvgVector3d& point2, const QvgVector3d& direction2,
                                           QvgVector3d& middle);
/// Careful: for parallel lines, the distance between the two given points.
enum_QvStatus QvgGeomDistance_LineLine(const QvgVector3d& point1, const QvgVector3d& direction1,
                                       const QvgVector3d& point2, const QvgVector3d& direction2,
                                       double& distance);
/// The line that two planes share; its direction has unit length.  Answers -1 for parallel planes.
enum_QvStatus QvgGeomIntersect_PlanePlane(const QvgVector3d& point1, const QvgVector3d& normal1,
                                          const QvgVector3d& point2, const QvgVector3d& normal2,
                                          QvgVector3d& linePoint, QvgVector3d& direction);
/// Answers -1 when the planes share no single point.
enum_QvStatus QvgGeomIntersect_3Planes(const QvgVector3d& point1, const QvgVector3d& normal1,
                                       const QvgVector3d& point2, const QvgVector3d& normal2,
                                       const QvgVector3d& point3, const QvgVector3d& normal3,
                                       QvgVector3d& out);

// --- Circles and segments -----------------------------------------------------------------------
// These replace the content of their lists.

/// Where a line meets a circle in whose plane it lies: none, one or two parameters, the smaller one
/// first.  A line that misses the circle by `tol` still touches it.  The normal has unit length.
enum_QvStatus QvgGeomIntersect_LineCoPlanarCircle(const QvgVector3d& linePoint,
                                                  const QvgVector3d& direction,
                                                  const QvgVector3d& centre,
                                                  const QvgVector3d& circleNormal, double radius,
                                                  double tol, QvTArray<double>& params);
/// Where a circle meets a plane.  `coplanar`: it lies in the plane, and no point is listed.
enum_QvStatus QvgGeomIntersect_CirclePlane(const QvgVector3d& centre,
                                           const QvgVector3d& circleNormal, double radius,
                                           const QvgVector3d& planePoint, const QvgVector3d& normal,
                                           double tol, bool& coplanar,
                                           QvTStructArray<QvgVector3d>& points);
/// Where two segments touch: no point, one, or both ends of what they share.
enum_QvStatus QvgGeomIntersect_SegmentSegment(const QvgVector3d& start1, const QvgVector3d& end1,
                                              const QvgVector3d& start2, const QvgVector3d& end2,
                                              double tol, QvTStructArray<QvgVector3d>& points);

// --- Curves and surfaces ------------------------------------------------------------------------

/// Writes a vector along the tangents of a surface: its part in the tangent plane is
/// uv.x Su + uv.y Sv.  `derivatives` holds the point, Sv and Su, as QvgSurface::Evaluate gives them
/// for order 1.
enum_QvStatus QvgGeomProj_VectorOnSurface(const QvgVector3d* derivatives, const QvgVector3d& vector,
                                          QvgVector2d& uv);
/// The frame that moves along a curve, and the curvature in 1 / length.  The tangent is the first
/// derivative as it is; normal and binormal have unit length, or are zero where the curve is
/// straight.  For the last flag see `side` of QvgCurve::Evaluate.
enum_QvStatus QvgGeomEvalCurve_FrenetAndCurvature(const QvgCurve& curve, double t, double tol,
                                                  bool onExtension, QvgVector3d& point,
                                                  QvgVector3d& tangent, QvgVector3d& normal,
                                                  QvgVector3d& binormal, double& curvature,
                                                  bool side = true);
/// The Gaussian curvature in 1 / length^2, and the mean one in 1 / length.
enum_QvStatus QvgGeomEvalSurface_Curvature(const QvgSurface& surface, const QvgVector2d& uv,
                                           double tol, bool onExtension, double& gaussian,
                                           double& mean);
