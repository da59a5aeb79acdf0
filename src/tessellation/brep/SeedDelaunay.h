#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvStatus.h"
#include "geometry/core/QvgDomain.h"

class QvGraphicParameters;
class QvSolidFaceTessData;
class QvgSurface;

/// Adds points inside a face whose outline stands in its record, as many as the settings want where
/// the surface bends.  Tells the mesher, too, how many there are along u and v, from which it sees
/// the surface's proportions.  Planes need neither; cones and most cylinders only the proportions.
enum_QvStatus SeedDelaunay(const QvgSurface& surface, const QvGraphicParameters& settings,
                           QvSolidFaceTessData& record);

/// What a face covers of its surface's parameters: one box, or one for each of its outer loops
/// where it goes round the surface.
QvTStructArray<QvgDomain> stComputeFaceRegions(const QvSolidFaceTessData& record,
                                               const QvgSurface& surface);
