// Points of an intersection curve, which search on both of its surfaces: beside the evaluations of
// these that they need, on a chart of a few points and on one of thousands.
#include <benchmark/benchmark.h>

#include "bench/InTurns.h"
#include "foundation/QvBudget.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/shape/QvgDerivatives.h"
#include "tests/support/Intersections.h"

static void BM_PointsOfIntersection(benchmark::State& state) {
  const int chart = static_cast<int>(state.range(0));
  QvPtr<QvgCylinder> thin, wide;
  QvgCylinder::Create({{}, {0, 0, 1}, {1, 0, 0}}, 10, QvOut(thin));
  QvgCylinder::Create({{}, {1, 0, 0}, {0, 1, 0}}, 15, QvOut(wide));
  std::vector<QvgVector3d> points;
  for (int i = 0; i < chart; ++i) {
    const double angle = QvgMath::Pi() * i / (chart - 1), y = 10 * std::sin(angle);
    points.push_back({10 * std::cos(angle), y, std::sqrt(225 - y * y)});
  }
  const QvPtr<QvgIntersectionCurve> curve = IntersectionThrough(thin, wide, points);

  struct Found {
    double t;
    QvgVector2d uv[2];
    int evaluations;  // of each surface
  };
  std::vector<Found> all;
  QvgVector3d point, d[QvgDerivatives::Count(1, 1)];
  const auto find = [&](double t) {
    curve->EvaluatePoint(t, 1e-9, /*onExtension=*/false, point);
    benchmark::DoNotOptimize(point);
  };
  double evaluations = 0;
  for (int i = 0; i < 1000; ++i) {
    const double t = (i + 0.5) / 1000;
    const unsigned long long before = theSearchEffort.left;
    find(t);
    const int steps = static_cast<int>((before - theSearchEffort.left) / 10);
    all.push_back({t, {curve->LastPoint().uv[0], curve->LastPoint().uv[1]}, steps});
    evaluations += steps / 1000.0;
  }
  InTurns(
      state,
      [&] {
        for (const Found& found : all) find(found.t);
      },
      [&] {
        // A search knows each place only after the one before.
        double last = 0;
        for (const Found& found : all) {
          for (int i = 0; i < 2 * found.evaluations; ++i) {
            const QvgSurface& surface = i % 2 ? *curve->Surface2() : *curve->Surface1();
            const QvgVector2d uv(found.uv[i % 2].x + 1e-300 * last, found.uv[i % 2].y);
            surface.Evaluate(uv, /*order=*/1, 1e-9, /*onExtension=*/true, d);
            last = d[0].x;
          }
        }
        benchmark::DoNotOptimize(last);
      });
  state.counters["evaluations"] = evaluations;
}
BENCHMARK(BM_PointsOfIntersection)->Arg(10)->Arg(10000);
