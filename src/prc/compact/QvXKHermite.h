#pragma once

#include <memory>

#include "geometry/shape/QvgCurve.h"
#include "prc/compact/QvXKCurve.h"
#include "prc/compact/QvXKPacking.h"

/// Packs a curve of any kind as cubic pieces, chosen by halving it until each of them follows it:
/// the nearer, the more points.  `start` and `end` are the curve's own, on the grid of vertices.
///
/// The pieces keep half of T where they can.  A curve that cannot be followed that closely, such as
/// one with jumps, is followed within 10, 100 or 1,000 times as much, and at last by 100 chords.
/// 0 for a curve that cannot be evaluated, and for one that needs more points than a record counts.
int QvXKCreateHermiteCurve(const QvXKPacking& packing, const QvgCurve& curve,
                           const QvgVector3d& start, const QvgVector3d& end,
                           std::unique_ptr<QvXKCurve>& stored);
