/// The look of a surface: colours and maps, all set as parameters.  Materials belong to their
/// scene; meshes and faces only point to them.
#pragma once

#include "host/interface/e3_GENERIC.h"

struct e3_MAP {
  bool hasAlpha = false;   // the bitmap's pixels carry their transparency
};

class e3_MATERIAL : public e3_GENERIC {
 public:
  plain::POINT3D GetDiffuse() {
    plain::POINT3D color;
    GetParam(kParamDiffuse, e3_Address(&color), kValueHost);
    return color;
  }

  e3_MAP maps[kMapChannels];
};
