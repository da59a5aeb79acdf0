// How long letters take: outlines of all sizes cut into triangles, and a dimension drawn for the
// first time and again.  `vertices` are those cut in a second.
#include <benchmark/benchmark.h>

#include <array>
#include <cmath>
#include <random>
#include <vector>

#include "text/yx_Fonts.h"
#include "text/yx_Mesh.h"
#include "text/zk3_tesselator.h"

// Many different outlines, since a processor soon knows a single small one by heart.
static void BM_CutOutlines(benchmark::State& state) {
  const int count = static_cast<int>(state.range(0)), outlines = 1 + 24000 / count;
  std::mt19937 random(1);
  std::uniform_real_distribution<double> radius(5, 10);
  std::vector<std::array<double, 2>> points(1);
  for (int i = 0; i < count * outlines; ++i) {
    const double angle = 2 * M_PI * (i % count) / count, r = radius(random);
    points.push_back({r * std::cos(angle), r * std::sin(angle)});
  }
  std::vector<std::array<int, 3>> triangles(count);
  int cut = 0;
  for (auto _ : state) {
    cut = 0;
    for (int i = 0; i < outlines; ++i) {
      cut += zk3_char_tesselator::triangulate_polygon(
          1, &count,
          reinterpret_cast<const double(*)[2]>(&points[static_cast<std::size_t>(i) * count]),
          reinterpret_cast<int(*)[3]>(triangles.data()));
    }
  }
  state.counters["triangles"] = static_cast<double>(cut) / outlines;
  state.counters["vertices"] = benchmark::Counter(static_cast<double>(count) * outlines,
                                                  benchmark::Counter::kIsIterationInvariantRate);
}
BENCHMARK(BM_CutOutlines)->Arg(30)->Arg(300)->Arg(3000)->Arg(7999)->Unit(benchmark::kMillisecond);

static void BM_DrawDimension(benchmark::State& state) {
  const bool isFirst = state.range(0);
  yx_InitInstance();
  yx_RenderRequest request;
  request.size = 12;
  request.handle = yx_GetVectorFont(L"DejaVuSans", 12);
  yx_Mesh mesh;
  for (auto _ : state) {
    if (isFirst) {
      request.handle = yx_GetVectorFont(L"DejaVuSans", 12);  // which has drawn nothing yet
    }
    yx_Render(request, L"\u00D8 12.5 \u00B10.1", nullptr);
  }
  yx_Render(request, L"\u00D8 12.5 \u00B10.1", &mesh);
  state.counters["triangles"] = static_cast<double>(mesh.indices.size() / 3);
  yx_EndInstance();
}
BENCHMARK(BM_DrawDimension)
    ->ArgName("first")
    ->Arg(1)
    ->Arg(0)
    ->Iterations(5000)  // well below the limit of characters
    ->Unit(benchmark::kMicrosecond);
