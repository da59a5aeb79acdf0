// Lists that grow one element at a time, as they do while a file is read.
#include "foundation/QvArrays.h"

#include <benchmark/benchmark.h>

#include "foundation/QvPtr.h"

// Lists of a file grow one element at a time, since no count is believed: the time for each
// element must not depend on their number.
static void BM_AddNumbers(benchmark::State& state) {
  for (auto _ : state) {
    QvTArray<double> list;
    for (int i = 0; i < state.range(0); ++i) list.Add(i);
    benchmark::DoNotOptimize(list.GetDataArray());
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_AddNumbers)->Arg(10000)->Arg(100000)->Arg(1000000)->Arg(10000000);

static void BM_AddCountedPointers(benchmark::State& state) {
  const QvPtr<QvgCountedObject> object = new QvgCountedObject;
  for (auto _ : state) {
    QvSArray<QvPtr<QvgCountedObject>> list;
    for (int i = 0; i < state.range(0); ++i) list.Add(object);
    benchmark::DoNotOptimize(list.GetDataArray());
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_AddCountedPointers)->Arg(10000)->Arg(100000)->Arg(1000000);
