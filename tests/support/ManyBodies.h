/// Closed bodies that parts have by the hundred: balls under chips, rings, bars with grooves.
///
///     std::vector<PrcExact::Ptr> balls;
///     for (int i = 0; i < 64; ++i) balls.push_back(ManyBodies::Ball(ManyBodies::InGrid(i, 8, 1)));
///     const ImportedScene scene(PrcExact::FileOf(balls));
#pragma once

#include "tests/support/PrcGeometry.h"

namespace ManyBodies {

/// The place of a number in rows of so many.
PrcPoint InGrid(int i, int inRow, double distance);

PrcExact::Ptr Ball(const PrcPoint& centre, double radius = 0.25);
PrcExact::Ptr Ring(const PrcPoint& centre, double majorRadius = 0.35, double minorRadius = 0.1);
/// The same ring, stored as a fillet.
PrcExact::Ptr FilletRing(const PrcPoint& centre, double majorRadius = 0.35,
                         double minorRadius = 0.1);
PrcExact::Ptr Box(const PrcPoint& centre, double side = 0.5);
/// A round bar along z, and round it so many grooves of half a circle.
PrcExact::Ptr TurnedPart(const PrcPoint& start, int grooves, double radius = 1);

}  // namespace ManyBodies
