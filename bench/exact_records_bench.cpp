// Exact bodies out of a file.  Times are for the whole file, whose one long section is the
// geometry; `x_of_inflating` compares with what zlib takes for that section.
#include <benchmark/benchmark.h>

#include <chrono>
#include <cmath>

#include "tests/support/BodyTruths.h"
#include "tests/support/ModelReader.h"
#include "tests/support/PrcGeometry.h"
#include "tests/support/PrcSections.h"

namespace {

using PrcExact::Ptr;

// Times how long ModelReader takes for finished files in memory, beside the mere inflating of
// their geometry section. The benchmarks build or fetch the bytes first and hand them to
// ReadBodies, so that work stays out of its counters. Strip and CompactStrip lay out the same row
// of squares, once as linked records and once as packed bits. This index must be the place of the
// geometry, or x_of_inflating compares with another section.
constexpr std::size_t kGeometry = 3;  // its place among the sections

// The least of five.
template <class Work>
double Seconds(const Work& work) {
  double least = HUGE_VAL;
  for (int i = 0; i < 5; ++i) {
    const auto start = std::chrono::steady_clock::now();
    work();
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    least = std::min(least, time.count());
  }
  return least;
}

void ReadBodies(benchmark::State& state, const std::vector<unsigned char>& file, int faces) {
  const PrcSections sections(file);
  for (auto _ : state) {
    // Five reads and five inflations run within one pass, so the time that the library reports
    // covers them all; the counters hold the figures for a single read.
    const double reading = Seconds([&] {
      if (!ModelReader(file).isRead) state.SkipWithError("the file is not read");
    });
    const double inflating =
        Seconds([&] { benchmark::DoNotOptimize(sections.Inflate(kGeometry)); });
    state.counters["x_of_inflating"] = reading / inflating;
    state.counters["us_per_face"] = reading * 1e6 / faces;
  }
}

// Rectangles in a row, each sharing an edge with the next.
Ptr Strip(int faces) {
  // The line starts at `at` and runs along (x, y); its second axis is that direction turned by 90
  // degrees, so (0, 1) gives (-1, 0).
  const auto edge = [](const Ptr& from, const PrcPoint& at, const Ptr& to, double x, double y) {
    const Ptr line = PrcExact::Line();
    line->placement = PrcPlacement::At(at);
    line->placement->behaviour = 0x03;
    line->placement->xAxis = {x, y, 0};
    line->placement->yAxis = {-y, x, 0};
    return PrcExact::Edge(line, from, to);
  };
  std::vector<Ptr> made;
  Ptr low = PrcExact::Vertex({0, 0, 0}), high = PrcExact::Vertex({0, 1, 0});
  // The first face has nobody on its left, so `neighbour` starts empty.
  Ptr left = edge(low, {0, 0, 0}, high, 0, 1), neighbour;
  for (int i = 0; i < faces; ++i) {
    const double x = i;
    const Ptr nextLow = PrcExact::Vertex({x + 1, 0, 0}), nextHigh = PrcExact::Vertex({x + 1, 1, 0});
    const Ptr right = edge(nextLow, {x + 1, 0, 0}, nextHigh, 0, 1);
    const Ptr onRight = PrcExact::CoEdge(right);
    // The loop runs counterclockwise: bottom, right, top, left. The top edge was made from left to
    // right and the left one upwards, so both are passed with 0, against their direction.
    made.push_back(PrcExact::Face(
        PrcExact::Plane({{x, 0}, {x + 1, 1}}),
        {PrcExact::Loop({PrcExact::CoEdge(edge(low, {x, 0, 0}, nextLow, 1, 0)),
                         onRight,
                         PrcExact::CoEdge(edge(high, {x, 1, 0}, nextHigh, 1, 0), {}, 0),
                         {PrcExact::CoEdge(left, {}, 0), neighbour}})}));
    // The next face takes over these very records, not copies: that is what makes the edge shared.
    low = nextLow;
    high = nextHigh;
    left = right;
    neighbour = onRight;
  }
  return PrcExact::Sheet(made);
}

// The same strip in a compact body: each square stores two sides, or one and the number of its
// neighbour's.
Ptr CompactStrip(int faces) {
  const Ptr body = std::make_shared<PrcExact::Record>(156);
  // The count is captured by value, because the record keeps this function and it runs after
  // CompactStrip has returned.
  body->fields.push_back([faces](PrcWriter& out, const PrcExact::Record&) {
    constexpr double tolerance = 0.001, side = 0.05;
    constexpr unsigned width = 20;  // of numbers
    const auto vertex = [&](int x, int y) {
      out.Bit(true);
      out.Bits(30, 6);
      for (const double value : {x * side, y * side, 0.0}) {
        // One side becomes 0.05 * 100 / 0.001 = 5000. Rounding matters, since a product just below
        // the whole number would lose one when cut off.
        out.Bits(static_cast<unsigned>(std::lround(value * 100 / tolerance)), 30);
      }
    };
    // The leading bit tells a number from a new vertex, which starts with true.
    const auto number = [&](unsigned value) {
      out.Bit(false);
      out.Bits(value, width);
    };
    out.Char(0);
    out.NewData(152);
    out.Double(tolerance);
    out.Bits(5, 5);
    out.Bits(width, 5);
    // Vertices, then sides: the first square brings 4 and 4, every later one 2 and 3.
    out.Bits(2 * faces + 2, width);
    out.Bits(3 * faces + 1, width);
    out.Bits(0b10, 2);  // one shell of several faces
    out.Bits(width, 5);
    out.Bits(faces, width);
    for (int i = 0; i < faces; ++i) {
      out.Bits(2, 5);  // an iso plane
      out.Doubles({0, 0});
      out.Bits(0b111, 3);
      if (i == 0) {
        out.Bits(0b1100, 4);  // a line
        vertex(0, 0);
        vertex(1, 0);
      } else {
        // Sides are numbered from 0 as they are stored. Square 0 has its right side at 1; square 1
        // adds 4, 5 and 6, of which 5 is the right one, so square 2 asks for 3 * 2 - 1 = 5.
        number(i == 1 ? 1 : 3 * i - 1);
      }
      out.Bits(0b1100, 4);
      // The lower right corner of the square before: vertex 1 at first, then 4, 6 and so on, as
      // each later square adds two.
      number(i < 2 ? 1 : 2 * i);
      i == 0 ? vertex(1, 1) : vertex(i + 1, 0);
      out.Bits(3, 2);  // two sides without a record
      i == 0 ? vertex(0, 1) : vertex(i + 1, 1);
    }
    for (int i = 0; i < faces; ++i) out.Bit(true);
    for (int i = 0; i < faces; ++i) {  // no names
      out.Bit(false);
      out.NewData(142);
    }
  });
  return body;
}

}  // namespace

static void BM_Strip(benchmark::State& state) {
  const int faces = static_cast<int>(state.range(0));
  ReadBodies(state, PrcExact::FileOf({Strip(faces)}), faces);
}
BENCHMARK(BM_Strip)->RangeMultiplier(10)->Range(100, 100'000)->Iterations(1);

static void BM_CompactStrip(benchmark::State& state) {
  const int faces = static_cast<int>(state.range(0));
  ReadBodies(state, PrcExact::FileOf({CompactStrip(faces)}), faces);
}
// The largest count gives 3 * 100,000 + 1 = 300,001 sides, which still fits into the 20 bits of a
// number.
BENCHMARK(BM_CompactStrip)->RangeMultiplier(10)->Range(100, 100'000)->Iterations(1);

static void BM_SplineSurfaces(benchmark::State& state) {
  const int faces = static_cast<int>(state.range(0));
  std::vector<Ptr> made;
  // Eight points in a direction and degree 3 need 8 + 3 + 1 = 12 knots.
  const std::vector<double> knots = {0, 0, 0, 0, 1, 2, 3, 4, 5, 5, 5, 5};
  for (int i = 0; i < faces; ++i) {
    std::vector<PrcPoint> points;
    for (int j = 0; j < 64; ++j) {
      // The whole-number division is meant: j = 13 gives u = 1 and v = 5.
      const double u = j / 8, v = j % 8;
      points.push_back({u, v, std::sin(i + u) * std::cos(0.7 * v)});
    }
    made.push_back(PrcExact::Face(PrcExact::SplineSurface(3, 3, 8, points, knots, knots), {}));
  }
  ReadBodies(state, PrcExact::FileOf({PrcExact::Sheet(made)}), faces);
}
BENCHMARK(BM_SplineSurfaces)->Arg(1000)->Arg(10'000)->Iterations(1);

// A body as modellers write it.
static void BM_ManyFaces(benchmark::State& state) {
  ReadBodies(state, BodyTruths("many-faces").File(), 2006);
}
BENCHMARK(BM_ManyFaces)->Iterations(1);
