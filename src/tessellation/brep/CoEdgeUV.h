#pragma once

#include "geometry/core/QvgDomain.h"
#include "tessellation/brep/TessellateCurve.h"

class QvCoEdge;
class QvgCurve;
class QvgSurface;

/// Finds the places of a coedge's points on the face's surface, so that neighbours stay close to
/// each other in the parameter plane, also over a seam.
struct CoEdgeUV {
  const QvCoEdge& coEdge;
  const QvgSurface& surface;
  const QvgDomain& domain;
  bool closedU;
  bool closedV;
  double tolerance;
  /// Whether the points run along the loop, and whether the loop runs round the face as the surface
  /// wants it: together they tell on which side of a seam the face lies.
  bool keepOrder;
  bool loopForward;
  const QvgVector2d* guess;  // where the coedge should begin, or null
  bool seamTreatment;
  const QvgCurve* curveUV;   // shows the way when there is one
  UVCurveError error;        // of that
  bool sameSurface;          // the points have their places already, on this very surface
};
enum_QvStatus stAssignCoEdgeUV(const CoEdgeUV& task, QvTStructArray<QvTessellatedPoint>& points,
                               bool& seamUncertain);

// Of two bounds the one nearer to x: `b` when both are as near.
double stdClampWithGuessPoint(double x, double a, double b);
/// The same; false, with `out` untouched, when both are as near within `tolerance`.
bool stbClampWithGuessPoint(double x, double a, double b, double tolerance, double& out);
/// Whether the seam at the bounds of u (axis 0) or v passes as near to `point` as its place `uv`
/// does, up to a length.  What is little beside a whole turn may be far on a large surface.
bool stIsSeamAsNear(const QvgSurface& surface, const QvgDomain& domain, int axis,
                    const QvgVector2d& uv, const QvgVector3d& point, double tolerance);
/// Within `tolerance` of a bound of the directions that are tested.
bool stIsOnDomainBound(const QvgVector2d& uv, bool testU, bool testV, const QvgDomain& domain,
                       double tolerance);
