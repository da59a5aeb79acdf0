#pragma once

#include "foundation/QvgVector.h"

class QvgCurve;
class QvgDomain;
class QvgInterval;
class QvgSurface;

/// Steps along a curve of any kind, from the user parameter `guess`, to where the way to `point`
/// leaves the curve at a right angle: that place is `parameter`, and `tolerance` a length along the
/// curve.  Without `extend` the steps stay in `interval`, or in the curve's own; a foot beyond an
/// end gives that end.  `overSeam` lets them pass the ends of a closed curve.
///
/// Answers -1 with `found` false when the steps lead nowhere.
enum_QvStatus QvgLocalPointSolve(const QvgCurve& curve, const QvgVector3d& point, double guess,
                                 double tolerance, bool& found, double& parameter, bool extend,
                                 bool overSeam, const QvgInterval* interval = nullptr);

/// The same on a surface of any kind: the place where the way to `point` stands upright.  `foot` is
/// the point at `uv`.  Careful: steps that lead nowhere are no failure here.  Clear `found` first,
/// and look at it afterwards.
///
/// `firstOrderOnly` leaves out second derivatives.  With `freeDirectionTest` a foot that the edge
/// of the domain holds back counts as found when it can't move along the edge any more.
enum_QvStatus QvgLocalPointSolve(const QvgSurface& surface, const QvgVector3d& point,
                                 const QvgVector2d& guess, double tolerance, bool& found,
                                 QvgVector2d& uv, QvgVector3d& foot, bool extend,
                                 bool overSeam, bool firstOrderOnly = false,
                                 bool freeDirectionTest = false);

/// Shortens the step (du, dv) so that it ends on the first line that it crosses among those through
/// the domain's edges.  The side flags point back to where a shortened step came from.
enum_QvStatus QvgDontCrossLimits(const QvgDomain& domain, const QvgVector2d& uv, double& du,
                                 double& dv, bool& clipped, bool& sideU, bool& sideV);

/// Where a place lies on the border of a surface's own domain.
enum class Qvg2dBoundType {
  uMin = 0,
  uMax = 1,
  vMin = 2,
  vMax = 3,
  uMinVMin = 4,
  uMinVMax = 5,
  uMaxVMin = 6,
  uMaxVMax = 7,
  none = 8,
};
/// "On" means within a thousandth of the domain.
enum_QvStatus QvgIsOnNaturalBoundary(const QvgSurface& surface, const QvgVector2d& uv,
                                     bool& onBoundary, Qvg2dBoundType& type);
