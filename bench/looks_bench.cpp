// The looks of a file on their way into the session's tables.  A model with a hundred thousand of
// them must not take longer for each than a model with ten.

#include <benchmark/benchmark.h>

#include "prc/graphics/QvCategory1LineStyle.h"
#include "prc/graphics/QvDottingPattern.h"
#include "prc/graphics/QvMaterialGeneric.h"
#include "prc/graphics/QvRgbColors.h"
#include "prc/graphics/QvSessionTables.h"
#include "prc/graphics/QvTextureDefinition.h"
#include "prc/model/QvFileStructure.h"
#include "prc/model/QvStepSession.h"
#include "tests/support/PrcModel.h"
#include "tests/support/RecordReader.h"
#include "tests/support/TestSession.h"

// The number stored shows whether entries were taken as equal and merged; the items processed give
// a rate that can be compared between a small and a large run.
static void Report(benchmark::State& state, unsigned int stored) {
  state.counters["stored"] = stored;
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

// All different, at least two steps of 1/255 apart, and strewn over all colours.
static QvRgbColor Color(unsigned int i) {
  constexpr float step = 2.0f / 255;
  // The factor is odd, so the lowest 21 bits of the product differ for all i below 2^21, and a
  // wrap at 32 bits leaves those bits as they are. The three channels are these bits, seven at a
  // time: i = 1 gives 1234567, so the steps are 7, 45 and 75. The largest step, 127, gives 254/255
  // and stays below one.
  const unsigned int place = i * 1'234'567;
  return {place % 128 * step, place / 128 % 128 * step, place / 128 / 128 % 128 * step};
}

static void BM_StoreColors(benchmark::State& state) {
  unsigned int stored = 0;
  for (auto _ : state) {
    // A new table for each run, so that the run pays for its growth from empty; its destruction is
    // timed as well.
    QvRgbColors colors;
    for (int i = 0; i < state.range(0); ++i) colors.StoreColor(Color(i));
    stored = colors.NumberOfColors();
  }
  Report(state, stored);
}

// `make` gets the running number and returns a new entry, as a raw pointer or a QvPtr. It has to
// put the number into the entry, or the entries would be alike and the run would measure something
// else.
template <class T, class Make>
static void StoreEntries(benchmark::State& state, Make make) {
  const QvSerializationUUID file(1, 2, 3, 4);
  unsigned int stored = 0;
  for (auto _ : state) {
    QvSessionTable<T> table;
    for (int i = 0; i < state.range(0); ++i) table.Insert(make(i), &file);
    stored = table.Size();
  }
  Report(state, stored);
}

static void BM_StoreMaterials(benchmark::State& state) {
  StoreEntries<QvMaterial>(state, [](int i) {
    // The first two arguments alone depend on i and tell the materials apart.
    return new QvMaterialGeneric(3 * i, 3 * i, -1, 0, 0.7f, 1, 1, 1, 1);
  });
}

static void BM_StoreStyles(benchmark::State& state) {
  StoreEntries<QvCategory1LineStyle>(state, [](int i) {
    auto* style = new QvCategory1LineStyle;
    style->SetLineMaterialIndex(i);
    return style;
  });
}

// Textures that differ in their placement alone.
static void BM_StoreTextures(benchmark::State& state) {
  StoreEntries<QvTextureDefinition>(state, [](int i) {
    QvTextureContent content;
    content.transformation.emplace().Set({0.01 * i, 0}, {}, 0, {1, 1}, false, false);
    return new QvTextureDefinition(content);
  });
}

static void BM_StoreDots(benchmark::State& state) {
  StoreEntries<QvPattern>(state, [](int i) {
    QvPtr<QvDottingPattern> dots;
    // One is added so that the first pattern gets 0.01 and not zero.
    QvDottingPattern::Create(0.01 * (i + 1), dots);
    return dots;
  });
}

// Textures over one another, the uppermost first: each can only be stored after the next.
static void BM_ReadTextureChain(benchmark::State& state) {
  PrcModel model;
  const unsigned int count = state.range(0);
  for (unsigned int i = 1; i <= count; ++i) {
    // The numbers count from one, and zero ends the chain: of three textures the first names 2,
    // the second 3 and the last 0.
    model.File().materials.Add<PrcTextureApplication>().next = i == count ? 0 : i + 1;
  }
  // Taken from the model once, before the loop, so that building and writing it isn't timed.
  const std::vector<unsigned char> globals = model.File().Sections(8137)[0].Body();
  unsigned int stored = 0;
  for (auto _ : state) {
    // Declared before the reader and the structure, the session is destroyed after both. The
    // number of materials is taken while it still lives.
    const TestSession session;
    RecordReader reader(globals);
    QvFileStructure structure;
    structure.FileStructureGlobals().Deserialize2(reader);
    stored = thepStepSession->Materials().Size();
  }
  Report(state, stored);
}

// Ten times as many entries in the second run of each pair: the time should grow about tenfold,
// and a table that searches all its entries would show as a hundredfold.
BENCHMARK(BM_StoreColors)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_StoreMaterials)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_StoreStyles)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_StoreTextures)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_StoreDots)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_ReadTextureChain)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);
