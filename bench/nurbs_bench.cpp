// B-splines in the innermost calls of meshing and projecting, each beside OpenCASCADE's own;
// edits of small and large surfaces, whose time has to grow as their control points do; and what it
// takes to follow other shapes more closely.
#include <benchmark/benchmark.h>

#include <cmath>
#include <random>
#include <vector>

#include <GeomAPI_Interpolate.hxx>
#include <GeomAPI_PointsToBSplineSurface.hxx>
#include <Geom_BSplineCurve.hxx>
#include <TColStd_HArray1OfReal.hxx>
#include <TColgp_Array2OfPnt.hxx>
#include <TColgp_HArray1OfPnt.hxx>

#include "bench/InTurns.h"
#include "geometry/core/QvgAxis2Placement.h"
#include "geometry/nurbs/QvgApproximate.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/nurbs/QvgInterpolate.h"
#include "geometry/nurbs/QvgKnots.h"
#include "tests/support/FormulaShapes.h"

// Times B-spline curves and surfaces on artificial waves: evaluation at scattered parameters,
// edits, approximation of formulas, and interpolation of points. Small builders make the waves
// over evenly spaced knots; the benchmarks then either loop over them directly or hand two
// closures to InTurns, the one under study first and the one it is measured against second. For
// evaluation, both kernels get the same curve and the same parameters, so their item rates can be
// compared directly. Edits change a surface in place and therefore work on a fresh copy each time.
// Approximation also derives counters after the timing, which relate the work to the number of
// spans or patches.
static QvgKnots EvenKnots(int poles, unsigned int degree) {
  QvgKnots even;
  even.degree = degree;
  // The end knots carry degree + 1, so the multiplicities add up to poles + degree + 1, as a
  // clamped B-spline requires. With 10 poles of degree 3 the knots are 0 to 7, and 4 + 6 * 1 + 4 =
  // 14. `poles` has to exceed the degree, or the two ends fall on one knot.
  for (int i = 0; i <= poles - static_cast<int>(degree); ++i) {
    even.knots.Add(i);
    even.mults.Add(i == 0 || i == poles - static_cast<int>(degree) ? degree + 1 : 1);
  }
  return even;
}

// Parameters in no order: neighbours in a list are not neighbours on the curve.
static std::vector<double> AnyParameters(double max) {
  // The fixed seed yields the same parameters on each call with the same `max`, so both kernels
  // are asked for the same points.
  std::mt19937 random(1);
  std::vector<double> t(4096);
  for (double& value : t) value = std::uniform_real_distribution<double>(0, max)(random);
  return t;
}

// More poles make the curve longer, not denser: x advances by 0.1 a pole and the knots stay one
// apart, so the spans remain alike and only their number changes.
static QvPtr<QvgBSplineCurve> WavyCurve(int poles) {
  const QvgKnots u = EvenKnots(poles, 3);
  QvTStructArray<QvgVector3d> points;
  for (int i = 0; i < poles; ++i) points.Add({0.1 * i, std::sin(0.7 * i), std::cos(0.3 * i)});
  QvgBSplineCurve* curve = nullptr;
  QvgBSplineCurve::Create(points, nullptr, u.knots, u.mults, u.degree, 3, nullptr, curve);
  return curve;
}

// The grid is square, so one knot vector serves both directions. Poles and weights are filled in
// step with j running fastest, which puts pole (i, j) at index i * poles + j in both arrays.
static QvPtr<QvgBSplineSurface> WavySurface(int poles, bool hasWeights) {
  const QvgKnots u = EvenKnots(poles, 3);
  QvTStructArray<QvgVector3d> points;
  QvTArray<double> weights;
  for (int i = 0; i < poles; ++i) {
    for (int j = 0; j < poles; ++j) {
      points.Add({0.1 * i, 0.1 * j, std::sin(0.3 * i) * std::cos(0.2 * j)});
      // The weights have to differ somewhere for the surface to be truly rational; equal ones
      // would cancel out.
      weights.Add(i % 2 == 0 ? 1.0 : 0.8);
    }
  }
  QvgBSplineSurface* surface = nullptr;
  QvgBSplineSurface::Create(points, hasWeights ? &weights : nullptr, u.knots, u.knots, u.mults,
                            u.mults, 3, 3, nullptr, nullptr, surface);
  return surface;
}

// ---- Points and tangents, for curves with this many poles --------------------------------------

static void BM_CurveTangent(benchmark::State& state) {
  const QvPtr<QvgBSplineCurve> curve = WavyCurve(static_cast<int>(state.range(0)));
  const std::vector<double> t = AnyParameters(curve->EndParam());
  const QvgCurve& any = *curve;
  QvgVector3d sum, d[2];
  for (auto _ : state) {
    for (const double at : t) {
      any.Evaluate(at, 1, QvgMath::TolEvalPt(), /*onExtension=*/false, d);
      // Adding up the results gives each evaluation a use, and DoNotOptimize after the loop keeps
      // the compiler from dropping the sum and the work behind it.
      sum += d[0] + d[1];
    }
  }
  benchmark::DoNotOptimize(sum);
  // One item is one evaluation, 4096 to an iteration.
  state.SetItemsProcessed(state.iterations() * t.size());
}
// 10 poles make 7 spans and 100000 make 99997. A single evaluation involves only the few poles of
// its span, so a gap between the two shows what finding the span and reaching scattered memory
// cost.
BENCHMARK(BM_CurveTangent)->Arg(10)->Arg(100000);

static void BM_CurveTangentOfExactKernel(benchmark::State& state) {
  const QvPtr<QvgBSplineCurve> curve = WavyCurve(static_cast<int>(state.range(0)));
  const std::vector<double> t = AnyParameters(curve->EndParam());
  const Geom_Curve& any = *curve->GetOccCurve();
  gp_XYZ sum;
  gp_Pnt p;
  gp_Vec v;
  for (auto _ : state) {
    for (const double at : t) {
      // D1 gives the point and the first derivative, the same work as Evaluate with order 1 in
      // BM_CurveTangent.
      any.D1(at, p, v);
      sum += p.XYZ() + v.XYZ();
    }
  }
  benchmark::DoNotOptimize(sum);
  state.SetItemsProcessed(state.iterations() * t.size());
}
BENCHMARK(BM_CurveTangentOfExactKernel)->Arg(10)->Arg(100000);

static void BM_SurfaceTangents(benchmark::State& state) {
  // The argument, 0 or 1, becomes `hasWeights`. With 20 poles each way both parameters run from 0
  // to 17, so the maximum in x serves for y as well.
  const QvPtr<QvgBSplineSurface> surface = WavySurface(20, state.range(0));
  const std::vector<double> t = AnyParameters(surface->GetDomain().Max().x);
  const QvgSurface& any = *surface;
  QvgVector3d sum, d[4];
  for (auto _ : state) {
    for (std::size_t i = 0; i < t.size(); ++i) {
      // The list is paired with its own reverse to get u and v from one set of numbers: t[0] goes
      // with t[4095]. Its even length means that no entry meets itself, which would put the point
      // on the diagonal.
      any.Evaluate({t[i], t[t.size() - 1 - i]}, 1, QvgMath::TolEvalPt(), /*onExtension=*/false, d);
      sum += d[0] + d[1] + d[2];
    }
  }
  benchmark::DoNotOptimize(sum);
  state.SetItemsProcessed(state.iterations() * t.size());
}
BENCHMARK(BM_SurfaceTangents)->ArgName("weights")->Arg(0)->Arg(1);

static void BM_SurfaceTangentsOfExactKernel(benchmark::State& state) {
  const QvPtr<QvgBSplineSurface> surface = WavySurface(20, state.range(0));
  const std::vector<double> t = AnyParameters(surface->GetDomain().Max().x);
  const Geom_Surface& any = *surface->GetOccSurface();
  gp_XYZ sum;
  gp_Pnt p;
  gp_Vec u, v;
  for (auto _ : state) {
    for (std::size_t i = 0; i < t.size(); ++i) {
      // Parameters are paired as in BM_SurfaceTangents; a change to one loop has to be made in the
      // other, or the two no longer evaluate the same places.
      any.D1(t[i], t[t.size() - 1 - i], p, u, v);
      sum += p.XYZ() + u.XYZ() + v.XYZ();
    }
  }
  benchmark::DoNotOptimize(sum);
  state.SetItemsProcessed(state.iterations() * t.size());
}
BENCHMARK(BM_SurfaceTangentsOfExactKernel)->ArgName("weights")->Arg(0)->Arg(1);

// ---- Edits of surfaces with weights and n x n poles ---------------------------------------------

template <class Edit>
static void EditSurface(benchmark::State& state, Edit edit) {
  const QvPtr<QvgBSplineSurface> surface = WavySurface(static_cast<int>(state.range(0)), true);
  for (auto _ : state) {
    state.PauseTiming();
    // The edit changes its surface, so without a new copy the second iteration would, for example,
    // trim what is already trimmed. Copying happens while the clock is stopped.
    const QvPtr<QvgBSplineSurface> copy = new QvgBSplineSurface(*surface);
    state.ResumeTiming();
    if (QvFailed(edit(*copy))) state.SkipWithError("failed");
  }
}

static void BM_TransformSurface(benchmark::State& state) {
  // The last two vectors have length 1 (0.36 + 0.64 = 1) and are at right angles, so the placement
  // neither scales nor skews.
  const QvgAxis2Placement placement({1, 2, 3}, {0, 0.6, 0.8}, {1, 0, 0});
  EditSurface(state, [&](QvgBSplineSurface& s) { return s.Transform(placement, nullptr); });
}
// From 50 to 400 poles a side, their number grows from 2500 to 160000; linear time is therefore 64
// times as long.
BENCHMARK(BM_TransformSurface)->Arg(50)->Arg(400);

static void BM_TrimSurface(benchmark::State& state) {
  EditSurface(state, [](QvgBSplineSurface& s) {
    // The corners are worked out before Trim changes the surface. With 50 poles the domain is 0 to
    // 47, so the cuts at 4.7 and 42.3 fall between knots and the trim cannot simply drop whole
    // spans.
    const QvgDomain domain = s.GetDomain();
    return s.Trim({domain.PointAt(0.1, 0.1), domain.PointAt(0.9, 0.9)});
  });
}
BENCHMARK(BM_TrimSurface)->Arg(50)->Arg(400);

static void BM_ReverseSurface(benchmark::State& state) {
  EditSurface(state, [](QvgBSplineSurface& s) { return s.Reverse(/*inU=*/true); });
}
BENCHMARK(BM_ReverseSurface)->Arg(50)->Arg(400);

static void BM_CreateSurface(benchmark::State& state) {
  // Computing the poles and weights is timed along with Create, as is the release of each
  // discarded surface.
  for (auto _ : state) WavySurface(static_cast<int>(state.range(0)), true);
}
BENCHMARK(BM_CreateSurface)->Arg(50)->Arg(400);

// ---- Splines that follow other shapes -----------------------------------------------------------

// A smooth curve, and the same to 1/16 of the tolerance, which takes twice as many spans.
static void BM_ApproximateCurve(benchmark::State& state) {
  double evaluations = 0;
  const QvPtr<QvgCurve> wave = new FormulaCurve({0, 10}, [&](double s, int order) {
    // Only order 0 is counted, so asking for derivatives at a point as well does not raise the
    // number. The first component is s itself, hence 1 at order 1 and 0 beyond.
    evaluations += order == 0;
    return QvgVector3d(order == 0 ? s : order == 1, SineDerivative(s, order),
                       SineDerivative(s, order + 1));
  });
  // Arguments 2 to 5 give tolerances from 1/256 down to 1/1048576. Where the error falls with the
  // fourth power of the span length, as with cubics, a sixteenth of it needs spans half as long.
  const double tolerance = std::pow(16.0, -static_cast<double>(state.range(0)));
  QvPtr<QvgBSplineCurve> fine, coarse;
  InTurns(
      state, [&] { QvApproximateCurve(*wave, {0, 10}, tolerance / 16, QvOut(fine)); },
      [&] { QvApproximateCurve(*wave, {0, 10}, tolerance, QvOut(coarse)); });
  // The timed runs have raised the count by an unknown number of passes, so it starts again from
  // zero for a single one.
  evaluations = 0;
  QvApproximateCurve(*wave, {0, 10}, tolerance / 16, QvOut(fine));
  const double spans = fine->NbKnots() - 1;
  state.counters["spans"] = spans;
  // `coarse` still holds the result of the timed runs.
  state.counters["x_spans"] = spans / (coarse->NbKnots() - 1);
  state.counters["evaluations_a_span"] = evaluations / spans;
}
BENCHMARK(BM_ApproximateCurve)->DenseRange(2, 5);

// A smooth surface likewise, which takes four times as many patches.
static void BM_ApproximateSurface(benchmark::State& state) {
  double evaluations = 0;
  const QvPtr<QvgSurface> cloth = new FormulaSurface(
      {{0, 0}, {4, 4}}, [&](const QvgVector2d& uv, int i, int j) {
        evaluations += i + j == 0;
        // x depends on u alone and y on v alone, so a derivative in the other direction is zero.
        // For i = 1, j = 0 the first two components are 1 and 0.
        return QvgVector3d(j > 0 ? 0 : i == 0 ? uv.x : i == 1, i > 0 ? 0 : j == 0 ? uv.y : j == 1,
                           SineDerivative(uv.x, i) * SineDerivative(uv.y, j));
      });
  const double tolerance = std::pow(16.0, -static_cast<double>(state.range(0)));
  const auto follow = [&](double to, QvPtr<QvgBSplineSurface>& spline) {
    QvApproxSurface(*cloth, cloth->GetDomain(), to, nullptr, nullptr, nullptr, QvOut(spline));
    // Subtracting 1.0 makes the product a double, which the ratios below need.
    return (spline->NbKnots(true) - 1.0) * (spline->NbKnots(false) - 1.0);
  };
  QvPtr<QvgBSplineSurface> fine, coarse;
  InTurns(
      state, [&] { follow(tolerance / 16, fine); }, [&] { follow(tolerance, coarse); });
  // This call comes before the reset, so that its evaluations are not counted among those of the
  // finer surface.
  const double fewer = follow(tolerance, coarse);
  evaluations = 0;
  const double patches = follow(tolerance / 16, fine);
  state.counters["patches"] = patches;
  state.counters["x_patches"] = patches / fewer;
  state.counters["evaluations_a_patch"] = evaluations / patches;
}
BENCHMARK(BM_ApproximateSurface)->DenseRange(1, 3);

// Splines through given points: a hundred times the points, and a grid of nine times as many; then
// the same beside OpenCASCADE's.  `periodic` is the argument.

static void FillRing(int count, QvTArray<double>& knots, QvTStructArray<QvgVector3d>& points) {
  for (int i = 0; i <= count; ++i) {
    // The remainder makes the last angle exactly 0, so the last point equals the first to the bit;
    // the sine of a rounded full turn would be slightly off zero.
    const double angle = 2 * M_PI * (i % count) / count;
    knots.Add(i);
    points.Add({std::cos(angle), std::sin(angle), std::sin(2 * angle)});
  }
}

static void InterpolateRing(const QvTArray<double>& knots,
                            const QvTStructArray<QvgVector3d>& points, bool isPeriodic) {
  QvTStructArray<QvgVector3d> tangents;
  tangents.Add({0, 1, 0});
  tangents.Add({0, 1, 0});
  QvPtr<QvgBSplineCurve> curve;
  // Tangents at the ends apply to the open curve only; a periodic one is determined by its closure
  // and gets null.
  QvgProeBiCubicSplineCurveInterpolation(3, knots, points, isPeriodic ? nullptr : &tangents,
                                         isPeriodic, QvOut(curve));
  benchmark::DoNotOptimize(curve.Value());
}

static void BM_InterpolateHundredTimesThePoints(benchmark::State& state) {
  QvTArray<double> few, many;
  QvTStructArray<QvgVector3d> fewPoints, manyPoints;
  FillRing(1000, few, fewPoints);
  FillRing(100000, many, manyPoints);
  const bool isPeriodic = state.range(0);
  InTurns(state, [&] { InterpolateRing(many, manyPoints, isPeriodic); },
          [&] { InterpolateRing(few, fewPoints, isPeriodic); });
}
BENCHMARK(BM_InterpolateHundredTimesThePoints)->Arg(0)->Arg(1);

static void BM_InterpolateBesideOpenCascade(benchmark::State& state) {
  const int count = 10000;
  QvTArray<double> knots;
  QvTStructArray<QvgVector3d> points;
  FillRing(count, knots, points);
  // These arrays count from 1, hence the i + 1 below, and hold count + 1 entries because the ring
  // repeats its first point.
  const Handle(TColgp_HArray1OfPnt) theirs = new TColgp_HArray1OfPnt(1, count + 1);
  const Handle(TColStd_HArray1OfReal) at = new TColStd_HArray1OfReal(1, count + 1);
  for (int i = 0; i <= count; ++i) {
    theirs->SetValue(i + 1, gp_Pnt(points[i].x, points[i].y, points[i].z));
    at->SetValue(i + 1, i);
  }
  InTurns(state, [&] { InterpolateRing(knots, points, /*isPeriodic=*/false); }, [&] {
    GeomAPI_Interpolate interpolate(theirs, at, /*PeriodicFlag=*/false, 1e-12);
    // Both sides get the same end tangents and parameters. Without scaling the tangents are used
    // at the length given, and they have to be loaded before Perform.
    interpolate.Load(gp_Vec(0, 1, 0), gp_Vec(0, 1, 0), /*Scale=*/false);
    interpolate.Perform();
  });
}
BENCHMARK(BM_InterpolateBesideOpenCascade);

static void InterpolateGrid(int size) {
  QvTArray<double> knots;
  QvTStructArray<QvgVector3d> points;
  for (int i = 0; i < size; ++i) knots.Add(i);
  for (int i = 0; i < size; ++i)
    for (int j = 0; j < size; ++j)
      points.Add({double(i), double(j), std::sin(i % (size - 1) * 0.3 + j % (size - 1))});
  QvPtr<QvgBSplineSurface> surface;
  QvgProeBiCubicSplineSurfInterpolation(knots, knots, points, nullptr, nullptr, nullptr, true, true,
                                        QvOut(surface));
  benchmark::DoNotOptimize(surface.Value());
}

static void BM_InterpolateNineTimesTheGrid(benchmark::State& state) {
  InTurns(state, [] { InterpolateGrid(300); }, [] { InterpolateGrid(100); });
}
BENCHMARK(BM_InterpolateNineTimesTheGrid);

static void BM_InterpolateGridBesideOpenCascade(benchmark::State& state) {
  const int size = 100;
  TColgp_Array2OfPnt points(1, size, 1, size);
  for (int i = 0; i < size; ++i)
    for (int j = 0; j < size; ++j) points(i + 1, j + 1) = gp_Pnt(i, j, std::sin(i * 0.3 + j));
  // `size` is a compile-time constant, which lets the first lambda use it without capturing it.
  InTurns(state, [] { InterpolateGrid(size); }, [&] {
    GeomAPI_PointsToBSplineSurface interpolate;
    interpolate.Interpolate(points);
  });
}
BENCHMARK(BM_InterpolateGridBesideOpenCascade);
