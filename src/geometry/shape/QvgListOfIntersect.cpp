#include "geometry/shape/QvgListOfIntersect.h"

#include <algorithm>
#include <cmath>
#include <limits>

// A vertical line sweeps over the plane from left to right, and `m_bundle` holds the segments that
// it cuts, ordered by height.  Where two of them cross, that order changes.  It is looked at
// wherever a segment begins or ends.

void QvgListOfIntersect::AddSegment(const QvgVector2d& first, const QvgVector2d& second) {
  stSegment segment;
  const bool isForward = first.x != second.x ? first.x < second.x : first.y <= second.y;
  segment.first = isForward ? first : second;
  segment.second = isForward ? second : first;
  m_segments.Add(segment);
}

// Exactly the end's own height at an end, since segments that meet there must agree.
void QvgListOfIntersect::stSegment::SetYAt(double x) {
  if (x >= second.x) {
    y = second.y;
  } else if (x <= first.x) {
    y = first.y;
  } else {
    y = first.y + (x - first.x) * (second.y - first.y) / (second.x - first.x);
  }
}

// By the left end; from a common one, by the height where the shorter segment ends.
bool QvgListOfIntersect::IsBefore(const stSegment& a, const stSegment& b) {
  const auto differ = [](double p, double q) { return !(std::fabs(p - q) < QvgMath::ZeroTol()); };
  if (differ(a.first.x, b.first.x)) return a.first.x < b.first.x;
  if (differ(a.first.y, b.first.y)) return a.first.y < b.first.y;
  stSegment left = a, right = b;
  const double x = std::min(a.XMax(), b.XMax());
  left.SetYAt(x);
  right.SetYAt(x);
  return differ(left.y, right.y) && left.y < right.y;
}

void QvgListOfIntersect::SweepTo(double x) {
  for (stSegment& segment : m_bundle) segment.SetYAt(x);
}

bool QvgListOfIntersect::HasCrossing() const {
  const stSegment* bundle = m_bundle.Value();
  for (unsigned int i = 1; i < m_bundle.GetSize(); ++i) {
    if (bundle[i].y < bundle[i - 1].y) return true;
    if (i >= 3 && bundle[i].y == bundle[i - 2].y) return true;  // three in one point
  }
  return false;
}

void QvgListOfIntersect::Insert(stSegment segment) {
  segment.y = segment.first.y;
  const stSegment* place =
      std::find_if(m_bundle.begin(), m_bundle.end(),
                   [&](const stSegment& other) { return segment.y < other.y; });
  m_bundle.InsertAt(place - m_bundle.begin(), segment);
}

// Takes out the segments that end before x, one after the other.
int QvgListOfIntersect::Retire(double x) {
  for (;;) {
    stSegment* next = std::min_element(
        m_bundle.begin(), m_bundle.end(),
        [](const stSegment& a, const stSegment& b) { return a.XMax() < b.XMax(); });
    if (next == m_bundle.end() || !(next->XMax() < x)) return 0;
    SweepTo(next->XMax());
    if (HasCrossing()) return 1;
    m_bundle.RemoveAt(next - m_bundle.begin());
  }
}

int QvgListOfIntersect::IsIntersection() {
  m_bundle.ReSet();
  for (const stSegment& s : m_segments) {
    if (!std::isfinite(s.first.x + s.first.y + s.second.x + s.second.y)) return -1;
  }
  // The comparison has a tolerance, which a plain sort does not survive.
  std::stable_sort(m_segments.begin(), m_segments.end(), IsBefore);
  for (const stSegment& segment : m_segments) {
    if (Retire(segment.XMin())) return 1;
    SweepTo(segment.XMin());
    Insert(segment);
    if (HasCrossing()) return 1;
  }
  return Retire(std::numeric_limits<double>::infinity());
}
