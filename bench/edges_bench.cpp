// How long it takes to cut edges into points, and to find their places on the faces, each beside
// OpenCASCADE at the same precision.  Then what many edges and points cost together, whose time
// must grow with their number and no faster.
#include <GCPnts_TangentialDeflection.hxx>
#include <GeomAdaptor_Curve.hxx>
#include <ShapeAnalysis_Surface.hxx>
#include <benchmark/benchmark.h>

#include <vector>

#include "brep/QvEdge.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "tessellation/brep/TessProjectPoint.h"
#include "tessellation/brep/TessellateCurve.h"
#include "tessellation/data/QvEdgeTessellationMap.h"
#include "tessellation/data/QvGraphicParameters.h"
#include "tests/support/Random.h"

namespace {

// Both sides cut to this height, so that their times and numbers of points can be compared.
constexpr double kChordHeight = 0.01;

// Whole numbers from 0 to `spans`, with each end repeated `degree` + 1 times so that a curve
// begins and ends in its outer poles. Degree 3 and 5 spans give 0 0 0 0 1 2 3 4 5 5 5 5: spans + 2
// * degree + 1 = 12 knots.
QvTArray<double> FlatKnots(int degree, int spans) {
  QvTArray<double> knots;
  for (int i = -degree; i <= spans + degree; ++i) knots.Add(std::min(std::max(i, 0), spans));
  return knots;
}

std::vector<QvPtr<QvgBSplineCurve>> Curves() {
  Random random;
  std::vector<QvPtr<QvgBSplineCurve>> curves(300);
  for (QvPtr<QvgBSplineCurve>& curve : curves) {
    const int spans = random.Whole(5, 20);
    QvTStructArray<QvgVector3d> poles;
    // A spline has as many poles as spans plus degree. For 5 spans of degree 3 these are 8, which
    // fits the 12 knots, being 8 + 3 + 1.
    for (int i = 0; i < spans + 3; ++i) poles.Add(random.Vector());
    QvgBSplineCurve::Create(poles, nullptr, FlatKnots(3, spans), 3, 3, nullptr, QvOut(curve));
  }
  return curves;
}

// Counts the points that `cut` answers for each curve.
template <class Cut>
void CutAll(benchmark::State& state, Cut cut) {
  const std::vector<QvPtr<QvgBSplineCurve>> curves = Curves();
  std::size_t points = 0;
  for (auto _ : state) {
    // Counted anew in each run, so the counter shows the points of one pass over the curves. Fewer
    // points at the same height mean a better cut, so it is to be read along with the time.
    points = 0;
    for (const QvPtr<QvgBSplineCurve>& curve : curves) points += cut(*curve);
  }
  state.counters["points"] = static_cast<double>(points);
  state.SetItemsProcessed(state.iterations() * points);
}

// A waved face 10 wide, and points along a curve on it.
QvPtr<QvgBSplineSurface> WavedSurface() {
  QvTStructArray<QvgVector3d> poles;
  for (int i = 0; i < 13; ++i) {
    // 13 poles each way fit 10 spans of degree 3, and 12 / 1.2 = 10 gives the width.
    for (int j = 0; j < 13; ++j) poles.Add({i / 1.2, j / 1.2, std::sin(i * 0.9) * std::cos(j)});
  }
  QvPtr<QvgBSplineSurface> surface;
  const QvTArray<double> knots = FlatKnots(3, 10);
  QvgBSplineSurface::Create(poles, nullptr, knots, knots, 3, 3, nullptr, nullptr, QvOut(surface));
  return surface;
}

// Calls `place` with each point in turn, which answers how far the place found lies from it.
template <class Place>
void PlaceAll(benchmark::State& state, const QvgSurface& surface, Place place) {
  std::vector<QvgVector3d> points(1000);
  for (std::size_t i = 0; i < points.size(); ++i) {
    const double t = i * 0.00628;
    // The parameters go once round a circle that stays between 1 and 9, away from the borders at 0
    // and 10. Neighbours are only about 4 * 0.00628 = 0.025 apart, so the place of one is a good
    // guess for the next. Since the points are taken from the surface itself, the distance that
    // `place` answers is purely the error of the search.
    surface.EvaluatePoint({5 + 4 * std::cos(t), 5 + 4 * std::sin(t)}, points[i]);
  }
  double farthest = 0;
  for (auto _ : state) {
    for (std::size_t i = 0; i < points.size(); ++i) {
      // The largest distance over all runs. The first point of each round is marked because the
      // last place found belongs to the end of the round before, and is not to be used as a guess.
      farthest = std::max(farthest, place(points[i], i == 0));
    }
  }
  state.counters["farthest"] = farthest;
  state.SetItemsProcessed(state.iterations() * points.size());
}

}  // namespace

static void BM_CutCurves(benchmark::State& state) {
  QvGraphicParameters settings;
  settings.SetChordHeight(kChordHeight);
  QvTStructArray<QvTessellatedPoint> points;
  CutAll(state, [&](const QvgBSplineCurve& curve) {
    TessellateCurve(&curve, nullptr, settings, points);
    return points.GetSize();
  });
}
BENCHMARK(BM_CutCurves)->Unit(benchmark::kMillisecond);

static void BM_CutCurvesOpenCascade(benchmark::State& state) {
  CutAll(state, [&](const QvgBSplineCurve& curve) {
    // The adaptor is made for each curve inside the timed part. Besides the chord height,
    // OpenCASCADE is given a limit of pi / 9, or 20 degrees, for the angle.
    const GeomAdaptor_Curve adaptor(curve.GetOccCurve());
    return GCPnts_TangentialDeflection(adaptor, QvgMath::Pi() / 9, kChordHeight).NbPoints();
  });
}
BENCHMARK(BM_CutCurvesOpenCascade)->Unit(benchmark::kMillisecond);

static void BM_FindPlaces(benchmark::State& state) {
  const QvPtr<QvgBSplineSurface> surface = WavedSurface();
  QvTStructArray<QvgVector2d> places;
  // Kept between calls: each place found becomes the guess for the next point. So the points must
  // be asked for in order.
  QvgVector2d guess;
  PlaceAll(state, *surface, [&](const QvgVector3d& point, bool isFirst) {
    TessProjectPoint(*surface, point, 0.001, isFirst ? nullptr : &guess, false, places);
    guess = places[0];
    // Evaluating the place again is part of the time, as it is on the side of OpenCASCADE, so the
    // relation between the two stays fair.
    QvgVector3d found;
    surface->EvaluatePoint(guess, found);
    return found.Distance(point);
  });
}
BENCHMARK(BM_FindPlaces);

static void BM_FindPlacesOpenCascade(benchmark::State& state) {
  const QvPtr<QvgBSplineSurface> surface = WavedSurface();
  ShapeAnalysis_Surface analysis(surface->GetOccSurface());
  gp_Pnt2d guess;
  PlaceAll(state, *surface, [&](const QvgVector3d& p, bool isFirst) {
    const gp_Pnt point(p.x, p.y, p.z);
    // The first point is searched for without a guess, the others from the place before, just as
    // in BM_FindPlaces.
    guess =
        isFirst ? analysis.ValueOfUV(point, 0.001) : analysis.NextValueOfUV(guess, point, 0.001);
    return analysis.Value(guess).Distance(point);
  });
}
BENCHMARK(BM_FindPlacesOpenCascade);

static void BM_LookUpEdges(benchmark::State& state) {
  std::vector<QvPtr<QvEdge>> edges(state.range(0));
  for (QvPtr<QvEdge>& edge : edges) edge = new QvEdge;
  QvTStructArray<QvTessellatedPoint> points(2);
  for (auto _ : state) {
    // A new map in each run, so that it grows from empty. An item is thus one entry added and one
    // found again, and its time should stay much the same from 10,000 edges to 1,000,000.
    const QvPtr<QvEdgeTessellationMap> map = new QvEdgeTessellationMap;
    bool isCurrent = false;
    for (const QvPtr<QvEdge>& edge : edges) map->AddEntry(edge, points, nullptr, nullptr);
    for (const QvPtr<QvEdge>& edge : edges) {
      benchmark::DoNotOptimize(map->GetEntry(edge, isCurrent));
    }
  }
  state.SetItemsProcessed(state.iterations() * edges.size());
}
BENCHMARK(BM_LookUpEdges)->Arg(10000)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond);

static void BM_MergePoints(benchmark::State& state) {
  Random random;
  QvPoolOfPoints pool;
  for (int i = 0; i < state.range(0); ++i) pool.Add(random.Vector());
  QvTArray<int> map;
  // The pool is filled before the clock runs, so only the search for coincident points is timed.
  // The same pool and the same map serve each run.
  for (auto _ : state) benchmark::DoNotOptimize(pool.GetCoincidentPoints(0.001f, map));
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(BM_MergePoints)->Arg(100000)->Arg(1000000)->Arg(10000000)->Unit(benchmark::kMillisecond);
