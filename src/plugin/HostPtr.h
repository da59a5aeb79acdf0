#pragma once

#include <memory>

#include "host/interface/e3_EXTENSION.h"

struct ReleaseToHost {
  void operator()(e3_interface* object) const { object->Release(); }
};

/// Holds the caller's reference to an object of the host, and gives it back at the end.
///
///     const HostPtr<e3_MESH> mesh(static_cast<e3_MESH*>(scene->CreateObject("e3_mesh")));
///     node->SetObject(mesh.get());   // the node takes a reference of its own
template <class T>
using HostPtr = std::unique_ptr<T, ReleaseToHost>;
