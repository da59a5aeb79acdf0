#pragma once

#include "foundation/QvStatus.h"

class QvgBoundingBox;

/// A ball that holds a tessellation, in single precision.  A new one is empty: its radius is
/// negative.
class QvTessBoundingSphere {
 public:
  QvTessBoundingSphere() = default;
  QvTessBoundingSphere(float x, float y, float z, float radius)
      : m_center{x, y, z}, m_radius(radius) {}

  double GetCenterX() const { return m_center[0]; }
  double GetCenterY() const { return m_center[1]; }
  double GetCenterZ() const { return m_center[2]; }
  double GetRadius() const { return m_radius; }

  // A failure leaves the ball unchanged.

  /// Becomes the ball around a box; not for an empty one.
  enum_QvStatus Initialise(const QvgBoundingBox& box);
  /// Grows to hold the box too.
  enum_QvStatus AddBBox(const QvgBoundingBox& box);
  enum_QvStatus AddBSphere(const QvTessBoundingSphere& other);
  /// Scales the centre too, seen from the origin; not by 0 or less.
  enum_QvStatus Scale(double factor);

  void ReSet() { *this = QvTessBoundingSphere(); }

 private:
  /// The cube whose corners lie on the ball.
  QvgBoundingBox InnerCube() const;

  float m_center[3] = {};
  float m_radius = -1.0f;
};
