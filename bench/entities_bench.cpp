// The entities of a large model: found by their identifiers, and asked how they look.  What one of
// them costs must not depend on how many there are.

#include <benchmark/benchmark.h>

#include <algorithm>
#include <numeric>
#include <random>
#include <unordered_map>
#include <vector>

#include "prc/model/QvCascadedAttributes.h"
#include "prc/model/QvCoordinateSystem.h"
#include "prc/model/QvPointSet.h"
#include "prc/model/QvStepEntityReference.h"
#include "prc/model/QvStepSession.h"
#include "prc/reading/QvDeserializationHelper.h"
#include "prc/reading/QvUniqueIdForPdf.h"
#include "tests/support/TestSession.h"

namespace {

enum EOrder { kInOrder, kBackwards, kAtRandom };

// The identifiers 1 to `count`.
std::vector<unsigned int> Identifiers(std::size_t count, EOrder order, unsigned int seed = 1) {
  std::vector<unsigned int> identifiers(count);
  std::iota(identifiers.begin(), identifiers.end(), 1);
  if (order == kBackwards) std::reverse(identifiers.begin(), identifiers.end());
  if (order == kAtRandom) std::shuffle(identifiers.begin(), identifiers.end(), std::mt19937(seed));
  return identifiers;
}

QvPtr<QvPointSet> MakePoints(unsigned int identifier) {
  const QvPtr<QvPointSet> points = new QvPointSet;
  points->SetSource(new QvSource)->ModellerData().SetPrcId(identifier);
  return points;
}

// Fills a table with entities, then asks for all of them at random, again and again.
template <class Add, class Find>
void LookUp(benchmark::State& state, Add add, Find find) {
  const EOrder order = static_cast<EOrder>(state.range(1));
  std::vector<QvPtr<QvPointSet>> entities(state.range(0) + 1);
  for (const unsigned int identifier : Identifiers(state.range(0), order)) {
    entities[identifier] = MakePoints(identifier);
    add(identifier, entities[identifier]);
  }
  const std::vector<unsigned int> asked = Identifiers(state.range(0), kAtRandom, /*seed=*/2);
  std::size_t found = 0, i = 0;
  for (auto _ : state) {
    // As in a file, the next question waits for this answer.
    const std::size_t isRight = find(asked[i]) == entities[asked[i]];
    found += isRight;
    i += isRight;
    if (i == asked.size()) i = 0;
  }
  state.counters["found"] = static_cast<double>(found) / state.iterations();
}

}  // namespace

static void BM_FindEntity(benchmark::State& state) {
  QvDeserializationHelper helper;
  helper.CreateHelperForUserData();
  LookUp(
      state, [&](unsigned int, QvPointSet* points) { helper.AddEntityByIdentifier(points); },
      [&](unsigned int identifier) {
        const QvUniqueIdForPdf id(QvSerializationUUID(), kPrcPointSet, identifier);
        return helper.GetEntityByIdentifier(id);
      });
}

static void BM_FindInStandardMap(benchmark::State& state) {
  std::unordered_map<unsigned int, QvPRCAllBase*> map;
  LookUp(
      state, [&](unsigned int identifier, QvPointSet* points) { map.emplace(identifier, points); },
      [&](unsigned int identifier) { return map.find(identifier)->second; });
}

static void EntitiesInAnyOrder(benchmark::internal::Benchmark* benchmark) {
  benchmark->ArgNames({"entities", "order"})
      ->ArgsProduct({{1000, 4095, 4097, 100'000, 1'000'000}, {kInOrder, kBackwards, kAtRandom}});
}
BENCHMARK(BM_FindEntity)->Apply(EntitiesInAnyOrder);
BENCHMARK(BM_FindInStandardMap)->Apply(EntitiesInAnyOrder);

// Display settings of n entities below an occurrence with r references to some of them.
static void BM_DisplaySettings(benchmark::State& state) {
  const TestSession session;
  std::vector<QvPtr<QvPointSet>> entities;
  for (int i = 0; i < state.range(0); ++i) entities.push_back(MakePoints(i + 1));
  QvSArray<QvPtr<QvStepEntityReference>> references;
  for (int i = 0; i < state.range(1); ++i) {
    references.Add(new QvStepEntityReference(entities[i]));
    references[i]->SetSource(new QvSource(0, L"", /*layer=*/5, QvGraphics::kNone));
  }
  int changed = 0;
  for (auto _ : state) {
    const QvEntityReferenceIndex index(references);
    QvCascadedAttributes above, attributes;
    const QvEntityReferences all = {&index, nullptr};
    above.SetStepEntityReferences(&all);
    changed = 0;
    for (const auto& entity : entities) {
      attributes.Push(*entity, above);
      changed += attributes.Layer() == 5;
    }
  }
  state.counters["changed"] = changed;
  state.SetItemsProcessed(state.iterations() * (state.range(0) + state.range(1)));
}
BENCHMARK(BM_DisplaySettings)
    ->ArgNames({"entities", "references"})
    ->Args({100'000, 0})
    ->Args({100'000, 1000})
    ->Args({100'000, 100'000})
    ->Args({1'000'000, 100'000})
    ->Unit(benchmark::kMillisecond);

// As a reader does: each system is made, and then shared through the session.
static void BM_StoreCoordinateSystems(benchmark::State& state) {
  for (auto _ : state) {
    const TestSession session;
    for (int i = 0; i < state.range(0); ++i) {
      thepStepSession->InsertCoordSystem(new QvCoordinateSystem);
    }
    state.counters["stored"] = thepStepSession->CoordSystems().GetSize();
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_StoreCoordinateSystems)->Arg(10'000)->Arg(1'000'000)->Unit(benchmark::kMillisecond);
