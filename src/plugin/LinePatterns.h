#pragma once

#include "foundation/QvArrays.h"
#include "host/interface/e3_MESH.h"
#include "plugin/HostPtr.h"

/// Dashes the lines of a mesh.  The lengths are drawn and left out in turn, anew on each line; on
/// short and on very long lines they are stretched, so that the pattern can be seen.  A line that
/// is too short even for that stays whole.  The new mesh has vertices and lines alone.
///
/// Null when there is nothing to dash with or on: fewer than two lengths, one that is negative or
/// no number, a line without length, no line long enough, too many lines, or too many dashes in
/// this import (kMaxDashes).  Such lines are best drawn solid.
///
/// `scale` is the model's unit where the lengths were divided by it; its sign does not count.
HostPtr<e3_MESH> CreateLinePattern(const e3_MESH& mesh, const QvTArray<float>& lengths,
                                   double scale = 1);
