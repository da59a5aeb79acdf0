#pragma once

#include "foundation/QvgVector.h"

/// A plane on which markups lie, by one of its points and its normal, which may have any length.
class QvKwPlane {
 public:
  QvKwPlane(const QvgVector3d& point, const QvgVector3d& normal)
      : m_point(point), m_normal(normal) {}

  const QvgVector3d& GetPointOnPlane() const { return m_point; }
  const QvgVector3d& GetNormal() const { return m_normal; }

  /// How far a point lies above the plane, times the length of the normal.
  double operator*(const QvgVector3d& point) const { return m_normal.dot(point - m_point); }
  /// The point of the plane nearest to `point`; that itself when the normal has no length.
  QvgVector3d Project(const QvgVector3d& point) const {
    QvgVector3d up = m_normal;
    up.normalize();
    return point - up * up.dot(point - m_point);
  }

 private:
  QvgVector3d m_point;
  QvgVector3d m_normal;
};
