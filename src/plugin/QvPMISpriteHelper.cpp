/*
 * Hangs a mesh on a scene node so that it turns about one point of the model, and tells what room
 * it takes there; the constructor measures the mesh before it may shrink the box that the host
 * sees, and Build works from that measure.
 */
#include "plugin/QvPMISpriteHelper.h"

#include <utility>

#include "host/scene/MATRIX3D.h"
#include "plugin/HostPoints.h"
#include "plugin/SceneNodes.h"

QvPMISpriteHelper::QvPMISpriteHelper(HostPtr<e3_MESH> mesh, const POINT3D& position, bool keepsSize)
    : m_mesh(std::move(mesh)), m_position(position), m_box(m_mesh->box), m_keepsSize(keepsSize) {
  if (!keepsSize) return;
  // Nobody knows how much of the model it covers, so it counts as a point.
  m_mesh->style |= kStyleBoxGiven;
  m_mesh->box = {position, position};
}

void QvPMISpriteHelper::Build(e3_NODE& node) const {
  node.SetObject(m_mesh.get());
  MATRIX3D anchor;
  anchor.SetTranslate(m_position);
  node.SetAnchor(anchor);
  node.extent = m_box.Width();
  if (m_keepsSize) {
    const float box[] = {m_box.min.x, m_box.min.y, m_box.min.z,
                         m_box.max.x, m_box.max.y, m_box.max.z};
    std::copy(std::begin(box), std::end(box), node.data);
    node.dataSize = sizeof node.data;
  }
  gSetExtendedStyle(node, m_keepsSize ? kNodeKeepsSize : kNodeFacesViewer);
}

QvgBoundingBox QvPMISpriteHelper::Box() const {
  const QvgVector3d position = FromHost(m_position);
  if (m_keepsSize) return {position, position};
  // The mesh has the position at its origin: with position (10, 0, 0), a corner at (1, 2, 0) lies
  // at (11, 2, 0).
  return {position + FromHost(m_box.min), position + FromHost(m_box.max)};
}
