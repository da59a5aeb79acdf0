// Whole files, opened as a viewer opens them.  README.md explains the columns.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <ctime>
#include <memory>
#include <string>

#include "bench/ProcessMemory.h"
#include "prc/reading/QvDeserializationGzip.h"
#include "tests/support/ImportedScene.h"
#include "tests/support/PrcCompress.h"
#include "tests/support/PrcModel.h"
#include "tests/support/PrcSections.h"

namespace {

using Bytes = std::vector<unsigned char>;

// Of the processor: other programs on the machine don't count.
template <class Work>
double Seconds(Work work) {
  const std::clock_t start = std::clock();
  work();
  return static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
}

// All sections as the importer takes them, piece by piece, but for reading them.
void Inflate(const PrcSections& file, Bytes& piece) {
  for (std::size_t i = 0; i < file.Count(); ++i) {
    QvDeserializationGzip inflater;
    inflater.SetInput(file.Stored(i), static_cast<unsigned int>(file.StoredSize(i)));
    std::size_t produced = 0;
    // Each shot overwrites the piece, so a section of any size needs no more room than that.
    for (bool isAtEnd = false; !isAtEnd;) {
      inflater.InflateManyShots(piece.data(), piece.size(), produced, isAtEnd);
    }
  }
}

// The stream reads from the caller's buffer, so `file` must outlive whatever still reads from it.
std::unique_ptr<ImportedScene> Open(const Bytes& file) {
  // Reads the bytes where they are, as from a file that the system has at hand.
  auto* bytes = const_cast<unsigned char*>(file.data());
  return std::make_unique<ImportedScene>(
      new headless::FileStream(fmemopen(bytes, file.size(), "rb")));
}

/// An import that gets all its memory from the system.
struct FirstImport {
  double seconds = 0;
  double memory = 0;  // the most that it takes, for each byte that the scene keeps

  explicit FirstImport(const Bytes& file) {
    KeepMemory(false);
    // Must come before the import, or the peak of an earlier benchmark would be taken for this
    // one.
    ForgetPeak();
    const std::size_t before = ProcessMemory("VmRSS");
    const std::size_t inUse = MemoryInUse();
    // Declared outside the timed work, so that the scene is still alive when the memory it keeps
    // is counted.
    std::unique_ptr<ImportedScene> scene;
    seconds = Seconds([&] { scene = Open(file); });
    // VmHWM is the highest resident size of the process, so what was resident before is taken off.
    // A peak 300 MB above the start, with 150 MB kept by the scene, gives 2.
    const std::size_t peak = ProcessMemory("VmHWM") - before;
    memory = static_cast<double>(peak) / (MemoryInUse() - inUse);
  }
};

// `nodes` and `triangles` are what the scene must show; a mismatch ends the benchmark with an
// error, so a fast but incomplete import can't pass for a good result.
void Import(benchmark::State& state, Bytes written, int nodes, std::size_t triangles) {
  const PrcSections file(std::move(written));
  // Has to run before memory is kept and before any other import here, since it measures a start
  // from nothing.
  const FirstImport first(file.Bytes());
  KeepMemory(true);
  // An import whose result is dropped at once, so that the measured ones don't pay for the first
  // growth of memory.
  Open(file.Bytes());
  Bytes piece(256 * 1024);
  double import = 1e9, inflating = 1e9;
  for (auto _ : state) {
    std::unique_ptr<ImportedScene> scene;
    const double seconds = Seconds([&] { scene = Open(file.Bytes()); });
    // Only the import counts as the time of the pass; inflating, checking and freeing the scene
    // stay out.
    state.SetIterationTime(seconds);
    import = std::min(import, seconds);
    Inflate(file, piece);  // unmeasured: the allocator puts in order first what the import freed
    inflating = std::min(inflating, Seconds([&] { Inflate(file, piece); }));

    // Counts a mesh as often as the scene lists it, so shared ones add up for each instance.
    std::size_t shown = 0;
    for (const headless::Mesh* mesh : scene->Meshes()) shown += mesh->faceCount;
    if (scene->Scene().nodes.count != nodes || shown != triangles) {
      state.SkipWithError("the scene lacks something");
    }
  }
  // The least time of each, so a disturbed pass doesn't spoil the ratio.
  state.counters["zlib"] = import / inflating;
  state.counters["first_ms"] = 1000 * first.seconds;
  state.counters["memory"] = first.memory;
  state.counters["file_MB"] = file.Bytes().size() / 1e6;
  state.counters["nodes"] = nodes;
  state.counters["triangles"] = triangles;
}

// A ring of so many triangles, no two alike.
PrcShape Ring(std::int64_t triangles) {
  // A million gives 353 across and 500,000 / 353 = 1416 along. Both steps drop a remainder, so
  // callers take the count from the finished ring and not from their argument.
  const auto across = static_cast<unsigned>(std::sqrt(triangles / 8.0));
  return PrcTorus(100, 30, triangles / 2 / across, across, 0.1);
}

template <class Triangles>
void ImportMesh(benchmark::State& state, Triangles triangles, std::size_t count) {
  PrcModel model;
  PrcPart& part = model.AddPart("ring");
  part.AddMesh(std::move(triangles));
  model.AddOccurrence("ring", part);
  // Two nodes: one for the occurrence and one for its part.
  Import(state, model.Write(), 2, count);
  state.SetItemsProcessed(state.iterations() * count);
}

}  // namespace

static void BM_Triangles(benchmark::State& state) {
  const PrcShape ring = Ring(state.range(0));
  ImportMesh(state, ring.Plain(), ring.triangles.size());
}

// Takes the same ring as BM_Triangles, so the difference lies in how the mesh is stored.
static void BM_CompressedTriangles(benchmark::State& state) {
  const PrcShape ring = Ring(state.range(0));
  ImportMesh(state, PrcCompression().Compress(ring), ring.triangles.size());
}

// Each part is a box with a colour, a place and an attribute.  Four levels of groups hold them.
static void BM_Parts(benchmark::State& state) {
  PrcModel model;
  const PrcShape box = PrcBox(1, 2, 3);
  unsigned styles[10];
  for (int i = 0; i < 10; ++i) styles[i] = model.AddStyle({0.1 * i, 0.5, 1});
  std::vector<PrcLink> level;
  for (int i = 0; i < state.range(0); ++i) {
    PrcPart& part = model.AddPart("part " + std::to_string(i));
    part.AddMesh(box.points, box.triangles, styles[i % 10]).name = "body";
    PrcOccurrence& occurrence = model.AddOccurrence("part " + std::to_string(i), part);
    occurrence.placement = PrcPlacement::At({2.0 * i, 0, 0});
    occurrence.attributes = {{"Number", {i}}};
    level.push_back(occurrence);
  }
  int nodes = 2 * state.range(0);
  // The fourth root, rounded up, brings four levels down to a single group: 10,000 parts go to
  // 1000, 100, 10 and 1. The small amount taken off keeps a root computed a hair above 10 from
  // becoming 11.
  const std::size_t inGroup = std::ceil(std::pow(state.range(0), 0.25) - 1e-9);
  for (int depth = 0; depth < 4; ++depth) {
    std::vector<PrcLink> groups;
    for (std::size_t i = 0; i < level.size(); i += inGroup) {
      // The last group may be smaller than the others.
      const auto end = level.begin() + std::min(level.size(), i + inGroup);
      groups.push_back(model.AddOccurrence("group", {}, {level.begin() + i, end}));
    }
    // A group has no part of its own and adds one node, so 10,000 parts make 20,000 + 1111 nodes.
    nodes += groups.size();
    level = groups;
  }
  // A box has six sides of two triangles.
  Import(state, model.Write(), nodes, 12 * state.range(0));
  state.SetItemsProcessed(state.iterations() * nodes);
}

// One mesh is stored once and placed many times, 200 apart, so the cost of nodes shows rather than
// that of triangles.
static void BM_Instances(benchmark::State& state) {
  PrcModel model;
  PrcPart& part = model.AddPart("ring");
  const PrcShape ring = Ring(10'000);
  part.AddMesh(ring.Plain());
  std::vector<PrcLink> sons;
  for (int i = 0; i < state.range(0); ++i) {
    PrcOccurrence& occurrence = model.AddOccurrence("ring", part);
    occurrence.placement = PrcPlacement::At({0, 0, 200.0 * i});
    sons.push_back(occurrence);
  }
  model.AddOccurrence("rings", {}, sons);
  // Two for each instance, and one for the group around them.
  const int nodes = 2 * state.range(0) + 1;
  Import(state, model.Write(), nodes, state.range(0) * ring.triangles.size());
  state.SetItemsProcessed(state.iterations() * nodes);
}

// Manual time is what makes the library use the seconds that Import sets.
BENCHMARK(BM_Triangles)->Arg(1'000'000)->Arg(10'000'000)
    ->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(BM_CompressedTriangles)->Arg(1'000'000)->Arg(10'000'000)
    ->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(BM_Parts)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(BM_Instances)->Arg(1'000)->Arg(10'000)->Unit(benchmark::kMillisecond)->UseManualTime();
