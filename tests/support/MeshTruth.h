#pragma once

#include <array>
#include <string>
#include <vector>

#include "tests/support/BodyTruths.h"

/// The corners of triangles, counterclockwise as seen from outside.
using Triangles = std::vector<std::array<QvgVector3d, 3>>;

/// What is wrong with the triangles of a body, or an empty text.  They are right when
///   in a solid each edge is used by two triangles, once each way: equal positions are one point, and
///   triangles that have one twice don't count;
///   the area is at most 4 % of the curved one off, the volume that times the chord height;
///   each point of the truth has a triangle that looks its way, no farther than two chord heights.
std::string MeshFault(const BodyTruth& truth, const Triangles& triangles, double chordHeight);

/// Whether a triangle looks the point's way, no farther than `limit`.
bool IsCovered(const BodyTruth::Point& point, const Triangles& triangles, double limit);

class ImportedScene;

/// The same for a whole file: every body must stand in each of its places.  Curves are held to
/// their length.
std::string SceneFault(const BodyTruths& truths, const ImportedScene& scene);
