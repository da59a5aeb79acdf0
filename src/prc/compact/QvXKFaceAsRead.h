#pragma once

#include "brep/QvFace.h"
#include "prc/compact/QvXKPacking.h"

// Looking at a packed face as the reader will have it, before anything is written: what does not
// come back well enough is packed in another way.

/// The face with its loops, whose edges all have records.  It has no surface yet.
QvPtr<QvFace> QvXKMakeFaceAsRead(const QvXKPacking& packing, const QvFace& face);

/// Whether the surface of `read` lies within T of that of `face` all along its edges.  `isInverse`
/// tells that its normal points to the other side.
bool QvXKIsSameSurface(const QvXKPacking& packing, const QvFace& face, const QvFace& read,
                       bool& isInverse);
/// Whether all edges of `read` lie within T of those of `face`.
bool QvXKAreSameEdges(const QvXKPacking& packing, const QvFace& face, const QvFace& read);
