// What the scene builder does for each vertex and each attribute.
#include <benchmark/benchmark.h>

#include <string>
#include <vector>

#include "host/scene/MATRIX3D.h"
#include "host/scene/VarObject.h"

// Measures bulk work on scene data: moving ten million points by a matrix, and filling and reading
// back a set of named values. BM_TransformPoints and BM_PlainLoop take the same points and the
// same placement, so their times and their lastX can be set side by side. BM_MetadataEntries
// writes all entries before it reads them by index, and counts those that come back right.
static std::vector<POINT3D> ManyPoints() {
  std::vector<POINT3D> points;
  for (int i = 0; i < 10'000'000; ++i) points.emplace_back(i * 0.5f, 1.0f, -i * 0.25f);
  return points;
}

static MATRIX3D Placement() {
  MATRIX3D placement;
  placement.SetRotate(_point3d(0.1, 0.2, 0.3));
  placement.Translate(POINT3D(1, 2, 3));
  return placement;
}

static void BM_TransformPoints(benchmark::State& state) {
  std::vector<POINT3D> points = ManyPoints();
  std::vector<POINT3D> moved(points.size());
  const MATRIX3D placement = Placement();
  for (auto _ : state) {
    placement.TransformPoints(points.data(), moved.data(), static_cast<int>(points.size()));
    // Nothing reads the moved points within the loop, so this makes the compiler treat them as
    // used.
    benchmark::ClobberMemory();
  }
  state.counters["lastX"] = moved.back().x;
}
BENCHMARK(BM_TransformPoints)->Unit(benchmark::kMillisecond);

// The same by hand: what the loop above is measured against.
static void BM_PlainLoop(benchmark::State& state) {
  std::vector<POINT3D> points = ManyPoints();
  std::vector<POINT3D> moved(points.size());
  const MATRIX3D placement = Placement();
  const auto& m = placement.m;
  for (auto _ : state) {
    for (std::size_t i = 0; i < points.size(); ++i) {
      const double x = points[i].x, y = points[i].y, z = points[i].z;
      // The point is a row before the matrix, so the shift stands in m[3]. Sums are made in double
      // and narrowed once at the end.
      moved[i].x = static_cast<float>(x * m[0][0] + y * m[1][0] + z * m[2][0] + m[3][0]);
      moved[i].y = static_cast<float>(x * m[0][1] + y * m[1][1] + z * m[2][1] + m[3][1]);
      moved[i].z = static_cast<float>(x * m[0][2] + y * m[1][2] + z * m[2][2] + m[3][2]);
    }
    benchmark::ClobberMemory();
  }
  state.counters["lastX"] = moved.back().x;
}
BENCHMARK(BM_PlainLoop)->Unit(benchmark::kMillisecond);

// Written by the importer, then read by the host one after the other.
static void BM_MetadataEntries(benchmark::State& state) {
  std::vector<std::string> names;
  for (int i = 0; i < state.range(0); ++i)
    names.push_back("Attribute/" + std::to_string(i * 7919LL));
  std::size_t read = 0;
  for (auto _ : state) {
    read = 0;
    // Made afresh in every pass, so building and freeing the entries are both part of the time.
    e3_var metadata;
    // Each value equals its own key, which lets the reading loop check an entry without a second
    // list.
    for (const std::string& name : names) *metadata.At(name.c_str()) = name.c_str();
    e3_varObject* object = nullptr;
    metadata.copy_to(object);
    for (int i = 0; i < object->size(); ++i)
      read += std::string(object->KeyAt(i, nullptr)) == object->ValueAt(i)->c_str();
  }
  state.counters["entries"] = static_cast<double>(read);
  // The fit to N log N below needs this size for every run.
  state.SetComplexityN(state.range(0));
}
BENCHMARK(BM_MetadataEntries)
    ->RangeMultiplier(10)
    ->Range(1000, 1'000'000)
    ->Complexity(benchmark::oNLogN)
    ->Unit(benchmark::kMillisecond);
