// Files with notes and views, opened as a viewer does.  Each benchmark opens a small and a large
// file in turns; `times` tells how much longer the large one takes.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <ctime>

#include "tests/support/ImportedScene.h"
#include "tests/support/PrcModel.h"

namespace {

using Bytes = std::vector<unsigned char>;

// Of the processor: other programs on the machine don't count.  What the scene holds is counted,
// too.
double SecondsToOpen(benchmark::State& state, const Bytes& file) {
  const std::clock_t start = std::clock();
  ImportedScene scene(file);
  const std::clock_t end = std::clock();
  double triangles = 0;
  for (const headless::Mesh* mesh : scene.Meshes()) triangles += mesh->faceCount;
  state.counters["nodes"] = scene.Scene().nodes.count;
  state.counters["triangles"] = triangles;
  if (!scene.Scene().templates.empty()) {
    e3_COLLECTION* shown = scene.Scene().GetTemplateNodes(scene.Scene().templates.rbegin()->first);
    state.counters["in_view"] = shown->GetCount();
    shown->Release();
  }
  return static_cast<double>(end - start) / CLOCKS_PER_SEC;
}

void Compare(benchmark::State& state, const Bytes& small, const Bytes& large) {
  double ofSmall = 1e9, ofLarge = 1e9;
  for (auto _ : state) {
    ofSmall = std::min(ofSmall, SecondsToOpen(state, small));
    const double seconds = SecondsToOpen(state, large);
    ofLarge = std::min(ofLarge, seconds);
    state.SetIterationTime(seconds);
  }
  state.counters["times"] = ofLarge / ofSmall;
}

void AddTriangle(PrcPart& part) { part.AddMesh({{0, 0, 0}, {4, 0, 0}, {0, 3, 0}}, {{0, 1, 2}}); }

PrcAnnotationItem& AddNote(PrcMarkups& markups, const std::shared_ptr<PrcDrawing>& drawing) {
  PrcMarkup& markup = markups.markups.Add<PrcMarkup>();
  markup.type = 1;
  markup.tessellation = drawing;
  return markups.annotations.Add(PrcAnnotationItem(markup));
}

std::shared_ptr<PrcDrawing> Line() {
  const auto drawing = std::make_shared<PrcDrawing>();
  drawing->Polyline({{0, 0, 0}, {10, 0, 0}});
  return drawing;
}

// 10,000 occurrences with an item each, some of which each view hides.
Bytes Views(int views, int named) {
  constexpr int kOccurrences = 10000;
  PrcModel model;
  PrcPart& part = model.AddPart("part");
  AddTriangle(part);
  std::vector<PrcLink> sons;
  std::vector<PrcOccurrence*> occurrences;
  for (int i = 0; i < kOccurrences; ++i) {
    occurrences.push_back(&model.AddOccurrence("part " + std::to_string(i), part));
    sons.push_back(*occurrences.back());
  }
  PrcOccurrence& root = model.AddOccurrence("root", {}, sons);
  for (int i = 0; i < views; ++i) {
    PrcView& view = root.views.Add<PrcView>();
    view.name = "view " + std::to_string(i);
    view.annotationView = true;  // its camera needs the box of all that it shows
    for (int k = 0; k < named; ++k) {
      PrcLinkedItem& link = root.markups.linkedItems.Add<PrcLinkedItem>();
      link.target = *occurrences[(i * 37 + k * 97) % kOccurrences];
      link.graphics.behaviour = 0;
      view.linkedItems.push_back(link);
    }
  }
  return model.Write();
}

Bytes Texts(int count) {
  const auto drawing = std::make_shared<PrcDrawing>();
  drawing->Font(1);
  for (int i = 0; i < count; ++i) {
    drawing->Placed({1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 4.0 * i, 0, 1},
                    [&] { drawing->Text("12.5", 8, 3); });
  }
  PrcModel model;
  model.File().fonts = {{"DejaVu Sans", 0, {{13, 0}}}};
  PrcPart& part = model.AddPart("part");
  AddNote(part.markups, drawing);
  model.AddOccurrence("part", part);
  return model.Write();
}

Bytes Notes(int count, int uses = 1) {
  PrcModel model;
  PrcPart& part = model.AddPart("part");
  AddTriangle(part);
  for (int i = 0; i < count; ++i) AddNote(part.markups, Line());
  std::vector<PrcLink> sons;
  for (int i = 0; i < uses; ++i) sons.push_back(model.AddOccurrence("part", part));
  if (uses > 1) model.AddOccurrence("root", {}, sons);
  return model.Write();
}

}  // namespace

// Ten times as many parts are named.
static void BM_NamedParts(benchmark::State& state) {
  Compare(state, Views(200, 10), Views(200, 100));
}
static void BM_Views(benchmark::State& state) { Compare(state, Views(20, 100), Views(200, 100)); }
static void BM_TextsOfANote(benchmark::State& state) { Compare(state, Texts(100), Texts(1000)); }
static void BM_NotesOfAPart(benchmark::State& state) { Compare(state, Notes(1000), Notes(10000)); }

BENCHMARK(BM_NamedParts)->UseManualTime()->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_Views)->UseManualTime()->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_TextsOfANote)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK(BM_NotesOfAPart)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);

// The most that a file may ask for: notes count as nodes, and those beyond the limit are left out.
static void BM_NotesBeyondTheLimit(benchmark::State& state) {
  Compare(state, Notes(1, 100000), Notes(1000, 100000));
}
BENCHMARK(BM_NotesBeyondTheLimit)->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);
