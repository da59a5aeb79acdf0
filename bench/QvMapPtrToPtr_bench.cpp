// How long it takes to find an object again that was met before, among few and among very many.
#include "foundation/QvMapPtrToPtr.h"

#include <benchmark/benchmark.h>

#include <algorithm>
#include <memory>
#include <random>
#include <unordered_map>
#include <vector>

// Looking up objects met before: addresses of objects of many sizes, asked for in random order.
static std::vector<void*> stKeys(std::size_t count, unsigned int order = 1) {
  // The blocks outlive the call, so two calls with the same count answer the same addresses and
  // differ only in their order. A smaller count takes the first blocks of those already made.
  static std::vector<std::unique_ptr<char[]>> objects;
  // One generator draws both the sizes, from 16 to 315 bytes, and the order. Where enough blocks
  // exist already, no size is drawn and `order` decides the shuffle alone.
  std::mt19937 random(order);
  while (objects.size() < count) objects.emplace_back(new char[16 + random() % 300]);
  std::vector<void*> keys(count);
  for (std::size_t i = 0; i < count; ++i) keys[i] = objects[i].get();
  std::shuffle(keys.begin(), keys.end(), random);
  return keys;
}

static void BM_LookUpPointer(benchmark::State& state) {
  const std::vector<void*> keys = stKeys(state.range(0));
  QvMapPtrToPtr map;
  for (void* key : keys) map.SetAt(key, key);
  // The same keys in another order than they were put in, so that the lookups can't profit from
  // following the insertions through memory.
  const std::vector<void*> asked = stKeys(state.range(0), 2);
  std::size_t found = 0, i = 0;
  for (auto _ : state) {
    found += map.GetValueAt(asked[i]) == asked[i];
    if (++i == asked.size()) i = 0;
  }
  // 1 when every lookup answered the right value, so a smaller number tells that the map lost a
  // key.
  state.counters["found"] = double(found) / state.iterations();
}
BENCHMARK(BM_LookUpPointer)->Arg(10000)->Arg(100000)->Arg(1000000);

static void BM_LookUpPointerInStandardMap(benchmark::State& state) {
  const std::vector<void*> keys = stKeys(state.range(0));
  std::unordered_map<void*, void*> map;
  for (void* key : keys) map[key] = key;
  const std::vector<void*> asked = stKeys(state.range(0), 2);
  std::size_t found = 0, i = 0;
  for (auto _ : state) {
    // The iterator is used without comparing it to end(): each key that is asked for was inserted
    // above.
    found += map.find(asked[i])->second == asked[i];
    if (++i == asked.size()) i = 0;
  }
  state.counters["found"] = double(found) / state.iterations();
}
BENCHMARK(BM_LookUpPointerInStandardMap)->Arg(10000)->Arg(100000)->Arg(1000000);

static void BM_FillPointerMap(benchmark::State& state) {
  const std::vector<void*> keys = stKeys(state.range(0));
  for (auto _ : state) {
    // Made anew in each run, so that growing from empty and the destruction are both part of the
    // time.
    QvMapPtrToPtr map;
    for (void* key : keys) map.SetAt(key, key);
    benchmark::DoNotOptimize(map.GetCount());
  }
  state.SetItemsProcessed(state.iterations() * keys.size());
}
BENCHMARK(BM_FillPointerMap)->Arg(10000)->Arg(1000000);

static void BM_FillStandardMap(benchmark::State& state) {
  const std::vector<void*> keys = stKeys(state.range(0));
  for (auto _ : state) {
    std::unordered_map<void*, void*> map;
    for (void* key : keys) map[key] = key;
    benchmark::DoNotOptimize(map.size());
  }
  state.SetItemsProcessed(state.iterations() * keys.size());
}
BENCHMARK(BM_FillStandardMap)->Arg(10000)->Arg(1000000);
