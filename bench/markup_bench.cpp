// Notes and dimensions: many of them read, and their drawings, short lines with a million points in
// all, checked and drawn.
#include <benchmark/benchmark.h>

#include "markup/QvAnnotationEntity.h"
#include "markup/QvMarkup.h"
#include "markup/QvMarkupEnvironment.h"
#include "markup/QvMarkupLinkedItem.h"
#include "markup/QvMarkupTessBuilder.h"
#include "markup/QvProductMarkupSerializationHelper.h"
#include "prc/graphics/QvView.h"
#include "tessellation/data/QvTessDataIteratorMarkup.h"
#include "tests/support/PrcMarkup.h"
#include "tests/support/RecordReader.h"

namespace {

constexpr int kPoints = 1000000;

// There is one drawing, and each call replaces it: a reference from an earlier call then shows the
// new lines. With 20 points in a line, lines begin at points 0, 20, 40 and end at 19, 39, 59,
// which makes 50000 lines. The number must divide kPoints, or the last line would not be ended.
const QvMarkupTessData& Drawing(int pointsInALine) {
  static QvMarkupTessData drawing;
  drawing = QvMarkupTessData();
  QvMarkupTessBuilder builder(drawing);
  for (int i = 0; i < kPoints; ++i) {
    if (i % pointsInALine == 0) builder.BeginPolyLine();
    builder.AddPolyLinePoint({0.25 * i, 0.5 * i, 1});
    if (i % pointsInALine == pointsInALine - 1) builder.EndPolyLine();
  }
  return drawing;
}

QvMarkupEnvironment Turned() {
  QvMarkupEnvironment environment;
  environment.RotateX(30);
  environment.Translate(1, 2, 3);
  return environment;
}

}  // namespace

static void BM_DrawPoints(benchmark::State& state) {
  const QvMarkupTessData& drawing = Drawing(state.range(0));
  const QvMarkupEnvironment environment = Turned();
  double sum = 0;
  for (auto _ : state) {
    // Starts again in each run, so that the counter tells the sum of one pass, however many runs
    // there were.
    sum = 0;
    QvTessDataIteratorMarkup entry(drawing);
    while (entry.Next()) {
      for (unsigned int i = 0; i < entry.PointCount(); ++i) {
        sum += environment.TransformPoint(entry.Point(i)).z;
      }
    }
  }
  state.counters["sum"] = sum;
}
BENCHMARK(BM_DrawPoints)->Arg(2)->Arg(20)->Unit(benchmark::kMillisecond);

static void BM_CheckDrawing(benchmark::State& state) {
  // A copy, because the check is called on a drawing that isn't const and the shared one should
  // stay as built.
  QvMarkupTessData drawing = Drawing(state.range(0));
  for (auto _ : state) drawing.CheckConsistencyAtReading();
  state.counters["words"] = drawing.SizeWire().GetSize();
}
BENCHMARK(BM_CheckDrawing)->Arg(2)->Arg(20)->Unit(benchmark::kMillisecond);

// What the first is measured against: the same points placed without a drawing around them.
static void BM_PlacePoints(benchmark::State& state) {
  const QvMarkupTessData& drawing = Drawing(20);
  const QvMatrix matrix = Turned().GetMatrix();
  double sum = 0;
  for (auto _ : state) {
    sum = 0;
    // The coordinates lie one after another, three for each point, so the pointer moves on by
    // three. This relies on the drawing having exactly kPoints points.
    const float* point = drawing.Coords().begin();
    for (int i = 0; i < kPoints; ++i, point += 3) {
      sum += (matrix * QvgVector3d(point[0], point[1], point[2])).z;
    }
  }
  state.counters["sum"] = sum;
}
BENCHMARK(BM_PlacePoints)->Unit(benchmark::kMillisecond);

// Each note has a leader and a link to the next note; a view shows them all.
static void BM_ReadMarkups(benchmark::State& state) {
  const unsigned count = state.range(0);
  PrcMarkups block;
  PrcView view;
  PrcAnnotationSet& set = block.annotations.Add<PrcAnnotationSet>();
  view.annotations = {set};
  for (unsigned i = 0; i < count; ++i) {
    PrcLinkedItem& link = block.linkedItems.Add<PrcLinkedItem>();
    // Names the next note by the number it gets below. For a thousand notes, the first names
    // 1000001 and the last comes round to 1000000, the first. All but the last name a note that
    // comes later in the block.
    link.target = PrcReference(502, 1000000 + (i + 1) % count);
    PrcLeader& leader = block.leaders.Add<PrcLeader>();
    leader.linkedItem = link;
    PrcMarkup& markup = block.markups.Add<PrcMarkup>();
    markup.ids.prc = 1000000 + i;
    markup.linkedItems = {link};
    markup.leaders = {leader};
    set.entities.Add(PrcAnnotationItem(markup));
    // With the set from above, the view names count + 1 things.
    view.annotations.push_back(markup.linkedItems[0]);
  }
  PrcWriter out;
  // The notes go before the view, and the loop below has to read them in the same order from the
  // same bytes.
  block.Write(out);
  view.WriteBody(out);
  const std::vector<unsigned char> bytes = out.Bytes();

  unsigned int links = 0;
  for (auto _ : state) {
    RecordReader reader(bytes);
    reader.Helper().CreateHelperForUserData();
    QvSArray<QvPtr<QvAnnotationEntity>> annotations;
    const QvPtr<QvView> shown = new QvView;
    // The view is read only if the notes were, since it starts where they end.
    if (!QvProductMarkupSerializationHelper(annotations).Deserialize2(reader) ||
        !shown->Deserialize2(reader)) {
      state.SkipWithError("not read");
      // The library wants the loop left after an error; the flag alone doesn't end this round.
      break;
    }
    links = shown->LinkedItemChildren().GetSize();
    QvUniqueList<QvMarkup> markups;  // in a ring, which the model would cut
    annotations[0]->GetMarkups(markups);
    // Each note holds the next through its link, so none would be freed when the lists go. One cut
    // for each note opens the ring, and the next run starts without the notes of this one. The
    // time for it counts in the run.
    for (const QvPtr<QvMarkup>& markup : markups) markup->LinkedItems()[0]->Cut();
  }
  state.counters["links"] = links;
  state.SetItemsProcessed(state.iterations() * count);
}
BENCHMARK(BM_ReadMarkups)->Arg(1000)->Arg(10000)->Arg(50000)->Unit(benchmark::kMillisecond);
