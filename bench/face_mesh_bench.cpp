// How long faces take whose boundary and inner points lie ready: one of many points, and many of
// few.
#include <benchmark/benchmark.h>

#include <cmath>
#include <memory>
#include <vector>

#include "geometry/analytic/QvgPlane.h"
#include "tessellation/brep/DelaunayMesh.h"
#include "tessellation/data/QvSolidFaceTessData.h"

namespace {

// A disc: one point in ten stands on its rim.
QvPtr<QvStripe> Ring(QvPoolOfPoints& pool, int count, double radius) {
  QvPtr<QvStripe> ring = new QvStripe;
  for (int i = 0; i < count; ++i) {
    // The last point stops one step short of the first, so no point is doubled.
    const double angle = QvgMath::Pi2() * i / count;
    const QvgVector2d uv(radius * std::cos(angle), radius * std::sin(angle));
    ring->AddPoint(pool.Add(QvgVector3d(uv)), QvPoint2dTess(uv));
  }
  return ring;
}

void FillFace(QvSolidFaceTessData& record, int count) {
  QvPoolOfPoints& pool = *record.PoolOfPoints();
  QvArrayOfStripes rim, inner;
  // The 3 added keeps the rim a polygon for small counts: 20 points give 5 on the rim and 15
  // within.
  rim.AddStripe(Ring(pool, count / 10 + 3, 10.0));
  record.AddLoop(rim, true);
  // A spiral of even density.
  QvPtr<QvStripe> spiral = new QvStripe;
  const int rest = count - count / 10 - 3;
  for (int i = 0; i < rest; ++i) {
    // With the square root, equal steps of i cover equal areas; the half keeps the first point off
    // the centre.
    const double radius = 9.9 * std::sqrt((i + 0.5) / rest), angle = 2.399963229728653 * i;
    const QvgVector2d uv(radius * std::cos(angle), radius * std::sin(angle));
    spiral->AddPoint(pool.Add(QvgVector3d(uv)), QvPoint2dTess(uv));
  }
  inner.AddStripe(spiral);
  record.AddInner(inner);
  record.OrientationKnown() = true;
}

}  // namespace

// Arguments: faces, and the points of each.
static void BM_MeshFaces(benchmark::State& state) {
  const QvgPlane plane({0, 0, 0}, {1, 0, 0}, {0, 1, 0});
  const int faces = static_cast<int>(state.range(0)), points = static_cast<int>(state.range(1));
  std::size_t triangles = 0;
  for (auto _ : state) {
    // Meshing puts its triangles into the records, so every pass needs fresh ones, and making them
    // must not count.
    state.PauseTiming();
    // One pool serves all faces of a pass.
    const QvPtr<QvNormalizedPoolOfPoints> pool = new QvNormalizedPoolOfPoints;
    std::vector<std::unique_ptr<QvSolidFaceTessData>> records;
    for (int i = 0; i < faces; ++i) {
      records.push_back(std::make_unique<QvSolidFaceTessData>(pool));
      FillFace(*records.back(), points);
    }
    // Starts anew, so that the counter shows the triangles of one pass and not their sum.
    triangles = 0;
    state.ResumeTiming();
    for (const auto& record : records) {
      DelaunayMesh(plane, *record);
      triangles += record->SingleTriangles().Size();
    }
  }
  state.counters["triangles"] = static_cast<double>(triangles);
  state.SetItemsProcessed(state.iterations() * faces * points);
}
// The last two cases have 200,000 points each, in one face or in 10,000, so their rates show what
// a face costs by itself.
BENCHMARK(BM_MeshFaces)
    ->Args({1, 1000})
    ->Args({1, 10000})
    ->Args({1, 100000})
    ->Args({1, 200000})
    ->Args({10000, 20})
    ->Unit(benchmark::kMillisecond);
