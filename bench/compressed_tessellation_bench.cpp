// A highly compressed mesh becomes triangles, and triangles become one.  The time for each must not
// grow with their number, nor where very many meet in one vertex.
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <climits>
#include <cmath>
#include <cstdlib>

#include "bench/InTurns.h"
#include "prc/reading/QvDeserializationGzip.h"
#include "tessellation/data/Qv3DTessData.h"
#include "tests/support/PlainMesh.h"
#include "tests/support/PrcCompress.h"
#include "tests/support/PrcDeflate.h"
#include "tests/support/PrcPackedMesh.h"
#include "tests/support/RecordReader.h"

namespace {

// Memory that is freed stays here for the next run.  Else what is measured where meshes are large
// is how fast the system hands out new pages.
const bool kKeepsMemory = mallopt(M_MMAP_MAX, 0) && mallopt(M_TRIM_THRESHOLD, INT_MAX);

// About so many triangles, no two alike.
PrcShape MakeTorus(std::int64_t triangles) {
  const unsigned across = static_cast<unsigned>(std::sqrt(triangles / 8.0));
  return PrcTorus(100, 30, 4 * across, across, 0.1);
}

void ReadCompressed(benchmark::State& state, const PrcShape& mesh) {
  PrcCompression compression;
  compression.normalBits = 10;
  const std::vector<unsigned char> bytes = compression.Compress(mesh).Body();
  std::size_t triangles = 0;
  for (auto _ : state) {
    RecordReader reader(bytes);
    Qv3DTessData record;
    if (record.DeserializeCompact(reader) != 0) state.SkipWithError("not read");
    triangles = record.GetNumberOfFacets();
  }
  if (triangles != mesh.triangles.size()) state.SkipWithError("triangles are missing");
  state.counters["triangles"] = triangles;
  state.counters["bytes"] = bytes.size();
  state.SetItemsProcessed(state.iterations() * triangles);
}

}  // namespace

static void BM_Torus(benchmark::State& state) { ReadCompressed(state, MakeTorus(state.range(0))); }
BENCHMARK(BM_Torus)->Arg(10'000)->Arg(100'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

static void BM_Umbrella(benchmark::State& state) {
  ReadCompressed(state, PrcUmbrella(1000, 100, state.range(0)));
}
BENCHMARK(BM_Umbrella)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);

// What it is measured against: the same mesh stored plainly, and only inflated.
static void BM_InflatePlainTorus(benchmark::State& state) {
  const PrcShape mesh = MakeTorus(state.range(0));
  const std::vector<unsigned char> block = PrcDeflate(mesh.Plain().Body());
  std::vector<unsigned char> bytes;
  for (auto _ : state) {
    QvDeserializationGzip::InflateOneShot(block.data(), block.size(), bytes);
  }
  state.counters["bytes"] = block.size();
  state.SetItemsProcessed(state.iterations() * mesh.triangles.size());
}
BENCHMARK(BM_InflatePlainTorus)->Arg(1'000'000)->Unit(benchmark::kMillisecond);

// Beside packing a hundredth of the triangles.  `size_to_zlib` is that of the packed mesh, the
// plain one deflated being 1.
static void BM_PackTorus(benchmark::State& state) {
  const PrcShape shape = MakeTorus(state.range(0));
  const XKTessPlainMesh all = PlainMesh(shape), few = PlainMesh(MakeTorus(state.range(0) / 100));
  PrcPackedMesh settings;
  settings.normalBits = 10;
  const auto pack = [&settings](const XKTessPlainMesh& plain) {
    XKTessNeighbors mesh;
    if (QvFailed(mesh.Create(plain))) std::abort();
    return settings.Pack(mesh);
  };
  InTurns(state, [&] { pack(all); }, [&] { pack(few); });
  const double plainSize = PrcDeflate(shape.Plain().Body()).size();
  state.counters["size_to_zlib"] = pack(all).Body().size() / plainSize;
}
BENCHMARK(BM_PackTorus)->Arg(1'000'000)->Iterations(5)->Unit(benchmark::kMillisecond);
