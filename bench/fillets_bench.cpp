// Points of fillets that a rolling ball leaves, with second derivatives.  Then what it saves that
// their edges know the places of their points.
#include <benchmark/benchmark.h>

#include "bench/InTurns.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgEllipse.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/blends/QvgBlendXtLineairV.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "tessellation/brep/DelaunayMesh.h"
#include "tessellation/brep/FaceTessellation.h"
#include "tessellation/data/QvArrayOfTessData.h"
#include "tessellation/data/QvGraphicParameters.h"
#include "tessellation/data/QvSolidFaceTessData.h"
#include "tests/support/Intersections.h"
#include "tests/support/Tee.h"

constexpr int kPoints = 1000;

// All over, and never the same u twice in a row.
static void Evaluate(const QvgSurface& fillet) {
  QvgVector3d d[QvgDerivatives::Count(2, 2)];
  for (int i = 0; i < kPoints; ++i) {
    const double s = i * 0.618;
    fillet.Evaluate(fillet.GetDomain().PointAt(s - std::floor(s), 0.3), 2, 1e-9,
                    /*onExtension=*/false, d);
    benchmark::DoNotOptimize(d[0]);
  }
}

static QvCstPtr<QvgSurface> Plane(const QvgVector3d& origin, const QvgVector3d& normal) {
  QvgAxis2Placement place;
  place.InitFromZDirection(origin, normal);
  QvPtr<QvgPlane> plane;
  QvgPlane::Create(place, QvOut(plane));
  return QvPtr<QvgSurface>(plane);
}

static QvCstPtr<QvgSurface> AsSpline(const QvCstPtr<QvgSurface>& surface) {
  const QvgDomain near({surface->GetDomain().Min().x, -20}, {surface->GetDomain().Max().x, 20});
  const QvgDomain part = surface->IsKindOf(kTypeGeomPlane) ? QvgDomain({-20, -20}, {20, 20}) : near;
  QvgApproxParameters settings;
  settings.Tolerance = 1e-5;
  QvPtr<QvgBSplineSurface> spline;
  surface->MakeQvNurb(&part, settings, QvOut(spline));
  return QvPtr<QvgSurface>(spline);
}

// A ball of radius 1 around a peg that stands askew, beside the nearest points of its centre on
// plane and peg.  These have formulas for it, or are splines that need a search.
static void BM_FilletAroundPeg(benchmark::State& state) {
  const double slant = 0.5;
  QvPtr<QvgCylinder> peg;
  QvPtr<QvgEllipse> path;
  QvPtr<QvgBlendXt> fillet;
  QvgCylinder::Create({{0, 0, 0}, {std::sin(slant), 0, std::cos(slant)}, {0, 1, 0}}, 3, QvOut(peg));
  QvgEllipse::CreateRad({{std::tan(slant), 0, 1}, {0, 0, 1}, {1, 0, 0}}, 4 / std::cos(slant), 4,
                        QvOut(path));
  QvCstPtr<QvgSurface> supports[] = {Plane({}, {0, 0, 1}), QvPtr<QvgSurface>(peg)};
  for (auto& support : supports) {
    if (state.range(0)) support = AsSpline(support);
  }
  QvgBlendXt::Create(supports[0], supports[1], QvPtr<QvgCurve>(path), 1, 1, QvOut(fillet));
  const auto project = [&] {
    QvTStructArray<QvgProjPtOnSurf> feet;
    for (int i = 0; i < kPoints; ++i) {
      QvgVector3d centre;
      path->EvaluatePoint(i * 0.006, 1e-9, /*onExtension=*/false, centre);
      for (const auto& support : supports) {
        support->ProjectPoint(centre, /*nearestOnly=*/true, nullptr, 1e-9, /*onExtension=*/false,
                              feet);
      }
    }
  };
  InTurns(state, [&] { Evaluate(*fillet); }, project);
}
BENCHMARK(BM_FilletAroundPeg)->ArgName("splines")->Arg(0)->Arg(1);

// A ball beside the tube of another one, and so on, six deep; beside the second ball alone.
static void BM_FilletsOnFillets(benchmark::State& state) {
  const QvCstPtr<QvgSurface> floor = Plane({}, {0, 0, 1});
  QvCstPtr<QvgSurface> last = Plane({0, -1, 0}, {0, 1, 0});
  std::vector<QvPtr<QvgBlendXt>> fillets;
  for (int i = 0; i < 7; ++i) {
    QvPtr<QvgLine> path;
    QvPtr<QvgBlendXt> fillet;
    QvgLine::CreateSegment({0, 2.0 * i, 1}, {8, 2.0 * i, 1}, 3, QvOut(path));
    QvgBlendXt::Create(floor, last, QvPtr<QvgCurve>(path), 1, 1, QvOut(fillet));
    fillets.push_back(fillet);
    last = new QvgBlendXtLineairV(*fillet);
  }
  InTurns(state, [&] { Evaluate(*fillets[6]); }, [&] { Evaluate(*fillets[1]); });
}
BENCHMARK(BM_FilletsOnFillets);

// Between two pipes the path is an intersection curve, with a chart of ten thousand points; beside
// the same with ten.
static void BM_FilletAlongAChart(benchmark::State& state) {
  const auto pipe = [](const QvgVector3d& along, double radius) {
    QvPtr<QvgCylinder> made;
    QvgCylinder::Create({{}, along, {0, 1, 0}}, radius, QvOut(made));
    return QvCstPtr<QvgSurface>(QvPtr<QvgSurface>(made));
  };
  const QvgVector3d x(1, 0, 0), z(0, 0, 1);
  QvPtr<QvgBlendXt> fillets[2];
  for (const int chart : {10, 10000}) {
    std::vector<QvgVector3d> points;
    for (int i = 0; i < chart; ++i) {
      const double angle = QvgMath::Pi() * i / (chart - 1), y = 11 * std::sin(angle);
      points.push_back({11 * std::cos(angle), y, std::sqrt(256 - y * y)});
    }
    const QvPtr<QvgCurve> path = IntersectionThrough(pipe(z, 11), pipe(x, 16), points);
    QvgBlendXt::Create(pipe(z, 10), pipe(x, 15), path, 1, 1, QvOut(fillets[chart > 10]));
  }
  InTurns(state, [&] { Evaluate(*fillets[1]); }, [&] { Evaluate(*fillets[0]); });
}
BENCHMARK(BM_FilletAlongAChart);

// Cuts and triangulates a body, and counts its triangles.
static unsigned int Mesh(QvBrepData& body) {
  QvGraphicParameters settings(
      2000.0, 40.0, QvGraphicParameters::kTessBoundary | QvGraphicParameters::kTessSeeds);
  settings.SetForceSameEdgeTessellation(true);
  settings.SetChordHeight(0.03);
  QvArrayOfTessData records;
  TessellateFaces(body, settings, records);
  unsigned int triangles = 0;
  for (unsigned int i = 0; i < records.GetNumberOfTessData(); ++i) {
    DelaunayMesh(*body.GetFace(i)->Surface(), *records[i]);
    triangles += records[i]->SingleTriangles().GetSize();
  }
  return triangles;
}

// A fillet between two pipes whose edges bring their places on all faces, beside one where each is
// searched.
static void BM_FilletWithKnownPlaces(benchmark::State& state) {
  const QvPtr<QvBrepData> known = Tee(61).body.Make();
  const QvPtr<QvBrepData> searched = Tee(61, /*isKnown=*/false).body.Make();
  unsigned int triangles = 0, others = 0;
  InTurns(state, [&] { triangles = Mesh(*known); }, [&] { others = Mesh(*searched); });
  state.counters["triangles"] = triangles;
  state.counters["other_triangles"] = others;
}
BENCHMARK(BM_FilletWithKnownPlaces);
