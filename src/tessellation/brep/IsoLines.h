#pragma once

#include "foundation/QvStatus.h"

class QvGraphicParameters;
class QvSolidFaceTessData;
class QvgSurface;

/// Draws lines of constant u and of constant v on a face, cut to its loops: the record gets as many
/// of them as the settings ask for in each region of the face, each with a stripe for every piece.
///
/// An open direction of n lines is cut into n + 1 equal parts.  Where the face goes all round, the
/// lines stand in the middle of n parts, so that none lies on the seam.
enum_QvStatus TessellateIsos(const QvgSurface& surface, const QvGraphicParameters& settings,
                             QvSolidFaceTessData& record);
