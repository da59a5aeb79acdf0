// The product tree in memory: its cost for each occurrence must not grow with their number.
#include <benchmark/benchmark.h>

#include "prc/model/CollectOccurences.h"
#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvProductOccurence.h"

using Occurences = QvSArray<QvPtr<QvProductOccurence>>;

// Ten to a group, ten groups to a larger one, and so on; every occurrence at the bottom is an
// instance of one of a hundred parts.
static QvPtr<QvProductOccurence> MakeTree(long long size, const Occurences& prototypes) {
  const QvPtr<QvProductOccurence> root = new QvProductOccurence;
  if (size == 1) root->SetProductPrototypeData(prototypes[std::rand() % prototypes.GetSize()]);
  for (int i = 0; i < 10 && size > 1; ++i) {
    root->AddProductOccurence(MakeTree(size / 10, prototypes));
  }
  return root;
}

static Occurences MakePrototypes() {
  Occurences prototypes;
  for (int i = 0; i < 100; ++i) {
    prototypes.Add(new QvProductOccurence);
    prototypes[i]->SetPart(new QvPartDefinition);
  }
  return prototypes;
}

static void BM_CollectOccurences(benchmark::State& state) {
  Occurences roots;
  roots.Add(MakeTree(state.range(0), MakePrototypes()));
  unsigned int count = 0;
  for (auto _ : state) {
    Occurences occurences;
    QvTArray<int> partIndexes;
    CollectOccurences(roots, kCollectStored, occurences, &partIndexes);
    count = occurences.GetSize();
  }
  state.counters["occurrences"] = count;
  state.SetItemsProcessed(state.iterations() * count);
}
BENCHMARK(BM_CollectOccurences)->RangeMultiplier(10)->Range(10000, 1000000)->Unit(
    benchmark::kMillisecond);

// What the scene builder asks of each occurrence.
static unsigned int Walk(const QvProductOccurence& occurence) {
  benchmark::DoNotOptimize(occurence.Location());
  benchmark::DoNotOptimize(occurence.Unit());
  unsigned int parts = occurence.Part() ? 1 : 0;
  Occurences sons;
  occurence.Sons(sons);
  for (const QvPtr<QvProductOccurence>& son : sons) parts += Walk(*son);
  return parts;
}

static void BM_WalkOccurences(benchmark::State& state) {
  const QvPtr<QvProductOccurence> root = MakeTree(state.range(0), MakePrototypes());
  unsigned int parts = 0;
  for (auto _ : state) parts = Walk(*root);
  state.counters["parts"] = parts;
  state.SetItemsProcessed(state.iterations() * parts);
}
BENCHMARK(BM_WalkOccurences)->RangeMultiplier(10)->Range(10000, 1000000)->Unit(
    benchmark::kMillisecond);
