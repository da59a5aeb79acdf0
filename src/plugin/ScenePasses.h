/// What is done to a scene as a whole, once all its nodes exist.
#pragma once

#include <vector>

#include "host/interface/e3_SCENE.h"

void ScaleRoots(e3_SCENE& scene, float factor);

/// A mirrored place turns triangles inside out.  Nodes there get copies of their meshes with the
/// corners the other way round; others may show the same mesh as it is.
void TurnMirroredMeshes(e3_SCENE& scene);

/// What is infinite or hidden does not count when the view is fitted to the scene; unless there is
/// nothing else.
void FitToSomething(e3_SCENE& scene);

/// Draws the coordinate systems, a twentieth of the scene long; one unit where there is nothing
/// else.
void DrawAxes(e3_SCENE& scene);

/// Planes and lines without end get a size that fits the rest of the scene, whatever the scale of
/// their places.
void CutInfiniteItems(const std::vector<e3_NODE*>& nodes);
