#pragma once

#include "tests/support/PrcGeometry.h"

class QvgSurface;

namespace PrcExact {

/// The record of a surface that was read, for those that a compact body takes over whole: splines,
/// what splines, lines and arcs sweep, offsets, and balls and rings without a border.  Throws for
/// other kinds.
Ptr OfSurface(const QvgSurface& surface);

}  // namespace PrcExact
