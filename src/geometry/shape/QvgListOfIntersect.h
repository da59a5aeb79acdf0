#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvgVector.h"

/// Tells whether any two of a set of segments in a plane cross, comparing only those that lie above
/// each other.  Segments that only share an end don't cross, so a polygon is given edge by edge:
///
///     QvgListOfIntersect edges;
///     for (int i = 0; i < n; ++i) edges.AddSegment(corners[i], corners[(i + 1) % n]);
///     if (edges.IsIntersection() == 1) ...
class QvgListOfIntersect {
 public:
  void AddSegment(const QvgVector2d& first, const QvgVector2d& second);
  /// 1 when two segments cross or three meet in a point, 0 when none do, -1 when a coordinate is
  /// not finite.
  int IsIntersection();

 private:
  struct stSegment {
    double XMin() const { return first.x; }
    double XMax() const { return second.x; }
    void SetYAt(double x);

    QvgVector2d first;   // the left end; the lower one of a vertical segment
    QvgVector2d second;
    double y = 0.0;      // where a vertical line, the sweep, cuts the segment
  };

  static bool IsBefore(const stSegment& a, const stSegment& b);
  void Insert(stSegment segment);
  int Retire(double x);
  void SweepTo(double x);
  bool HasCrossing() const;

  QvTStructArray<stSegment> m_segments;
  QvTStructArray<stSegment> m_bundle;  // those that the sweep cuts, from below
};
