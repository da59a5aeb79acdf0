#include <algorithm>
#include <vector>

#include "foundation/QvBudget.h"
#include "geometry/shape/QvgSurface.h"
#include "geometry/shape/QvgSurfaceBreaks.h"
#include "tessellation/brep/MeshFit.h"
#include "tessellation/delaunay/DlInsertion.h"
#include "tessellation/delaunay/DlPredicates.h"

// The points of the outline, and the inner ones along lines of the surface, say little about what
// lies between them: a twisted surface may be straight along all its lines, and on a cone that
// another shape has cut, the nearest points of the outline may lie round the bend.  So the edges
// between the triangles are looked at in their middle.
//
// On flat ground nothing tells of a bump between them.  It is no smaller than the pieces of the
// splines that the surface is made of, so the middle of each piece is looked at, too.

namespace {

// Both directions of a bent face add up.
constexpr double kChordHeights = 2.0;
// A face that wants more vertices than so many, or so many times its own, has no such surface.  Nor
// has one that wants still more, however many it has: then the file asks for a precision beyond its
// grid.
constexpr unsigned int kMostNew = 10000, kMostTimes = 4, kMostOfAny = 100000;
constexpr int kRounds = 12;

// The middles of the pieces between which a surface may bend sharply, as lines of the mesh across
// either direction.
class Pieces {
 public:
  explicit Pieces(const FaceMesh& face) {
    const DlMeshState& mesh = face.mesh;
    for (int axis = 0; axis < 2; ++axis) {
      const bool isClosed = axis == 0 ? mesh.closedU : mesh.closedV;
      const double scale = axis == 0 ? face.scales.u : face.scales.v;
      const double offset = face.record.UVOffset()[axis];
      const QvgInterval mapped = mesh.faceDomain.Range(axis);
      const QvgInterval range(mapped.Min() / scale + offset, mapped.Max() / scale + offset);
      QvgBreaks breaks;
      QvgFindBreaks(face.surface, axis, range, breaks);
      // Thousands of faces may share a surface with as many pieces.
      theSearchEffort.Spend(2ULL * breaks.all.GetSize());
      breaks.all.Add(range.Max());
      double last = range.Min();
      for (const double end : breaks.all) {
        m_middles[axis].push_back(((last + end) / 2.0 - offset) * scale);
        last = end;
      }
      // Triangles on a seam have corners in the next period.
      const std::size_t count = m_middles[axis].size();
      for (std::size_t i = 0; isClosed && i < count; ++i) {
        m_middles[axis].push_back(m_middles[axis][i] + mapped.Length());
      }
    }
  }

  bool IsOne() const { return m_middles[0].size() == 1 && m_middles[1].size() == 1; }

  /// Calls visit(place) for the middles within a triangle, as long as searches are paid for: a few
  /// curves may make millions of pieces.
  template <class Visit>
  void ForEachWithin(const QvgVector2d (&corners)[3], Visit visit) const {
    const auto [low, high] = std::minmax({corners[0].y, corners[1].y, corners[2].y});
    const std::vector<double>& rows = m_middles[1];
    for (auto row = std::lower_bound(rows.begin(), rows.end(), low);
         row != rows.end() && *row < high && theSearchEffort.Spend(1); ++row) {
      double from = HUGE_VAL, to = -HUGE_VAL;
      for (int i = 0; i < 3; ++i) {
        const QvgVector2d &a = corners[i], &b = corners[(i + 1) % 3];
        if ((a.y < *row) == (b.y < *row)) continue;
        const double x = a.x + (b.x - a.x) * ((*row - a.y) / (b.y - a.y));
        from = std::min(from, x);
        to = std::max(to, x);
      }
      const std::vector<double>& columns = m_middles[0];
      for (auto column = std::upper_bound(columns.begin(), columns.end(), from);
           column != columns.end() && *column < to && theSearchEffort.Spend(1); ++column) {
        visit(QvgVector2d(*column, *row));
      }
    }
  }

 private:
  std::vector<double> m_middles[2];  // growing
};

class Refinement {
 public:
  explicit Refinement(FaceMesh& face)
      : m_face(face),
        m_mesh(face.mesh),
        m_limit(kChordHeights * face.record.ChordHeight()),
        m_fit(face, m_limit),
        m_most(face.mesh.VertexCount() +
               std::min(face.mesh.VertexCount() * kMostTimes + kMostNew, kMostOfAny)) {}

  void Run() {
    CutAllEdges();
    if (theSearchEffort.left == 0) return;
    const Pieces pieces(m_face);
    if (pieces.IsOne()) return;
    // The corners need normals, too.
    const QvHalfOfBudget effort(theSearchEffort), evaluations(theEvaluations);
    for (int i = 0; i < kRounds && RaisePieces(pieces); ++i) CutAllEdges();
  }

 private:
  void CutAllEdges() {
    for (int i = 0; i < kRounds && CutEdges(); ++i) ++m_round;
  }

  // A vertex for each triangle that a piece leaves.  Whether there was any.
  bool RaisePieces(const Pieces& pieces) {
    bool any = false;
    for (DlOrientedTriangle t = m_mesh.FirstTriangle(); !t.IsOuter(); t = m_mesh.NextTriangle(t)) {
      if (m_mesh.IsInfected(t) || !IsNew(t, m_roundOfPieces)) continue;
      if (m_mesh.VertexCount() >= m_most || theTessellatedPoints.left == 0) return false;
      MeshFit::Place place;
      if (!FindHighestPiece(pieces, t, place)) continue;
      Insert(place, t, /*isOnEdge=*/false);
      any = true;
    }
    m_roundOfPieces = ++m_round;
    return any;
  }

  // Whether any had to be.  New triangles come later in the same round, but those that an insertion
  // changed may have been passed.
  bool CutEdges() {
    bool any = false;
    for (DlOrientedTriangle t = m_mesh.FirstTriangle(); !t.IsOuter(); t = m_mesh.NextTriangle(t)) {
      if (m_mesh.IsInfected(t)) continue;
      const bool isNew = IsNew(t, m_round);
      for (DlOrientedTriangle edge : {t, t.Next(), t.Prev()}) {
        // Each edge once, from the later one of its triangles.
        const DlOrientedTriangle beyond = m_mesh.Opposite(edge);
        if (beyond.IsOuter() || beyond.Triangle() > t.Triangle() ||
            !m_mesh.EdgeSubseg(edge).IsNone() || !(isNew || IsNew(beyond, m_round))) {
          continue;
        }
        if (m_mesh.VertexCount() >= m_most || theTessellatedPoints.left == 0) {
          return false;
        }
        MeshFit::Place place;
        if (!m_fit.IsEdgeOff(edge, beyond, place)) continue;
        Insert(place, edge, /*isOnEdge=*/true);
        any = true;
        break;  // the triangle is another one now
      }
    }
    return any;
  }

  // The middle of a piece that is farthest from the triangle's plane.
  bool FindHighestPiece(const Pieces& pieces, DlOrientedTriangle t, MeshFit::Place& place) const {
    const DlCorner a = m_mesh.Origin(t), b = m_mesh.Destination(t), c = m_mesh.Apex(t);
    const QvgVector2d corners[3] = {m_mesh.Point(a), m_mesh.Point(b), m_mesh.Point(c)};
    const auto isLeft = [&](int i, const QvgVector2d& uv) {
      return stCounterClockwise(corners[i], corners[(i + 1) % 3], uv) > 0.0;
    };
    const QvgVector3d& origin = m_fit.Corner(a);
    const QvgVector3d normal = (m_fit.Corner(b) - origin) * (m_fit.Corner(c) - origin);
    double highest = m_limit * normal.length();
    bool found = false;
    pieces.ForEachWithin(corners, [&](const QvgVector2d& uv) {
      QvgVector3d offset;
      if (!isLeft(0, uv) || !isLeft(1, uv) || !isLeft(2, uv) ||
          !m_face.FindOffset(m_mesh.Wrapped(uv), origin, offset)) {
        return;
      }
      const double height = std::fabs(offset.dot(normal));
      if (!(height > highest)) return;
      highest = height;
      place = {uv, origin + offset};
      found = true;
    });
    return found;
  }

  // Whether the triangle may have been made since that round began: an insertion makes only
  // triangles that have its vertex.
  bool IsNew(DlOrientedTriangle t, int round) const {
    if (round == 0) return true;
    for (const DlCorner corner : {m_mesh.Origin(t), m_mesh.Destination(t), m_mesh.Apex(t)}) {
      const unsigned int vertex = corner.Vertex();
      if (vertex < m_roundOf.size() && m_roundOf[vertex] >= round) return true;
    }
    return false;
  }

  void Insert(const MeshFit::Place& place, DlOrientedTriangle t, bool isOnEdge) {
    const unsigned int vertex = m_fit.AddVertex(place, t, isOnEdge);
    if (vertex >= m_roundOf.size()) m_roundOf.resize(vertex + 1);
    m_roundOf[vertex] = m_round + 1;
    const DlOrientedSubseg none;
    stInsertVertex(m_mesh, vertex, t, isOnEdge ? &none : nullptr);
  }

  FaceMesh& m_face;
  DlMeshState& m_mesh;
  const double m_limit;
  const MeshFit m_fit;
  const unsigned int m_most;
  int m_round = 0;
  int m_roundOfPieces = 0;     // the first one after the last look at them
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
