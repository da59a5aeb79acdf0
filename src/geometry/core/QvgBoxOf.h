#pragma once

#include "geometry/core/QvgInterval.h"

/// What QvgDomain and QvgBoundingBox have in common: an interval on each axis, and the corners
/// `min` and `max` that they make up.  Empty when one of the intervals is, as a new box is.
template <class Box, class Vector, int kAxes>
class QvgBoxOf {
 public:
  QvgBoxOf() {
    m_min[0] = 1.0;
    m_max[0] = -1.0;
  }
  QvgBoxOf(const Vector& min, const Vector& max) : m_min(min), m_max(max) {}

  /// Stores the corners as they are, without ordering their coordinates.
  enum_QvStatus Init(const Vector& min, const Vector& max) {
    m_min = min;
    m_max = max;
    return kStatusOk;
  }
  /// Empties the box.
  Box& Destroy() { return Self() = Box(); }

  bool IsValid() const {
    for (int i = 0; i < kAxes; ++i) {
      if (!(m_max[i] >= m_min[i])) return false;
    }
    return true;
  }
  Vector Min() const { return m_min; }
  Vector Max() const { return m_max; }
  Vector Center() const { return (m_min + m_max) * 0.5; }
  Vector Diagonal() const { return m_max - m_min; }
  QvgInterval Range(int axis) const { return {m_min[axis], m_max[axis]}; }

  /// Grows to hold p; with `extend` false, or from an empty box, p becomes all of it.  So a list
  /// of points is gathered with Set(points[i], i != 0).
  enum_QvStatus Set(const Vector& p, bool extend) {
    if (!extend || !IsValid()) return Init(p, p);
    for (int i = 0; i < kAxes; ++i) {
      if (p[i] < m_min[i]) {
        m_min[i] = p[i];
      } else if (p[i] > m_max[i]) {
        m_max[i] = p[i];
      }
    }
    return kStatusOk;
  }

  /// Both answer -1 when the result is empty.
  enum_QvStatus Intersection(const Box& other) {
    if (IsDisjoint(other)) {
      Destroy();
      return kStatusSevere;
    }
    for (int i = 0; i < kAxes; ++i) {
      m_min[i] = std::max(m_min[i], other.m_min[i]);
      m_max[i] = std::min(m_max[i], other.m_max[i]);
    }
    return kStatusOk;
  }
  enum_QvStatus Union(const Box& other) {
    if (other.IsValid()) {
      Set(other.m_min, true);
      return Set(other.m_max, true);
    }
    if (IsValid()) return kStatusOk;
    Destroy();
    return kStatusSevere;
  }

  /// Boxes that touch are not disjoint, an empty one is disjoint from all.
  bool IsDisjoint(const Box& other) const {
    for (int i = 0; i < kAxes; ++i) {
      if (Range(i).IsDisjoint(other.Range(i))) return true;
    }
    return false;
  }

  Vector ClosestPoint(const Vector& p) const {
    Vector closest;
    for (int i = 0; i < kAxes; ++i) closest[i] = Range(i).ClosestPoint(p[i]);
    return closest;
  }
  /// The points of the two boxes that are closest to each other: `p` here, `q` there.  Answers
  /// -1 with both untouched when a box is empty.
  enum_QvStatus GetClosestPoint(const Box& other, Vector& p, Vector& q) const {
    if (!IsValid() || !other.IsValid()) return kStatusSevere;
    for (int i = 0; i < kAxes; ++i) {
      QvgInterval common = Range(i);
      if (!QvFailed(common.Intersection(other.Range(i)))) {
        p[i] = q[i] = common.Mid();
      } else {
        const bool below = m_max[i] < other.m_min[i];
        p[i] = below ? m_max[i] : m_min[i];
        q[i] = below ? other.m_min[i] : other.m_max[i];
      }
    }
    return kStatusOk;
  }
  double MinimumDistanceTo(const Box& other) const {
    Vector gap;
    for (int i = 0; i < kAxes; ++i) {
      gap[i] = std::max({m_min[i] - other.m_max[i], other.m_min[i] - m_max[i], 0.0});
    }
    return gap.length();
  }
  double MaximumDistanceTo(const Box& other) const {
    Vector reach;
    for (int i = 0; i < kAxes; ++i) {
      reach[i] =
          std::max(std::fabs(m_min[i] - other.m_max[i]), std::fabs(m_max[i] - other.m_min[i]));
    }
    return reach.length();
  }
  double MinimumDistanceTo(const Vector& p) const { return ClosestPoint(p).Distance(p); }
  double MaximumDistanceTo(const Vector& p) const {
    Vector farthest;
    for (int i = 0; i < kAxes; ++i) {
      farthest[i] = Range(i).Mid() > p[i] ? m_max[i] : m_min[i];
    }
    return farthest.Distance(p);
  }

 protected:
  bool Holds(const Vector& p, double tol, bool strict) const {
    for (int i = 0; i < kAxes; ++i) {
      if (!QvgInterval(m_min[i] - tol, m_max[i] + tol).IsPointIn(p[i], strict)) return false;
    }
    return true;
  }
  bool DiffersFrom(const Box& inner) const {
    for (int i = 0; i < kAxes; ++i) {
      if (inner.m_min[i] > m_min[i] || inner.m_max[i] < m_max[i]) return true;
    }
    return false;
  }

  Vector m_min;
  Vector m_max;

 private:
  Box& Self() { return static_cast<Box&>(*this); }
};
