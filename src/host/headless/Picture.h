/// A picture that a plug-in had decoded for a material.
#pragma once

#include "host/headless/Living.h"
#include "host/headless/Pixels.h"
#include "host/interface/e3_API.h"

namespace headless {

class Picture final : public e3_PICTURE {
 public:
  void DeleteThis() override { delete this; }
  const char* GetInterfaceName() override { return "e3_picture"; }
  bool Decode(e3_STREAM* stream, const plain::e3_GUID& format, e3_CONTEXT* context) override;

  Pixels pixels;

 private:
  Living living{"e3_picture"};
};

}  // namespace headless
