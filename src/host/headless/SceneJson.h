/// Writes a scene with everything that the host holds of it, for other programs.
#pragma once

#include <cstdio>

#include "host/headless/Host.h"
#include "host/headless/Scene.h"

namespace headless {

/// `version` is the plug-in's answer about itself.
void WriteJson(std::FILE* out, const Importer& importer, const std::wstring& version, Scene& scene);

}  // namespace headless
