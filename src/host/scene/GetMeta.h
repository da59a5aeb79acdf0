/// Finds what is written about a scene's node under one heading, such as "Basic".
///
///     if (e3_var basic = GetMeta(node, "Basic", /*add=*/1); basic.Type() == kVarObject)
///       *basic.At("Colour") = "black";
#pragma once

#include "host/scene/e3_var.h"

/// The object under `name` in the node's metadata: void where there is none, unless `add` makes
/// it.  It is shared with the node, so that entries written to it are the node's.
e3_var GetMeta(e3_EXTENSION* extension, const char* name, int add);
