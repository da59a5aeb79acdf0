#pragma once

#include "foundation/QvgVector.h"
#include "geometry/core/QvgInterval.h"

class QvgCurve;
class QvgDomain;
class QvgSurface;

/// How far a curve of the parameter plane may be off, in space: at its ends, and between them.
struct UVCurveError {
  double atStart = 0.0, atEnd = 0.0, between = 0.0;
};

/// Where such a curve lies to the seams.  Writers approximate it: one along a seam wavers about it,
/// and would come back a whole period away wherever it is beyond; and one that ends at a seam ends
/// beside it.
class CurveAtSeams {
 public:
  CurveAtSeams(const QvgSurface& surface, const QvgDomain& domain, bool closedU, bool closedV,
               const QvgCurve& curve, const UVCurveError& error);
  /// Moves the curve's place at the parameter `t` onto the seams on which it should be.
  void Correct(double t, QvgVector2d& uv) const;
  /// The same for a curve that lies along a seam as a whole; others stay.  While a curve is cut, an
  /// end that was moved alone would look like a fold.
  void CorrectAlong(QvgVector2d& uv) const {
    for (const int axis : {0, 1}) {
      if (m_runsAlong[axis]) uv[axis] = SeamNear(axis, uv[axis]);
    }
  }

 private:
  double SeamNear(int axis, double value) const;
  bool IsAtSeam(int axis, const QvgVector2d& uv, double tolerance) const;
  bool IsAtSeam(int axis, const QvgCurve& curve, double t, double tolerance) const;
  bool RunsAlong(int axis, const QvgCurve& curve, double tolerance) const;

  const QvgSurface& m_surface;
  const QvgDomain& m_domain;
  const bool m_closed[2];
  const QvgInterval m_interval;
  // By axis: what starts there, ends there, and lies there as a whole.
  bool m_starts[2] = {}, m_ends[2] = {}, m_runsAlong[2] = {};
};
