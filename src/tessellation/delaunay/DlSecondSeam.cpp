#include <algorithm>

#include "foundation/QvArrays.h"
#include "tessellation/delaunay/DlDelaunay.h"
#include "tessellation/delaunay/DlPredicates.h"

namespace {

// Triangles whose edges are still to be tested, each there once: on the stack it is infected.
class WorkStack {
 public:
  explicit WorkStack(DlMeshState& mesh) : m_mesh(mesh) {}
  void Push(DlOrientedTriangle t) {
    if (m_mesh.IsInfected(t)) return;
    m_mesh.Infect(t);
    m_triangles.Add(t.Triangle());
  }
  void Pop() {
    m_mesh.Uninfect(Top());
    m_triangles.SetSize(m_triangles.GetSize() - 1);
  }
  DlOrientedTriangle Top() const { return DlOrientedTriangle(m_triangles.end()[-1]); }
  bool IsEmpty() const { return m_triangles.GetSize() == 0; }

 private:
  DlMeshState& m_mesh;
  QvTArray<unsigned int> m_triangles;
};

}  // namespace

// The corner as it is used from the low side of the seam in u.
static DlCorner stBeyondSeam(DlCorner corner) {
  return DlCorner(corner.Vertex(), {1, corner.Tag().v});
}

// Closes the gap between the two ends with two fans: one from the vertex where the right end starts
// to all edges of the left end, one from where the left end starts to all edges of the right one.
static void stCloseByFans(DlMeshState& mesh, DlOrientedTriangle p, DlOrientedTriangle q,
                          WorkStack& work) {
  const DlCorner leftStart = mesh.Origin(p), rightStart = stBeyondSeam(mesh.Origin(q));
  DlCorner left = mesh.Destination(p), right = mesh.Destination(q);
  mesh.SetApex(p, rightStart);
  mesh.SetCorners(q, rightStart, stBeyondSeam(right), leftStart);
  mesh.Glue(p.Prev(), q.Prev());
  p = p.Next();
  q = q.Next();

  unsigned int steps = 0;
  DlOrientedTriangle a = p;
  while (left.Vertex() != leftStart.Vertex()) {
    if (mesh.IsEndless(++steps, 10000)) throw QvDelaunayException();
    a = mesh.NextAroundDest(a);
    work.Push(a);
    mesh.SetDestination(a, rightStart);
    left = mesh.Origin(a);
  }
  DlOrientedTriangle c = q;
  while (right.Vertex() != rightStart.Vertex()) {
    if (mesh.IsEndless(++steps, 10000)) throw QvDelaunayException();
    c = mesh.NextAroundDest(c);
    work.Push(c);
    right = mesh.Origin(c);
    mesh.SetCorners(c, stBeyondSeam(right), DlCorner(left.Vertex(), {0, left.Tag().v}),
                    stBeyondSeam(mesh.Apex(c)));
  }
  mesh.Glue(a, c);

  for (DlOrientedTriangle t : {p.Prev(), q.Prev()}) {
    work.Push(t);
    work.Push(mesh.Opposite(t));
  }
}

// Whether the triangle beyond the edge reaches into the circle of this one.
static bool stMustFlip(const DlMeshState& mesh, DlOrientedTriangle t) {
  const DlOrientedTriangle n = mesh.Opposite(t);
  // The neighbour may see the edge a period further on.
  const DlShift atOrigin = mesh.Origin(n).Tag() - mesh.Destination(t).Tag();
  const DlShift atDestination = mesh.Destination(n).Tag() - mesh.Origin(t).Tag();
  const int du = atOrigin.u == atDestination.u ? atOrigin.u : 0;
  const int dv = atOrigin.v == atDestination.v ? atOrigin.v : 0;
  const QvgVector2d far =
      mesh.Point(mesh.Apex(n)) - QvgVector2d(du * mesh.periodU, dv * mesh.periodV);
  return stInCircle(mesh.Point(mesh.Apex(t)), mesh.Point(mesh.Origin(t)),
                    mesh.Point(mesh.Destination(t)), far) > 0.0;
}

// Flips the first edge that needs it, and lists the triangles around.
static bool stFlipOneEdge(DlMeshState& mesh, DlOrientedTriangle t, WorkStack& work) {
  for (DlOrientedTriangle edge : {t, t.Next(), t.Prev()}) {
    if (!stMustFlip(mesh, edge)) continue;
    const DlOrientedTriangle n = mesh.Opposite(edge);
    mesh.FlipEdge(edge);
    for (DlOrientedTriangle outer : {edge.Next(), edge.Prev(), n.Next(), n.Prev()}) {
      work.Push(mesh.Opposite(outer));
    }
    return true;
  }
  return false;
}

void stGlueSecondSeam(DlMeshState& mesh, DlOrientedTriangle p, DlOrientedTriangle q) {
  WorkStack work(mesh);
  stCloseByFans(mesh, p, q, work);

  // A coordinate a period further on is rounded, so points on one circle can ask for a flip from
  // both sides, for ever.  The mesh is valid after each flip, so it is kept as it is then.
  // Ordinary faces need two or three flips for each triangle.
  const unsigned int mostFlips = std::max(10000u, 20 * mesh.TriangleCount());
  for (unsigned int flips = 0; !work.IsEmpty();) {
    if (flips < mostFlips && stFlipOneEdge(mesh, work.Top(), work)) {
      ++flips;
    } else {
      work.Pop();
    }
  }
}
