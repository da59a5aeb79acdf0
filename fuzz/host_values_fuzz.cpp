// Any bytes, loaded as saved metadata: as an array or as a keyed object.
#include <cstddef>
#include <cstdint>

#include "host/headless/Streams.h"
#include "host/scene/VarArray.h"
#include "host/scene/VarObject.h"

// The low bit of the first byte picks the kind of object and the rest is loaded into it; loading
// must end in 1 or -4, and what loaded must also save.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  if (size == 0) return 0;
  headless::MemoryStream stream(data + 1, size - 1);
  e3_REFSOURCE* object = data[0] & 1 ? static_cast<e3_REFSOURCE*>(CreateVarArray())
                                     : static_cast<e3_REFSOURCE*>(CreateVarObject());
  const int status = object->Load(&stream, nullptr);
  if (status != 1 && status != -4) __builtin_trap();
  if (status == 1) {
    headless::MemoryStream saved(nullptr, 0);
    if (object->Save(&saved, nullptr) != 1) __builtin_trap();
  }
  // Reached after a refused load too.
  object->Release();
  return 0;
}
