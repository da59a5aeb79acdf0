// A whole file through the plug-in, as a viewer opens it.
#include <benchmark/benchmark.h>

#include "tests/support/ImportedScene.h"
#include "tests/support/PrcModel.h"

// Occurrences of ten parts, a hundred to a group.  Each has a place, a colour and an attribute.
static void BM_ImportAssembly(benchmark::State& state) {
  PrcModel model;
  std::vector<PrcLink> parts, groups, group;
  for (int i = 0; i < 10; ++i) {
    PrcPart& part = model.AddPart("part");
    part.AddMesh({{0, 0, 0}, {1, 0, 0}, {0, 1.0 * i, 0}}, {{0, 1, 2}}).name = "body";
    parts.push_back(part);
  }
  unsigned styles[10];
  for (int i = 0; i < 10; ++i) styles[i] = model.AddStyle({0.1 * i, 0.5, 1});
  for (int i = 0; i < state.range(0); ++i) {
    PrcOccurrence& occurrence = model.AddOccurrence("bolt", parts[i % 10]);
    occurrence.placement = PrcPlacement::At({1.0 * i, 0, 0});
    occurrence.graphics.style = styles[i / 10 % 10];
    occurrence.attributes = {{"Number", {i}}};
    group.push_back(occurrence);
    if (group.size() < 100) continue;
    groups.push_back(model.AddOccurrence("group", {}, group));
    group.clear();
  }
  model.AddOccurrence("assembly", {}, groups);
  const std::vector<unsigned char> file = model.Write();

  int nodes = 0;
  for (auto _ : state) nodes = ImportedScene(file).Scene().nodes.count;
  state.counters["nodes"] = nodes;
  state.SetItemsProcessed(state.iterations() * nodes);
}
BENCHMARK(BM_ImportAssembly)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);
