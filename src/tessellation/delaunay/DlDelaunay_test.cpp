/*
 * Runs stDelaunay on generated point sets and judges the finished mesh by its structure instead of
 * by stored triangles. Small generators supply the points, and tables pair them with expected
 * counts of open edges, statuses or vertices. The number of triangles follows from the vertices
 * and open edges by Euler's formula, so a hole or a lost triangle shows without a reference mesh.
 * The last two tests compare repeated runs and try input that has no area or is not usable.
 */
#include "tessellation/delaunay/DlDelaunay.h"

#include <gtest/gtest.h>

#include <limits>
#include <vector>

#include "tests/support/MeshFaults.h"
#include "tests/support/Random.h"

namespace {

using Points = std::vector<QvgVector2d>;

void AddVertices(DlMeshState& mesh, const Points& points) {
  for (const QvgVector2d& uv : points) mesh.AddVertex(uv, QvgVector3d(uv), 0);
}

// The generator starts afresh in each call. GivesTheSameTrianglesInEachRun needs equal points from
// two calls, so it must not be seeded differently each time.
Points RandomPoints(int count) {
  Random random;
  Points points;
  for (int i = 0; i < count; ++i) points.emplace_back(random(0, 1), random(0, 1));
  return points;
}

Points Grid(int columns, int rows, double step) {
  Points points;
  // Row by row, with whole-number remainder and division: with 40 columns, i = 41 gives column 1,
  // row 1. One row gives points on one line.
  for (int i = 0; i < columns * rows; ++i)
    points.emplace_back(i % columns * step, i / columns * step);
  return points;
}

Points Circle(int count) {
  Points points;
  for (int i = 0; i < count; ++i) {
    points.emplace_back(std::cos(i * QvgMath::Pi2() / count), std::sin(i * QvgMath::Pi2() / count));
  }
  return points;
}

const QvgDomain kUnitSquare({0, 0}, {1, 1});

}  // namespace

TEST(DlDelaunay, FillsTheHullOfPointsInThePlane) {
  const struct {
    const char* what;
    Points points;
  } cases[] = {
      {"anywhere", RandomPoints(3000)},
      {"a grid, full of points on one line and one circle", Grid(40, 40, 0.1)},
      {"a ring", Circle(3000)},
      {"two rows, knitted in one go", Grid(12000, 2, 1.0)},
      {"a triangle", {{0, 0}, {0, 1}, {1, 0}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    DlMeshState mesh;
    AddVertices(mesh, c.points);
    ASSERT_EQ(kStatusOk, stDelaunay(mesh));
    EXPECT_EQ("", MeshFault(mesh));
    EXPECT_EQ(0, NonDelaunayEdges(mesh));
    EXPECT_EQ(mesh.hullSize, OpenEdges(mesh));
    // Holds for a flat mesh without holes, where points along the hull count as hull vertices. The
    // 40 by 40 grid has 1600 points and 156 hull edges, so 3200 - 2 - 156 = 3042 triangles, two
    // for each of its 39 * 39 squares.
    EXPECT_EQ(2 * c.points.size() - 2 - mesh.hullSize, mesh.TriangleCount());
  }
}

TEST(DlDelaunay, ClosesSeams) {
  Points rims;
  // u stops at 35/36, because u = 1 is the same place as u = 0 once u is closed. Each rim then has
  // 36 open edges.
  for (int i = 0; i < 36; ++i) {
    rims.emplace_back(i / 36.0, 0.0);
    rims.emplace_back(i / 36.0, 1.0);
  }
  const struct {
    const char* what;
    Points points;
    bool closedU, closedV;
    int openEdges;
  } cases[] = {
      {"a pipe between two rims", rims, true, false, 72},
      {"round a pipe, where each rim is an edge from a vertex to itself", RandomPoints(500), true,
       false, 2},
      {"the same along v", RandomPoints(500), false, true, 2},
      {"a ring", RandomPoints(500), true, true, 0},
      {"a ring with three points", RandomPoints(3), true, true, 0},
      {"a ring with points on one circle", Grid(20, 20, 0.05), true, true, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    DlMeshState mesh;
    mesh.SetDomain(kUnitSquare, c.closedU, c.closedV);
    AddVertices(mesh, c.points);
    ASSERT_EQ(kStatusOk, stDelaunay(mesh));
    // Only validity is checked here, as a closed domain may keep an edge that is not Delaunay.
    EXPECT_EQ("", MeshFault(mesh));
    EXPECT_EQ(c.openEdges, OpenEdges(mesh));
    // A pipe and a ring have Euler characteristic 0, so the 2 of the flat case drops out: the rims
    // give 2 * 72 - 72 = 72 triangles, and three points on a ring give 6.
    EXPECT_EQ(2 * c.points.size() - c.openEdges, mesh.TriangleCount());
  }
}

// x + 1 is rounded, so that here and there both diagonals of a square look wrong.
TEST(DlDelaunay, EndsWherePeriodsAreRounded) {
  Random random;
  for (int i = 0; i < 3000; ++i) {
    DlMeshState mesh;
    mesh.SetDomain(kUnitSquare, true, true);
    const int steps = random.Whole(5, 11);
    for (int k = random.Whole(6, 20); k > 0; --k) {
      const double u = random.Whole(0, steps - 1);
      AddVertices(mesh, {{u / steps, random.Whole(0, steps - 1) / double(steps)}});
    }
    // A failed status is let pass; a success must be a whole mesh.
    if (QvFailed(stDelaunay(mesh))) continue;
    ASSERT_EQ("", MeshFault(mesh));
    // Counted after the run, since the coarse steps draw many equal points and the repeated ones
    // are freed.
    ASSERT_EQ(2 * mesh.VertexCount(), mesh.TriangleCount());
  }
}

TEST(DlDelaunay, GivesTheSameTrianglesInEachRun) {
  const auto triangles = [] {
    DlMeshState mesh;
    AddVertices(mesh, RandomPoints(300));
    stDelaunay(mesh);
    std::vector<unsigned int> corners;
    // The corners are listed in the mesh's own order, so a change in the order of triangles, or in
    // which corner comes first, also counts as a difference.
    for (DlOrientedTriangle t = mesh.FirstTriangle(); !t.IsOuter(); t = mesh.NextTriangle(t)) {
      for (DlOrientedTriangle edge : {t, t.Next(), t.Prev()}) {
        corners.push_back(mesh.Origin(edge).Vertex());
      }
    }
    return corners;
  };
  const std::vector<unsigned int> first = triangles();
  EXPECT_EQ(first, triangles());
}

TEST(DlDelaunay, MakesNoTrianglesOfPointsWithoutArea) {
  const struct {
    const char* what;
    Points points;
    enum_QvStatus status;
    unsigned int verticesLeft;
  } cases[] = {
      {"none", {}, kStatusSevere, 0},
      {"two", {{0, 0}, {1, 0}}, kStatusSevere, 2},
      {"all equal", Points(50, {1, 2}), kStatusSevere, 1},
      {"two places", {{0, 0}, {1, 0}, {0, 0}}, kStatusOk, 2},
      {"one line", Grid(50, 1, 0.1), kStatusOk, 50},
  };
  // Two vertices fail, yet three vertices on two places succeed, though both leave two.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    DlMeshState mesh;
    AddVertices(mesh, c.points);
    EXPECT_EQ(c.status, stDelaunay(mesh));
    EXPECT_EQ(0u, mesh.TriangleCount());
    EXPECT_EQ(c.verticesLeft, mesh.VertexCount());
  }

  // 1e200 is finite, but its square overflows a double. Such input ends in an exception, not in a
  // status.
  for (double wrong : {std::numeric_limits<double>::quiet_NaN(), HUGE_VAL, 1e200}) {
    DlMeshState mesh;
    AddVertices(mesh, {{0, 0}, {1, 0}, {0, 1}, {1, wrong}});
    EXPECT_THROW(stDelaunay(mesh), QvDelaunayException);
  }
}
