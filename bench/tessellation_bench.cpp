// The triangles of a part: read, walked through, and outlined.
#include <benchmark/benchmark.h>

#include <cmath>

#include "prc/reading/QvDeserializationGzip.h"
#include "tessellation/data/Qv3DTessData.h"
#include "tessellation/data/QvArrayOfEdgeTri.h"
#include "tessellation/data/QvTessDataIteratorTriangleNormal.h"
#include "tests/support/PrcDeflate.h"
#include "tests/support/PrcTessellation.h"
#include "tests/support/RecordReader.h"

namespace {

// A wavy square with a normal at each point.
PrcTriangles Square(int size) {
  // With a size of 707 this gives 708 x 708 = 501,264 points and 999,698 triangles.
  PrcTriangles mesh;
  for (int y = 0; y <= size; ++y) {
    for (int x = 0; x <= size; ++x) {
      const double slope = std::cos(0.1 * x), length = std::sqrt(1 + slope * slope);
      mesh.coordinates.insert(mesh.coordinates.end(), {0.37 * x, 0.53 * y, 10 * std::sin(0.1 * x)});
      mesh.normals.insert(mesh.normals.end(), {-slope / length, 0, 1 / length});
    }
  }
  for (int y = 0; y < size; ++y) {
    for (int x = 0; x < size; ++x) {
      // Indexes count single numbers, not points, hence the factor 3: the next point is 3 further
      // on and the next row 3 * (size + 1), which is 2124 for 707.
      const unsigned a = 3 * (y * (size + 1) + x), b = a + 3, c = a + 3 * (size + 1), d = c + 3;
      for (const unsigned point : {a, b, d, a, d, c}) {
        // The normal comes first, then the point; both have the same index, since each point has a
        // normal of its own.
        mesh.triangleIndices.push_back(point);
        mesh.triangleIndices.push_back(point);
      }
    }
  }
  mesh.faces.Add<PrcFace>().triangleSizes = {2u * size * size};
  return mesh;
}

int Read(const std::vector<unsigned char>& body, Qv3DTessData& tessellation) {
  RecordReader reader(body);
  return tessellation.Deserialize2(reader);
}

}  // namespace

static void BM_ReadTriangles(benchmark::State& state) {
  const std::vector<unsigned char> body = Square(state.range(0)).Body();
  unsigned int triangles = 0;
  for (auto _ : state) {
    // A new one for each iteration, so its allocation and release are timed with the reading.
    Qv3DTessData tessellation;
    Read(body, tessellation);
    triangles = tessellation.GetNumberOfFacets();
  }
  state.counters["triangles"] = triangles;
}
BENCHMARK(BM_ReadTriangles)->Arg(707)->Unit(benchmark::kMillisecond);

// What the first is measured against: the same numbers taken from the same bits and dropped, and
// the bytes inflated.
static void BM_TakeNumbers(benchmark::State& state) {
  const PrcTriangles mesh = Square(state.range(0));
  const std::vector<unsigned char> body = mesh.Body();
  for (auto _ : state) {
    RecordReader reader(body);
    unsigned int count = 0, indexes = 0;
    double real = 0, sum = 0;
    // The reads have to follow the order of the body, as the bits have no marks to find a place
    // by: coordinates, normals, then indexes. `count` also takes values that aren't needed, which
    // the next read overwrites.
    reader->get_bits(1, &count);
    reader->get_unsigned_integer(&count);
    for (unsigned i = 0; i < count; ++i, sum += real) reader->get_double(&real);
    reader->get_bits(3, &count);
    reader->get_unsigned_integer(&count);
    for (unsigned i = 0; i < count; ++i, sum += real) reader->get_double(&real);
    reader->get_unsigned_integer(&count);
    reader->get_unsigned_integer(&indexes);
    for (unsigned i = 0; i < indexes; ++i, sum += count) reader->get_unsigned_integer(&count);
    benchmark::DoNotOptimize(sum);
    // 12 for each square, as two triangles have six corners with two indexes each: 5,998,188 for
    // 707.
    state.counters["indexes"] = indexes;
  }
}
BENCHMARK(BM_TakeNumbers)->Arg(707)->Unit(benchmark::kMillisecond);

static void BM_InflateTriangles(benchmark::State& state) {
  const std::vector<unsigned char> stored = PrcDeflate(Square(state.range(0)).Body());
  const unsigned int size = static_cast<unsigned int>(stored.size());
  std::vector<unsigned char> plain;
  for (auto _ : state) QvDeserializationGzip::InflateOneShot(stored.data(), size, plain);
}
BENCHMARK(BM_InflateTriangles)->Arg(707)->Unit(benchmark::kMillisecond);

static void BM_WalkTriangles(benchmark::State& state) {
  Qv3DTessData tessellation;
  Read(Square(state.range(0)).Body(), tessellation);
  std::uint64_t sum = 0;
  for (auto _ : state) {
    QvTessDataIteratorTriangleNormal walk(tessellation.FaceTessData()[0], tessellation);
    int corners[6];
    const unsigned char* colors[3];
    // A failing GetNext is the sign that no triangle is left. The six corners are normal and point
    // in turn, as in triangleIndices.
    while (!QvFailed(walk.GetNext(corners, colors))) {
      for (const int index : corners) sum += index / 3;
    }
  }
  // The total grows over all iterations, so it is divided to show one pass, which should equal
  // that of BM_WalkPlainIndexes. A pass alone comes to about 1.5e12 for 707, more than 32 bits
  // hold.
  state.counters["sum"] = sum / state.iterations();
}
BENCHMARK(BM_WalkTriangles)->Arg(707)->Unit(benchmark::kMillisecond);

static void BM_WalkPlainIndexes(benchmark::State& state) {
  const std::vector<unsigned> indexes = Square(state.range(0)).triangleIndices;
  std::uint64_t sum = 0;
  for (auto _ : state) {
    for (const unsigned index : indexes) sum += index / 3;
    benchmark::DoNotOptimize(sum);
  }
  state.counters["sum"] = sum / state.iterations();
}
BENCHMARK(BM_WalkPlainIndexes)->Arg(707)->Unit(benchmark::kMillisecond);

static void Outline(benchmark::State& state, const PrcTriangles& mesh) {
  Qv3DTessData tessellation;
  Read(mesh.Body(), tessellation);
  for (auto _ : state) {
    // A copy, so that what the calls store in the face is gone with the iteration and the next one
    // starts from the face as read.
    QvFaceTessData face = tessellation.FaceTessData()[0];
    QvArrayOfEdgeTri edges;
    face.PreComputeStripes(tessellation, 0, edges);
    face.ComputeStripes(tessellation, 0, edges);
    state.counters["points"] = tessellation.WireIndices().GetSize();
    // The outlines go into the tessellation, which outlives the iteration. Without this they would
    // pile up and the counter above would grow.
    tessellation.WireIndices().ReSet();
  }
}

static void BM_OutlineSquare(benchmark::State& state) { Outline(state, Square(state.range(0))); }
BENCHMARK(BM_OutlineSquare)->Arg(707)->Unit(benchmark::kMillisecond);

// One long strip, all of whose points lie at the border.
static void BM_OutlineStrip(benchmark::State& state) {
  const unsigned points = static_cast<unsigned>(state.range(0));
  PrcTriangles mesh;
  // The coordinates stay zero, as the strip is given by its indexes alone.
  mesh.coordinates.resize(3 * points);
  mesh.normals.resize(3);
  for (unsigned i = 0; i < points; ++i) {
    mesh.triangleIndices.insert(mesh.triangleIndices.end(), {0, 3 * i});
  }
  PrcFace& face = mesh.faces.Add<PrcFace>();
  face.usedEntities = 0x0008;
  // One strip, then its number of points; n points make n - 2 triangles.
  face.triangleSizes = {1, points};
  Outline(state, mesh);
}
// Three sizes, each ten times the last, so that a time growing faster than the strip shows.
BENCHMARK(BM_OutlineStrip)->RangeMultiplier(10)->Range(10'000, 1'000'000)
    ->Unit(benchmark::kMillisecond);
