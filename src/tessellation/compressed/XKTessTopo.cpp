/*
 * Numbers vertices and edges in the order they are added, and finds the edge between two vertices.
 * An edge stands in the linked lists of both its ends, and FindEdge walks the shorter one. Where
 * both ends have more than kManyEdges the map alone answers, so whatever adds, moves or removes an
 * edge must keep lists and map in step.
 */
#include "tessellation/compressed/XKTessTopo.h"

#include <utility>

void XKTessTopo::Reserve(std::size_t vertices, std::size_t edges) {
  m_vertices.reserve(vertices);
  m_edges.reserve(edges);
}

unsigned int XKTessTopo::AddVertex(const PrcPt& point) {
  m_vertices.emplace_back();
  m_vertices.back().point = point;
  return VertexCount() - 1;
}

unsigned int XKTessTopo::GetOrCreateXKTessEdge(unsigned int a, unsigned int b) {
  if (a > b) std::swap(a, b);
  const unsigned int found = FindEdge(a, b);
  return found != kNoEdge ? found : AddEdge(a, b);
}

// Does not search: a pair that has an edge already would get a second one.
unsigned int XKTessTopo::AddEdge(unsigned int a, unsigned int b) {
  if (a > b) std::swap(a, b);
  const unsigned int added = static_cast<unsigned int>(m_edges.size());
  m_edges.emplace_back();
  m_edges.back().vertices[0] = a;
  m_edges.back().vertices[1] = b;
  AddToList(added, 0);
  // An edge from a vertex to itself is entered once, so that edgeCount stays right; EndAt answers
  // 0 for it.
  if (a != b) AddToList(added, 1);
  if (HasMany(a) || HasMany(b)) AddToMap(added);
  return added;
}

unsigned int XKTessTopo::FindEdge(unsigned int lower, unsigned int higher) const {
  if (HasMany(lower) && HasMany(higher)) {
    const auto found = m_edgesOfMany.find({lower, higher});
    return found == m_edgesOfMany.end() ? kNoEdge : found->second;
  }
  const bool hasLowerFewer = m_vertices[lower].edgeCount < m_vertices[higher].edgeCount;
  const unsigned int vertex = hasLowerFewer ? lower : higher;
  unsigned int edge = m_vertices[vertex].firstEdge;
  while (edge != kNoEdge &&
         (m_edges[edge].vertices[0] != lower || m_edges[edge].vertices[1] != higher)) {
    edge = NextEdge(edge, vertex);
  }
  return edge;
}

void XKTessTopo::AddToList(unsigned int edge, int end) {
  XKTessVertex& vertex = m_vertices[m_edges[edge].vertices[end]];
  m_edges[edge].next[end] = vertex.firstEdge;
  vertex.firstEdge = edge;
  ++vertex.edgeCount;
}

// Enters a new edge where it belongs there; and when one of its ends has just got too many, the
// older edges of that end.
void XKTessTopo::AddToMap(unsigned int added) {
  const auto add = [this](unsigned int edge) {
    const auto& [lower, higher] = m_edges[edge].vertices;
    if (HasMany(lower) && HasMany(higher)) m_edgesOfMany[{lower, higher}] = edge;
  };
  add(added);
  for (const unsigned int vertex : m_edges[added].vertices) {
    if (m_vertices[vertex].edgeCount != kManyEdges + 1) continue;
    // The 65th edge tips the vertex over, and the 64 before it may not be in the map yet.
    // AddToList has just put `added` in front, so starting there reaches them all.
    for (unsigned int edge = added; edge != kNoEdge; edge = NextEdge(edge, vertex)) add(edge);
  }
}

enum_QvStatus XKTessTopo::RemoveOnEdgeList(unsigned int vertex, unsigned int edge) {
  // `link` points to the number that leads to the current edge, be it firstEdge or a `next`, so
  // the first edge needs no case of its own.
  unsigned int* link = &m_vertices[vertex].firstEdge;
  while (*link != edge) {
    if (*link == kNoEdge) return kStatusSevere;
    XKTessEdge& before = m_edges[*link];
    link = &before.next[before.EndAt(vertex)];
  }
  *link = std::exchange(m_edges[edge].next[m_edges[edge].EndAt(vertex)], kNoEdge);
  --m_vertices[vertex].edgeCount;
  // The key is made of the two ends, so this must happen before MoveEnd changes one.
  m_edgesOfMany.erase({m_edges[edge].vertices[0], m_edges[edge].vertices[1]});
  return kStatusOk;
}

bool XKTessTopo::MoveEnd(unsigned int index, unsigned int from, unsigned int to) {
  if (QvFailed(RemoveOnEdgeList(from, index))) return false;
  XKTessEdge& edge = m_edges[index];
  edge.vertices[edge.EndAt(from)] = to;
  const bool mustSwap = edge.vertices[0] > edge.vertices[1];
  // The links must move along with their vertices, or the other end's list would run on wrongly: 2
  // to 5, with 2 moved to 9, becomes 5 to 9.
  if (mustSwap) {
    std::swap(edge.vertices[0], edge.vertices[1]);
    std::swap(edge.next[0], edge.next[1]);
  }
  AddToList(index, edge.EndAt(to));
  if (HasMany(edge.vertices[0]) || HasMany(edge.vertices[1])) AddToMap(index);
  return mustSwap;
}
