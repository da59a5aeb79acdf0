#pragma once

#include "brep/QvBrepData.h"

/// What the tessellator asks of the topology beside its walks.
class QvBrepDataTools {
 public:
  /// `out` is a new face on a copy of the surface, bounded by the sides of its domain (see
  /// QvOuterLoop::AddSidesOfDomain).  Its edges have vertices only if asked for.
  static enum_QvStatus MakeFaceWithSurface(const QvgSurface& surface, double tolerance,
                                           bool withVertices, QvFace*& out);
  /// The same for a face that exists: its new outer loop goes round its own domain, if it has one,
  /// and then stands for it: the face gets the domain of the surface.  20, with the face unchanged,
  /// when the own one leaves the surface.
  static enum_QvStatus MakeFaceWithSurface(const QvgSurface& surface, double tolerance,
                                           bool withVertices, QvFace& face);
  /// The same as a body of that one face.
  static enum_QvStatus MakeBrepDataWithSurface(const QvgSurface& surface, double tolerance,
                                               bool withVertices, QvBrepData*& out);

  /// The coedges that meet at the start or the end of the coedge's edge, in all faces round that
  /// corner, each once.  `isAtEnd` tells for each whether its loop ends it there, or begins it.
  static void GetCoEdgesTouchingAnEdgeExtrema(const QvPtr<QvCoEdge>& coEdge, bool atEdgeEnd,
                                              QvSArray<QvPtr<QvCoEdge>>& coEdges,
                                              QvTArray<bool>& isAtEnd);
};
