#pragma once

#include "foundation/QvStatus.h"

class QvgCurve;
class QvgInterval;
class QvgVector3d;

/// Steps along a curve of any kind, from the user parameter `guess`, to where the way to `point`
/// leaves the curve at a right angle: that place is `parameter`, and `tolerance` a length along the
/// curve.  Without `extend` the steps stay in `interval`, or in the curve's own; a foot beyond an
/// end gives that end.  `overSeam` lets them pass the ends of a closed curve.
///
/// Answers -1 with `found` false when the steps lead nowhere.
enum_QvStatus QvgLocalPointSolve(const QvgCurve& curve, const QvgVector3d& point, double guess,
                                 double tolerance, bool& found, double& parameter, bool extend,
                                 bool overSeam, const QvgInterval* interval = nullptr);
