#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "tessellation/data/QvTessellatedPoint.h"

class QvEdge;
class QvSolidFaceTessData;
class QvTopoContext;
class QvgSurface;

/// What is known of an edge that was cut into points: the points, and the face that did it.
class STessInfos {
 public:
  STessInfos();
  ~STessInfos();

  /// In the edge's own direction, with their indexes in the pool.
  QvTStructArray<QvTessellatedPoint>& GetTessPoints() { return points; }
  const QvTStructArray<QvTessellatedPoint>& GetTessPoints() const { return points; }
  /// To be asked by each coedge that takes the points.  Two faces meet at an edge, and maybe some
  /// more; but a file of a few kilobytes may have a hundred thousand there, and these pay for the
  /// points as if they were new.  False when there are not so many left.
  bool PayForUse();

  QvTStructArray<QvTessellatedPoint> points;
  /// What faces have built on these points in the pool now in use, the first face's before all
  /// others.  They are the very stripes that are meshed.
  QvSArray<QvPtr<QvStripe>> stripes;
  /// The first face: its surface, and its record once that is complete.
  QvPtr<const QvgSurface> surface;
  QvPtr<QvSolidFaceTessData> record;
  unsigned int poolNumber = 0;

 private:
  unsigned int m_uses = 0;
};

/// Lets faces that share an edge share its points, so that they meet without a gap.  The first face
/// cuts the edge and stores its points here; the second one takes them, and only looks for their
/// places on its own surface.
///
///     bool isCurrent = false;
///     if (STessInfos* known = map.GetEntry(edge, isCurrent)) {
///       points = known->GetTessPoints();
///     } else {
///       // ... cut the edge, and build the stripe: only then do the points know their indexes
///       map.AddEntry(edge, points, stripe, surface);
///     }
///
/// The map keeps the edges alive that it knows, since it finds them by their addresses.
class QvEdgeTessellationMap : public QvMemoryManageableObject {
 public:
  QvEdgeTessellationMap();
  ~QvEdgeTessellationMap() override;
  QvEdgeTessellationMap(const QvEdgeTessellationMap&) = delete;
  QvEdgeTessellationMap& operator=(const QvEdgeTessellationMap&) = delete;

  // Coedges without an edge share nothing: null never has a number or an entry.

  /// A small number for each edge, in the order in which they are asked for; -1 for one without.
  int GetEdgeIndex(const QvEdge* edge) const;
  int AddEdgeIndex(const QvEdge* edge);

  /// Stores what a face has made of an edge, in place of an older entry.  `stripe` may be null.
  void AddEntry(const QvEdge* edge, const QvTStructArray<QvTessellatedPoint>& points,
                const QvPtr<QvStripe>& stripe, const QvgSurface* surface);
  /// Null, with `isCurrent` untouched, for an unknown edge.  `isCurrent` becomes false when the
  /// points stand in a pool that is no longer in use: then they have no index, each time anew, and
  /// are added to the new one.
  STessInfos* GetEntry(const QvEdge* edge, bool& isCurrent);
  /// Forgets the edge, and its number too.
  void RemoveEntry(const QvEdge* edge);
  /// Forgets all edges of a context, before its geometry is released.
  void RemoveEntriesOf(const QvTopoContext& context);

  /// Adds the stripe of a further face.  These three do nothing for an unknown edge.
  void ModifyEntry(const QvEdge* edge, const QvPtr<QvStripe>& stripe);
  void SetSurfaceAt(const QvEdge* edge, const QvgSurface* surface);
  void SetSolidFaceTessDataAt(const QvEdge* edge, const QvPtr<QvSolidFaceTessData>& record);

  /// Says that a new pool is in use.  Entries lose the stripes and the record of the old one.
  void NewPoolOfPointsID();
  unsigned int GetPoolOfPointsID() const { return m_poolNumber; }

 private:
  struct Known {
    QvPtr<const QvEdge> edge;
    int index = -1;
    std::unique_ptr<STessInfos> entry;
  };
  Known& Find(const QvEdge* edge);
  STessInfos* FindEntry(const QvEdge* edge) const;

  std::unordered_map<const QvEdge*, Known> m_edges;
  int m_nextIndex = 0;
  unsigned int m_poolNumber = 0;
  std::vector<const QvEdge*> m_cutForPool;  // whose entries were made for the pool in use
};
