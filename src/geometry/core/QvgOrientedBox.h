#pragma once

#include "foundation/QvgVector.h"
#include "geometry/core/QvgInterval.h"

/// A box along three directions of its own, in which curves and surfaces report their extent.
/// The range on each direction holds the dot products of the points with it, measured from the
/// origin of space.  A new box is empty and lies along the axes of space.
///
///     QvgOrientedBox box;
///     if (QvFailed(box.SetAxis(x, y, z))) return ...;
///     for (const QvgVector3d& p : points) box.Set(p);
class QvgOrientedBox {
 public:
  /// Makes each direction a unit vector; nobody tests for right angles.  Answers -1 at the first
  /// one without length, which becomes zero; those after it stay as given.
  enum_QvStatus SetAxis(const QvgVector3d& a0, const QvgVector3d& a1, const QvgVector3d& a2);
  enum_QvStatus SetIntervals(const QvgInterval& r0, const QvgInterval& r1, const QvgInterval& r2);
  /// Grows to hold the point.  The number is not used.
  enum_QvStatus Set(const QvgVector3d& point, int = 1);
  /// Moves every side out by d.
  void Enlarge(double d);
  /// Back to a new box.
  void Destroy() { *this = QvgOrientedBox(); }

  void Axis(QvgVector3d& a0, QvgVector3d& a1, QvgVector3d& a2) const;
  void Intervals(QvgInterval& r0, QvgInterval& r1, QvgInterval& r2) const;
  bool IsValid() const;
  /// For each direction 0 picks the minimum and 1 the maximum.
  QvgVector3d Corner(int i, int j, int k) const;
  /// In the order of QvgBoundingBox::GetCorners.  Answers -1 with `out` untouched when empty.
  enum_QvStatus GetCorners(QvgVector3d out[8]) const;

 private:
  QvgVector3d m_axis[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  QvgInterval m_range[3];
};
