// Points, derivatives and projections of surfaces, asked for through the base class as meshers do,
// each beside OpenCASCADE on the same surface.
#include <benchmark/benchmark.h>

#include <Adaptor3d_CurveOnSurface.hxx>
#include <ElSLib.hxx>
#include <Geom2dAdaptor_Curve.hxx>
#include <Geom2d_Circle.hxx>
#include <Geom2d_Line.hxx>
#include <GeomAPI.hxx>
#include <GeomAPI_ProjectPointOnSurf.hxx>
#include <GeomAdaptor_Surface.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_ConicalSurface.hxx>
#include <Geom_CylindricalSurface.hxx>
#include <Geom_SurfaceOfLinearExtrusion.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <gp_Pln.hxx>
#include <gp_Sphere.hxx>

#include "bench/InTurns.h"
#include "geometry/analytic/QvgBlendProeNeu.h"
#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgCone.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgCylindricalSurface.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgRegressionTools.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/analytic/QvgSurfFromCurves.h"
#include "geometry/analytic/QvgSurfOfExtrusion.h"
#include "geometry/analytic/QvgSurfOfRevolution.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/blends/QvgOffsetSurface.h"
#include "geometry/blends/QvgRuledSurface.h"
#include "geometry/intersections/QvgSatCrvOnSurf.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/solvers/QvgProjectPointManager.h"

// Tilted about x: the axis (0, 0.6, 0.8) has length 1, as 0.36 + 0.64 = 1, and stands square to
// (1, 0, 0). Both libraries get this one placement, OpenCASCADE through Ax2(), so that equal
// parameters mean equal points.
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
    // Begins at 0 again in each iteration, so that the counter shows a single pass, however often
    // the loop runs. Here u goes from 0 to 5.994, just short of a turn, while v steps through 0 to
    // 9.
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
    // Derivatives lie in rows of order + 1 vectors, so the first one in u stands at 2 for order 1
    // and at 3 for order 2. It matches du.Y() in the OpenCASCADE benchmark, which makes the two
    // sums comparable.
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

// ---- Projection --------------------------------------------------------------------------------

// Counts what the program allocates, whoever asks for it.
static std::size_t theAllocations = 0;
extern "C" void* __libc_malloc(std::size_t size);
// Takes the place of the C library's malloc in the whole program, so operator new, which goes
// through malloc in the usual C++ libraries, is counted as well. It must pass on to __libc_malloc,
// as calling malloc would lead back here. Calls are counted, not bytes.
extern "C" void* malloc(std::size_t size) {
  ++theAllocations;
  return __libc_malloc(size);
}

static constexpr int kPoints = 1000;

// Sums up what `work` answers for points all over.
template <class Work>
static double SumOfPoints(Work work) {
  double sum = 0;
  // The points run from (0, 3, 0) to (5.994, -2.994, 9): x + y stays 3 while z jumps through 0 to
  // 9.
  for (int i = 0; i < kPoints; ++i) sum += work(QvgVector3d(i * 0.006, 3 - i * 0.006, i % 10));
  return sum;
}

// The distances of points from a surface, beside another way to find them, or a part of it.
template <class Other>
static void Project(benchmark::State& state, const QvgSurface& surface, Other other) {
  QvTStructArray<QvgProjPtOnSurf> found;
  double sum = 0, others = 0;
  const auto project = [&] {
    sum = SumOfPoints([&](const QvgVector3d& point) {
      surface.ProjectPoint(point, /*nearestOnly=*/true, nullptr, 1e-7, /*onExtension=*/false,
                           found);
      // The first result is read without asking for the count, so this is for surfaces on which
      // each of the points has a projection.
      return found[0].distance;
    });
  };
  // An uncounted pass comes first, in which the surface builds what it keeps and `found` grows to
  // its size. The counter then shows what a point costs later on: 2000 allocations in the second
  // pass would give 2.
  project();
  const std::size_t before = theAllocations;
  project();
  state.counters["allocations"] = double(theAllocations - before) / kPoints;
  InTurns(state, project, [&] { others = SumOfPoints(other); });
  state.counters["sum"] = sum;
  state.counters["other_sum"] = others;
}

static void ProjectBesideOpenCascade(benchmark::State& state, const QvgSurface& surface,
                                     const Handle(Geom_Surface) & theirs, const QvgInterval& u,
                                     const QvgInterval& v = {-100, 100}) {
  GeomAPI_ProjectPointOnSurf project;
  // Init runs once, ahead of the timed work, so that only Perform is measured. The default range
  // of v is for surfaces without an end along v; a torus is given a full turn instead.
  project.Init(theirs, u.Min(), u.Max(), v.Min(), v.Max(), 1e-7, Extrema_ExtAlgo_Grad);
  Project(state, surface, [&](const QvgVector3d& p) {
    project.Perform(gp_Pnt(p.x, p.y, p.z));
    // LowerDistance throws if nothing was found, so such a point adds 0 to the sum.
    return project.NbPoints() > 0 ? project.LowerDistance() : 0;
  });
}

static const QvgInterval kTurn(0, 2 * M_PI);

static void BM_ProjectOnCylinder(benchmark::State& state) {
  // The cylinder made here is a temporary, which lives until the whole call has returned, so the
  // reference to it holds during all passes.
  ProjectBesideOpenCascade(state, *MakeCylinder(),
                           new Geom_CylindricalSurface(kPlace.Ax2(), kRadius), kTurn);
}
BENCHMARK(BM_ProjectOnCylinder);

static void BM_ProjectOnCone(benchmark::State& state) {
  QvPtr<QvgCone> cone;
  QvgCone::CreateRad(kPlace, kRadius, 0.5, /*insideOut=*/false, QvOut(cone));
  // OpenCASCADE takes the half angle before the radius, the other way round than CreateRad above.
  ProjectBesideOpenCascade(state, *cone, new Geom_ConicalSurface(kPlace.Ax2(), 0.5, kRadius),
                           kTurn);
}
BENCHMARK(BM_ProjectOnCone);

static void BM_ProjectOnTorus(benchmark::State& state) {
  QvPtr<QvgTorus> torus;
  QvgTorus::CreateRad(kPlace, kRadius, 1, QvOut(torus));
  ProjectBesideOpenCascade(state, *torus, new Geom_ToroidalSurface(kPlace.Ax2(), kRadius, 1), kTurn,
                           kTurn);
}
BENCHMARK(BM_ProjectOnTorus);

// The same torus, as circles along a circle.
static QvPtr<QvgSurface> MakePipe() {
  QvPtr<QvgCircle> centre, point;
  QvgCircle::CreateRad(kPlace, kRadius, QvOut(centre));
  // Each small circle passes through a point of this circle and has its centre on the other one.
  // Both lie in one plane, so its radius is 6 - 5 = 1, the minor radius of the torus.
  QvgCircle::CreateRad(kPlace, kRadius + 1, QvOut(point));
  return new QvgBlendProeNeu(QvPtr<QvgCurve>(point), QvPtr<QvgCurve>(centre), nullptr);
}

static void BM_ProjectOnCirclesAlongCurves(benchmark::State& state) {
  ProjectBesideOpenCascade(state, *MakePipe(), new Geom_ToroidalSurface(kPlace.Ax2(), kRadius, 1),
                           kTurn, kTurn);
}
BENCHMARK(BM_ProjectOnCirclesAlongCurves);

// The formulas beside these two give parameters alone: no point, no distance, no domain.
static void BM_ProjectOnPlane(benchmark::State& state) {
  QvPtr<QvgPlane> plane;
  QvgPlane::Create(kPlace, QvOut(plane));
  // The plane is built in the capture, before the timing starts. The parameters are added only to
  // make use of them, so other_sum can't be held against sum.
  Project(state, *plane, [same = gp_Pln(kPlace.Ax2())](const QvgVector3d& p) {
    double u = 0, v = 0;
    ElSLib::Parameters(same, gp_Pnt(p.x, p.y, p.z), u, v);
    return u + v;
  });
}
BENCHMARK(BM_ProjectOnPlane);

static void BM_ProjectOnSphere(benchmark::State& state) {
  QvPtr<QvgSphere> sphere;
  QvgSphere::CreateRad(kPlace, kRadius, QvOut(sphere));
  Project(state, *sphere, [same = gp_Sphere(kPlace.Ax2(), kRadius)](const QvgVector3d& p) {
    double u = 0, v = 0;
    ElSLib::Parameters(same, gp_Pnt(p.x, p.y, p.z), u, v);
    return u + v;
  });
}
BENCHMARK(BM_ProjectOnSphere);

// A wave with 20 control points, in space or in the plane y = 0.
static QvPtr<QvgBSplineCurve> Profile(bool inPlane) {
  QvTStructArray<QvgVector3d> poles;
  QvTArray<double> knots;
  QvTArray<unsigned int> mults;
  for (int i = 0; i < 20; ++i) {
    // 0 for even i and 3 for odd i. In the plane x therefore stays between 3 and 6, and the curve
    // never reaches the z axis, about which it is turned further down.
    const double wave = i % 2 * 3.0;
    poles.Add(inPlane ? QvgVector3d(3 + wave, 0, i * 0.5)
                      : QvgVector3d(i * 0.4, wave, i * i * 0.02));
  }
  for (int i = 0; i <= 17; ++i) {
    knots.Add(i / 17.0);
    // The first and last of the 18 knots count four times, the 16 between them once: 8 + 16 = 24,
    // which is 20 poles + degree 3 + 1, as a spline needs.
    mults.Add(i % 17 == 0 ? 4 : 1);
  }
  QvPtr<QvgBSplineCurve> profile;
  QvgBSplineCurve::Create(poles, nullptr, knots, mults, 3, 3, nullptr, QvOut(profile));
  return profile;
}

static QvPtr<QvgSurface> MakeExtrusion() {
  QvPtr<QvgSurfOfExtrusion> surface;
  QvgSurfOfExtrusion::Create(QvPtr<QvgCurve>(Profile(/*inPlane=*/false)), {0, 0, 1},
                             QvOut(surface));
  return surface;
}

static QvPtr<QvgSurface> MakeSum() {
  QvPtr<QvgSurfFromCurves> surface;
  QvgSurfFromCurves::Create(QvPtr<QvgCurve>(Profile(/*inPlane=*/false)),
                            QvPtr<QvgCurve>(Profile(/*inPlane=*/true)), {}, QvOut(surface));
  return surface;
}

// Radii from 3 to 6, as the angle grows to 7 radians.
static QvPtr<QvgSurface> MakeCylindrical() {
  QvPtr<QvgSurface> surface = new QvgCylindricalSurface;
  QvCast<QvgCylindricalSurface>(surface.Value())->SetBaseSurface(MakeExtrusion());
  // Lower corner, then upper corner: u keeps the profile's range of 0 to 1, v is held to 0 to 10.
  surface->Trim({{0, 0}, {1, 10}});
  return surface;
}

// What is made of others makes a spline for its first projection, in which all of them start.
static void FirstProjection(benchmark::State& state, QvPtr<QvgSurface> (*make)()) {
  QvgProjectPointManager_Init();
  QvTStructArray<QvgProjPtOnSurf> found;
  const auto project = [&](const QvgSurface& surface) {
    surface.ProjectPoint({4, 3, 2}, /*nearestOnly=*/true, nullptr, 1e-7, /*onExtension=*/false,
                         found);
  };
  // Projected upon once before counting, so that its spline is there already. later_allocations is
  // then the cost of one more projection, with no division, since there is just one point.
  const QvPtr<QvgSurface> known = make();
  project(*known);
  const std::size_t before = theAllocations;
  project(*known);
  state.counters["later_allocations"] = double(theAllocations - before);
  // Holds the new surface while it is projected upon, until the next turn replaces it. That side
  // thus times the making of the surface along with its first projection.
  QvPtr<QvgSurface> fresh;
  InTurns(
      state, [&] { project(*(fresh = make())); }, [&] { project(*known); });
}
BENCHMARK_CAPTURE(FirstProjection, Sum, MakeSum);
BENCHMARK_CAPTURE(FirstProjection, CylindricalCoordinates, MakeCylindrical);
BENCHMARK_CAPTURE(FirstProjection, CirclesAlongCurves, MakePipe);

static void BM_ProjectOnExtrusion(benchmark::State& state) {
  // The handle shares ownership of the spline, which thereby outlives the profile it was taken
  // from. Profile() gives an equal curve at each call, so both extrusions have the same shape.
  const Handle(Geom_BSplineCurve) profile = Profile(/*inPlane=*/false)->GetOccCurve();
  ProjectBesideOpenCascade(state, *MakeExtrusion(),
                           new Geom_SurfaceOfLinearExtrusion(profile, gp::DZ()), {0, 1});
}
BENCHMARK(BM_ProjectOnExtrusion);

static double DistanceFrom(const QvgCurve& curve, const QvgVector3d& point) {
  static QvTStructArray<QvgProjPtOnCrv> found;
  curve.ProjectPoint({0, 1}, point, /*closestOnly=*/true, nullptr, 1e-7, /*onExtension=*/false,
                     found);
  return found.GetSize() > 0 ? found[0].distance : 0;
}

// Beside the curve that the surface is when one looks along the direction.
static void BM_ProjectOnExtrusionBesideShadow(benchmark::State& state) {
  QvPtr<QvgCurve> shadow;
  // The plane goes through the origin across z, so the shadow lies at z = 0, and the points are
  // laid there too. As the surface runs along z, the height of a point doesn't change its
  // distance, and both sums should agree.
  Profile(/*inPlane=*/false)->ProjectOnPlane({0, 0, 0}, {0, 0, 1}, QvOut(shadow));
  Project(state, *MakeExtrusion(),
          [&](const QvgVector3d& p) { return DistanceFrom(*shadow, {p.x, p.y, 0}); });
}
BENCHMARK(BM_ProjectOnExtrusionBesideShadow);

// Beside the profile on either side of the axis.
static void BM_ProjectOnRevolutionBesideProfile(benchmark::State& state) {
  const QvPtr<QvgBSplineCurve> profile = Profile(/*inPlane=*/true);
  QvPtr<QvgSurfOfRevolution> surface;
  QvgSurfOfRevolution::CreateRad(QvPtr<QvgCurve>(profile), {0, 0, 0}, {0, 0, 1}, 1e-7,
                                 QvOut(surface));
  Project(state, *surface, [&](const QvgVector3d& p) {
    // Turns the point about the z axis into the plane of the profile, which leaves its distance
    // from the surface unchanged: (5.994, -2.994, 9) becomes (6.70, 0, 9).
    const double radius = std::hypot(p.x, p.y);
    // The second point stands for the opposite side, half a turn away. With a profile at x of 3 or
    // more, the first distance is the smaller one.
    return std::min(DistanceFrom(*profile, {radius, 0, p.z}),
                    DistanceFrom(*profile, {-radius, 0, p.z}));
  });
}
BENCHMARK(BM_ProjectOnRevolutionBesideProfile);

// ---- Ruled surfaces ----------------------------------------------------------------------------

// A point with first derivatives, beside the same of both curves.
static void BM_EvaluateRuledBesideCurves(benchmark::State& state) {
  const QvPtr<QvgCurve> first = Profile(/*inPlane=*/true), second = Profile(/*inPlane=*/false);
  QvPtr<QvgRuledSurface> surface;
  QvgRuledSurface::Create(first, second, QvOut(surface));
  QvgVector3d d[4], a[2], b[2], sum, sums;
  InTurns(
      state,
      [&] {
        for (int i = 0; i < kPoints; ++i) {
          // The first parameter goes across, from one curve to the other, the second along them:
          // 0.3 means 0.7 of the first curve and 0.3 of the second, which the other side adds up
          // by hand.
          surface->Evaluate({0.3, i * 0.001}, 1, 1e-9, /*onExtension=*/false, d);
          sum += d[0];
        }
      },
      [&] {
        for (int i = 0; i < kPoints; ++i) {
          first->Evaluate(i * 0.001, 1, 1e-9, /*onExtension=*/false, a);
          second->Evaluate(i * 0.001, 1, 1e-9, /*onExtension=*/false, b);
          sums += 0.7 * a[0] + 0.3 * b[0];
        }
      });
  // 1 if both sides agree and have run equally often, as neither total is set back between runs.
  state.counters["sum"] = sum.x / sums.x;
}
BENCHMARK(BM_EvaluateRuledBesideCurves);

// Over [0, 1], of degree 3.
struct SixKnots {
  SixKnots() {
    for (int i = 0; i <= 5; ++i) {
      // 0, 0.2, 0.4 and so on to 1. With four at each end the multiplicities add up to 12, which
      // suits 8 poles of degree 3; another number of poles needs other knots.
      values.Add(i / 5.0);
      mults.Add(i % 5 == 0 ? 4 : 1);
    }
  }
  QvTArray<double> values;
  QvTArray<unsigned int> mults;
};

static QvPtr<QvgBSplineSurface> WavySpline() {
  QvTStructArray<QvgVector3d> net;
  for (int i = 0; i < 8; ++i) {
    for (int k = 0; k < 8; ++k) net.Add({i * 1.0, k * 1.0, std::sin(i * 0.9) * std::cos(k)});
  }
  const SixKnots knots;
  QvPtr<QvgBSplineSurface> surface;
  QvgBSplineSurface::Create(net, nullptr, knots.values, knots.values, knots.mults, knots.mults, 3,
                            3, nullptr, nullptr, QvOut(surface));
  return surface;
}

// Second derivatives of offsets inside one another, beside the third ones of the spline below,
// which they need.  At most 1.5 times as long.
static void BM_EvaluateOffsetsBesideTheirBasis(benchmark::State& state) {
  const QvPtr<QvgSurface> spline = WavySpline();
  QvPtr<QvgSurface> offset = spline;
  // Each turn wraps what the last one made, so an argument of 5 gives five layers of 0.1 each.
  for (int i = 0; i < state.range(0); ++i) {
    QvPtr<QvgOffsetSurface> next;
    QvgOffsetSurface::Create(0.1, offset, QvOut(next));
    offset = next.Value();
  }
  QvgVector3d d[QvgDerivatives::Count(3, 3)], sum, sums;
  const auto evaluate = [&](const QvgSurface& surface, int order, QvgVector3d& total) {
    for (int i = 0; i < kPoints; ++i) {
      surface.Evaluate({i * 0.001, 0.3}, order, 1e-9, /*onExtension=*/false, d);
      total += d[0];
    }
  };
  InTurns(
      state, [&] { evaluate(*offset, 2, sum); }, [&] { evaluate(*spline, 3, sums); });
  state.counters["sum"] = sum.x / sums.x;
}
BENCHMARK(BM_EvaluateOffsetsBesideTheirBasis)->Arg(1)->Arg(5);

// ---- Curves on surfaces ------------------------------------------------------------------------

// A point with two derivatives of a curve that is drawn on a surface, beside OpenCASCADE's.
// `x_parts` compares it with the curve's and the surface's own.
static void EvaluateOnSurface(benchmark::State& state, const QvPtr<QvgCurve>& curve,
                              const QvPtr<QvgSurface>& surface,
                              const Handle(Geom2d_Curve) & sameCurve,
                              const Handle(Geom_Surface) & sameSurface) {
  QvPtr<QvgSatCrvOnSurf> drawn;
  QvgSatCrvOnSurf::CreateSimple(surface, curve, QvOut(drawn));
  const Adaptor3d_CurveOnSurface same(new Geom2dAdaptor_Curve(sameCurve),
                                      new GeomAdaptor_Surface(sameSurface));
  const auto evaluate = [](const QvgCurve& any) {
    QvgVector3d at[3], sum;
    for (int i = 0; i < kPoints; ++i) {
      any.Evaluate(i * 0.001, 2, 1e-9, /*onExtension=*/false, at);
      sum += at[0] + at[1] + at[2];
    }
    return sum.x;
  };
  double parts = HUGE_VAL, sum = 0, others = 0;
  InTurns(
      state, [&] { sum = evaluate(*drawn); },
      [&] {
        gp_Pnt p;
        gp_Vec d1, d2;
        others = 0;
        for (int i = 0; i < kPoints; ++i) {
          same.D2(i * 0.001, p, d1, d2);
          others += p.X() + d1.X() + d2.X();
        }
      });
  // The fastest of 100 runs is kept on each side, and both take turns, so that a disturbance of
  // the machine hardly counts. HUGE_VAL lets the first time win.
  double own = HUGE_VAL;
  for (int i = 0; i < 100; ++i) {
    own = std::min(own, Seconds([&] { evaluate(*drawn); }));
    parts = std::min(parts, Seconds([&] {
      QvgVector3d at[3], d[9], total;
      for (int k = 0; k < kPoints; ++k) {
        curve->Evaluate(k * 0.001, 2, 1e-9, /*onExtension=*/false, at);
        // The curve's x and y are the surface's u and v. A curve on a surface needs both
        // evaluations; joining their derivatives by the chain rule comes on top.
        surface->Evaluate({at[0].x, at[0].y}, 2, 1e-9, /*onExtension=*/false, d);
        total += at[1] + d[8];
      }
      benchmark::DoNotOptimize(total);
    }));
  }
  // 1.2 would mean that the drawn curve takes a fifth longer than its two parts by themselves.
  state.counters["x_parts"] = own / parts;
  state.counters["sum"] = sum / others;
}

static void BM_LineOnCylinder(benchmark::State& state) {
  // The direction (0.8, 0.6) has length 1. Geom2d_Line scales its direction to that length, so
  // with another one its parameter might no longer be that of our line.
  EvaluateOnSurface(state, new QvgLine({0.2, 0.3, 0}, {0.8, 0.6, 0}, {0, 3}, 2), MakeCylinder(),
                    new Geom2d_Line({0.2, 0.3}, {0.8, 0.6}),
                    new Geom_CylindricalSurface(kPlace.Ax2(), kRadius));
}
BENCHMARK(BM_LineOnCylinder);

static void BM_CircleOnTorus(benchmark::State& state) {
  QvPtr<QvgCircle> circle;
  // A circle in the parameters, about (1.5, 1.5): with radius 1.2 both u and v stay between 0.3
  // and 2.7, inside one turn.
  QvgCircle::CreateRad({{1.5, 1.5, 0}, {0, 0, 1}, {1, 0, 0}}, 1.2, QvOut(circle));
  circle->ConvertTo2D();
  QvPtr<QvgTorus> torus;
  QvgTorus::CreateRad(kPlace, kRadius, 1, QvOut(torus));
  EvaluateOnSurface(state, circle, torus, new Geom2d_Circle(gp_Ax2d({1.5, 1.5}, {1, 0}), 1.2),
                    new Geom_ToroidalSurface(kPlace.Ax2(), kRadius, 1));
}
BENCHMARK(BM_CircleOnTorus);

// As modellers store the edges of free forms.
static void BM_SplineOnSpline(benchmark::State& state) {
  QvTStructArray<QvgVector3d> poles;
  // x goes from 0.1 to 0.8 and y between 0.5 and 0.8, so the curve stays inside the surface's
  // domain of 0 to 1.
  for (int i = 0; i < 8; ++i) poles.Add({0.1 + i * 0.1, 0.5 + i % 2 * 0.3, 0});
  const SixKnots knots;
  QvPtr<QvgBSplineCurve> curve;
  QvgBSplineCurve::Create(poles, nullptr, knots.values, knots.mults, 3, 2, nullptr, QvOut(curve));
  const QvPtr<QvgBSplineSurface> surface = WavySpline();
  EvaluateOnSurface(state, curve, surface, GeomAPI::To2d(curve->GetOccCurve(), gp_Pln()),
                    surface->GetOccSurface());
}
BENCHMARK(BM_SplineOnSpline);

// Short lines, beside the same with the spline that their boxes and projections begin with.
static void BM_MakeLineOnCylinder(benchmark::State& state) {
  const QvPtr<QvgSurface> cylinder = MakeCylinder();
  const auto make = [&](bool withSpline) {
    for (int i = 0; i < kPoints; ++i) {
      const QvPtr<QvgCurve> line = new QvgLine({i * 0.006, i * 0.01, 0}, {0.1, 0.1, 0}, {0, 1}, 2);
      QvPtr<QvgSatCrvOnSurf> drawn;
      QvgSatCrvOnSurf::CreateSimple(cylinder, line, QvOut(drawn));
      if (withSpline) benchmark::DoNotOptimize(drawn->GetCurve());
    }
  };
  InTurns(
      state, [&] { make(false); }, [&] { make(true); });
}
BENCHMARK(BM_MakeLineOnCylinder);

// The simple surface on which points lie: a thousand times as many.  They are a little off, so that
// no search ends early.
static void BM_FindAThousandTimesThePoints(benchmark::State& state) {
  QvTStructArray<QvgVector3d> few, many;
  const auto fill = [&](int side, QvTStructArray<QvgVector3d>& points) {
    for (int i = 0; i < side * side; ++i) {
      // i / side is a whole number, the row, and i % side the place in it. Both angles stay below
      // 4 radians, so the points cover only a part of the torus.
      const double u = 4.0 * (i / side) / side, v = 4.0 * (i % side) / side;
      // Major radius 10 and minor radius 2. The error of at most 1e-6 is far below the tolerance
      // of 1e-3 used in the search.
      const double r = 10 + (2 + 1e-6 * std::sin(i)) * std::cos(v);
      points.Add({r * std::cos(u), r * std::sin(u), 2 * std::sin(v)});
    }
  };
  fill(7, few);
  // 7 x 7 = 49 points against 221 x 221 = 48841, which is 997 times as many.
  fill(221, many);
  const auto find = [](const QvTStructArray<QvgVector3d>& points) {
    QvPtr<QvgSurface> surface;
    QvgRegressionTools::SurfaceRegression(points, 1e-3, QvOut(surface));
    return surface && surface->GetType() == kTypeGeomTorus;
  };
  InTurns(state, [&] { find(many); }, [&] { find(few); });
  state.counters["found"] = find(few) + find(many);
}
BENCHMARK(BM_FindAThousandTimesThePoints);
