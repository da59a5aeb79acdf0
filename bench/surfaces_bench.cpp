// Points, derivatives and projections of surfaces, asked for through the base class as meshers do,
// each beside OpenCASCADE on the same surface.
#include <benchmark/benchmark.h>

#include <ElSLib.hxx>
#include <GeomAPI_ProjectPointOnSurf.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <gp_Pln.hxx>
#include <gp_Sphere.hxx>

#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/analytic/QvgSurfOfExtrusion.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgProjectedPoint.h"

static const QvgAxis2Placement kPlace({1, 2, 3}, {0, 0.6, 0.8}, {1, 0, 0});
constexpr double kRadius = 5;

static QvPtr<QvgSurface> MakeCylinder() {
  QvPtr<QvgCylinder> cylinder;
  QvgCylinder::CreateRad(kPlace, kRadius, QvOut(cylinder));
  return cylinder;
}

// Calls `work` with places all over a turn, and shows the sum of what it answers.
template <class Work>
static void AllOver(benchmark::State& state, Work work) {
  double sum = 0;
  for (auto _ : state) {
    sum = 0;
    for (int i = 0; i < 1000; ++i) sum += work(i * 0.006, i % 10);
    benchmark::DoNotOptimize(sum);
  }
  state.counters["sum"] = sum;
  state.SetItemsProcessed(state.iterations() * 1000);
}

static void BM_EvaluateCylinder(benchmark::State& state) {
  const QvPtr<QvgSurface> cylinder = MakeCylinder();
  const int order = static_cast<int>(state.range(0));
  QvgVector3d d[QvgDerivatives::Count(2, 2)];
  AllOver(state, [&](double u, double v) {
    cylinder->Evaluate({u, v}, order, 1e-9, /*onExtension=*/false, d);
    return d[0].x + d[order + 1].y;
  });
}
BENCHMARK(BM_EvaluateCylinder)->Arg(1)->Arg(2);

static void BM_EvaluateCylinderOpenCascade(benchmark::State& state) {
  const Handle(Geom_Surface) cylinder = new Geom_CylindricalSurface(kPlace.Ax2(), kRadius);
  gp_Pnt point;
  gp_Vec du, dv, duu, dvv, duv;
  AllOver(state, [&](double u, double v) {
    if (state.range(0) == 1) {
      cylinder->D1(u, v, point, du, dv);
    } else {
      cylinder->D2(u, v, point, du, dv, duu, dvv, duv);
    }
    return point.X() + du.Y();
  });
}
BENCHMARK(BM_EvaluateCylinderOpenCascade)->Arg(1)->Arg(2);

static void Project(benchmark::State& state, const QvgSurface& surface) {
  QvTStructArray<QvgProjPtOnSurf> found;
  AllOver(state, [&](double u, double v) {
    surface.ProjectPoint({u, 3 - u, v}, /*nearestOnly=*/true, nullptr, 1e-7, /*onExtension=*/false,
                         found);
    return found[0].distance;
  });
}

static void ProjectOpenCascade(benchmark::State& state, const Handle(Geom_Surface) & surface,
                               double uMax) {
  GeomAPI_ProjectPointOnSurf project;
  project.Init(surface, 0, uMax, -100, 100, 1e-7, Extrema_ExtAlgo_Grad);
  AllOver(state, [&](double u, double v) {
    project.Perform(gp_Pnt(u, 3 - u, v));
    return project.NbPoints() > 0 ? project.LowerDistance() : 0;
  });
}

static void BM_ProjectOnCylinder(benchmark::State& state) {
  const QvPtr<QvgSurface> cylinder = MakeCylinder();
  Project(state, *cylinder);
}
BENCHMARK(BM_ProjectOnCylinder);

static void BM_ProjectOnCylinderOpenCascade(benchmark::State& state) {
  ProjectOpenCascade(state, new Geom_CylindricalSurface(kPlace.Ax2(), kRadius), 2 * M_PI);
}
BENCHMARK(BM_ProjectOnCylinderOpenCascade);

static void BM_ProjectOnPlane(benchmark::State& state) {
  QvPtr<QvgPlane> plane;
  QvgPlane::Create(kPlace, QvOut(plane));
  Project(state, *plane);
}
BENCHMARK(BM_ProjectOnPlane);

static void BM_ProjectOnSphere(benchmark::State& state) {
  QvPtr<QvgSphere> sphere;
  QvgSphere::CreateRad(kPlace, kRadius, QvOut(sphere));
  Project(state, *sphere);
}
BENCHMARK(BM_ProjectOnSphere);

// These two formulas give parameters alone: no point, no distance, no domain.
static void BM_ParametersOnPlaneOpenCascade(benchmark::State& state) {
  const gp_Pln plane(kPlace.Ax2());
  AllOver(state, [&](double u, double v) {
    double a = 0, b = 0;
    ElSLib::Parameters(plane, gp_Pnt(u, 3 - u, v), a, b);
    return a + b;
  });
}
BENCHMARK(BM_ParametersOnPlaneOpenCascade);

static void BM_ParametersOnSphereOpenCascade(benchmark::State& state) {
  const gp_Sphere sphere(kPlace.Ax2(), kRadius);
  AllOver(state, [&](double u, double v) {
    double a = 0, b = 0;
    ElSLib::Parameters(sphere, gp_Pnt(u, 3 - u, v), a, b);
    return a + b;
  });
}
BENCHMARK(BM_ParametersOnSphereOpenCascade);

// A wave in space with 20 control points.
static QvPtr<QvgBSplineCurve> Profile() {
  QvTStructArray<QvgVector3d> poles;
  QvTArray<double> knots;
  QvTArray<unsigned int> mults;
  for (int i = 0; i < 20; ++i) poles.Add({i * 0.4, i % 2 * 3.0, i * i * 0.02});
  for (int i = 0; i <= 17; ++i) {
    knots.Add(i / 17.0);
    mults.Add(i % 17 == 0 ? 4 : 1);
  }
  QvPtr<QvgBSplineCurve> profile;
  QvgBSplineCurve::Create(poles, nullptr, knots, mults, 3, 3, nullptr, QvOut(profile));
  return profile;
}

static void BM_ProjectOnExtrusion(benchmark::State& state) {
  QvPtr<QvgSurfOfExtrusion> surface;
  QvgSurfOfExtrusion::Create(QvPtr<QvgCurve>(Profile()), {0, 0, 1}, QvOut(surface));
  Project(state, *surface);
}
BENCHMARK(BM_ProjectOnExtrusion);

// The curve that the surface is when one looks along the direction.
static void BM_ProjectOnItsShadow(benchmark::State& state) {
  QvPtr<QvgCurve> shadow;
  Profile()->ProjectOnPlane({0, 0, 0}, {0, 0, 1}, QvOut(shadow));
  QvTStructArray<QvgProjPtOnCrv> found;
  AllOver(state, [&](double u, double) {
    shadow->ProjectPoint({0, 1}, {u, 3 - u, 0}, /*closestOnly=*/true, nullptr, 1e-7, false, found);
    return found.GetSize() > 0 ? found[0].distance : 0;
  });
}
BENCHMARK(BM_ProjectOnItsShadow);

static void BM_ProjectOnExtrusionOpenCascade(benchmark::State& state) {
  const gp_Dir direction(0, 0, 1);
  ProjectOpenCascade(state, new Geom_SurfaceOfLinearExtrusion(Profile()->GetOccCurve(), direction),
                     1);
}
BENCHMARK(BM_ProjectOnExtrusionOpenCascade);
