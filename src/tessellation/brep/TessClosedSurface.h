#pragma once

#include "geometry/core/QvgDomain.h"

class QvFace;
class QvgSurface;

/// Whether a face goes all round its surface in one direction: `domain` is as long as the surface's
/// own there, wherever it begins, and the surface's two ends meet within the tolerance.
bool TessClosedSurface(const QvgSurface& surface, const QvgDomain& domain, bool alongU,
                       double tolerance);
/// The domain of a face that goes round in the `closed` directions: there it is the surface's own,
/// in which all points are found.
QvgDomain TessDomainOf(const QvFace& face, const bool closed[2]);
