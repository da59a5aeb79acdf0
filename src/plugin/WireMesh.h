/// Wires and sets of points as meshes.  Throws std::bad_alloc when the host has no memory for them.
#pragma once

#include "host/interface/e3_MESH.h"
#include "plugin/HostPtr.h"

class Qv3DWireTessData;
class QvCategory1LineStyle;
class QvPointSet;

/// Segments may have colours of their own; the others have that of the style.  What was made of an
/// exact curve is dashed as the style says, and so is a single line through all points.
HostPtr<e3_MESH> CreateWireMesh(const Qv3DWireTessData& wires, const QvCategory1LineStyle& style,
                                bool isExactCurve);

HostPtr<e3_MESH> CreatePointMesh(const QvPointSet& points, const QvCategory1LineStyle& style);
