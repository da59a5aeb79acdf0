// What every point of a curve, surface or box test costs, each beside the bare formula: placing
// points, growing and testing boxes, converting parameters.
#include <benchmark/benchmark.h>

#include <vector>

#include "geometry/core/QvgAngleParam1d.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgTransform.h"

// Runs small pieces of geometry over the same thousand points and sums what they return, so that a
// library call and its bare formula can be compared. ForEachPoint owns the loop and the counters;
// a benchmark only supplies the work for one point. The coordinates reach 8, 7 and 30, so the box
// tests meet points inside as well as outside.
static std::vector<QvgVector3d> ManyPoints() {
  std::vector<QvgVector3d> points;
  for (int i = 0; i < 1000; ++i) points.emplace_back(i % 17 * 0.5, i % 29 * 0.25, i % 31);
  return points;
}

// The sum starts again in every pass, so the counter doesn't depend on the number of passes and
// should agree within a pair. The work object itself lives through all passes and may keep state.
template <class Work>
static void ForEachPoint(benchmark::State& state, Work work) {
  const std::vector<QvgVector3d> points = ManyPoints();
  double result = 0;
  for (auto _ : state) {
    result = 0;
    for (const QvgVector3d& p : points) result += work(p);
    benchmark::DoNotOptimize(result);
  }
  state.counters["result"] = result;
  state.SetItemsProcessed(state.iterations() * points.size());
}

static const QvgVector3d kX(0.6, 0.8, 0), kY(-0.8, 0.6, 0), kZ(0, 0, 1), kOrigin(1, 2, 3);

static void BM_TransformPoint(benchmark::State& state) {
  const QvgAxis2Placement placement(kOrigin, kZ, kX);
  ForEachPoint(state, [&](const QvgVector3d& p) {
    QvgVector3d out;
    placement.TransformPoint(p, out);
    return out.x + out.y + out.z;
  });
}
BENCHMARK(BM_TransformPoint);

static void BM_TransformPointBare(benchmark::State& state) {
  // Three axes, then the origin: the point (1, 0, 0) goes to (1.6, 2.8, 3).
  double m[12] = {0.6, 0.8, 0, -0.8, 0.6, 0, 0, 0, 1, 1, 2, 3};
  // Makes the compiler treat the values as unknown; otherwise it could drop the terms with 0 and
  // 1.
  benchmark::DoNotOptimize(m);
  ForEachPoint(state, [&](const QvgVector3d& p) {
    const double x = m[9] + p.x * m[0] + p.y * m[3] + p.z * m[6];
    const double y = m[10] + p.x * m[1] + p.y * m[4] + p.z * m[7];
    const double z = m[11] + p.x * m[2] + p.y * m[5] + p.z * m[8];
    return x + y + z;
  });
}
BENCHMARK(BM_TransformPointBare);

static void BM_BoxHoldsPoint(benchmark::State& state) {
  const QvgBoundingBox box({1, 1, 1}, {7, 6, 20});
  // A hit counts as 1, so the result is the number of points held.
  ForEachPoint(state, [&](const QvgVector3d& p) { return box.IsPointIn(p, 0.1, false); });
}
BENCHMARK(BM_BoxHoldsPoint);

static void BM_BoxHoldsPointBare(benchmark::State& state) {
  double b[7] = {1, 1, 1, 7, 6, 20, 0.1};
  benchmark::DoNotOptimize(b);
  ForEachPoint(state, [&](const QvgVector3d& p) {
    // The last value widens the box on both sides: x may run from 0.9 to 7.1.
    return b[0] - b[6] <= p.x && p.x <= b[3] + b[6] && b[1] - b[6] <= p.y && p.y <= b[4] + b[6] &&
           b[2] - b[6] <= p.z && p.z <= b[5] + b[6];
  });
}
BENCHMARK(BM_BoxHoldsPointBare);

static void BM_BoxGrows(benchmark::State& state) {
  ForEachPoint(state, [box = QvgBoundingBox()](const QvgVector3d& p) mutable {
    box.Set(p, true);
    return box.Max().x;
  });
}
BENCHMARK(BM_BoxGrows);

static void BM_BoxGrowsBare(benchmark::State& state) {
  struct {
    // The limits start reversed, so the first point replaces both. That is also why the loop has
    // two separate tests and no else.
    double min[3] = {1e300, 1e300, 1e300}, max[3] = {-1e300, -1e300, -1e300};
  } box;
  // The box outlives the passes: after the first one it no longer grows, and the comparisons alone
  // remain.
  ForEachPoint(state, [&](const QvgVector3d& p) {
    for (int i = 0; i < 3; ++i) {
      if (p[i] < box.min[i]) box.min[i] = p[i];
      if (p[i] > box.max[i]) box.max[i] = p[i];
    }
    return box.max[0];
  });
}
BENCHMARK(BM_BoxGrowsBare);

static void BM_ConvertParameter(benchmark::State& state) {
  const QvgAngleRadParam1d turn;
  const QvgParam1d* param = &turn;
  // Hides from the compiler which object the pointer means, so that it can't settle the call
  // beforehand.
  benchmark::DoNotOptimize(param);
  ForEachPoint(state, [&](const QvgVector3d& p) { return param->ConvParamToAnalyticParam(p.x); });
}
BENCHMARK(BM_ConvertParameter);
