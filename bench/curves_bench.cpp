// Points, derivatives and projections of a circle, asked for through the base class as callers do,
// each beside OpenCASCADE on the same circle.  Then what a polyline does with all of its points,
// whose time must grow with their number and no faster, and what chains of few and many pieces do.
#include <GeomAPI_ProjectPointOnCurve.hxx>
#include <Geom_Circle.hxx>
#include <benchmark/benchmark.h>

#include "bench/InTurns.h"
#include "bench/ProcessMemory.h"
#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgCompositeCurve.h"
#include "geometry/analytic/QvgPolyLine.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"

static QvPtr<QvgCurve> OurCircle() {
  // The axis has length 1, as 0.36 + 0.64 = 1, and is at right angles to the x direction.
  const QvgAxis2Placement place({1, 2, 3}, {0, 0.6, 0.8}, {1, 0, 0});
  QvgCircle* circle = nullptr;
  QvgCircle::CreateRad(place, 5, circle);
  return circle;
}

// Centre, axis, x direction and radius repeat those of OurCircle. They must change together, or
// the pairs of benchmarks no longer do the same work and their sums can't be compared.
static Handle(Geom_Curve) TheirCircle() {
  return new Geom_Circle(gp_Ax2(gp_Pnt(1, 2, 3), gp_Dir(0, 0.6, 0.8), gp_Dir(1, 0, 0)), 5);
}

// Calls `work` with parameters all round the circle, and shows the sum of what it answers.
template <class Work>
static void AllRound(benchmark::State& state, Work work) {
  double sum = 0;
  for (auto _ : state) {
    // Starts again in each run, so that the counter shows the sum of one round, however many runs
    // there were. Both sides of a pair can then be compared by it.
    sum = 0;
    // The last parameter is 999 * 0.006 = 5.994, short of the full turn of about 6.283, so that no
    // point needs the extension of the curve.
    for (int i = 0; i < 1000; ++i) sum += work(i * 0.006);
    benchmark::DoNotOptimize(sum);
  }
  state.counters["sum"] = sum;
  state.SetItemsProcessed(state.iterations() * 1000);
}

static void BM_EvaluatePoint(benchmark::State& state) {
  const QvPtr<QvgCurve> circle = OurCircle();
  AllRound(state, [&](double t) {
    QvgVector3d point;
    circle->EvaluatePoint(t, 1e-9, /*onExtension=*/false, point);
    return point.x + point.y;
  });
}
BENCHMARK(BM_EvaluatePoint);

static void BM_EvaluatePointOpenCascade(benchmark::State& state) {
  const Handle(Geom_Curve) circle = TheirCircle();
  AllRound(state, [&](double t) {
    gp_Pnt point;
    circle->D0(t, point);
    return point.X() + point.Y();
  });
}
BENCHMARK(BM_EvaluatePointOpenCascade);

static void BM_EvaluateDerivative(benchmark::State& state) {
  const QvPtr<QvgCurve> circle = OurCircle();
  AllRound(state, [&](double t) {
    // Order 1 fills two places: the point and then the first derivative.
    QvgVector3d at[2];
    circle->Evaluate(t, 1, 1e-9, /*onExtension=*/false, at);
    return at[0].x + at[1].y;
  });
}
BENCHMARK(BM_EvaluateDerivative);

static void BM_EvaluateDerivativeOpenCascade(benchmark::State& state) {
  const Handle(Geom_Curve) circle = TheirCircle();
  AllRound(state, [&](double t) {
    gp_Pnt point;
    gp_Vec d1;
    circle->D1(t, point, d1);
    return point.X() + d1.Y();
  });
}
BENCHMARK(BM_EvaluateDerivativeOpenCascade);

static void BM_Project(benchmark::State& state) {
  const QvPtr<QvgCurve> circle = OurCircle();
  const QvgInterval all = circle->GetInterval();
  QvTStructArray<QvgProjPtOnCrv> found;
  AllRound(state, [&](double t) {
    // The points go along a straight line from (0, 3, 1) to (5.994, -2.994, 1), so the distance
    // and the nearest place change from call to call.
    circle->ProjectPoint(all, {t, 3 - t, 1}, /*closestOnly=*/true, nullptr, 1e-9,
                         /*onExtension=*/false, found);
    return found[0].distance;
  });
}
BENCHMARK(BM_Project);

static void BM_ProjectOpenCascade(benchmark::State& state) {
  GeomAPI_ProjectPointOnCurve project;
  // Curve and range are set once, before the clock runs. Only Perform and the reading of the
  // distance are timed for each point.
  project.Init(TheirCircle(), 0, 2 * M_PI);
  AllRound(state, [&](double t) {
    project.Perform(gp_Pnt(t, 3 - t, 1));
    return project.LowerDistance();
  });
}
BENCHMARK(BM_ProjectOpenCascade);

// A wave whose points lie so close that most of them can go.
static QvgPolyLine Wave(benchmark::State& state) {
  QvTStructArray<QvgVector3d> points;
  // One wave takes about 628 points. At a crest the second derivative is 50 * 0.01 * 0.01 = 0.005,
  // so leaving out one point, a chord of 2, strays about 0.005 * 2 * 2 / 8 = 0.0025 from the wave.
  // That is well below the 0.01 which BM_PolylineSimplify allows.
  for (int i = 0; i < state.range(0); ++i) points.Add({i * 1.0, 50 * std::sin(i * 0.01), 0});
  return QvgPolyLine(3, points);
}

static void BM_PolylinePoints(benchmark::State& state) {
  const QvgPolyLine line = Wave(state);
  QvTStructArray<QvgVector3d> points;
  for (auto _ : state) line.ComputePoints(nullptr, points);
  state.SetItemsProcessed(state.iterations() * points.GetSize());
}
BENCHMARK(BM_PolylinePoints)->Arg(1000)->Arg(10000)->Arg(100000);

static void BM_PolylineLength(benchmark::State& state) {
  const QvgPolyLine line = Wave(state);
  double length = 0;
  for (auto _ : state) line.Length(line.GetInterval(), 1e-9, length);
  state.counters["length"] = length;
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_PolylineLength)->Arg(1000)->Arg(10000)->Arg(100000);

static void BM_PolylineSimplify(benchmark::State& state) {
  const QvgPolyLine line = Wave(state);
  unsigned int left = 0;
  for (auto _ : state) {
    // Simplify changes the line it is called on, so each run needs a fresh copy; else the second
    // run would find the points already gone. The copying is part of the time.
    QvgPolyLine simple = line;
    simple.Simplify(0.01);
    left = simple.GetPoints().GetSize();
  }
  state.counters["left"] = left;
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_PolylineSimplify)->Arg(1000)->Arg(10000)->Arg(100000);

// ---- Chains ------------------------------------------------------------------------------------

// Half circles along a line, one up and one down.
static QvPtr<QvgCompositeCurve> Chain(int pieces) {
  QvTArray<QvgCurve*> curves;
  for (int i = 0; i < pieces; ++i) {
    // The x direction is -x, so piece i starts at 2i - 1 and half a turn later ends at 2i + 1,
    // where the next one starts. The axis changes sign to turn the other way: piece 0 goes from
    // (-1, 0, 0) over (0, 1, 0) to (1, 0, 0), piece 1 on through (2, -1, 0) to (3, 0, 0).
    const QvgAxis2Placement place({2.0 * i, 0, 0}, {0, 0, i % 2 == 0 ? -1.0 : 1.0}, {-1, 0, 0});
    QvgCircle* arc = nullptr;
    QvgCircle::CreateRad(place, 1, arc);
    // Only the first half of the turn is kept. With whole circles the ends of neighbouring pieces
    // would not meet.
    arc->SetInterval({0, M_PI});
    curves.Add(arc);
  }
  QvPtr<QvgCompositeCurve> chain;
  QvgCompositeCurve::Create(curves, /*closed=*/false, nullptr, 3, QvOut(chain));
  return chain;
}

// `work` with a chain of many pieces, beside the same with one of fewer.
template <class Work>
static void BesideFewer(benchmark::State& state, Work work) {
  // The second argument is the larger number. Its work goes first into InTurns, so `x_other` is
  // the time for many over that for few. Both chains are built before anything is timed.
  const QvPtr<QvgCompositeCurve> many = Chain(static_cast<int>(state.range(1)));
  const QvPtr<QvgCompositeCurve> few = Chain(static_cast<int>(state.range(0)));
  InTurns(
      state, [&] { work(*many); }, [&] { work(*few); });
}

static void BM_ChainTangent(benchmark::State& state) {
  BesideFewer(state, [](const QvgCurve& chain) {
    QvgVector3d at[2];
    // Both chains are asked the same 1000 times, at fractions from 0 to 0.999 of their whole
    // interval. So `x_other` near 1 means that finding the piece hardly depends on their number,
    // though one chain has 1000 times as many.
    for (int i = 0; i < 1000; ++i) {
      const double t = chain.GetInterval().ParameterAt(i * 0.001);
      chain.Evaluate(t, 1, 1e-9, /*onExtension=*/false, at);
      benchmark::DoNotOptimize(at);
    }
  });
}
BENCHMARK(BM_ChainTangent)->Args({10, 10'000});

static void BM_ChainProjection(benchmark::State& state) {
  BesideFewer(state, [](const QvgCurve& chain) {
    QvTStructArray<QvgProjPtOnCrv> found;
    // One projection onto the whole chain in each run. With 1000 and 10,000 pieces, `x_other` near
    // 10 means time in proportion to their number.
    chain.ProjectPoint(chain.GetInterval(), {5, 3, 1}, /*closestOnly=*/true, nullptr, 1e-9,
                       /*onExtension=*/false, found);
    benchmark::DoNotOptimize(found);
  });
}
BENCHMARK(BM_ChainProjection)->Args({1000, 10'000});

static void BM_ChainToSpline(benchmark::State& state) {
  // Must come before the chains are measured: the longer one needs more memory, and fetching it
  // anew from the system in each run would distort the relation between the two. The setting holds
  // for the whole process from here on.
  KeepMemory(true);
  BesideFewer(state, [](const QvgCurve& chain) {
    QvgApproxParameters settings;
    settings.Tolerance = 0.001;
    QvPtr<QvgBSplineCurve> spline;
    double error = 0;
    chain.MakeQvNurb(nullptr, settings, error, QvOut(spline));
    benchmark::DoNotOptimize(spline);
  });
}
BENCHMARK(BM_ChainToSpline)->Args({1000, 10'000});
