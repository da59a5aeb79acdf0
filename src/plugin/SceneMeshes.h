/// Turns the items of a part into meshes.
#pragma once

#include "host/interface/e3_MESH.h"
#include "plugin/HostPtr.h"

class QvCategory1LineStyle;
class QvNuvoCascadedAttributes;
class QvRepresentationItem;

/// What the walk has to know about an item beside its mesh.
struct MeshFindings {
  unsigned int extendedStyle = 0;  // bits for the node (EExtendedStyle)
  double tolerance = 0.0;          // of geometry in a compressed form
  bool infinite = false;           // the mesh is to be cut to the size of the scene
  bool hidden = false;             // neither side of the surface shows
};

/// Whether a surface in this style is seen from neither side.
bool ShowsNoSide(const QvCategory1LineStyle& style);

/// The mesh of an item as it looks under `attributes`, shared with other nodes where it looks the
/// same there.  Null for an item that has nothing to show.
HostPtr<e3_MESH> createMesh(QvRepresentationItem& item, const QvNuvoCascadedAttributes& attributes,
                            MeshFindings& findings);
