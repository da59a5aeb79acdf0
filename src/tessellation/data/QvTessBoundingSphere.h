#pragma once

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

  // Each answers 0, or 1 with the ball unchanged.

  /// Becomes the ball around a box; not for an empty one.
  int Initialise(const QvgBoundingBox& box);
  /// Grows to hold the box too.
  int AddBBox(const QvgBoundingBox& box);
  int AddBSphere(const QvTessBoundingSphere& other);
  /// Scales the centre too, seen from the origin; not by 0 or less.
  int Scale(double factor);

  void ReSet() { *this = QvTessBoundingSphere(); }

 private:
  /// The cube whose corners lie on the ball.
  QvgBoundingBox InnerCube() const;

  float m_center[3] = {};
  float m_radius = -1.0f;
};
