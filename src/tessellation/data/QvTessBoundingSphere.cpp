#include "tessellation/data/QvTessBoundingSphere.h"

#include <cmath>

#include "geometry/core/QvgBoundingBox.h"

QvgBoundingBox QvTessBoundingSphere::InnerCube() const {
  const double half = m_radius / std::sqrt(3.0);
  const QvgVector3d center(m_center[0], m_center[1], m_center[2]), corner(half, half, half);
  return QvgBoundingBox(center - corner, center + corner);
}

int QvTessBoundingSphere::Initialise(const QvgBoundingBox& box) {
  if (!box.IsValid()) return 1;
  const QvgVector3d center = box.Center();
  for (int i = 0; i < 3; ++i) m_center[i] = static_cast<float>(center[i]);
  m_radius = static_cast<float>(box.Diagonal().length() / 2);
  return 0;
}

int QvTessBoundingSphere::AddBBox(const QvgBoundingBox& box) {
  if (m_radius < 0.0f) return Initialise(box);
  QvgBoundingBox both = InnerCube();
  both.Union(box);
  return Initialise(both);
}

int QvTessBoundingSphere::AddBSphere(const QvTessBoundingSphere& other) {
  if (other.m_radius < 0.0f) return 0;
  if (m_radius >= 0.0f) return AddBBox(other.InnerCube());
  *this = other;
  return 0;
}

int QvTessBoundingSphere::Scale(double factor) {
  if (!(factor > 0.0)) return 1;
  for (float& coordinate : m_center) coordinate *= static_cast<float>(factor);
  m_radius *= static_cast<float>(factor);
  return 0;
}
