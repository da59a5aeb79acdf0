#include <algorithm>
#include <vector>

#include "tessellation/brep/FaceMesh.h"
#include "tessellation/delaunay/DlPredicates.h"

// Two edges of a face may overshoot their common vertex, as those of some fillets do: the outline
// then crosses itself beside it, and runs round a knot.  In the parameter plane the points of the
// knot are laid along the ways that lead to the crossing and from there on.  In space they stay
// where they are, since the neighbours have the same ones, so that no gap is left.
//
//          \   /                 \   /
//           \ /                   o o       the vertex v comes to the crossing
//            X          ->         v
//           / \ .
//          o-v-o
namespace {

// How far a knot may reach from its vertex, and a vertex lie beyond the other side of a narrow
// place, in space.
constexpr double kChordHeights = 8.0;

// A piece of the outline: its vertices, and where they lie.
struct Piece {
  int from, to;
  QvgVector2d start, end;
};

// How far a vertex is from the piece's line, in space.
double DistanceOf(const DlMeshState& mesh, int vertex, const Piece& piece) {
  const QvgVector3d& start = mesh.Vertex(piece.from).point3d;
  const QvgVector3d way = mesh.Vertex(piece.to).point3d - start;
  return ((mesh.Vertex(vertex).point3d - start) * way).length() / way.length();
}

// Where an edge is bent, its pieces cut off a little of a narrow place, and another vertex may lie
// beyond them.  Its place then comes back to the side where the outline goes on.
bool MoveBack(DlMeshState& mesh, int vertex, const Piece& piece, const QvgVector2d& side,
              double farthest) {
  const QvgVector2d along = piece.end - piece.start;
  const QvgVector2d place = mesh.NearestCopy(mesh.Point(vertex), piece.start);
  const double t = (place - piece.start).dot(along) / along.dot(along);
  if (!(DistanceOf(mesh, vertex, piece) <= farthest && t > 0.0 && t < 1.0)) return false;
  const QvgVector2d onPiece = piece.start + along * t;
  mesh.Vertex(vertex).uv = mesh.Wrapped(onPiece + (side - onPiece) * 1e-3);
  return true;
}

class OutlineKnots {
 public:
  explicit OutlineKnots(FaceMesh& face)
      : m_mesh(face.mesh), m_chordHeight(face.record.ChordHeight()) {}

  /// A loop, with its orientation in front.  Its first vertex stands at the end once more, and each
  /// vertex between two edges twice.
  void Untie(const int* begin, const int* end) {
    m_isBackwards = *begin++ != 0;
    m_ring.clear();
    m_joints.clear();
    m_ring.reserve(end - begin);
    for (const int* number = begin; number != end; ++number) {
      const int last = static_cast<int>(m_ring.size()) - 1;
      if (last >= 0 && PointOf(m_ring[last]) == PointOf(*number)) m_joints.push_back(last);
      if (last < 0 || m_ring[last] != *number) m_ring.push_back(*number);
    }
    if (m_ring.back() == m_ring.front()) m_ring.pop_back();
    if (Size() < 4) return;
    for (const int joint : m_joints) Untie(joint % Size());
  }

 private:
  static constexpr int kMostPieces = 6;

  int Size() const { return static_cast<int>(m_ring.size()); }
  int PointOf(int vertex) const { return m_mesh.Vertex(vertex).pointIndex; }
  int At(int i) const { return m_ring[(i + Size()) % Size()]; }
  QvgVector2d Place(int i, const QvgVector2d& near) const {
    return m_mesh.NearestCopy(m_mesh.Point(At(i)), near);
  }

  // The outline arrives at `end` and leaves from `start`, which is the same vertex, or the next one
  // where the edges end at two places of one point.
  void Untie(int end) {
    const int start = PointOf(At(end)) == PointOf(At(end + 1)) ? end + 1 : end;
    const int pieces = std::min(kMostPieces, (Size() - 2) / 2);
    const QvgVector2d vertex = m_mesh.Point(At(end));
    // Counted from the vertex, each next to the one before it: the last may lie half round the
    // surface.
    QvgVector2d before[kMostPieces + 1], after[kMostPieces + 1];
    for (int i = 0; i <= pieces; ++i) {
      before[i] = Place(end - i, i == 0 ? vertex : before[i - 1]);
      after[i] = Place(start + i, i == 0 ? vertex : after[i - 1]);
    }
    if (start == end && AreApart(before, after, pieces)) return;
    for (int i = pieces; i > 0; --i) {
      const QvgVector2d &a = before[i], &b = before[i - 1];
      for (int j = pieces; j > 0; --j) {
        if (start == end && i == 1 && j == 1) continue;
        const QvgVector2d &c = after[j - 1], &d = after[j];
        const double sideC = stCounterClockwise(a, b, c), sideD = stCounterClockwise(a, b, d);
        if (!(sideC * sideD < 0.0) ||
            !(stCounterClockwise(c, d, a) * stCounterClockwise(c, d, b) < 0.0)) {
          continue;
        }
        if (!IsKnot(end - i + 1, start + j - 1)) {
          const Piece before = {At(end - i), At(end - i + 1), a, b};
          const Piece after = {At(start + j - 1), At(start + j), c, d};
          if (!(j > 1 && PullBack(start + j - 1, before, d)) && i > 1) {
            PullBack(end - i + 1, after, a);
          }
          return;
        }
        const QvgVector2d crossing = c + (d - c) * (sideC / (sideC - sideD));
        for (int k = 1; k <= i; ++k) Move(end - i + k, a + (crossing - a) * (double(k) / i));
        const int first = start == end ? 1 : 0;
        for (int k = first; k < j; ++k) {
          Move(start + k, crossing + (d - crossing) * (double(k + 1 - first) / (j + 1 - first)));
        }
        return;
      }
    }
  }

  bool PullBack(int i, const Piece& piece, const QvgVector2d& side) {
    const double turn = stCounterClockwise(piece.start, piece.end, side);
    if (!(m_isBackwards ? turn < 0.0 : turn > 0.0)) return false;  // the face is on the other one
    return IsUsedOnce(At(i)) && MoveBack(m_mesh, At(i), piece, side, m_chordHeight);
  }
  bool IsUsedOnce(int vertex) const {
    return std::count(m_ring.begin(), m_ring.end(), vertex) == 1;
  }

  // Whether a line through the vertex, halfway between both edges, has each on its own side: so it
  // is nearly always.
  static bool AreApart(const QvgVector2d* before, const QvgVector2d* after, int pieces) {
    if (pieces == 0) return true;
    const QvgVector2d a = before[1] - before[0], b = after[1] - after[0];
    const QvgVector2d across = a * b.length() - b * a.length();
    for (int i = 1; i <= pieces; ++i) {
      if (!((before[i] - before[0]).dot(across) > 0.0 && (after[i] - after[0]).dot(across) < 0.0)) {
        return false;
      }
    }
    return true;
  }

  // Whether these vertices of the outline lie near their first and last one's, and nowhere else.
  bool IsKnot(int first, int last) const {
    for (int i = first; i <= last; ++i) {
      const QvgVector3d& point = m_mesh.Vertex(At(i)).point3d;
      if (point.Distance(m_mesh.Vertex(At(first)).point3d) >
              kChordHeights * m_chordHeight ||
          !IsUsedOnce(At(i))) {
        return false;
      }
    }
    return true;
  }

  void Move(int i, const QvgVector2d& place) { m_mesh.Vertex(At(i)).uv = m_mesh.Wrapped(place); }

  DlMeshState& m_mesh;
  const double m_chordHeight;
  std::vector<int> m_ring, m_joints;
  bool m_isBackwards = false;
};

}  // namespace

void stUntieOutline(FaceMesh& face) {
  OutlineKnots knots(face);
  const QvTArray<int>& numbers = face.loopVertexNumbers;
  for (const int* begin = numbers.begin(); begin != numbers.end();) {
    const int* const end = std::find(begin, numbers.end(), -1);
    if (end - begin > 1) knots.Untie(begin, end);
    begin = end == numbers.end() ? end : end + 1;
  }
  for (const auto& [vertex, place] : face.betterPlaces) face.mesh.Vertex(vertex).uv = place;
}

// Where two edges end at two places of one point, the outline leads from one to the other.
static bool stHasTwoPlaces(const FaceMesh& face, int vertex) {
  const auto areOnePoint = [&](int a, int b) {
    return a != b && (a == vertex || b == vertex) && std::min(a, b) > 0 &&
           face.mesh.Vertex(a).pointIndex == face.mesh.Vertex(b).pointIndex;
  };
  const QvTArray<int>& numbers = face.loopVertexNumbers;
  return std::adjacent_find(numbers.begin(), numbers.end(), areOnePoint) != numbers.end();
}

bool stFindBetterPlaces(FaceMesh& face) {
  // Beyond that the edges themselves are wrong.  A vertex on the wrong side makes two.
  constexpr std::size_t kMostCrossings = 200;
  DlMeshState& mesh = face.mesh;
  if (mesh.crossings.size() > kMostCrossings) return false;
  std::map<unsigned int, QvgVector2d> ownPlaces;  // of the vertices that come back
  for (const DlCrossing& crossing : mesh.crossings) {
    const QvgVector2d near = mesh.Point(crossing.ends[0][0]);
    const auto pieceOf = [&](const unsigned int (&ends)[2]) -> Piece {
      return {static_cast<int>(ends[0]), static_cast<int>(ends[1]),
              mesh.NearestCopy(mesh.Point(ends[0]), near),
              mesh.NearestCopy(mesh.Point(ends[1]), near)};
    };
    // Of the two vertices that lie outside, the one that is nearer to the other piece comes back.
    Piece piece = pieceOf(crossing.ends[0]), other = pieceOf(crossing.ends[1]);
    if (DistanceOf(mesh, other.from, piece) < DistanceOf(mesh, piece.from, other)) {
      std::swap(piece, other);
    }
    // It would leave its other place outside, and the mesh folded between them.
    if (stHasTwoPlaces(face, piece.from)) continue;
    const QvgVector2d own = mesh.Point(piece.from);
    if (MoveBack(mesh, piece.from, other, piece.end, kChordHeights * face.record.ChordHeight())) {
      face.betterPlaces[piece.from] = mesh.Point(piece.from);
      ownPlaces.insert({piece.from, own});
    }
  }
  for (const auto& [vertex, place] : ownPlaces) mesh.Vertex(vertex).uv = place;
  return !ownPlaces.empty();
}
