/// The host's material: parameters and nothing else.
#pragma once

#include "host/headless/Object.h"
#include "host/interface/e3_MATERIAL.h"

namespace headless {

class Material final : public Object<e3_MATERIAL, kClassMaterial> {};

}  // namespace headless
