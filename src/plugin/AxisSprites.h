/// Coordinate systems show as three coloured axes.
#pragma once

#include "host/interface/e3_NODE.h"
#include "host/interface/e3_SPRITE.h"
#include "plugin/HostPtr.h"

/// An empty sprite, to be attached to the node of a coordinate system.
HostPtr<e3_SPRITE> createAxisSprite();

/// Draws the axes where the node stands, once the size of the scene is known.  They are as long as
/// asked for whatever the scale of the place.
void updateAxisSprite(e3_NODE& node, float length);
