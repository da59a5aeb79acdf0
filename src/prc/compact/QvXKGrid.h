#pragma once

#include "foundation/QvgVector.h"

/// The grids of one compact body, which all follow from its tolerance T: how far edges may lie from
/// their faces.  What is packed has to know the points as the reader will have them.
///
///     const QvXKGrid grid(0.001);
///     const QvgVector3d stored = GetCompactPt(point, grid.XKVertexSerialTol());
class QvXKGrid {
 public:
  explicit QvXKGrid(double tolerance) : m_tolerance(tolerance) {}

  double XKTolForCompactData() const { return m_tolerance; }
  /// How exactly curves are evaluated.
  double XKEvaluateTolForCompactData() const { return m_tolerance / 100; }
  /// The grid of vertices, centres and other single points.
  double XKVertexSerialTol() const { return m_tolerance / 100; }
  /// Below it two ends are one.
  double XKGranularity() const { return 1e-9; }

 private:
  double m_tolerance;
};

// The nearest multiple of `step`; halves round away from zero.  What is more than 2^32 - 1 steps
// long stays as it is.
double XKFindNearestDouble(double value, double step);
float XKFindNearestFloat(float value, float step);
/// The same for each coordinate.
QvgVector3d GetCompactPt(const QvgVector3d& point, double step);
