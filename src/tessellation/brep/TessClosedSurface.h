#pragma once

#include "geometry/core/QvgDomain.h"

class QvFace;
class QvgSurface;

/// Whether a face goes all round its surface in one direction: `domain` covers the surface's own
/// there, and the surface's two ends meet within the tolerance.
bool TessClosedSurface(const QvgSurface& surface, const QvgDomain& domain, bool alongU,
                       double tolerance);
/// The domain in which a face is cut.  In the `closed` directions it is the surface's own, where
/// all points are found: what the face tells may begin anywhere.
QvgDomain TessDomainOf(const QvFace& face, const bool closed[2]);
