#pragma once

#include "geometry/core/QvgBoundingBox.h"
#include "host/interface/e3_MESH.h"
#include "host/interface/e3_NODE.h"
#include "host/scene/POINT3D.h"
#include "plugin/HostPtr.h"

/// A part of a markup that turns to the viewer about a point of the model.
class QvPMISpriteHelper {
 public:
  /// The mesh lies in the plane of the screen, with the point at its origin.  With `keepsSize` it
  /// looks equally large from near and far.
  QvPMISpriteHelper(HostPtr<e3_MESH> mesh, const POINT3D& position, bool keepsSize);

  /// Makes `node` show it.
  void Build(e3_NODE& node) const;

  /// Where it stands in the space of the node.
  QvgBoundingBox Box() const;

 private:
  HostPtr<e3_MESH> m_mesh;
  POINT3D m_position;
  BOX3D m_box;  // of the mesh
  bool m_keepsSize;
};
