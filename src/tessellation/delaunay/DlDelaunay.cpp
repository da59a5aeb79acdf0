#include "tessellation/delaunay/DlDelaunay.h"

#include <algorithm>

#include "tessellation/delaunay/DlPredicates.h"

// Divide and conquer: the vertices are halved until two or three are left, these make an edge or a
// triangle, and neighbouring triangulations are knitted together from their lower common tangent to
// the upper one.  Halves are cut across and along in turn, which keeps them compact.
//
// Meanwhile bounding triangles stand around each triangulation, one on each edge of its hull, with
// no vertex in one corner.  A triangulation is known by two of them: farLeft, whose origin is the
// leftmost vertex, and farRight, whose destination is the rightmost.

namespace {

// A vertex, and where this side of the work sees it.
struct End {
  unsigned int vertex;
  QvgVector2d uv;
};

// Knits two triangulations together, the left one with the right one or the lower with the upper.
// With kSeam both are the same, on a closed domain: the right one is the left one, seen a period
// further on.
template <bool kSeam>
class HullMerger {
 public:
  HullMerger(DlMeshState& mesh, int axis) : m_mesh(mesh), m_axis(axis) {
    if (kSeam) m_shift = axis == 0 ? DlShift{1, 0} : DlShift{0, 1};
  }

  // The right triangulation has innerRight as its farLeft.  farLeft and farRight become those of
  // the whole; of a seam, innerLeft and innerRight become its first and its last triangle.
  void Merge(DlOrientedTriangle& farLeft, DlOrientedTriangle& innerLeft,
             DlOrientedTriangle& innerRight, DlOrientedTriangle& farRight) {
    if (m_axis == 1) MoveToLowestAndHighest(farLeft, innerLeft, innerRight, farRight);
    FindLowerTangent(innerLeft, innerRight);
    const DlOrientedTriangle first = MakeBase(farLeft, innerLeft, innerRight, farRight);
    while (!KnitOneTriangle()) {
    }
    const DlOrientedTriangle last = MakeTop();
    if (kSeam) {
      innerLeft = first;
      innerRight = last;
    } else if (m_axis == 1) {
      MoveToLeftmostAndRightmost(farLeft, farRight);
    }
  }

 private:
  End Left(unsigned int vertex) const { return {vertex, m_mesh.Point(vertex)}; }
  End Right(unsigned int vertex) const {
    return {vertex, kSeam ? m_mesh.Point(vertex, m_shift) : m_mesh.Point(vertex)};
  }
  DlCorner RightCorner(const End& end) const { return DlCorner(end.vertex, m_shift); }
  unsigned int Org(DlOrientedTriangle t) const { return m_mesh.Origin(t).Vertex(); }
  unsigned int Dest(DlOrientedTriangle t) const { return m_mesh.Destination(t).Vertex(); }
  unsigned int Apex(DlOrientedTriangle t) const { return m_mesh.Apex(t).Vertex(); }
  double Y(unsigned int vertex) const { return m_mesh.Point(vertex).y; }
  double X(unsigned int vertex) const { return m_mesh.Point(vertex).x; }

  void MoveToLowestAndHighest(DlOrientedTriangle& farLeft, DlOrientedTriangle& innerLeft,
                              DlOrientedTriangle& innerRight, DlOrientedTriangle& farRight) const {
    const auto moveToLowest = [this](DlOrientedTriangle& t) {
      while (Y(Apex(t)) < Y(Org(t))) t = m_mesh.Opposite(t.Next());
    };
    const auto moveToHighest = [this](DlOrientedTriangle& t) {
      for (;;) {
        const DlOrientedTriangle beyond = m_mesh.Opposite(t);
        if (!(Y(Apex(beyond)) > Y(Dest(t)))) return;
        t = beyond.Next();
      }
    };
    moveToLowest(farLeft);
    moveToHighest(innerLeft);
    moveToLowest(innerRight);
    moveToHighest(farRight);
  }

  void MoveToLeftmostAndRightmost(DlOrientedTriangle& farLeft, DlOrientedTriangle& farRight) const {
    for (;;) {
      const DlOrientedTriangle beyond = m_mesh.Opposite(farLeft);
      if (!(X(Apex(beyond)) < X(Org(farLeft)))) break;
      farLeft = beyond.Prev();
    }
    while (X(Apex(farRight)) > X(Dest(farRight))) farRight = m_mesh.Opposite(farRight.Prev());
  }

  // The edge below both triangulations, from m_lowerLeft to m_lowerRight.
  void FindLowerTangent(DlOrientedTriangle& innerLeft, DlOrientedTriangle& innerRight) {
    m_lowerLeft = Left(Dest(innerLeft));
    m_lowerRight = Right(Org(innerRight));
    End leftApex = Left(Apex(innerLeft)), rightApex = Right(Apex(innerRight));
    bool changed = true;
    for (unsigned int steps = 1; changed; ++steps) {
      changed = false;
      if (stCounterClockwise(m_lowerLeft.uv, leftApex.uv, m_lowerRight.uv) > 0.0) {
        innerLeft = m_mesh.Opposite(innerLeft.Prev());
        m_lowerLeft = leftApex;
        leftApex = Left(Apex(innerLeft));
        changed = true;
      }
      if (stCounterClockwise(rightApex.uv, m_lowerRight.uv, m_lowerLeft.uv) > 0.0) {
        innerRight = m_mesh.Opposite(innerRight.Next());
        m_lowerRight = rightApex;
        rightApex = Right(Apex(innerRight));
        changed = true;
      }
      if (m_mesh.IsEndless(steps, 10000)) throw QvDelaunayException();
    }
  }

  // The bounding triangle below the tangent.
  DlOrientedTriangle MakeBase(DlOrientedTriangle& farLeft, DlOrientedTriangle innerLeft,
                              DlOrientedTriangle innerRight, DlOrientedTriangle& farRight) {
    m_leftCandidate = m_mesh.Opposite(innerLeft);
    m_rightCandidate = m_mesh.Opposite(innerRight);
    m_base = m_mesh.MakeTriangle();
    const bool isSingleColumn = kSeam && (m_leftCandidate.Triangle() == innerRight.Triangle() ||
                                          m_rightCandidate.Triangle() == innerLeft.Triangle());
    if (!isSingleColumn) m_mesh.Glue(m_base, innerLeft);
    m_base = m_base.Next();
    if (!isSingleColumn) m_mesh.Glue(m_base, innerRight);
    m_base = m_base.Next();
    m_mesh.SetOrigin(m_base, RightCorner(m_lowerRight));
    m_mesh.SetDestination(m_base, DlCorner(m_lowerLeft.vertex));
    if (m_lowerLeft.vertex == Org(farLeft)) farLeft = m_base.Next();
    if (m_lowerRight.vertex == Dest(farRight)) farRight = m_base.Prev();
    m_upperLeft = Left(Apex(m_leftCandidate));
    m_upperRight = Right(Apex(m_rightCandidate));
    return m_base;
  }

  // Adds the triangle above the edge from m_lowerLeft to m_lowerRight.  True when that edge is the
  // upper tangent: there is none.
  bool KnitOneTriangle() {
    const bool leftFinished =
        !(stCounterClockwise(m_upperLeft.uv, m_lowerLeft.uv, m_lowerRight.uv) > 0.0);
    const bool rightFinished =
        !(stCounterClockwise(m_upperRight.uv, m_lowerLeft.uv, m_lowerRight.uv) > 0.0);
    if (leftFinished && rightFinished) return true;
    if (m_mesh.IsEndless(++m_knittingSteps, 10000)) throw QvDelaunayException();

    // Round a seam the two fronts may meet.  Flips from then on would break the links.
    const bool haveMet = kSeam && m_leftCandidate.Triangle() == m_rightCandidate.Triangle();
    if (!leftFinished && !haveMet) ClearLeft();
    if (!rightFinished && !haveMet) ClearRight();

    if (leftFinished || (!rightFinished && stInCircle(m_upperLeft.uv, m_lowerLeft.uv,
                                                      m_lowerRight.uv, m_upperRight.uv) > 0.0)) {
      m_mesh.Glue(m_base, m_rightCandidate);
      m_base = m_rightCandidate.Prev();
      m_mesh.SetDestination(m_base, DlCorner(m_lowerLeft.vertex));
      if (kSeam) {
        m_mesh.SetOrigin(m_base, RightCorner(m_upperRight));
        m_mesh.SetApex(m_base, RightCorner(m_lowerRight));
      }
      m_lowerRight = m_upperRight;
      m_rightCandidate = m_mesh.Opposite(m_base);
      m_upperRight = Right(Apex(m_rightCandidate));
    } else {
      m_mesh.Glue(m_base, m_leftCandidate);
      m_base = m_leftCandidate.Next();
      m_mesh.SetOrigin(m_base, RightCorner(m_lowerRight));
      m_lowerLeft = m_upperLeft;
      m_leftCandidate = m_mesh.Opposite(m_base);
      m_upperLeft = Left(Apex(m_leftCandidate));
    }
    return false;
  }

  bool IsInWay(const End& upper, const End& apex) const {
    return apex.vertex != 0 && stInCircle(m_lowerLeft.uv, m_lowerRight.uv, upper.uv, apex.uv) > 0.0;
  }

  // Flips away the edges from m_lowerLeft that no longer belong to a Delaunay triangulation.  Each
  // flip leaves the left one with a bounding triangle more.
  void ClearLeft() {
    DlOrientedTriangle nextEdge = m_mesh.Opposite(m_leftCandidate.Prev());
    End nextApex = Left(Apex(nextEdge));
    for (unsigned int flips = 1; IsInWay(m_upperLeft, nextApex); ++flips) {
      if (m_mesh.IsEndless(flips, 10000)) throw QvDelaunayException();
      nextEdge = nextEdge.Next();
      const DlOrientedTriangle above = m_mesh.Opposite(nextEdge);
      nextEdge = nextEdge.Next();
      const DlOrientedTriangle beside = m_mesh.Opposite(nextEdge);
      m_mesh.Glue(nextEdge, above);
      m_mesh.Glue(m_leftCandidate, beside);
      m_leftCandidate = m_leftCandidate.Next();
      const DlOrientedTriangle beyond = m_mesh.Opposite(m_leftCandidate);
      nextEdge = nextEdge.Prev();
      m_mesh.Glue(nextEdge, beyond);
      m_mesh.SetCorners(m_leftCandidate, DlCorner(m_lowerLeft.vertex), DlCorner(),
                        DlCorner(nextApex.vertex));
      m_mesh.SetCorners(nextEdge, DlCorner(), DlCorner(m_upperLeft.vertex),
                        DlCorner(nextApex.vertex));
      m_upperLeft = nextApex;
      nextEdge = beside;
      nextApex = Left(Apex(nextEdge));
    }
  }

  // The mirror image.
  void ClearRight() {
    DlOrientedTriangle nextEdge = m_mesh.Opposite(m_rightCandidate.Next());
    End nextApex = Right(Apex(nextEdge));
    for (unsigned int flips = 1; IsInWay(m_upperRight, nextApex); ++flips) {
      if (m_mesh.IsEndless(flips, 10000)) throw QvDelaunayException();
      nextEdge = nextEdge.Prev();
      const DlOrientedTriangle above = m_mesh.Opposite(nextEdge);
      nextEdge = nextEdge.Prev();
      const DlOrientedTriangle beside = m_mesh.Opposite(nextEdge);
      m_mesh.Glue(nextEdge, above);
      m_mesh.Glue(m_rightCandidate, beside);
      m_rightCandidate = m_rightCandidate.Prev();
      const DlOrientedTriangle beyond = m_mesh.Opposite(m_rightCandidate);
      nextEdge = nextEdge.Next();
      m_mesh.Glue(nextEdge, beyond);
      m_mesh.SetCorners(m_rightCandidate, DlCorner(), DlCorner(m_lowerRight.vertex),
                        DlCorner(nextApex.vertex));
      m_mesh.SetCorners(nextEdge, DlCorner(m_upperRight.vertex), DlCorner(),
                        DlCorner(nextApex.vertex));
      m_upperRight = nextApex;
      nextEdge = beside;
      nextApex = Right(Apex(nextEdge));
    }
  }

  // The bounding triangle above the upper tangent.
  DlOrientedTriangle MakeTop() {
    const DlOrientedTriangle top = m_mesh.MakeTriangle();
    m_mesh.SetOrigin(top, DlCorner(m_lowerLeft.vertex));
    m_mesh.SetDestination(top, RightCorner(m_lowerRight));
    m_mesh.Glue(top, m_base);
    if (!kSeam || m_lowerLeft.vertex != m_lowerRight.vertex) {
      m_mesh.Glue(top.Next(), m_rightCandidate);
      m_mesh.Glue(top.Next().Next(), m_leftCandidate);
    }
    return top;
  }

  DlMeshState& m_mesh;
  const int m_axis;
  DlShift m_shift;  // of the right triangulation
  unsigned int m_knittingSteps = 0;

  // The triangle knitted last, with the edge that the next one stands on; the ends of that edge;
  // and the bounding triangles above them with the vertices that they lead to.
  DlOrientedTriangle m_base;
  End m_lowerLeft, m_lowerRight;
  DlOrientedTriangle m_leftCandidate, m_rightCandidate;
  End m_upperLeft, m_upperRight;
};

}  // namespace

static void stTriangulateTwo(DlMeshState& mesh, const DlSortedVertex* a,
                             DlOrientedTriangle& farLeft, DlOrientedTriangle& farRight) {
  DlOrientedTriangle t1 = mesh.MakeTriangle(), t2 = mesh.MakeTriangle();
  mesh.SetCorners(t1, DlCorner(a[0].vertex), DlCorner(a[1].vertex), DlCorner());
  mesh.SetCorners(t2, DlCorner(a[1].vertex), DlCorner(a[0].vertex), DlCorner());
  for (int i = 0; i < 3; ++i) {
    if (i > 0) {
      t1 = t1.Prev();
      t2 = t2.Next();
    }
    mesh.Glue(t1, t2);
  }
  farRight = t2;
  farLeft = farRight.Prev();
}

static void stTriangulateThree(DlMeshState& mesh, const DlSortedVertex* a,
                               DlOrientedTriangle& farLeft, DlOrientedTriangle& farRight) {
  DlOrientedTriangle m = mesh.MakeTriangle(), t1 = mesh.MakeTriangle(), t2 = mesh.MakeTriangle(),
                     t3 = mesh.MakeTriangle();
  const DlCorner none;
  const double area = stCounterClockwise(a[0].uv, a[1].uv, a[2].uv);
  if (area == 0.0) {  // two edges in a row
    const DlCorner v0(a[0].vertex), v1(a[1].vertex), v2(a[2].vertex);
    mesh.SetCorners(m, v0, v1, none);
    mesh.SetCorners(t1, v1, v0, none);
    mesh.SetCorners(t2, v2, v1, none);
    mesh.SetCorners(t3, v1, v2, none);
    mesh.Glue(m, t1);
    mesh.Glue(t2, t3);
    mesh.Glue(m.Next(), t3.Prev());
    mesh.Glue(t1.Prev(), t2.Next());
    mesh.Glue(m.Prev(), t1.Next());
    mesh.Glue(t2.Prev(), t3.Next());
    farLeft = t1.Next();
    farRight = t2.Prev();
    return;
  }

  const DlCorner p(a[0].vertex), q(a[area > 0.0 ? 1 : 2].vertex), r(a[area > 0.0 ? 2 : 1].vertex);
  mesh.SetCorners(m, p, q, r);
  mesh.SetCorners(t1, q, p, none);
  mesh.SetCorners(t2, r, q, none);
  mesh.SetCorners(t3, p, r, none);
  mesh.Glue(m, t1);
  mesh.Glue(m.Next(), t2);
  mesh.Glue(m.Prev(), t3);
  mesh.Glue(t1.Prev(), t2.Next());
  mesh.Glue(t1.Next(), t3.Prev());
  mesh.Glue(t2.Prev(), t3.Next());
  farLeft = t1.Next();
  farRight = area > 0.0 ? t2.Prev() : farLeft.Next();
}

static void stDivConqRecurse(DlMeshState& mesh, const DlSortedVertex* a, unsigned int count,
                             int axis, DlOrientedTriangle& farLeft, DlOrientedTriangle& farRight) {
  if (count == 2) return stTriangulateTwo(mesh, a, farLeft, farRight);
  if (count == 3) return stTriangulateThree(mesh, a, farLeft, farRight);
  const unsigned int divider = count / 2;
  DlOrientedTriangle innerLeft, innerRight;
  stDivConqRecurse(mesh, a, divider, 1 - axis, farLeft, innerLeft);
  stDivConqRecurse(mesh, a + divider, count - divider, 1 - axis, innerRight, farRight);
  HullMerger<false>(mesh, axis).Merge(farLeft, innerLeft, innerRight, farRight);
}

// Orders the vertices as the recursion halves them.
static void stAlternateAxes(DlSortedVertex* a, unsigned int count, int axis) {
  const unsigned int divider = count / 2;
  if (count <= 3) axis = 0;
  if (axis == 0) {
    std::nth_element(a, a + divider, a + count,
                     [](const DlSortedVertex& p, const DlSortedVertex& q) {
                       return p.uv.x < q.uv.x || (p.uv.x == q.uv.x && p.uv.y < q.uv.y);
                     });
  } else {
    std::nth_element(a, a + divider, a + count,
                     [](const DlSortedVertex& p, const DlSortedVertex& q) {
                       return p.uv.y < q.uv.y || (p.uv.y == q.uv.y && p.uv.x < q.uv.x);
                     });
  }
  if (count - divider < 2) return;
  if (divider >= 2) stAlternateAxes(a, divider, 1 - axis);
  stAlternateAxes(a + divider, count - divider, 1 - axis);
}

// Sorts the vertices by x, then y, and frees those that lie on the place of another one.  Returns
// the number that is left.
static unsigned int stSortVertices(DlMeshState& mesh) {
  // Further out, and the predicates' products leave the range of doubles.
  constexpr double kFarthest = 1e70;

  DlPool<DlSortedVertex>& sorted = mesh.sortedVertices;
  sorted.Restart();
  sorted.Reserve(mesh.VertexCount());
  for (unsigned int v = mesh.FirstVertex(); v != 0; v = mesh.NextVertex(v)) {
    const QvgVector2d& uv = mesh.Point(v);
    if (!(std::fabs(uv.x) < kFarthest && std::fabs(uv.y) < kFarthest)) throw QvDelaunayException();
    sorted[sorted.Alloc()] = {uv, v};
  }
  DlSortedVertex *const first = &sorted[1], *const end = first + sorted.Items();
  std::sort(first, end, [](const DlSortedVertex& p, const DlSortedVertex& q) {
    if (p.uv.x != q.uv.x) return p.uv.x < q.uv.x;
    return p.uv.y != q.uv.y ? p.uv.y < q.uv.y : p.vertex < q.vertex;
  });
  DlSortedVertex* last = first;
  for (DlSortedVertex* p = first + 1; p < end; ++p) {
    if (p->uv == last->uv) {
      mesh.VertexDealloc(p->vertex);
    } else {
      *++last = *p;
    }
  }
  return static_cast<unsigned int>(last + 1 - first);
}

// Removes the bounding triangles of a mesh without seams, and returns their number: that of the
// hull's edges.
static int stRemoveBoundingTriangles(DlMeshState& mesh, DlOrientedTriangle farLeft) {
  int count = 0;
  DlOrientedTriangle current = farLeft;
  do {
    ++count;
    const DlOrientedTriangle dead = current.Next();
    current = mesh.Opposite(current.Prev());
    mesh.Unglue(current);
    current = mesh.Opposite(dead);
    mesh.TriangleDealloc(dead);
  } while (current != farLeft);
  return count;
}

// The same on a closed domain, where they no longer stand in one ring.
static void stRemoveOpenTriangles(DlMeshState& mesh) {
  for (DlOrientedTriangle t = mesh.FirstTriangle(); !t.IsOuter(); t = mesh.NextTriangle(t)) {
    const DlOrientedTriangle edges[3] = {t, t.Next(), t.Prev()};
    if (std::all_of(edges, edges + 3, [&](auto edge) { return mesh.Apex(edge).Vertex() != 0; })) {
      continue;
    }
    for (DlOrientedTriangle edge : edges) {
      const DlOrientedTriangle beyond = mesh.Opposite(edge);
      if (!beyond.IsOuter()) mesh.Unglue(beyond);
      mesh.Unglue(edge);
    }
    mesh.TriangleDealloc(t);
  }
}

enum_QvStatus stDelaunay(DlMeshState& mesh) {
  mesh.inputVertexCount = mesh.VertexCount();
  if (mesh.inputVertexCount <= 2) return kStatusSevere;
  const unsigned int count = stSortVertices(mesh);
  if (count < 2) return kStatusSevere;

  DlSortedVertex* const first = &mesh.sortedVertices[1];
  const unsigned int divider = count / 2;
  if (divider >= 2) stAlternateAxes(first, divider, 1);
  if (count - divider >= 2) stAlternateAxes(first + divider, count - divider, 1);

  mesh.ReserveTriangles(2 * count);
  DlOrientedTriangle farLeft, farRight;
  stDivConqRecurse(mesh, first, count, 0, farLeft, farRight);

  if (!mesh.closedU && !mesh.closedV) {
    mesh.hullSize = stRemoveBoundingTriangles(mesh, farLeft);
    return kStatusOk;
  }
  DlOrientedTriangle innerLeft = farRight, innerRight = farLeft;
  HullMerger<true>(mesh, mesh.closedV ? 1 : 0).Merge(farLeft, innerLeft, innerRight, farRight);
  if (mesh.closedU && mesh.closedV) stGlueSecondSeam(mesh, innerLeft, innerRight);
  stRemoveOpenTriangles(mesh);
  mesh.hullSize = 1;
  return kStatusOk;
}
