#pragma once

#include <cstdint>
#include <vector>

#include "foundation/QvBudget.h"
#include "geometry/core/QvgDomain.h"
#include "tessellation/delaunay/DlPool.h"
#include "tessellation/delaunay/QvDelaunayException.h"

/// A number of periods along u and along v, on a domain that closes on itself.
struct DlShift {
  int u = 0;
  int v = 0;

  DlShift operator+(DlShift o) const { return {u + o.u, v + o.v}; }
  DlShift operator-(DlShift o) const { return {u - o.u, v - o.v}; }
  bool operator==(DlShift o) const { return u == o.u && v == o.v; }
};

/// What a triangle keeps for one of its corners: a vertex, and the tags shiftU and shiftV.  A
/// triangle that spans the seam of a closed domain uses its far corners one period further on; the
/// vertex itself stays where it is.
class DlCorner {
 public:
  DlCorner() = default;  // no vertex
  explicit DlCorner(unsigned int vertex, DlShift tag = {})
      : m_code(vertex << 2 | (tag.v != 0 ? 2u : 0u) | (tag.u != 0 ? 1u : 0u)) {}

  unsigned int Vertex() const { return m_code >> 2; }
  DlShift Tag() const { return {static_cast<int>(m_code & 1), static_cast<int>(m_code >> 1 & 1)}; }

 private:
  std::uint32_t m_code = 0;
};

/// One side of a subsegment: the one on the right of its direction.  Number 0 is none.
class DlOrientedSubseg {
 public:
  DlOrientedSubseg() = default;
  explicit DlOrientedSubseg(unsigned int subseg, int side = 0) : m_code(subseg << 2 | side) {}

  unsigned int Subseg() const { return m_code >> 2; }
  int Side() const { return m_code & 1; }
  bool IsNone() const { return Subseg() == 0; }
  DlOrientedSubseg Reverse() const { return DlOrientedSubseg(Subseg(), 1 - Side()); }

 private:
  std::uint32_t m_code = 0;
};

/// A triangle, seen along one of its edges: the edge runs from the origin to the destination, with
/// the apex on its left.  Number 0 is the outside.
class DlOrientedTriangle {
 public:
  DlOrientedTriangle() = default;
  explicit DlOrientedTriangle(unsigned int triangle, int orientation = 0)
      : m_code(triangle << 2 | orientation) {}

  unsigned int Triangle() const { return m_code >> 2; }
  int Orientation() const { return m_code & 3; }
  bool IsOuter() const { return Triangle() == 0; }
  /// The next and the previous edge of the same triangle, counterclockwise.
  DlOrientedTriangle Next() const { return FromCode(Orientation() == 2 ? m_code - 2 : m_code + 1); }
  DlOrientedTriangle Prev() const { return FromCode(Orientation() == 0 ? m_code + 2 : m_code - 1); }
  bool operator==(DlOrientedTriangle o) const { return m_code == o.m_code; }
  bool operator!=(DlOrientedTriangle o) const { return m_code != o.m_code; }

 private:
  static DlOrientedTriangle FromCode(std::uint32_t code) {
    DlOrientedTriangle t;
    t.m_code = code;
    return t;
  }
  std::uint32_t m_code = 0;
};

/// Edge k lies opposite corner k, and runs from corner k + 1 to corner k + 2.
struct DlTriangle {
  DlOrientedTriangle neighbour[3];  // the same edge, seen from the other side
  DlCorner vertexSlot[3];
  std::uint32_t subsegSlot[3] = {};  // a DlOrientedSubseg; bit 1 of the first two are marks
};

/// A piece of a boundary, lying on one edge of the mesh.
struct DlSubseg {
  DlOrientedSubseg adjoining[2];  // the next piece of the same segment, beyond each side's origin
  unsigned int vertex[2] = {};    // the origins of side 0 and side 1
  unsigned int end[2] = {};       // the ends of the whole segment, beyond each side's origin
  DlOrientedTriangle triangle[2];
  int mark = 0;
};

struct DlVertex {
  QvgVector2d uv;  // scaled; never moves
  QvgVector3d point3d;
  int normalIndex = -1;  // in the face's pool, -1 until known
  int pointIndex = 0;
  int mark = 0;  // the vertex's number, until the segments are checked
};

/// A vertex beside its place, for sorting.
struct DlSortedVertex {
  QvgVector2d uv;
  unsigned int vertex = 0;
};

/// Two segments that cross.  The first end of each lies outside the other one.
struct DlCrossing {
  unsigned int ends[2][2];
  bool isAtEnd;  // they meet in the point of one of these ends, since it is near
};

/// The triangles of one face, its vertices, and the pieces of boundary that its edges must keep.
///
///     DlMeshState mesh;                       // one object for one face
///     mesh.SetDomain(domain, closedU, closedV);
///     for (...) mesh.AddVertex(uv, point, pointIndex);
///     stDelaunay(mesh);                       // DlDelaunay.h
///     stInsertSegmentByNumbers(mesh, 1, 2, pool);    // DlSegments.h
///
/// All triangles turn counterclockwise.  The domain may close on itself along u, v or both: then a
/// triangle may hold one vertex twice, and an edge may join a vertex to its own copy, so nothing
/// finds a corner by comparing vertices alone.
///
/// Records name each other by numbers with two bits of tags, so they stay small, and a debugger
/// shows what belongs together.  The memory of a mesh is kept for the next one.
class DlMeshState {
 public:
  DlMeshState();
  ~DlMeshState();
  DlMeshState(const DlMeshState&) = delete;
  DlMeshState& operator=(const DlMeshState&) = delete;

  /// In a closed direction the domain is one period long, and all vertices lie in [min, max).
  void SetDomain(const QvgDomain& domain, bool closedU, bool closedV);

  // Vertices, numbered from 1.  A freed vertex keeps its number from being used until another
  // comes.
  unsigned int AddVertex(const QvgVector2d& uv, const QvgVector3d& point3d, int pointIndex);
  void VertexDealloc(unsigned int vertex);
  DlVertex& Vertex(unsigned int vertex) { return m_vertices[vertex]; }
  const DlVertex& Vertex(unsigned int vertex) const { return m_vertices[vertex]; }
  /// Gives the live vertices the marks 1, 2, 3 and so on; returns the last one.
  int NumberVertices();

  /// Where a vertex lies, and where a triangle uses it.
  const QvgVector2d& Point(unsigned int vertex) const { return m_vertices[vertex].uv; }
  QvgVector2d Point(unsigned int vertex, DlShift shift) const {
    const QvgVector2d& uv = m_vertices[vertex].uv;
    return {uv.x + shift.u * periodU, uv.y + shift.v * periodV};
  }
  QvgVector2d Point(DlCorner corner) const { return Point(corner.Vertex(), corner.Tag()); }
  /// The same point in the domain's own period, and in the one nearest to another point.
  QvgVector2d Wrapped(QvgVector2d uv) const;
  QvgVector2d NearestCopy(QvgVector2d uv, const QvgVector2d& other) const;

  // Triangles.
  DlOrientedTriangle MakeTriangle() { return DlOrientedTriangle(m_triangles.Alloc()); }
  void TriangleDealloc(DlOrientedTriangle t);
  DlOrientedTriangle Opposite(DlOrientedTriangle t) const {
    return m_triangles[t.Triangle()].neighbour[t.Orientation()];
  }
  // The next edge about the edge's origin or destination, counterclockwise, and the previous one.
  DlOrientedTriangle NextAroundOrigin(DlOrientedTriangle t) const { return Opposite(t.Prev()); }
  DlOrientedTriangle PrevAroundOrigin(DlOrientedTriangle t) const { return Opposite(t).Next(); }
  DlOrientedTriangle NextAroundDest(DlOrientedTriangle t) const { return Opposite(t).Prev(); }
  DlOrientedTriangle PrevAroundDest(DlOrientedTriangle t) const { return Opposite(t.Next()); }

  DlCorner Origin(DlOrientedTriangle t) const { return Apex(t.Next()); }
  DlCorner Destination(DlOrientedTriangle t) const { return Apex(t.Prev()); }
  DlCorner Apex(DlOrientedTriangle t) const {
    return m_triangles[t.Triangle()].vertexSlot[t.Orientation()];
  }
  void SetOrigin(DlOrientedTriangle t, DlCorner corner) { SetApex(t.Next(), corner); }
  void SetDestination(DlOrientedTriangle t, DlCorner corner) { SetApex(t.Prev(), corner); }
  void SetApex(DlOrientedTriangle t, DlCorner corner) {
    m_triangles[t.Triangle()].vertexSlot[t.Orientation()] = corner;
  }
  void SetCorners(DlOrientedTriangle t, DlCorner origin, DlCorner destination, DlCorner apex) {
    SetOrigin(t, origin);
    SetDestination(t, destination);
    SetApex(t, apex);
  }
  /// The same for a triangle of a finished mesh: where all three corners are used a period further
  /// on, the triangle moves back.
  void SetCornersInOwnPeriod(DlOrientedTriangle t, DlCorner origin, DlCorner destination,
                             DlCorner apex);

  void Glue(DlOrientedTriangle a, DlOrientedTriangle b) {
    m_triangles[a.Triangle()].neighbour[a.Orientation()] = b;
    m_triangles[b.Triangle()].neighbour[b.Orientation()] = a;
  }
  void Unglue(DlOrientedTriangle t) {
    m_triangles[t.Triangle()].neighbour[t.Orientation()] = DlOrientedTriangle();
  }

  /// Cuts the two triangles at an edge along their other diagonal.  The edge's origin stays a
  /// corner of its triangle, now as apex: the edge that is left runs from the far corner to the old
  /// apex.
  void FlipEdge(DlOrientedTriangle t);

  // Marks of a triangle.  What regionMark says is up to whoever spreads regions.
  bool IsInfected(DlOrientedTriangle t) const {
    return m_triangles[t.Triangle()].subsegSlot[0] & 2;
  }
  bool HasRegionMark(DlOrientedTriangle t) const {
    return m_triangles[t.Triangle()].subsegSlot[1] & 2;
  }
  void Infect(DlOrientedTriangle t) { m_triangles[t.Triangle()].subsegSlot[0] |= 2; }
  void Uninfect(DlOrientedTriangle t) { m_triangles[t.Triangle()].subsegSlot[0] &= ~2u; }
  void SetRegionMark(DlOrientedTriangle t, bool set);
  /// Infects the triangle and all that can be reached from it without crossing a subsegment or an
  /// infected triangle.  With a region mark given, they all get it.
  void SpreadRegion(DlOrientedTriangle t, const bool* regionMark = nullptr);

  // Subsegments.
  DlOrientedSubseg MakeSubseg() { return DlOrientedSubseg(m_subsegs.Alloc()); }
  unsigned int SubsegOrigin(DlOrientedSubseg s) const {
    return m_subsegs[s.Subseg()].vertex[s.Side()];
  }
  unsigned int SubsegDestination(DlOrientedSubseg s) const { return SubsegOrigin(s.Reverse()); }
  void SetSubsegOrigin(DlOrientedSubseg s, unsigned int vertex) {
    m_subsegs[s.Subseg()].vertex[s.Side()] = vertex;
  }
  /// The end of the whole segment, beyond the subsegment's origin.
  unsigned int SegmentEnd(DlOrientedSubseg s) const { return m_subsegs[s.Subseg()].end[s.Side()]; }
  void SetSegmentEnd(DlOrientedSubseg s, unsigned int vertex) {
    m_subsegs[s.Subseg()].end[s.Side()] = vertex;
  }
  DlOrientedTriangle SubsegTriangle(DlOrientedSubseg s) const {
    return m_subsegs[s.Subseg()].triangle[s.Side()];
  }
  int& SubsegMark(DlOrientedSubseg s) { return m_subsegs[s.Subseg()].mark; }
  int SubsegMark(DlOrientedSubseg s) const { return m_subsegs[s.Subseg()].mark; }
  DlOrientedSubseg AdjoiningSubseg(DlOrientedSubseg s) const {
    return m_subsegs[s.Subseg()].adjoining[s.Side()];
  }
  void GlueSubsegs(DlOrientedSubseg a, DlOrientedSubseg b) {
    m_subsegs[a.Subseg()].adjoining[a.Side()] = b;
    m_subsegs[b.Subseg()].adjoining[b.Side()] = a;
  }

  /// The subsegment on a triangle's edge.  It runs against the edge: its origin is the edge's
  /// destination, and the triangle lies on its right.
  DlOrientedSubseg EdgeSubseg(DlOrientedTriangle t) const {
    const std::uint32_t code = m_triangles[t.Triangle()].subsegSlot[t.Orientation()];
    return DlOrientedSubseg(code >> 2, code & 1);
  }
  void GlueSubseg(DlOrientedTriangle t, DlOrientedSubseg s) {
    SetEdgeSubseg(t, s);
    m_subsegs[s.Subseg()].triangle[s.Side()] = t;
  }
  void UnglueSubseg(DlOrientedTriangle t) { SetEdgeSubseg(t, DlOrientedSubseg()); }

  // Walks over all live records in the order of their numbers, ending at number 0.  Records that
  // are made meanwhile come too.
  //
  //     for (auto t = mesh.FirstTriangle(); !t.IsOuter(); t = mesh.NextTriangle(t)) ...
  DlOrientedTriangle FirstTriangle() const { return NextTriangle(DlOrientedTriangle()); }
  DlOrientedTriangle NextTriangle(DlOrientedTriangle t) const;
  DlOrientedSubseg FirstSubseg() const { return NextSubseg(DlOrientedSubseg()); }
  DlOrientedSubseg NextSubseg(DlOrientedSubseg s) const {
    return DlOrientedSubseg(s.Subseg() + 1 < m_subsegs.End() ? s.Subseg() + 1 : 0);
  }
  unsigned int FirstVertex() const { return NextVertex(0); }
  unsigned int NextVertex(unsigned int vertex) const;

  unsigned int TriangleCount() const { return m_triangles.Items(); }
  unsigned int VertexCount() const { return m_vertices.Items(); }
  /// Room for so many further vertices, and for the triangles between all of them.
  void ReserveVertices(unsigned int count) { m_vertices.Reserve(count); }
  void ReserveTriangles(unsigned int count) { m_triangles.Reserve(count); }
  /// Whether a loop has turned too often to end by itself: more than usual, and more than the size
  /// of the mesh can explain.
  bool IsEndless(unsigned int steps, unsigned int usual) const {
    return steps > usual && steps / 4 >= m_triangles.Items();
  }
  /// For each step of a loop that may lead past any number of triangles: in a damaged file thousands
  /// of segments may each do so.  Ten cost an import as much as one step of a search.
  static void PayForStep(unsigned int steps) {
    if (steps % 10 == 0 && !theSearchEffort.Spend(1)) throw QvDelaunayException();
  }

  QvgDomain faceDomain;
  bool closedU = false;
  bool closedV = false;
  double periodU = 0.0;  // 0 in a direction that is not closed
  double periodV = 0.0;

  unsigned int inputVertexCount = 0;  // before segments add theirs
  /// The last vertex that segments may run through when it lies nearly on them; those behind it
  /// have to lie on them exactly.
  unsigned int lastOfOutline = ~0u;
  int hullSize = 0;                   // edges of the convex hull
  DlOrientedTriangle recentTriangle;  // where the last search ended, and the next one starts

  /// Whether a vertex that a segment runs through moves onto the segment's straight line in space.
  bool snapCollinearVertices = false;
  /// Segments that cross so near to the end of one, in space, meet there.
  double vertexTolerance = 0.0;
  /// Segments crossed each other, or leave a vertex in an order that no boundary has.
  bool boundaryTangled = false;
  /// Those where one of them, or both, got a point that the neighbour does not have.
  std::vector<DlCrossing> crossings;
  unsigned int currentSegmentStart = 0;
  unsigned int currentSegmentEnd = 0;
  int directionSearchCount = 0;
  int scoutStepCount = 0;

  DlPool<DlSortedVertex> sortedVertices;  // while the mesh is built

 private:
  void SetEdgeSubseg(DlOrientedTriangle t, DlOrientedSubseg s) {
    std::uint32_t& slot = m_triangles[t.Triangle()].subsegSlot[t.Orientation()];
    slot = s.Subseg() << 2 | (slot & 2) | static_cast<std::uint32_t>(s.Side());
  }

  DlPool<DlTriangle> m_triangles;
  DlPool<DlSubseg> m_subsegs;
  DlPool<DlVertex> m_vertices;
  DlPool<std::uint32_t> m_spread;  // triangles that a region has reached
};
