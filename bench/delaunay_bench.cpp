// How long the points of a face take to become triangles, and how long its boundary takes to be
// forced in, beside CGAL on the same points: both sides run in turns.  `ratio` is our time over
// theirs.
#include <CGAL/Constrained_Delaunay_triangulation_2.h>
#include <CGAL/Delaunay_triangulation_2.h>
#include <CGAL/Exact_predicates_inexact_constructions_kernel.h>
#include <benchmark/benchmark.h>

#include <chrono>
#include <random>
#include <vector>

#include "tessellation/data/QvPoolOfPoints.h"
#include "tessellation/delaunay/DlDelaunay.h"
#include "tessellation/delaunay/DlSegments.h"

using Kernel = CGAL::Exact_predicates_inexact_constructions_kernel;
using Points = std::vector<QvgVector2d>;

// The seed is fixed, so the same count gives the same points in each call, and results of
// different runs can be compared.
static Points RandomPoints(int count) {
  std::mt19937 random(1);
  std::uniform_real_distribution<double> coordinate(-1.0, 1.0);
  Points points;
  for (int i = 0; i < count; ++i) {
    // Drawn in a statement of its own, since the order in which arguments of a call are evaluated
    // is not fixed, and x and y could change places.
    const double x = coordinate(random);
    points.emplace_back(x, coordinate(random));
  }
  return points;
}

// All points lie on one circle but for rounding, so the test whether a point is inside the circle
// of a triangle is nearly a tie everywhere. This is the hard case for the precision of that test.
static Points Circle(int count) {
  Points points;
  for (int i = 0; i < count; ++i) {
    const double angle = 2.0 * QvgMath::Pi() * i / count;
    points.emplace_back(std::cos(angle), std::sin(angle));
  }
  return points;
}

// Adds the points in their order, which BM_InsertSegments relies on when it names the ends of its
// segments by number.
static void AddVertices(DlMeshState& mesh, const Points& points) {
  mesh.ReserveVertices(static_cast<unsigned int>(points.size()));
  for (const QvgVector2d& uv : points) mesh.AddVertex(uv, QvgVector3d(uv), 0);
}

static std::vector<Kernel::Point_2> ForCgal(const Points& points) {
  std::vector<Kernel::Point_2> result;
  for (const QvgVector2d& uv : points) result.emplace_back(uv.x, uv.y);
  return result;
}

template <class Work>
static double Seconds(Work work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

static void BM_Triangulate(benchmark::State& state, Points (*make)(int)) {
  const Points points = make(static_cast<int>(state.range(0)));
  const std::vector<Kernel::Point_2> cgalPoints = ForCgal(points);
  double ours = 0.0, theirs = 0.0;
  std::size_t triangles = 0, cgalTriangles = 0;
  for (auto _ : state) {
    // The mesh lives inside the timed work on both sides, so building and destroying it count for
    // both. Converting the points for CGAL does not.
    const double seconds = Seconds([&] {
      DlMeshState mesh;
      AddVertices(mesh, points);
      stDelaunay(mesh);
      triangles = mesh.TriangleCount();
    });
    // Only our time is reported as the time of the benchmark. That of CGAL goes into `ratio`
    // alone.
    state.SetIterationTime(seconds);
    ours += seconds;
    theirs += Seconds([&] {
      CGAL::Delaunay_triangulation_2<Kernel> mesh(cgalPoints.begin(), cgalPoints.end());
      cgalTriangles = mesh.number_of_faces();
    });
  }
  // Points without duplicates give 2n - 2 - h triangles, h being those on the hull, whichever
  // diagonals are chosen. So the counts must agree even where ties are decided differently: 1000
  // points on a circle give 998 on both sides.
  if (triangles != cgalTriangles) state.SkipWithError("not the same number of triangles");
  state.counters["triangles"] = static_cast<double>(triangles);
  state.counters["ratio"] = ours / theirs;
}
BENCHMARK_CAPTURE(BM_Triangulate, random, RandomPoints)
    ->RangeMultiplier(10)
    ->Range(1000, 100000)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(BM_Triangulate, circle, Circle)
    ->RangeMultiplier(10)
    ->Range(1000, 100000)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);

// A ring with a wavy rim, its boundary being one tenth of the points.
static Points Cog(int count) {
  // The rim comes first and in order round the ring, so its points are the first tenth: for 1000
  // points, 100 on the rim and 900 after them. Its radius goes from 0.9 to 1.1 in 40 waves.
  Points points;
  const int rim = count / 10;
  for (int i = 0; i < rim; ++i) {
    const double angle = 2.0 * QvgMath::Pi() * i / rim, radius = 1.0 + 0.1 * std::sin(40.0 * angle);
    points.emplace_back(radius * std::cos(angle), radius * std::sin(angle));
  }
  const Points inner = RandomPoints(count - rim);
  points.insert(points.end(), inner.begin(), inner.end());
  return points;
}

static void BM_InsertSegments(benchmark::State& state) {
  // Must be the same tenth as in Cog, else segments would join points that are not on the rim.
  const int count = static_cast<int>(state.range(0)), rim = count / 10;
  const Points points = Cog(count);
  const std::vector<Kernel::Point_2> cgalPoints = ForCgal(points);
  double ours = 0.0, theirs = 0.0;
  std::size_t triangles = 0;
  for (auto _ : state) {
    const double seconds = Seconds([&] {
      DlMeshState mesh;
      QvPoolOfPoints pool;
      AddVertices(mesh, points);
      stDelaunay(mesh);
      // Vertices are numbered from 1 here. The remainder closes the ring: with a rim of 100, the
      // last segment goes from 100 back to 1.
      for (int i = 0; i < rim; ++i) stInsertSegmentByNumbers(mesh, i + 1, (i + 1) % rim + 1, pool);
      triangles = mesh.TriangleCount();
    });
    state.SetIterationTime(seconds);
    ours += seconds;
    theirs += Seconds([&] {
      using Mesh = CGAL::Constrained_Delaunay_triangulation_2<Kernel>;
      Mesh mesh;
      std::vector<Mesh::Vertex_handle> vertices;
      // The rim goes in point by point because the handles are needed for the constraints below.
      // The face of the vertex before serves as a hint where to search, as neighbours on the rim
      // lie close together; the first has none.
      for (int i = 0; i < rim; ++i) {
        vertices.push_back(
            mesh.insert(cgalPoints[i], i ? vertices.back()->face() : Mesh::Face_handle()));
      }
      // The others go in as a range, which lets CGAL choose a favourable order. No handles are
      // needed for them.
      mesh.insert(cgalPoints.begin() + rim, cgalPoints.end());
      for (int i = 0; i < rim; ++i) mesh.insert_constraint(vertices[i], vertices[(i + 1) % rim]);
      benchmark::DoNotOptimize(mesh.number_of_faces());
    });
  }
  state.counters["triangles"] = static_cast<double>(triangles);
  state.counters["ratio"] = ours / theirs;
}
BENCHMARK(BM_InsertSegments)
    ->RangeMultiplier(10)
    ->Range(1000, 100000)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond);
