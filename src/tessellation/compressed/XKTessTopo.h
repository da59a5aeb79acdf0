#pragma once

#include <cstddef>
#include <map>
#include <utility>
#include <vector>

#include "tessellation/compressed/PrcNormalData.h"
#include "tessellation/compressed/PrcPt.h"
#include "tessellation/compressed/PrcTextureData.h"

constexpr unsigned int kNoEdge = 0xFFFFFFFF;

struct XKTessVertex {
  PrcPt point;
  PrcNormalDataList normals;
  PrcTextureData::List textures;
  unsigned int firstEdge = kNoEdge;
  unsigned int edgeCount = 0;
};

struct XKTessEdge {
  unsigned int vertices[2] = {};              // the lower one first
  unsigned int next[2] = {kNoEdge, kNoEdge};  // in the lists of the two
  unsigned char triangles = 0;                // that have it; two at most
  bool isPushed = false;                      // whether the mesh was to go on over it, at any time

  /// The place of a vertex that is one of its ends.
  int EndAt(unsigned int vertex) const { return vertices[0] == vertex ? 0 : 1; }
};

/// The vertices of a mesh that is being made, and the edges between them: each new triangle must
/// find those that are there.
///
///     XKTessTopo mesh;
///     const unsigned int a = mesh.AddVertex(point), b = mesh.AddVertex(other);
///     XKTessEdge& edge = mesh.Edge(mesh.GetOrCreateXKTessEdge(a, b));
class XKTessTopo {
 public:
  void Reserve(std::size_t vertices, std::size_t edges);

  unsigned int AddVertex(const PrcPt& point);
  unsigned int VertexCount() const { return static_cast<unsigned int>(m_vertices.size()); }
  XKTessVertex& Vertex(unsigned int i) { return m_vertices[i]; }
  const XKTessVertex& Vertex(unsigned int i) const { return m_vertices[i]; }

  /// The edge between two vertices, which may be the same one.
  unsigned int GetOrCreateXKTessEdge(unsigned int a, unsigned int b);
  /// The same, or kNoEdge when there is none yet.
  unsigned int GetXKTessEdge(unsigned int a, unsigned int b) const {
    return a < b ? FindEdge(a, b) : FindEdge(b, a);
  }
  XKTessEdge& Edge(unsigned int i) { return m_edges[i]; }
  const XKTessEdge& Edge(unsigned int i) const { return m_edges[i]; }
  /// Frees their memory; the vertices stay.
  void DropEdges() { m_edges = std::vector<XKTessEdge>(); }

 protected:
  /// A new edge between two vertices that have none yet.
  unsigned int AddEdge(unsigned int a, unsigned int b);
  /// The edges of a vertex begin with its firstEdge, and end with kNoEdge.
  unsigned int NextEdge(unsigned int edge, unsigned int vertex) const {
    return m_edges[edge].next[m_edges[edge].EndAt(vertex)];
  }
  /// Takes an edge out of the list of one end.  -1 when it is not there.
  enum_QvStatus RemoveOnEdgeList(unsigned int vertex, unsigned int edge);
  /// Gives an edge another vertex for one of its ends.  There must be no edge to it yet.  Answers
  /// whether the two ends have changed places, since the lower one comes first.
  bool MoveEnd(unsigned int edge, unsigned int from, unsigned int to);

 private:
  // An edge is looked for in the list of that end which has fewer.  Where both have very many, the
  // search would take longer and longer: those edges stand in a map.
  static constexpr unsigned int kManyEdges = 64;
  bool HasMany(unsigned int vertex) const { return m_vertices[vertex].edgeCount > kManyEdges; }

  unsigned int FindEdge(unsigned int lower, unsigned int higher) const;
  void AddToList(unsigned int edge, int end);
  void AddToMap(unsigned int edge);

  std::vector<XKTessVertex> m_vertices;
  std::vector<XKTessEdge> m_edges;
  std::map<std::pair<unsigned int, unsigned int>, unsigned int> m_edgesOfMany;
};
