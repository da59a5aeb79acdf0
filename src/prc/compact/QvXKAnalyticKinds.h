#pragma once

#include "brep/QvFace.h"
#include "prc/compact/QvXKPacking.h"

/// The record of a face whose loops are stored in full: that of its surface's own kind, where this
/// brings the surface back within T, and else the surface as a whole.  All edges of the face have
/// their records.  Null without a surface.
std::unique_ptr<QvXKFace> QvXKMakeAnalyticKind(const QvXKPacking& packing, const QvFace& face);
