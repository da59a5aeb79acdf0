#pragma once

#include <algorithm>
#include <cmath>

#include "foundation/QvStatus.h"
#include "foundation/QvgMath.h"

class QvgDeserialization;

/// A closed range of numbers [min, max]: the parameters of a curve, or an extent along an axis.
/// With max below min it is empty, as a new interval is.
class QvgInterval {
 public:
  QvgInterval() = default;
  QvgInterval(double min, double max) : m_min(min), m_max(max) {}

  /// Stores the bounds as they are, without ordering them.
  enum_QvStatus Init(double min, double max) {
    *this = QvgInterval(min, max);
    return kStatusOk;
  }
  /// Empties the interval.
  QvgInterval& Destroy() { return *this = QvgInterval(); }

  bool IsValid() const { return m_max >= m_min; }
  double Min() const { return m_min; }
  double Max() const { return m_max; }
  double Length() const { return IsValid() ? m_max - m_min : 0.0; }
  double Mid() const { return (m_max + m_min) * 0.5; }

  /// Grows to hold x; with `extend` false, or from an empty interval, x becomes all of it.
  enum_QvStatus Set(double x, bool extend) {
    if (!extend || !IsValid()) return Init(x, x);
    if (x < m_min) {
      m_min = x;
    } else if (x > m_max) {
      m_max = x;
    }
    return kStatusOk;
  }
  /// Moves both ends out by d; a negative d moves them in.
  QvgInterval& Enlarge(double d) { return *this = QvgInterval(m_min - d, m_max + d); }

  /// Both answer -1 when the result is empty.
  enum_QvStatus Intersection(const QvgInterval& other);
  enum_QvStatus Union(const QvgInterval& other);

  /// Strict: the ends don't count.
  bool IsPointIn(double x, bool strict) const {
    return strict ? m_min < x && x < m_max : m_min <= x && x <= m_max;
  }
  double ClosestPoint(double x) const { return x < m_min ? m_min : x > m_max ? m_max : x; }
  /// Intervals that touch are not disjoint, an empty one is disjoint from all.
  bool IsDisjoint(const QvgInterval& other) const {
    return !IsValid() || !other.IsValid() || m_min > other.m_max || m_max < other.m_min;
  }
  /// Whether both ends of `other` lie inside; strict: and at least one of them not on an end.
  bool IncludesStrict(const QvgInterval& other, bool strict) const {
    return IsPointIn(other.m_min, false) && IsPointIn(other.m_max, false) &&
           (!strict || IsPointIn(other.m_min, true) || IsPointIn(other.m_max, true));
  }
  /// The same with a tolerance that grows with the size of the bounds.
  bool IncludesTol(const QvgInterval& other, bool strict) const {
    const double tol = QvgMath::ToleranceZero(std::fabs(m_min) + std::fabs(m_max));
    return IsValid() && QvgInterval(m_min - tol, m_max + tol).IncludesStrict(other, strict);
  }

  /// 0 gives min, 1 gives max.
  double ParameterAt(double t) const { return (1.0 - t) * m_min + t * m_max; }
  /// The reverse; exactly 1 for max.  An interval without length answers its only value.
  double NormalizedParameterAt(double x) const {
    if (m_min == m_max) return m_min;
    return x == m_max ? 1.0 : (x - m_min) / (m_max - m_min);
  }

  /// Reads min and max; answers 1, or 0 when the data ends or is damaged.
  int Deserialize(QvgDeserialization* reader);  // in prc/reading/QvgGeometryRecords.cpp

 private:
  double m_min = 1.0;
  double m_max = -1.0;
};

inline enum_QvStatus QvgInterval::Intersection(const QvgInterval& other) {
  if (IsDisjoint(other)) {
    Destroy();
    return kStatusSevere;
  }
  return Init(std::max(m_min, other.m_min), std::min(m_max, other.m_max));
}

inline enum_QvStatus QvgInterval::Union(const QvgInterval& other) {
  if (!other.IsValid()) {
    if (IsValid()) return kStatusOk;
    Destroy();
    return kStatusSevere;
  }
  if (!IsValid()) return Init(other.m_min, other.m_max);
  return Init(std::min(m_min, other.m_min), std::max(m_max, other.m_max));
}
