#pragma once

#include "foundation/QvStatus.h"

class QvGraphicParameters;
class QvRepresentationItem;

/// Takes what was made of an item's exact geometry, while the file is read, to the scene: the
/// item's record (QvE3Mesh) keeps it in the form of a stored tessellation, and createMesh shows it
/// like one.  The import sets this function; see QvProductTessellation.
enum_QvStatus gE3MeshTessellationFn(QvRepresentationItem* item,
                                    const QvGraphicParameters& parameters);
