#pragma once

#include "foundation/QvStatus.h"

class QvGraphicParameters;
class QvSolidFaceTessData;
class QvgSurface;

/// Adds points inside a face whose outline stands in its record, as many as the settings want where
/// the surface bends.  Tells the mesher, too, how many there are along u and v, from which it sees
/// the surface's proportions.  Planes need neither; cones and most cylinders only the proportions.
enum_QvStatus SeedDelaunay(const QvgSurface& surface, const QvGraphicParameters& settings,
                           QvSolidFaceTessData& record);
