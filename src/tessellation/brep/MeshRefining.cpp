#include <algorithm>
#include <vector>

#include "foundation/QvBudget.h"
#include "geometry/shape/QvgSurface.h"
#include "tessellation/brep/FaceMesh.h"
#include "tessellation/delaunay/DlInsertion.h"

// The points of the outline, and the inner ones along lines of the surface, say little about what
// lies between them: a twisted surface may be straight along all its lines, and on a cone that
// another shape has cut, the nearest points of the outline may lie round the bend.  So the edges
// between the triangles are looked at in their middle.

namespace {

// Both directions of a bent face add up.
constexpr double kChordHeights = 2.0;
// A face that wants more vertices than so many, or so many times its own, has no such surface.  Nor has
// one that wants still more, however many it has: then the file asks for a precision beyond its grid.
constexpr unsigned int kMostNew = 10000, kMostTimes = 4, kMostOfAny = 100000;
constexpr int kRounds = 12;

class Refinement {
 public:
  explicit Refinement(FaceMesh& face)
      : m_face(face),
        m_mesh(face.mesh),
        m_limit(kChordHeights * face.record.ChordHeight()),
        m_most(face.mesh.VertexCount() +
               std::min(face.mesh.VertexCount() * kMostTimes + kMostNew, kMostOfAny)) {}

  void Run() {
    while (m_round < kRounds && CutEdges()) ++m_round;
  }

 private:
  // Whether any had to be.  New triangles come later in the same round, but those that an insertion
  // changed may have been passed.
  bool CutEdges() {
    bool any = false;
    for (DlOrientedTriangle t = m_mesh.FirstTriangle(); !t.IsOuter(); t = m_mesh.NextTriangle(t)) {
      if (m_mesh.IsInfected(t)) continue;
      const bool isNew = IsNew(t);
      for (DlOrientedTriangle edge : {t, t.Next(), t.Prev()}) {
        // Each edge once, from the later one of its triangles.
        const DlOrientedTriangle beyond = m_mesh.Opposite(edge);
        if (beyond.IsOuter() || beyond.Triangle() > t.Triangle() ||
            !m_mesh.EdgeSubseg(edge).IsNone() || !(isNew || IsNew(beyond))) {
          continue;
        }
        if (m_mesh.VertexCount() >= m_most || theTessellatedPoints.left == 0) {
          return false;
        }
        if (!CutIfOff(edge, beyond)) continue;
        any = true;
        break;  // the triangle is another one now
      }
    }
    return any;
  }

  // Whether the triangle may have been made since the last round passed it: an insertion makes only
  // triangles that have its vertex.
  bool IsNew(DlOrientedTriangle t) const {
    if (m_round == 0) return true;
    for (const DlCorner corner : {m_mesh.Origin(t), m_mesh.Destination(t), m_mesh.Apex(t)}) {
      const unsigned int vertex = corner.Vertex();
      if (vertex < m_roundOf.size() && m_roundOf[vertex] >= m_round) return true;
    }
    return false;
  }

  const QvgVector3d& Corner(DlCorner corner) const {
    return m_mesh.Vertex(corner.Vertex()).point3d;
  }

  bool CutIfOff(DlOrientedTriangle edge, DlOrientedTriangle beyond) {
    const DlCorner a = m_mesh.Origin(edge), b = m_mesh.Destination(edge);
    const QvgVector3d straight = (Corner(a) + Corner(b)) * 0.5;
    const QvgVector2d middle = m_mesh.Wrapped((m_mesh.Point(a) + m_mesh.Point(b)) * 0.5);
    QvgVector3d offset;
    if (!m_face.FindOffset(middle, straight, offset) || !IsLong(offset)) return false;
    const QvgVector3d point = straight + offset;
    // The edge that leads to a pole or a tip is one along the surface's line there.
    const QvgVector2d onLine = m_mesh.Wrapped((PlaceTowards(a, b) + PlaceTowards(b, a)) * 0.5);
    QvgVector3d offsetOnLine;
    if (m_face.FindOffset(onLine, straight, offsetOnLine) && !IsLong(offsetOnLine)) return false;
    // Vertices of the outline may be off themselves, which no further one would change.
    QvgVector3d offsetA, offsetB;
    if (!m_face.FindOffset(m_mesh.Point(a.Vertex()), Corner(a), offsetA) ||
        !m_face.FindOffset(m_mesh.Point(b.Vertex()), Corner(b), offsetB)) {
      return false;
    }
    offset = offset - (offsetA + offsetB) * 0.5;
    // Where the parameters run unevenly, the point may only lie further along.
    if (!IsOff(offset, edge) && !IsOff(offset, beyond)) return false;
    Insert(middle, point, edge);
    return true;
  }

  // Where a vertex lies in the mesh; a pole or a tip, which is a whole line there, as near to `other`
  // as it gets.
  QvgVector2d PlaceTowards(DlCorner vertex, DlCorner other) const {
    for (int axis = 0; axis < 2; ++axis) {
      QvgVector2d place = m_mesh.Point(vertex);
      place[axis] = m_mesh.Point(other)[axis];
      QvgVector3d offset;
      if (m_face.FindOffset(m_mesh.Wrapped(place), Corner(vertex), offset) && !IsLong(offset)) {
        return place;
      }
    }
    return m_mesh.Point(vertex);
  }

  bool IsLong(const QvgVector3d& offset) const { return offset.dot(offset) > m_limit * m_limit; }

  // Whether the offset leads out of the triangle's plane.
  bool IsOff(const QvgVector3d& offset, DlOrientedTriangle t) const {
    const QvgVector3d& origin = Corner(m_mesh.Origin(t));
    const QvgVector3d normal =
        (Corner(m_mesh.Destination(t)) - origin) * (Corner(m_mesh.Apex(t)) - origin);
    return std::fabs(offset.dot(normal)) > m_limit * normal.length();
  }

  void Insert(const QvgVector2d& uv, const QvgVector3d& point, DlOrientedTriangle t) {
    const unsigned int vertex =
        m_mesh.AddVertex(uv, point, m_face.record.PoolOfPoints()->Add(point));
    if (vertex >= m_roundOf.size()) m_roundOf.resize(vertex + 1);
    m_roundOf[vertex] = m_round + 1;
    theTessellatedPoints.Spend(1);
    const DlOrientedSubseg none;
    stInsertVertex(m_mesh, vertex, t, &none);
  }

  FaceMesh& m_face;
  DlMeshState& m_mesh;
  const double m_limit;
  const unsigned int m_most;
  int m_round = 0;
  std::vector<int> m_roundOf;  // by vertex: the round that inserted it, from 1 on; 0 for none
};

}  // namespace

void stRefine(FaceMesh& face) {
  // A mesh that is so fine already has points everywhere.
  if (face.record.ChordHeight() > 0.0 && !face.surface.IsKindOf(kTypeGeomPlane) &&
      face.mesh.VertexCount() < kMostOfAny) {
    Refinement(face).Run();
  }
}
