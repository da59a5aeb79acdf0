#pragma once

#include "brep/QvFace.h"

/// An iso face has four sides in its only loop.  The first two are stored with their curves; this
/// makes what the third and the fourth lack.
///
///          third
///      t <------- M       K, M, t and w are the corners.  Each new side is the opposite one, moved
///      |          ^       through the surface.
///      |          |
///      v          |
///      w -------> K
///          first
///
/// `isNew` tells for the third and the fourth side whether it has no curve yet; otherwise another
/// face has given it one.  `corner` is t, needed only when both are new.
enum_QvStatus QvXKCreateUnstoredEdges(QvFace& face, const bool (&isNew)[2],
                                      const QvPtr<QvVertex>& corner);
