#pragma once

#include "geometry/core/QvSense.h"
#include "prc/model/QvStep.h"

/// The base of everything that an exact body is made of, from the body down to its vertices:
///
///     QvBrepData > QvConnex > QvShell > QvFace > QvLoop > QvCoEdge > QvEdge > QvVertex
///
/// Each level holds the one below through counted pointers.  Edges and vertices are shared; a face
/// may stand in two shells, with a sense of its own in each.
///
/// Items are never copied as they stand, since their parts know each other: see the Copy of faces
/// and bodies.
class QvTopoItem : public QvKind<QvTopoItem, QvStep, kTypeTopoItem, kPrcTopologyFamily> {
 public:
  QvTopoItem() = default;
  QvTopoItem(const QvTopoItem&) = delete;
  QvTopoItem& operator=(const QvTopoItem&) = delete;

  // All levels but the vertices have a FindOwningElement: it finds the element of kind `kind` that
  // lies inside the receiver and contains `item`, or null.  `path`, if given, receives the index
  // of the child followed at each level, from the receiver down to the coedge.  An edge knows its
  // vertices, and is asked for edges alone: 20 for another kind.
};
