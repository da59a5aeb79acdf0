/*
 * Keeps a ball around boxes by way of boxes: to grow, it takes the cube inside the ball, joins the
 * new box to it and becomes the ball around both. The ball around the inner cube is the same ball
 * again, up to rounding, so a box within that cube changes nothing.
 */
#include "tessellation/data/QvTessBoundingSphere.h"

#include <cmath>

#include "geometry/core/QvgBoundingBox.h"

QvgBoundingBox QvTessBoundingSphere::InnerCube() const {
  const double half = m_radius / std::sqrt(3.0);
  const QvgVector3d center(m_center[0], m_center[1], m_center[2]), corner(half, half, half);
  return QvgBoundingBox(center - corner, center + corner);
}

enum_QvStatus QvTessBoundingSphere::Initialise(const QvgBoundingBox& box) {
  if (!box.IsValid()) return kStatusSevere;
  const QvgVector3d center = box.Center();
  for (int i = 0; i < 3; ++i) m_center[i] = static_cast<float>(center[i]);
  m_radius = static_cast<float>(box.Diagonal().length() / 2);
  return kStatusOk;
}

enum_QvStatus QvTessBoundingSphere::AddBBox(const QvgBoundingBox& box) {
  // An empty ball has no inner cube: its negative radius would turn the corners round.
  if (m_radius < 0.0f) return Initialise(box);
  QvgBoundingBox both = InnerCube();
  both.Union(box);
  return Initialise(both);
}

enum_QvStatus QvTessBoundingSphere::AddBSphere(const QvTessBoundingSphere& other) {
  if (other.m_radius < 0.0f) return kStatusOk;
  if (m_radius >= 0.0f) return AddBBox(other.InnerCube());
  *this = other;
  return kStatusOk;
}

enum_QvStatus QvTessBoundingSphere::Scale(double factor) {
  // Written as a negation so that NaN is refused too.
  if (!(factor > 0.0)) return kStatusSevere;
  for (float& coordinate : m_center) coordinate *= static_cast<float>(factor);
  m_radius *= static_cast<float>(factor);
  return kStatusOk;
}
