#pragma once

#include "tessellation/brep/STmpStripe.h"
#include "tessellation/brep/TessellateCoEdge.h"

/// Makes the stripes of a loop from whatever curves its coedges have.  Curves in space go first;
/// their points find their places on the face afterwards, each coedge from where the one before it
/// ended.
///
///     QV_RETURN_IF_FAILED(STess3dClosedLoop(how, pool).GetTessellation(stripes));
class STess3dClosedLoop {
 public:
  STess3dClosedLoop(const CoEdgeCutting& how, QvPoolOfPoints& pool);
  /// -1 for a loop without coedges, and for a coedge without curves that is no point.
  enum_QvStatus GetTessellation(QvArrayOfStripes& stripes);

 private:
  enum_QvStatus FirstPassMakeTmpStripes();
  void CalculateStartEdge();
  enum_QvStatus SecondPassProjectStripes();
  void MoveIntoDomain();
  enum_QvStatus ThirdPassMakeStripes(QvArrayOfStripes& stripes);

  enum_QvStatus CutCoEdge(const QvCoEdge& coEdge, STmpStripe& stripe) const;
  bool IsToProject(const QvCoEdge& coEdge) const;
  double ToleranceAtStart(const QvCoEdge& coEdge) const;

  const CoEdgeCutting& m_how;
  const QvSArray<QvPtr<QvCoEdge>> m_coEdges;  // all that have a length, or a curve that tells
  SurfaceSeams m_seams;
  double m_tolerance;     // for projections
  double m_usualAtStart;  // how near to a seam a coedge begins on it, where none tells that itself
  QvPoolOfPoints& m_pool;
  QvSArray<STmpStripe> m_tmpStripes;  // one for each coedge
  unsigned int m_startEdge = 0;       // where the search for places begins
  bool m_startSecure = false;         // it has its places already
};

/// The shorter way for a loop whose coedges all have UV curves.
enum_QvStatus stMakeStripesFromCoEdgeTessellation(const CoEdgeCutting& how, QvPoolOfPoints& pool,
                                                  QvArrayOfStripes& stripes);
