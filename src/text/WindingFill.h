#pragma once

#include <vector>

#include "text/KZDYXText.h"

/// Fills contours that cross themselves or each other, as variable fonts draw them on purpose: all
/// that they run around, their turns to the left less those to the right.  So a letter is whole
/// where its parts overlap, and a hole is a contour that runs against the one around it.
///
///     FillByWinding({bar.points, stem.points}, points, indices);
///
/// Appends triangles that turn counterclockwise, and meet corner to corner.  There are none for
/// contours that cross more often than those of any letter do.
void FillByWinding(const std::vector<std::vector<yx_Point2D>>& contours,
                   std::vector<yx_Point2D>& points, std::vector<int>& indices);
