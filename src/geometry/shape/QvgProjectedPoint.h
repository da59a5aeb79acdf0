#pragma once

#include "foundation/QvgVector.h"

// What a projection finds.  Both records are plain numbers, kept in lists of QvTStructArray.

/// A point of a curve that is nearest to a given point, or where the way to it leaves the curve
/// at a right angle.
struct QvgProjPtOnCrv {
  double distance = 0.0;   // to the given point, in model space
  unsigned int kind = 0;   // 0: found without a start value; 1: by steps from one
  double parameter = 0.0;  // the user parameter of the point found
  /// [0] the point found; the others are for solvers that also need the derivatives.
  QvgVector3d derivatives[4];

  const QvgVector3d& Point() const { return derivatives[0]; }
};

/// The same on a surface.
struct QvgProjPtOnSurf {
  double distance = 0.0;     // to the given point, in model space
  unsigned int status = 0;   // 0 from every projection
  QvgVector2d uv;            // the user parameters of the point found
  /// [3 i + j]: i times along u, j times along v.  [0] is the point found, where a projection says
  /// that it gives one.
  QvgVector3d derivatives[9];

  const QvgVector3d& Point() const { return derivatives[0]; }
};
