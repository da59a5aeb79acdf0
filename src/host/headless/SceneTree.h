/// Prints a scene for a person: what it holds in all, then its tree, one node a line.
#pragma once

#include <cstdio>

#include "host/headless/Scene.h"

namespace headless {

void PrintTree(std::FILE* out, Scene& scene);

}  // namespace headless
