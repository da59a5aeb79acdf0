#pragma once

#include "foundation/QvgVector.h"
#include "geometry/core/QvgBoxOf.h"

/// A rectangle in a surface's parameter plane: u from min.x to max.x, v from min.y to max.y.
/// Set, Union, Intersection with another domain, distances and the rest are in QvgBoxOf.
class QvgDomain : public QvgBoxOf<QvgDomain, QvgVector2d, 2> {
 public:
  using QvgBoxOf::QvgBoxOf;
  using QvgBoxOf::Intersection;

  double Area() const {
    const QvgVector2d d = Diagonal();
    return d.x >= 0.0 && d.y >= 0.0 ? d.x * d.y : 0.0;
  }
  /// Moves every side out by |d|: unlike an interval or a 3D box, a domain never shrinks here.
  QvgDomain& Enlarge(double d);

  /// (0, 0) gives min, (1, 1) gives max.
  QvgVector2d PointAt(double s, double t) const {
    return {Range(0).ParameterAt(s), Range(1).ParameterAt(t)};
  }
  /// For each axis: 0 or less picks the minimum, more the maximum.
  QvgVector2d Corner(int i, int j) const {
    return {i <= 0 ? m_min.x : m_max.x, j <= 0 ? m_min.y : m_max.y};
  }
  /// Anticlockwise from min.  Answers -1 with `out` untouched when the domain is empty.
  enum_QvStatus GetCorners(QvgVector2d out[4]) const;

  /// Strict: the edges don't count.
  bool IsPointIn(const QvgVector2d& p, bool strict) const { return Holds(p, 0.0, strict); }
  bool IsPointInWithTol(const QvgVector2d& p, double tol) const { return Holds(p, tol, false); }
  /// With a tolerance; strict: and the two domains are not the same, compared exactly.
  bool IncludesTol(const QvgDomain& other, bool strict) const {
    return Range(0).IncludesTol(other.Range(0), false) &&
           Range(1).IncludesTol(other.Range(1), false) && (!strict || DiffersFrom(other));
  }

  /// Where the line point + t direction runs inside: from tMin to tMax, which may be null and
  /// are not cut to the stretch between t = 0 and 1.  False when it misses the domain.
  bool Intersection(const QvgVector2d& point, const QvgVector2d& direction, double* tMin,
                    double* tMax) const;

  /// Reads min and max; answers 1, or 0 when the data ends or is damaged.
  int Deserialize(QvgDeserialization* reader);  // in prc/reading/QvgGeometryRecords.cpp
};
