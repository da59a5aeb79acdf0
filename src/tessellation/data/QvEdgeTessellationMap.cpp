/*
 * Remembers for each edge its number and the points that the first face cut it into, for the faces
 * that come later. Both live in one map under the address of the edge, so removing an edge loses
 * both. Every entry carries the number of the pool it was made for; NewPoolOfPointsID raises the
 * current number, and GetEntry recognises older entries by the difference.
 */
#include "tessellation/data/QvEdgeTessellationMap.h"

#include "brep/QvEdge.h"
#include "brep/QvTopoContext.h"
#include "foundation/QvBudget.h"
#include "geometry/shape/QvgSurface.h"
#include "tessellation/data/QvSolidFaceTessData.h"

STessInfos::STessInfos() = default;
STessInfos::~STessInfos() = default;

bool STessInfos::PayForUse() {
  constexpr unsigned int kFree = 4;
  // The first four uses never touch the budget. From the fifth on, each takes as many points as
  // the edge has.
  return ++m_uses <= kFree || theTessellatedPoints.Take(points.GetSize());
}

QvEdgeTessellationMap::QvEdgeTessellationMap() = default;
QvEdgeTessellationMap::~QvEdgeTessellationMap() = default;

QvEdgeTessellationMap::Known& QvEdgeTessellationMap::Find(const QvEdge* edge) {
  Known& known = m_edges[edge];
  // The counted reference keeps the edge alive, so no other edge can appear at the address that
  // serves as its key.
  if (!known.edge) known.edge = edge;
  return known;
}

STessInfos* QvEdgeTessellationMap::FindEntry(const QvEdge* edge) const {
  const auto found = m_edges.find(edge);
  return found == m_edges.end() ? nullptr : found->second.entry.get();
}

int QvEdgeTessellationMap::GetEdgeIndex(const QvEdge* edge) const {
  const auto found = m_edges.find(edge);
  return found == m_edges.end() ? -1 : found->second.index;
}

int QvEdgeTessellationMap::AddEdgeIndex(const QvEdge* edge) {
  // A number is used up even without an edge, and asking again for a known edge replaces its
  // number.
  const int index = m_nextIndex++;
  if (edge) Find(edge).index = index;
  return index;
}

void QvEdgeTessellationMap::AddEntry(const QvEdge* edge,
                                     const QvTStructArray<QvTessellatedPoint>& points,
                                     const QvPtr<QvStripe>& stripe, const QvgSurface* surface) {
  if (!edge) return;
  auto entry = std::make_unique<STessInfos>();
  entry->points = points;
  if (stripe) entry->stripes.Add(stripe);
  entry->surface = surface;
  entry->poolNumber = m_poolNumber;
  Find(edge).entry = std::move(entry);
  m_cutForPool.push_back(edge);
}

STessInfos* QvEdgeTessellationMap::GetEntry(const QvEdge* edge, bool& isCurrent) {
  STessInfos* const entry = FindEntry(edge);
  if (!entry) return nullptr;
  isCurrent = entry->poolNumber == m_poolNumber;
  if (!isCurrent) {
    // The old indexes would lead into another pool. The entry keeps its old pool number, so this
    // happens at each call until AddEntry replaces it.
    for (QvTessellatedPoint& point : entry->points) point.SetIndexInPool(-1);
  }
  return entry;
}

// The address may remain in m_cutForPool. It is only looked up there and never followed, so the
// edge may be gone by then.
void QvEdgeTessellationMap::RemoveEntry(const QvEdge* edge) { m_edges.erase(edge); }

void QvEdgeTessellationMap::RemoveEntriesOf(const QvTopoContext& context) {
  QvSArray<QvPtr<QvEdge>> edges;
  context.GetEdges(edges);
  for (const QvPtr<QvEdge>& edge : edges) m_edges.erase(edge);
}

void QvEdgeTessellationMap::ModifyEntry(const QvEdge* edge, const QvPtr<QvStripe>& stripe) {
  if (STessInfos* const entry = FindEntry(edge)) entry->stripes.Add(stripe);
}

void QvEdgeTessellationMap::SetSurfaceAt(const QvEdge* edge, const QvgSurface* surface) {
  if (STessInfos* const entry = FindEntry(edge)) entry->surface = surface;
}

void QvEdgeTessellationMap::SetSolidFaceTessDataAt(const QvEdge* edge,
                                                   const QvPtr<QvSolidFaceTessData>& record) {
  if (STessInfos* const entry = FindEntry(edge)) entry->record = record;
}

// Only entries made since the last change can hold stripes that were built for the pool, so just
// these are visited. Points and surface stay, because later faces still need the same points.
void QvEdgeTessellationMap::NewPoolOfPointsID() {
  for (const QvEdge* edge : m_cutForPool) {
    if (STessInfos* const entry = FindEntry(edge)) {
      entry->stripes = {};
      entry->record = nullptr;
    }
  }
  m_cutForPool.clear();
  ++m_poolNumber;
}
