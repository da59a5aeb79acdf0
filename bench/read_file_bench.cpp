// Whole files, read as an import reads them: time for each part and each note must not grow with
// their number.  Looks have a benchmark of their own.
#include <benchmark/benchmark.h>

#include "tests/support/ModelReader.h"
#include "tests/support/PrcModel.h"

static void ReadFile(benchmark::State& state, const PrcModel& file) {
  const std::vector<unsigned char> written = file.Write();
  int read = 0;
  for (auto _ : state) read += ModelReader(written, /*namesAsInImport=*/true).isRead;
  if (read != static_cast<int>(state.iterations())) state.SkipWithError("the file is not read");
  state.SetItemsProcessed(state.iterations() * state.range(0));
}

// Each part has a triangle, and an occurrence that places it.
static void BM_ReadParts(benchmark::State& state) {
  PrcModel file;
  const auto triangles = std::make_shared<PrcTriangles>();
  std::vector<PrcLink> sons;
  for (int i = 0; i < state.range(0); ++i) {
    PrcPart& part = file.AddPart("part");
    part.items.Add(PrcMesh()).tessellation = triangles;
    sons.push_back(file.AddOccurrence("occurrence", part));
  }
  file.AddOccurrence("root", {}, sons);
  ReadFile(state, file);
}
BENCHMARK(BM_ReadParts)->RangeMultiplier(10)->Range(1000, 100000)->Unit(benchmark::kMillisecond);

// Each markup has a link to the only item, and an entry in the list of annotations.
static void BM_ReadMarkups(benchmark::State& state) {
  PrcModel file;
  PrcPart& part = file.AddPart("part");
  const PrcMesh& mesh = part.items.Add(PrcMesh());
  for (int i = 0; i < state.range(0); ++i) {
    PrcLinkedItem& link = part.markups.linkedItems.Add(PrcLinkedItem());
    link.target = PrcReference(mesh);
    PrcMarkup& markup = part.markups.markups.Add(PrcMarkup());
    markup.linkedItems = {link};
    part.markups.annotations.Add(PrcAnnotationItem(markup));
  }
  file.AddOccurrence("root", part);
  ReadFile(state, file);
}
BENCHMARK(BM_ReadMarkups)->RangeMultiplier(10)->Range(1000, 100000)->Unit(benchmark::kMillisecond);
