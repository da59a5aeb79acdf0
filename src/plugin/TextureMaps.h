/// Lays the textures of a file over the host's materials.
#pragma once

#include "host/interface/e3_MATERIAL.h"

class QvTextureApplication;

/// Gives `material` the maps of a texture, and of those that lie over it.
void SetMaps(e3_MATERIAL& material, const QvTextureApplication& texture);
