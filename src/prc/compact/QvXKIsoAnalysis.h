#pragma once

#include "brep/QvFace.h"
#include "prc/compact/QvXKPacking.h"

/// Finds out whether a face is a patch between four lines of its surface, of which two and the
/// corners suffice.  `sense` is that of the face in its shell.
///
///     packing.XKSetTarget(&face, std::make_unique<QvXKIsoCylinder>());
///     if (!InitXKIsoFace(packing, face, sense)) ...   // a record of another kind
///
/// The face has a record of an iso kind, and its edges have theirs.  Those that the face describes
/// get their curves.  Answers 1 only for a single loop of four edges that all come back within T of
/// where they were.  After a 0 the records are of no use.
int InitXKIsoFace(QvXKPacking& packing, const QvFace& face, QvSense sense);

/// The kind of patch that the surface would make, still to be analysed; null for surfaces without.
std::unique_ptr<QvXKFace> QvXKMakeIsoKind(const QvXKPacking& packing, const QvFace& face);
