/*
 * Keeps a box as three directions and a range of dot products on each, so growing it takes one dot
 * product per direction, and a corner is the sum of the directions times the chosen range ends.
 * Set the directions before adding points: SetAxis leaves the ranges as they are. The sum gives
 * back the true corner when the directions are at right angles.
 */
#include "geometry/core/QvgOrientedBox.h"

enum_QvStatus QvgOrientedBox::SetAxis(const QvgVector3d& a0, const QvgVector3d& a1,
                                      const QvgVector3d& a2) {
  m_axis[0] = a0;
  m_axis[1] = a1;
  m_axis[2] = a2;
  for (QvgVector3d& axis : m_axis) QV_RETURN_IF_FAILED(axis.normalize());
  return kStatusOk;
}

enum_QvStatus QvgOrientedBox::SetIntervals(const QvgInterval& r0, const QvgInterval& r1,
                                           const QvgInterval& r2) {
  m_range[0] = r0;
  m_range[1] = r1;
  m_range[2] = r2;
  return kStatusOk;
}

enum_QvStatus QvgOrientedBox::Set(const QvgVector3d& point, int) {
  for (int i = 0; i < 3; ++i) m_range[i].Set(point.dot(m_axis[i]), true);
  return kStatusOk;
}

void QvgOrientedBox::Enlarge(double d) {
  for (QvgInterval& range : m_range) range.Enlarge(d);
}

void QvgOrientedBox::Axis(QvgVector3d& a0, QvgVector3d& a1, QvgVector3d& a2) const {
  a0 = m_axis[0];
  a1 = m_axis[1];
  a2 = m_axis[2];
}

void QvgOrientedBox::Intervals(QvgInterval& r0, QvgInterval& r1, QvgInterval& r2) const {
  r0 = m_range[0];
  r1 = m_range[1];
  r2 = m_range[2];
}

bool QvgOrientedBox::IsValid() const {
  return m_range[0].IsValid() && m_range[1].IsValid() && m_range[2].IsValid();
}

QvgVector3d QvgOrientedBox::Corner(int i, int j, int k) const {
  const int pick[3] = {i, j, k};
  QvgVector3d corner;
  for (int n = 0; n < 3; ++n) {
    corner += m_axis[n] * m_range[n].Min();
    // A pick of 0 drops this term and leaves the minimum; 1 adds the whole length and reaches the
    // maximum.
    corner += m_axis[n] * (m_range[n].Max() - m_range[n].Min()) * pick[n];
  }
  return corner;
}

enum_QvStatus QvgOrientedBox::GetCorners(QvgVector3d out[8]) const {
  if (!IsValid()) return kStatusSevere;
  // The first two picks run 00, 10, 11, 01, once around the face at the third minimum, then again
  // at its maximum.
  for (int i = 0; i < 8; ++i) out[i] = Corner(i % 4 == 1 || i % 4 == 2, i % 4 >= 2, i >= 4);
  return kStatusOk;
}
