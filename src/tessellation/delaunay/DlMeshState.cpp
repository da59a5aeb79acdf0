/*
 * Keeps the records of a triangle mesh: takes and frees them, walks over the live ones, flips
 * edges and spreads regions. The constructor takes its pools from a static spare set and the
 * destructor hands them back, so one mesh after another can use the same memory. Freed records
 * stay in their pools, and the walks tell them by a mark or by empty corners, which the dealloc
 * methods must therefore leave behind. On a closed domain corners carry period tags, and code that
 * moves a corner to another triangle has to work out its tag again.
 */
#include "tessellation/delaunay/DlMeshState.h"

#include <algorithm>

#include "foundation/QvMessageCatalogue.h"

// The mark of a freed vertex.
static constexpr int kDeadVertexMark = static_cast<int>(0xC0000000);

// What the next mesh finds: most faces are small, and would take longer to get their memory than to
// be meshed.  Large blocks go back.
namespace {
struct SpareMemory {
  DlPool<DlTriangle> triangles;
  DlPool<DlSubseg> subsegs;
  DlPool<DlVertex> vertices;
  DlPool<std::uint32_t> spread;
  DlPool<DlSortedVertex> sortedVertices;
};
}  // namespace
static constexpr std::size_t kMostSpareBytes = 1 << 20;
static SpareMemory s_spare;

void DlThrowNoMemory() {
  throw QvDelaunayException(vrel_gettxt(L"STEP:100", L"Memory allocation problem\n"));
}

template <class Record>
static void stKeep(DlPool<Record>& pool, DlPool<Record>& spare) {
  // Only the larger block is worth keeping. The move assignment swaps, so the smaller one ends up
  // in the dying mesh's pool and is freed with it.
  if (pool.Bytes() <= kMostSpareBytes && pool.Bytes() >= spare.Bytes()) spare = std::move(pool);
}

// Moving leaves the spare pools empty, so a second mesh alive at the same time starts with blocks
// of its own. m_spread is not restarted here because SpreadRegion does so itself.
DlMeshState::DlMeshState()
    : sortedVertices(std::move(s_spare.sortedVertices)),
      m_triangles(std::move(s_spare.triangles)),
      m_subsegs(std::move(s_spare.subsegs)),
      m_vertices(std::move(s_spare.vertices)),
      m_spread(std::move(s_spare.spread)) {
  m_triangles.Restart();
  m_subsegs.Restart();
  m_vertices.Restart();
}

DlMeshState::~DlMeshState() {
  stKeep(m_triangles, s_spare.triangles);
  stKeep(m_subsegs, s_spare.subsegs);
  stKeep(m_vertices, s_spare.vertices);
  stKeep(m_spread, s_spare.spread);
  stKeep(sortedVertices, s_spare.sortedVertices);
}

void DlMeshState::SetDomain(const QvgDomain& domain, bool isClosedU, bool isClosedV) {
  faceDomain = domain;
  closedU = isClosedU;
  closedV = isClosedV;
  const QvgVector2d extent = domain.Diagonal();
  periodU = closedU ? extent.x : 0.0;
  periodV = closedV ? extent.y : 0.0;
}

unsigned int DlMeshState::AddVertex(const QvgVector2d& uv, const QvgVector3d& point3d,
                                    int pointIndex) {
  // May move the whole block, so references to vertices taken earlier end here, and uv and point3d
  // must not refer into this pool.
  const unsigned int number = m_vertices.Alloc();
  DlVertex& vertex = m_vertices[number];
  vertex.uv = uv;
  vertex.point3d = point3d;
  vertex.pointIndex = pointIndex;
  vertex.mark = static_cast<int>(number);
  return number;
}

void DlMeshState::VertexDealloc(unsigned int vertex) {
  // Survives Dealloc, which overwrites only the first four bytes of the record, and so lets
  // NextVertex skip it.
  m_vertices[vertex].mark = kDeadVertexMark;
  m_vertices.Dealloc(vertex);
}

unsigned int DlMeshState::NextVertex(unsigned int vertex) const {
  for (++vertex; vertex < m_vertices.End(); ++vertex) {
    if (m_vertices[vertex].mark != kDeadVertexMark) return vertex;
  }
  return 0;
}

int DlMeshState::NumberVertices() {
  int number = 0;
  for (unsigned int v = FirstVertex(); v != 0; v = NextVertex(v)) m_vertices[v].mark = ++number;
  return number;
}

// Moves by one period at most. On [0, 5) it turns 5 into 0 and -0.5 into 4.5, but 11 only into 6.
static double stWrapped(double value, double min, double max, double period) {
  if (value < min) return value + period;
  return value >= max ? value - period : value;
}

QvgVector2d DlMeshState::Wrapped(QvgVector2d uv) const {
  const QvgVector2d min = faceDomain.Min(), max = faceDomain.Max();
  if (closedU) uv.x = stWrapped(uv.x, min.x, max.x, periodU);
  if (closedV) uv.y = stWrapped(uv.y, min.y, max.y, periodV);
  return uv;
}

// With period 5, 0.5 seen from 4.8 becomes 5.5, and 4.8 seen from 0.5 becomes -0.2. The result may
// thus lie outside the domain.
static double stNearestCopy(double value, double other, double period) {
  if (other - value > period / 2) value += period;
  return other - value < -period / 2 ? value - period : value;
}

QvgVector2d DlMeshState::NearestCopy(QvgVector2d uv, const QvgVector2d& other) const {
  if (closedU) uv.x = stNearestCopy(uv.x, other.x, periodU);
  if (closedV) uv.y = stNearestCopy(uv.y, other.y, periodV);
  return uv;
}

void DlMeshState::TriangleDealloc(DlOrientedTriangle t) {
  // Empty corners are how NextTriangle knows a freed triangle. Neighbours and subsegments that
  // name it are not touched; the caller has to glue them elsewhere.
  SetCorners(t, DlCorner(), DlCorner(), DlCorner());
  m_triangles.Dealloc(t.Triangle());
}

DlOrientedTriangle DlMeshState::NextTriangle(DlOrientedTriangle t) const {
  for (unsigned int number = t.Triangle() + 1; number < m_triangles.End(); ++number) {
    for (DlCorner corner : m_triangles[number].vertexSlot) {
      if (corner.Vertex() != 0) return DlOrientedTriangle(number);
    }
  }
  return DlOrientedTriangle();
}

void DlMeshState::SetCornersInOwnPeriod(DlOrientedTriangle t, DlCorner origin, DlCorner destination,
                                        DlCorner apex) {
  const DlShift o = origin.Tag(), d = destination.Tag(), a = apex.Tag();
  // A period counts as common only if all three corners have it: tags 1, 1, 1 become 0, 0, 0,
  // while 1, 0, 1 stay.
  const DlShift common = {o.u & d.u & a.u, o.v & d.v & a.v};
  SetCorners(t, DlCorner(origin.Vertex(), o - common), DlCorner(destination.Vertex(), d - common),
             DlCorner(apex.Vertex(), a - common));
}

// The tags of a triangle's corners from the shifts of two of them against the third.
static void stSetCornersByShifts(DlMeshState& mesh, DlOrientedTriangle t, unsigned int origin,
                                 DlShift originShift, unsigned int destination,
                                 DlShift destinationShift, unsigned int apex) {
  // The apex counts as 0. Shifts of -1 and 0 give a lowest of -1, hence tags 0, 1 and, for the
  // apex, 1. A tag has one bit, so the shifts must not spread further than that.
  const DlShift lowest = {std::min({originShift.u, destinationShift.u, 0}),
                          std::min({originShift.v, destinationShift.v, 0})};
  mesh.SetCorners(t, DlCorner(origin, originShift - lowest),
                  DlCorner(destination, destinationShift - lowest),
                  DlCorner(apex, DlShift() - lowest));
}

//        far                  far
//       /   \                / | \         t is (right, left, bottom) before, and
//   left --- right   ->  left  |  right   (far, bottom, right) after; the one beyond the
//       \   /                \ | /         edge is (left, right, far), then (bottom, far, left)
//       bottom               bottom
void DlMeshState::FlipEdge(DlOrientedTriangle t) {
  // The edge must have a triangle beyond it and no subsegment: t and top stay glued along their
  // own slots, which are not rewritten, and only the four outer edges move.
  const DlOrientedTriangle top = Opposite(t);
  const DlCorner right = Origin(t), left = Destination(t), bottom = Apex(t), far = Apex(top);
  const DlShift leftInTop = Origin(top).Tag(), rightInTop = Destination(top).Tag();

  // Each outer edge, where it was and where it goes.
  const DlOrientedTriangle from[4] = {t.Prev(), top.Next(), top.Prev(), t.Next()};
  const DlOrientedTriangle to[4] = {t.Next(), t.Prev(), top.Next(), top.Prev()};
  DlOrientedTriangle beyond[4];
  DlOrientedSubseg subseg[4];
  // All four are read before any is written, since the places overlap: t.Next() is both from[3]
  // and to[0].
  for (int i = 0; i < 4; ++i) {
    beyond[i] = Opposite(from[i]);
    subseg[i] = EdgeSubseg(from[i]);
  }
  for (int i = 0; i < 4; ++i) {
    // At a seam the two triangles may touch each other a second time.
    const auto* own = std::find(from, from + 4, beyond[i]);
    // Such a neighbour moves in this same flip, so its old place is replaced by its new one.
    if (own != from + 4) beyond[i] = to[own - from];
    if (beyond[i].IsOuter()) {
      Unglue(to[i]);
    } else {
      Glue(to[i], beyond[i]);
    }
    if (subseg[i].IsNone()) {
      // Clears what the edge that lay here before may have left in the slot.
      SetEdgeSubseg(to[i], subseg[i]);
    } else {
      GlueSubseg(to[i], subseg[i]);
    }
  }

  const DlShift farTag = far.Tag(), bottomTag = bottom.Tag();
  // Tags of different triangles cannot be compared directly. Each of far and bottom is measured
  // against the shared corner within its own old triangle, and that corner becomes the apex.
  stSetCornersByShifts(*this, t, far.Vertex(), farTag - rightInTop, bottom.Vertex(),
                       bottomTag - right.Tag(), right.Vertex());
  stSetCornersByShifts(*this, top, bottom.Vertex(), bottomTag - left.Tag(), far.Vertex(),
                       farTag - leftInTop, left.Vertex());
}

void DlMeshState::SetRegionMark(DlOrientedTriangle t, bool set) {
  std::uint32_t& slot = m_triangles[t.Triangle()].subsegSlot[1];
  slot = set ? slot | 2 : slot & ~2u;
}

void DlMeshState::SpreadRegion(DlOrientedTriangle t, const bool* regionMark) {
  m_spread.Restart();
  const auto reach = [&](DlOrientedTriangle reached) {
    // Infecting on arrival, not when the entry is worked off, puts each triangle into the list
    // only once. The infection remains afterwards.
    Infect(reached);
    if (regionMark) SetRegionMark(reached, *regionMark);
    const unsigned int entry = m_spread.Alloc();
    m_spread[entry] = reached.Triangle();
  };
  reach(t);
  // The list is also the queue: reach() appends while the loop runs, so End() is read anew each
  // time.
  for (unsigned int i = 1; i < m_spread.End(); ++i) {
    for (int k = 0; k < 3; ++k) {
      const DlOrientedTriangle edge(m_spread[i], k);
      const DlOrientedTriangle beyond = Opposite(edge);
      if (EdgeSubseg(edge).IsNone() && !beyond.IsOuter() && !IsInfected(beyond)) reach(beyond);
    }
  }
}
