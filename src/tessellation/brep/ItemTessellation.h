#pragma once

#include "foundation/QvStatus.h"

class QvReadGraphicParameters;
class QvRepresentationItem;

/// Cuts the exact geometry of an item, a body or a curve, and hands the result to
/// QvProductTessellation::stCallProcessTessellationFn in the model's units.  Faces that can't be
/// cut are left out, and the user hears how many they are.  -1 for an item of another kind.
///
/// Without a chord height in the settings, it follows from the size of the item.  The import gives
/// this function to QvProductTessellation.
enum_QvStatus TessellateItem(QvRepresentationItem& item, const QvReadGraphicParameters& settings);
