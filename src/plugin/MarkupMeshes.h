#pragma once

#include <vector>

#include "geometry/core/QvgBoundingBox.h"
#include "host/interface/e3_MESH.h"
#include "plugin/HostPtr.h"
#include "plugin/QvPMISpriteHelper.h"

class QvMarkup;

/// What a markup shows.  A part that stands in many places shares the meshes of its markups.
///
///     const MarkupMeshes meshes = CreateMarkupMeshes(markup, model.Unit());
///     meshes.Attach(*node);
struct MarkupMeshes {
  /// To a node of the markup.  What turns to the viewer may get nodes of its own below it.
  void Attach(e3_NODE& node) const;

  /// The boxes of all that, in the space of the node.  What keeps its size on the screen counts as
  /// the point where it stands.
  std::vector<QvgBoundingBox> Boxes() const;

  HostPtr<e3_MESH> mesh;                   // what stands still; null for nothing
  HostPtr<e3_MESH> leaders;                // or what else goes with the sprites; null for nothing
  std::vector<QvPMISpriteHelper> sprites;  // what turns to the viewer
  bool isOnTop = false;
};

/// The drawing of a markup with its leaders.  Without a drawing nothing shows.  `unit` is the
/// length of the model's unit in millimetres.
MarkupMeshes CreateMarkupMeshes(const QvMarkup& markup, double unit);
