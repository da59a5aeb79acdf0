#include <algorithm>
#include <vector>

#include "foundation/QvBudget.h"
#include "geometry/shape/QvgSurface.h"
#include "tessellation/brep/MeshFit.h"
#include "tessellation/delaunay/DlInsertion.h"

// The points of the outline, and the inner ones along lines of the surface, say little about what
// lies between them: a twisted surface may be straight along all its lines, and on a cone that
// another shape has cut, the nearest points of the outline may lie round the bend.  So the edges
// between the triangles are looked at in their middle.

namespace {

// Both directions of a bent face add up.
constexpr double kChordHeights = 2.0;
// A face that wants more vertices than so many, or so many times its own, has no such surface.  Nor
// has one that wants still more, however many it has: then the file asks for a precision beyond its
// grid.
constexpr unsigned int kMostNew = 10000, kMostTimes = 4, kMostOfAny = 100000;
constexpr int kRounds = 12;

class Refinement {
 public:
  explicit Refinement(FaceMesh& face)
      : m_mesh(face.mesh),
        m_fit(face, kChordHeights * face.record.ChordHeight()),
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
        MeshFit::Place place;
        if (!m_fit.IsEdgeOff(edge, beyond, place)) continue;
        Insert(place, edge);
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

  void Insert(const MeshFit::Place& place, DlOrientedTriangle t) {
    const unsigned int vertex = m_fit.AddVertex(place);
    if (vertex >= m_roundOf.size()) m_roundOf.resize(vertex + 1);
    m_roundOf[vertex] = m_round + 1;
    const DlOrientedSubseg none;
    stInsertVertex(m_mesh, vertex, t, &none);
  }

  DlMeshState& m_mesh;
  const MeshFit m_fit;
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
