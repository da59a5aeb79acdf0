/*
 * Checks point location, crossing counts and vertex insertion on a unit grid, where the right
 * answers can be worked out by hand. MakeGrid triangulates the grid, FenceAt lays subsegments
 * along one column of it, and Insert finds a start and inserts from there. An oriented triangle
 * carries the state between the calls: the search or the insertion updates it, and the tests then
 * read its origin or the subsegment on its edge.
 */
#include "tessellation/delaunay/DlInsertion.h"

#include <gtest/gtest.h>

#include "tessellation/delaunay/DlDelaunay.h"
#include "tests/support/MeshFaults.h"
#include "tests/support/Random.h"

namespace {

// 5 x 5 vertices, a unit apart; number 1 is the lower left one.
void MakeGrid(DlMeshState& mesh) {
  for (int i = 0; i < 25; ++i)
    mesh.AddVertex({1.0 * (i % 5), 1.0 * (i / 5)}, {1.0 * (i % 5), 1.0 * (i / 5), 0}, 0);
  ASSERT_EQ(kStatusOk, stDelaunay(mesh));
}

// Puts subsegments on the edges of one column.
void FenceAt(DlMeshState& mesh, double x, bool bothWays = false) {
  for (DlOrientedTriangle t = mesh.FirstTriangle(); !t.IsOuter(); t = mesh.NextTriangle(t)) {
    for (DlOrientedTriangle edge : {t, t.Next(), t.Prev()}) {
      if (mesh.Point(mesh.Origin(edge)).x != x || mesh.Point(mesh.Destination(edge)).x != x)
        continue;
      // The loop meets an inner edge from both of its triangles. Normally the second meeting finds
      // a subsegment there and passes on; with bothWays it inserts once more, from the other side.
      if (bothWays || mesh.EdgeSubseg(edge).IsNone()) stInsertSubseg(mesh, edge, true);
    }
  }
}

DlInsertion Insert(DlMeshState& mesh, const QvgVector2d& uv, DlOrientedTriangle& t) {
  t = stLocateStart(mesh, uv);
  return stInsertVertex(mesh, mesh.AddVertex(uv, QvgVector3d(uv), 0), t);
}

}  // namespace

TEST(DlInsertion, FindsPointsFromAnywhere) {
  const struct {
    const char* what;
    QvgVector2d uv;
    DlLocation location;
  } cases[] = {
      {"inside", {2.3, 1.1}, DlLocation::kInside},
      {"on an edge", {2.5, 1.0}, DlLocation::kOnEdge},
      {"on the rim", {0.0, 3.5}, DlLocation::kOnEdge},
      {"on a vertex", {3.0, 2.0}, DlLocation::kOnVertex},
      {"outside", {7.0, 2.2}, DlLocation::kOutside},
  };
  DlMeshState mesh;
  MakeGrid(mesh);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // Every triangle serves as the hint once, since the answer must not depend on where the search
    // begins.
    for (DlOrientedTriangle hint = mesh.FirstTriangle(); !hint.IsOuter();
         hint = mesh.NextTriangle(hint)) {
      DlOrientedTriangle t = stLocateStart(mesh, c.uv, &hint);
      ASSERT_EQ(c.location, stLocatePoint(mesh, c.uv, t));
      const QvgVector2d a = mesh.Point(mesh.Origin(t)), b = mesh.Point(mesh.Destination(t));
      if (c.location == DlLocation::kOnVertex) {
        ASSERT_EQ(c.uv, a);
      } else if (c.location == DlLocation::kOnEdge) {
        // The distances to both ends add up to the edge's length, 1 on a grid line, only for a
        // point between them.
        ASSERT_NEAR(1.0, a.Distance(c.uv) + b.Distance(c.uv), 1e-12);
      }
    }
  }
}

TEST(DlInsertion, CountsTheSegmentsOnTheWayOut) {
  DlMeshState mesh;
  MakeGrid(mesh);
  FenceAt(mesh, 1.0);
  FenceAt(mesh, 2.0, /*bothWays=*/true);
  FenceAt(mesh, 3.0);
  const QvgVector2d inside(0.4, 1.3), outside(9.0, 1.4);
  const auto count = [&](double tolerance, DlLocation expected) {
    int crossings = 0;
    DlOrientedTriangle t = stLocateStart(mesh, inside);
    stLocatePoint(mesh, inside, t);
    t = stLocateStart(mesh, outside, &t);
    EXPECT_EQ(expected, stCountCrossings(mesh, outside, t, tolerance, crossings));
    return crossings;
  };
  EXPECT_EQ(2, count(0.0, DlLocation::kOutside));   // the one that runs both ways does not count
  EXPECT_EQ(-1, count(1.5, DlLocation::kOutside));  // all edges are shorter than that
  const QvgVector2d removed(1.5, 1.2);
  DlOrientedTriangle t = stLocateStart(mesh, removed);
  stLocatePoint(mesh, removed, t);
  // Infects the eight triangles between x = 1 and x = 2, after which the count falls from 2 to 1.
  mesh.SpreadRegion(t);
  EXPECT_EQ(1, count(0.0, DlLocation::kOutside));
}

TEST(DlInsertion, AddsVerticesAndStaysDelaunay) {
  Random random;
  for (const bool closedU : {false, true}) {
    DlMeshState mesh;
    // With u closed the period is 5 while the grid ends at u = 4, so vertices above 4 fall into
    // the strip across the seam.
    mesh.SetDomain(QvgDomain({0, 0}, {5, 4}), closedU, false);
    MakeGrid(mesh);
    for (int i = 0; i < 500; ++i) {
      // Every other one lies on an edge of the grid, some beyond its rim.
      const QvgVector2d uv(random(0, 4.9), i % 2 ? random.Whole(0, 4) : random(0, 4));
      const int hullSize = mesh.hullSize;
      DlOrientedTriangle t;
      const DlInsertion result = Insert(mesh, uv, t);
      ASSERT_EQ(DlInsertion::kInserted, result);
      // Compares the vertex without its corner's tag: one at u = 0.5, used across the seam, would
      // otherwise read 5.5.
      ASSERT_EQ(uv, mesh.Point(mesh.Origin(t).Vertex()));
      ASSERT_GE(mesh.hullSize, hullSize);
      // In the open domain such a vertex lies outside the grid, so the hull check sees at most one
      // of them.
      if (!closedU && uv.x > 4.0) break;
    }
    EXPECT_EQ("", MeshFault(mesh));
  }
}

TEST(DlInsertion, LeavesVerticesAndSegmentsInPlace) {
  DlMeshState mesh;
  MakeGrid(mesh);
  FenceAt(mesh, 2.0);
  const unsigned int triangles = mesh.TriangleCount();
  DlOrientedTriangle t;
  EXPECT_EQ(DlInsertion::kOnVertex, Insert(mesh, {3, 3}, t));
  EXPECT_EQ(QvgVector2d(3, 3), mesh.Point(mesh.Origin(t)));
  EXPECT_EQ(DlInsertion::kOnSubseg, Insert(mesh, {2, 1.5}, t));
  EXPECT_EQ(triangles, mesh.TriangleCount());

  // Asked to, it splits the segment: both pieces keep the direction, and know each other.
  const DlOrientedSubseg subseg = mesh.EdgeSubseg(t);
  const int mark = mesh.SubsegMark(subseg);
  const unsigned int vertex = mesh.AddVertex({2, 1.5}, {}, 0);
  ASSERT_EQ(DlInsertion::kInserted, stInsertVertex(mesh, vertex, t, &subseg));
  EXPECT_EQ("", MeshFault(mesh));
  // The edge lies inside the grid, so the triangle on either side becomes two: 32 grow to 34.
  EXPECT_EQ(triangles + 2, mesh.TriangleCount());
  const DlOrientedSubseg piece = mesh.AdjoiningSubseg(subseg.Reverse());
  EXPECT_EQ(vertex, mesh.SubsegOrigin(piece));
  EXPECT_EQ(vertex, mesh.SubsegDestination(subseg));
  // A piece stored the other way round has the swapped mark: 3 - mark makes 2 of 1 and 1 of 2.
  EXPECT_EQ(piece.Side() == subseg.Side() ? mark : 3 - mark, mesh.SubsegMark(piece));
}
