// What files leave open in exact bodies: the senses of faces, and vertices.  Times are for each
// face, in relation to a body of 100 faces, so that 1 means linear.
#include <benchmark/benchmark.h>

#include <chrono>

#include "brep/QvBrepData.h"
#include "tests/support/Bodies.h"
#include "tests/support/BodyTruths.h"
#include "tests/support/ReadBodies.h"

static double Now() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

// Seconds that `work` takes for each face of a strip, at best.  `undo` is not counted.
template <class Undo, class Work>
static double SecondsPerFace(int faces, const Undo& undo, const Work& work) {
  const QvPtr<QvBrepData> strip = MakeStrip(faces, /*backwards=*/true);
  double best = 1e9;
  for (int i = 0; i < 200000 / faces + 2; ++i) {
    undo(*strip);
    const double start = Now();
    work(*strip);
    best = std::min(best, (Now() - start) / faces);
  }
  return best;
}

template <class Undo, class Work>
static void Compare(benchmark::State& state, const Undo& undo, const Work& work) {
  const double few = SecondsPerFace(100, undo, work);
  for (auto _ : state) {
    const double many = SecondsPerFace(static_cast<int>(state.range(0)), undo, work);
    state.counters["x_of_100"] = many / few;
    state.counters["us_per_face"] = many * 1e6;
  }
}

// The one known sense belongs to the face that is listed last.
static void BM_SensesAlongAStrip(benchmark::State& state) {
  Compare(
      state,
      [](QvBrepData& strip) {
        QvShell& shell = *strip.Connexes()[0]->Shells()[0];
        for (unsigned int i = 0; i < shell.Faces().GetSize(); ++i) {
          const bool isLast = i + 1 == shell.Faces().GetSize();
          shell.SetFaceAt(i, shell.Faces()[i], isLast ? QvSense::kSame : QvSense::kUnknown);
        }
      },
      [](QvBrepData& strip) { strip.CalculateFacesOrientations(); });
}
BENCHMARK(BM_SensesAlongAStrip)->Arg(1000)->Arg(10000)->Arg(100000)->Iterations(1);

static void BM_MissingVertices(benchmark::State& state) {
  Compare(
      state,
      [](QvBrepData& strip) {
        QvSArray<QvPtr<QvEdge>> edges;
        strip.GetEdges(edges);
        for (const QvPtr<QvEdge>& edge : edges) {
          edge->SetStart(nullptr);
          edge->SetEnd(nullptr);
        }
      },
      [](QvBrepData& strip) { strip.CalculateAllVertices(); });
}
BENCHMARK(BM_MissingVertices)->Arg(1000)->Arg(10000)->Arg(100000)->Iterations(1);

static void BM_Copy(benchmark::State& state) {
  Compare(
      state, [](QvBrepData&) {},
      [](QvBrepData& strip) {
        QvPtr<QvBrepData> copy;
        strip.Copy(QvOut(copy));
      });
}
BENCHMARK(BM_Copy)->Arg(1000)->Arg(10000)->Arg(100000)->Iterations(1);

// A body of 2,006 faces: its copy in relation to reading its file.
static void BM_CopyAgainstReading(benchmark::State& state) {
  const std::vector<unsigned char> file = BodyTruths("many-faces").File();
  double reading = 1e9, copying = 1e9;
  for (auto _ : state) {
    const double start = Now();
    const ReadBodies read(file);
    const double middle = Now();
    QvPtr<QvBrepData> copy;
    read.bodies[0]->Copy(QvOut(copy));
    copying = std::min(copying, Now() - middle);
    reading = std::min(reading, middle - start);
  }
  state.counters["x_of_reading"] = copying / reading;
}
BENCHMARK(BM_CopyAgainstReading);

// An edge where many faces meet: joining, finding and leaving one another.
static void BM_CoEdgesOfOneEdge(benchmark::State& state) {
  std::vector<QvPtr<QvCoEdge>> coEdges(state.range(0));
  for (auto _ : state) {
    for (QvPtr<QvCoEdge>& coEdge : coEdges) {
      coEdge = new QvCoEdge;
      coEdges[0]->AddNeigh(coEdge);
    }
    QvSArray<QvPtr<QvCoEdge>> all;
    coEdges[0]->GetAllNeighs(all);
    all.SetDataSize(0);
    for (QvPtr<QvCoEdge>& coEdge : coEdges) coEdge = nullptr;
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_CoEdgesOfOneEdge)->Arg(100)->Arg(10000)->Arg(1000000);
