/// Makes meshes, and joins them.
#pragma once

#include <vector>

#include "host/interface/e3_MESH.h"
#include "plugin/HostPtr.h"

/// An empty mesh; null when the host has none to give.
HostPtr<e3_MESH> CreateMeshObject();

/// A point that no viewer can reach, since a number of its place is damaged, comes to lie on the
/// one before it.  Else a view that is to show all would show nothing.
void KeepPointsInReach(plain::POINT3D* points, int count);

/// Appends `sources` to `target`, all but their texture coordinates.  Each array grows once, so
/// many small meshes are best joined in one call.  False when the host has no memory for them.
bool MergeE3Mesh(e3_MESH& target, const std::vector<const e3_MESH*>& sources);
