#pragma once

#include "foundation/QvgVector.h"
#include "geometry/core/QvgBoxOf.h"

class QvgAxis2Placement;

/// The box along the axes of space that holds a curve, a surface, a part or a markup.
/// Set, Union, Intersection with another box, distances and the rest are in QvgBoxOf.
///
///     QvgBoundingBox box;
///     for (const QvgVector3d& p : points) box.Set(p, /*extend=*/true);
class QvgBoundingBox : public QvgBoxOf<QvgBoundingBox, QvgVector3d, 3> {
 public:
  using QvgBoxOf::QvgBoxOf;
  using QvgBoxOf::Intersection;

  /// 0 for a flat box.
  double Volume() const;
  /// The surface, which a flat box has too.
  double Area() const;
  /// Moves every side out by d; a negative d moves them in.
  QvgBoundingBox& Enlarge(double d);

  /// (0, 0, 0) gives min, (1, 1, 1) gives max.
  QvgVector3d PointAt(double s, double t, double r) const {
    return {Range(0).ParameterAt(s), Range(1).ParameterAt(t), Range(2).ParameterAt(r)};
  }
  /// For each axis: 0 or less picks the minimum, more the maximum.
  QvgVector3d Corner(int i, int j, int k) const {
    return {i <= 0 ? m_min.x : m_max.x, j <= 0 ? m_min.y : m_max.y, k <= 0 ? m_min.z : m_max.z};
  }
  /// The lower face anticlockwise from min, then the upper one.  Answers -1 with `out` untouched
  /// when the box is empty.
  enum_QvStatus GetCorners(QvgVector3d out[8]) const;

  /// Within `tol` of the box; strict: not at that very distance.
  bool IsPointIn(const QvgVector3d& p, double tol, bool strict) const {
    return Holds(p, tol, strict);
  }
  /// Without tolerance; strict: and the two boxes are not the same.
  bool IncludesStrict(const QvgBoundingBox& other, bool strict) const;

  /// Becomes the box of the eight corners, first scaled along the axes where `scale` is given,
  /// then mapped by the placement.  An empty box stays empty.
  enum_QvStatus Transform(const QvgAxis2Placement& placement, const QvgVector3d* scale);

  /// Whether the endless line point + t direction meets the box, and where: from tMin to tMax,
  /// which may be null.  A line that misses it leaves them at -DBL_MAX and DBL_MAX.  Answers 20
  /// for a direction shorter than 0.001.
  enum_QvStatus Intersection(const QvgVector3d& point, const QvgVector3d& direction, bool& hit,
                             double* tMin, double* tMax) const;

  /// Reads min and max; answers 1, or 0 when the data ends or is damaged.
  int Deserialize(QvgDeserialization* reader);  // in prc/reading/QvgGeometryRecords.cpp
};
