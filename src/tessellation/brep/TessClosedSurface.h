#pragma once

class QvgDomain;
class QvgSurface;

/// Whether a face goes all round its surface in one direction: `domain` covers the surface's own
/// there, and the surface's two ends meet within the tolerance.
bool TessClosedSurface(const QvgSurface& surface, const QvgDomain& domain, bool alongU,
                       double tolerance);
