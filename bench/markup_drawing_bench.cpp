// The drawings of notes and dimensions: short lines, a million points in all.
#include <benchmark/benchmark.h>

#include "markup/QvMarkupEnvironment.h"
#include "markup/QvMarkupTessBuilder.h"
#include "tessellation/data/QvTessDataIteratorMarkup.h"

namespace {

constexpr int kPoints = 1000000;

const QvMarkupTessData& Drawing(int pointsInALine) {
  static QvMarkupTessData drawing;
  // Emptied first, since the drawing outlives the call and would otherwise gather the points of
  // all calls. What an earlier call returned changes with it.
  drawing = QvMarkupTessData();
  QvMarkupTessBuilder builder(drawing);
  for (int i = 0; i < kPoints; ++i) {
    if (i % pointsInALine == 0) builder.BeginPolyLine();
    builder.AddPolyLinePoint({0.25 * i, 0.5 * i, 1});
    // Lines of two points end at 1, 3, 5 and so on, 500000 in all; a length that doesn't divide
    // kPoints would leave the last one open.
    if (i % pointsInALine == pointsInALine - 1) builder.EndPolyLine();
  }
  return drawing;
}

QvMarkupEnvironment Turned() {
  QvMarkupEnvironment environment;
  environment.RotateX(30);
  environment.Translate(1, 2, 3);
  return environment;
}

}  // namespace

static void BM_DrawPoints(benchmark::State& state) {
  const QvMarkupTessData& drawing = Drawing(state.range(0));
  const QvMarkupEnvironment environment = Turned();
  double sum = 0;
  // The sum is handed out as a counter, which keeps the compiler from dropping the work whose
  // result it is.
  for (auto _ : state) {
    sum = 0;
    QvTessDataIteratorMarkup entry(drawing);
    while (entry.Next()) {
      for (unsigned int i = 0; i < entry.PointCount(); ++i) {
        sum += environment.TransformPoint(entry.Point(i)).z;
      }
    }
  }
  state.counters["sum"] = sum;
}
BENCHMARK(BM_DrawPoints)->Arg(2)->Arg(20)->Unit(benchmark::kMillisecond);

static void BM_CheckDrawing(benchmark::State& state) {
  // Checks its own copy over and over, so the drawing is built once and outside the time.
  QvMarkupTessData drawing = Drawing(state.range(0));
  for (auto _ : state) drawing.CheckConsistencyAtReading();
  state.counters["words"] = drawing.SizeWire().GetSize();
}
BENCHMARK(BM_CheckDrawing)->Arg(2)->Arg(20)->Unit(benchmark::kMillisecond);

// What the first is measured against: the same points placed without a drawing around them.
static void BM_PlacePoints(benchmark::State& state) {
  const QvMarkupTessData& drawing = Drawing(20);
  const QvMatrix matrix = Turned().GetMatrix();
  double sum = 0;
  for (auto _ : state) {
    sum = 0;
    const float* point = drawing.Coords().begin();
    // Walks the bare coordinates in steps of three, with no entries to step through; what
    // BM_DrawPoints takes beyond this is the cost of the iterator and the environment.
    for (int i = 0; i < kPoints; ++i, point += 3) {
      sum += (matrix * QvgVector3d(point[0], point[1], point[2])).z;
    }
  }
  state.counters["sum"] = sum;
}
BENCHMARK(BM_PlacePoints)->Unit(benchmark::kMillisecond);
