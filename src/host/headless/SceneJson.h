/// Writes a scene with everything that the host holds of it, as one JSON document for other
/// programs.  tests/import/demonstration.json is an example with every part of it.
///
/// Lists of numbers are flat: x, y, z, x, y, z, and so on.  Matrices are written row by row as the
/// host holds them, for row vectors, with the translation last.  "mesh", "material" and "camera"
/// are positions in the lists of these names, from 0; so a mesh that many nodes share stands there
/// once.  Templates name nodes by their "number".  "shown" is a node's own flag, whatever hangs
/// above it.  What is absent is null or an empty list.  Names that are there must stay; what the
/// host learns to hold may be added.
#pragma once

#include <cstdio>

#include "host/headless/Host.h"
#include "host/headless/Scene.h"

namespace headless {

/// `version` is the plug-in's answer about itself.
void WriteJson(std::FILE* out, const Importer& importer, const std::wstring& version, Scene& scene);

}  // namespace headless
