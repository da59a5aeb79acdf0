/*
 * Checks the projectors for B-spline curves and surfaces against slow searches that share no code
 * with them, and against shapes whose answer is known beforehand. The helpers build random
 * splines, find the least distance by brute force and pick the nearest of several results. A test
 * makes a projector from a finished shape, holds it in a QvPtr, asks it for minima or local
 * extrema of points, and compares distances, counts or parameters. Results must be known to be
 * non-empty before the nearest is taken.
 */
#include <gtest/gtest.h>

#include <GeomAPI_ProjectPointOnSurf.hxx>
#include <Geom_BSplineCurve.hxx>
#include <Geom_BSplineSurface.hxx>
#include <Geom_Plane.hxx>
#include <Geom_RectangularTrimmedSurface.hxx>
#include <Geom_SphericalSurface.hxx>
#include <Geom_ToroidalSurface.hxx>
#include <GeomConvert.hxx>
#include <cfloat>

#include "geometry/core/QvgOcc.h"
#include "geometry/solvers/QvgProjectPointOnBCurve.h"
#include "geometry/solvers/QvgProjectPointOnBSurface.h"
#include "tests/support/Random.h"

namespace {

// Serves both as the tolerance given to the projectors and, mostly doubled, as the margin when
// distances are compared.
constexpr double kTol = 1e-7;

gp_Pnt ToPoint(const QvgVector3d& p) { return {p.x, p.y, p.z}; }
// Knots 0, 1, 2, ... whose inner ones count `inner` times.
void MakeKnots(int spans, int degree, int inner, TColStd_Array1OfReal& knots,
               TColStd_Array1OfInteger& mults) {
  // End knots count degree + 1 times, which makes the spline start and end on its outer poles. An
  // inner knot leaves degree - inner continuous derivatives, so inner == degree gives a corner.
  // Three spans of degree 2 with inner 2 have knots 0, 1, 2, 3 with multiplicities 3, 2, 2, 3.
  for (int i = 1; i <= spans + 1; ++i) {
    knots(i) = i - 1;
    mults(i) = i == 1 || i == spans + 1 ? degree + 1 : inner;
  }
}
// This is the sum of the multiplicities less degree + 1, as the Open CASCADE constructors demand.
// For three spans of degree 2 with inner 2 it is 3 + 2 * 2 = 7, and 10 - 3 = 7 as well.
int CountPoles(int spans, int degree, int inner) { return degree + 1 + (spans - 1) * inner; }

Handle(Geom_BSplineCurve) RandomCurve(Random& random, int spans, int degree, int inner) {
  TColStd_Array1OfReal knots(1, spans + 1);
  TColStd_Array1OfInteger mults(1, spans + 1);
  MakeKnots(spans, degree, inner, knots, mults);
  TColgp_Array1OfPnt poles(1, CountPoles(spans, degree, inner));
  for (gp_Pnt& pole : poles) pole = ToPoint(random.Vector());
  return new Geom_BSplineCurve(poles, knots, mults, degree);
}

// A wavy cloth over a square.
Handle(Geom_BSplineSurface) RandomSurface(Random& random, int spans, int degree, int inner) {
  TColStd_Array1OfReal knots(1, spans + 1);
  TColStd_Array1OfInteger mults(1, spans + 1);
  MakeKnots(spans, degree, inner, knots, mults);
  const int count = CountPoles(spans, degree, inner);
  TColgp_Array2OfPnt poles(1, count, 1, count);
  // Poles stand on a grid of step 1 and move by at most 0.2 in x and y, so neighbours keep their
  // order and the cloth doesn't fold over itself. Only the height, between -1 and 1, makes the
  // waves.
  for (int i = 1; i <= count; ++i) {
    for (int j = 1; j <= count; ++j) {
      poles(i, j) = gp_Pnt(i + random(-0.2, 0.2), j + random(-0.2, 0.2), random(-1, 1));
    }
  }
  return new Geom_BSplineSurface(poles, knots, knots, mults, mults, degree, degree);
}

// The least distance, from samples that are refined by halving steps.
double LeastDistance(const Geom_BSplineCurve& curve, const QvgVector3d& point, int samples) {
  const double first = curve.FirstParameter(), last = curve.LastParameter();
  const double step = (last - first) / samples;
  // Clamping lets the refinement step past an end, where it just sees the end point again.
  const auto distance = [&](double t) {
    return QvgFromOcc(curve.Value(std::clamp(t, first, last))).Distance(point);
  };
  double best = DBL_MAX;
  for (int i = 0; i <= samples; ++i) {
    double t = first + i * step, d = distance(t);
    // Refining is costly, so samples more than 0.1 farther than the best so far are passed over.
    // The first one is always refined, because best is still DBL_MAX.
    if (d > best + 0.1) continue;
    for (double s = step; s > 1e-12; s /= 2) {
      // Both candidates are worked out before the loop body runs, so the second is still the old t
      // + s even if t has just moved to t - s.
      for (const double next : {t - s, t + s}) {
        if (distance(next) < d) d = distance(t = next);
      }
    }
    best = std::min(best, d);
  }
  return best;
}

double LeastDistance(const Geom_BSplineSurface& surface, const QvgVector3d& point, int samples) {
  double u1, u2, v1, v2;
  surface.Bounds(u1, u2, v1, v2);
  const auto distance = [&](double u, double v) {
    return QvgFromOcc(surface.Value(std::clamp(u, u1, u2), std::clamp(v, v1, v2))).Distance(point);
  };
  double best = DBL_MAX;
  for (int i = 0; i <= samples; ++i) {
    for (int j = 0; j <= samples; ++j) {
      double u = u1 + (u2 - u1) * i / samples, v = v1 + (v2 - v1) * j / samples;
      double d = distance(u, v);
      if (d > best + 0.1) continue;
      // Here s is a fraction of the whole ranges of u and v. It is halved only when no direction
      // leads nearer; otherwise the search goes on with the same step. That ends because d gets
      // strictly smaller with each move.
      for (double s = 1.0 / samples; s > 1e-9;) {
        double du = 0, dv = 0;
        // Tries 16 directions, 22.5 degrees apart, from the same centre and remembers the best. A
        // narrow valley of the distance may run aslant to u and v, where steps along the axes
        // alone would soon stall.
        for (int k = 0; k < 16; ++k) {
          const double angle = k * M_PI / 8;
          const double nu = u + s * (u2 - u1) * cos(angle), nv = v + s * (v2 - v1) * sin(angle);
          if (distance(nu, nv) < d) d = distance(nu, nv), du = nu - u, dv = nv - v;
        }
        if (du == 0 && dv == 0) s /= 2;
        u += du, v += dv;
      }
      best = std::min(best, d);
    }
  }
  return best;
}

// Needs at least one result, since min_element gives end() for an empty array and that must not be
// dereferenced. Among equals the first one wins.
const QvgProjPtOnCrv& Nearest(const QvTStructArray<QvgProjPtOnCrv>& found) {
  return *std::min_element(found.begin(), found.end(), [](const auto& a, const auto& b) {
    return a.distance < b.distance;
  });
}
const QvgProjPtOnSurf& Nearest(const QvTStructArray<QvgProjPtOnSurf>& found) {
  return *std::min_element(found.begin(), found.end(), [](const auto& a, const auto& b) {
    return a.distance < b.distance;
  });
}

}  // namespace

TEST(QvgProjectPointOnBCurve, FindsTheNearestPointAlsoAtEndsAndCorners) {
  Random random;
  for (int i = 0; i < 60; ++i) {
    // Runs through degrees 1 to 3 with inner multiplicities from 1 up to the degree, so that
    // smooth curves and curves with corners both occur. For i = 8 the degree is 3 and inner is 1 +
    // 2 % 3 = 3, which gives corners at all inner knots.
    const int degree = 1 + i % 3, inner = 1 + i / 3 % degree;
    const auto curve = RandomCurve(random, 1 + i % 5, degree, inner);
    QvPtr<QvgProjectPointOnBCurve> projector;
    QvgProjectPointOnBCurve* made = nullptr;
    ASSERT_EQ(kStatusOk, QvgProjectPointOnBCurve::Create(curve, made));
    projector = made;
    for (int j = 0; j < 10; ++j) {
      const QvgVector3d point = random.Vector();
      QvTStructArray<QvgProjPtOnCrv> found;
      ASSERT_EQ(kStatusOk,
                projector->ComputeMinima(point, kTol, nullptr, nullptr, nullptr, found));
      // This has to be an ASSERT, because Nearest() can't take an empty array.
      ASSERT_NE(0u, found.GetSize()) << "curve " << i << ", point " << j;
      const QvgProjPtOnCrv& nearest = Nearest(found);
      EXPECT_NEAR(LeastDistance(*curve, point, 500), nearest.distance, 2 * kTol);
      // Parameter and point of one result must belong together, and far more closely than kTol.
      EXPECT_NEAR(0, QvgFromOcc(curve->Value(nearest.parameter)).Distance(nearest.Point()), 1e-9);

      // A wider range is that of the curve.
      const QvgInterval wider(-1, 9);
      QvTStructArray<QvgProjPtOnCrv> again;
      projector->ComputeMinima(point, kTol, &wider, nullptr, nullptr, again);
      ASSERT_EQ(found.GetSize(), again.GetSize());
      // Compared without a margin: the curve ends at 5 at most, so the range from -1 to 9 must be
      // cut down to the same interval and lead to the very same result.
      EXPECT_EQ(nearest.parameter, Nearest(again).parameter);
    }
  }
}

// There the foot is the end of two pieces, and rounding must not put it beside both.
TEST(QvgProjectPointOnBCurve, FindsFeetWhereStraightPiecesMeet) {
  Random random;
  constexpr int kSpans = 20;
  for (int i = 0; i < 50; ++i) {
    const QvgVector3d start = 10.0 * random.Vector(), way = random.Vector();
    // Upright on `way`, so that adding it to a point of the line doesn't move the foot.
    const QvgVector3d across = way * random.Vector();
    const auto curve = RandomCurve(random, kSpans, /*degree=*/1, /*inner=*/1);
    // Replaces the random poles by evenly spaced ones on a line. At degree 1 the curve passes
    // through pole k + 1 at knot k, so the expected parameter is k itself.
    for (int k = 0; k <= kSpans; ++k) curve->SetPole(k + 1, ToPoint(start + k * way));
    QvPtr<QvgProjectPointOnBCurve> projector;
    ASSERT_EQ(kStatusOk, QvgProjectPointOnBCurve::Create(curve, QvOut(projector)));
    for (int k = 1; k < kSpans; ++k) {
      QvTStructArray<QvgProjPtOnCrv> found;
      projector->ComputeMinima(start + k * way + across, kTol, nullptr, nullptr, nullptr, found);
      // None would mean that the foot was lost between the two pieces, and two that both of them
      // reported it.
      ASSERT_EQ(1u, found.GetSize()) << "curve " << i << ", knot " << k;
      EXPECT_NEAR(k, found[0].parameter, 1e-6);
    }
  }
}

// However its poles change the speed.
TEST(QvgProjectPointOnBCurve, FindsAFootOnEveryStraightLine) {
  Random random;
  for (int i = 0; i < 200; ++i) {
    const int degree = 4 + i % 6;
    const auto curve = RandomCurve(random, /*spans=*/1, degree, /*inner=*/1);
    double x = 0;
    // Each pole lies no farther back than the one before, so the curve runs along the x axis
    // without turning round, though at a changing speed.
    for (int k = 1; k <= degree + 1; ++k) curve->SetPole(k, gp_Pnt(x += random(0, 1), 0, 0));
    QvPtr<QvgProjectPointOnBCurve> projector;
    ASSERT_EQ(kStatusOk, QvgProjectPointOnBCurve::Create(curve, QvOut(projector)));
    for (int j = 0; j < 10; ++j) {
      const QvgVector3d foot = QvgFromOcc(curve->Value(random(0, 1)));
      QvTStructArray<QvgProjPtOnCrv> found;
      // The shift is upright on the line, so the foot stays where it was and the distance is
      // 0.001.
      projector->ComputeMinima(foot + QvgVector3d(0, 0.001, 0), kTol, nullptr, nullptr, nullptr,
                               found);
      ASSERT_EQ(1u, found.GetSize()) << "curve " << i << ", x = " << foot.x;
      EXPECT_NEAR(0.001, found[0].distance, kTol);
    }
  }
}

TEST(QvgProjectPointOnBCurve, FindsEveryFootOnASmoothCurve) {
  Random random;
  for (int i = 0; i < 20; ++i) {
    const auto curve = RandomCurve(random, 6, 3, 1);
    QvgProjectPointOnBCurve* made = nullptr;
    ASSERT_EQ(kStatusOk, QvgProjectPointOnBCurve::Create(curve, made));
    QvPtr<QvgProjectPointOnBCurve> projector = made;
    const QvgVector3d point = random.Vector();
    unsigned changes = 0;
    double before = 0;
    // Counts feet by sign changes of the slope, minima and maxima alike. With simple inner knots a
    // cubic has a continuous tangent, so the sign can only change through zero, that is, at a
    // foot; a corner could make it jump.
    for (int k = 0; k <= 5000; ++k) {
      gp_Pnt p;
      gp_Vec tangent;
      curve->D1(6.0 * k / 5000, p, tangent);
      // Positive while the curve comes nearer to the point, negative while it goes away. At k = 0
      // nothing is counted, since before is still 0.
      const double slope = gp_Vec(p, ToPoint(point)).Dot(tangent);
      changes += slope * before < 0;
      before = slope;
    }
    QvTStructArray<QvgProjPtOnCrv> found;
    projector->ComputeLocalExtrema(point, kTol, nullptr, nullptr, nullptr, found);
    EXPECT_EQ(changes, found.GetSize());
  }
}

TEST(QvgProjectPointOnBSurface, FindsTheNearestPointAlsoOnEdgesAndCreases) {
  Random random;
  const gp_Ax3 frame;
  // In the wavy patch inner knots are simple, and it is smooth. In the next two the inner
  // multiplicity equals the degree, so the surface may bend sharply along all inner knot lines.
  // The sphere and the torus close on themselves, and the sphere also has edges that shrink to a
  // point.
  const struct {
    const char* what;
    Handle(Geom_BSplineSurface) surface;
    double around;  // how far out the points lie
  } cases[] = {
      {"a wavy patch", RandomSurface(random, 5, 3, 1), 8},
      {"creases both ways", RandomSurface(random, 3, 2, 2), 8},
      {"facets", RandomSurface(random, 4, 1, 1), 6},
      {"flat",
       GeomConvert::SurfaceToBSplineSurface(
           new Geom_RectangularTrimmedSurface(new Geom_Plane(frame), 0.0, 6.0, 0.0, 6.0)),
       8},
      {"a sphere", GeomConvert::SurfaceToBSplineSurface(new Geom_SphericalSurface(frame, 2)), 4},
      {"a torus", GeomConvert::SurfaceToBSplineSurface(new Geom_ToroidalSurface(frame, 3, 1)), 5},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvgProjectPointOnBSurface* made = nullptr;
    ASSERT_EQ(kStatusOk, QvgProjectPointOnBSurface::Create(c.surface, made));
    QvPtr<QvgProjectPointOnBSurface> projector = made;
    for (int i = 0; i < 30; ++i) {
      const QvgVector3d point = random.Vector(-1, c.around);
      QvTStructArray<QvgProjPtOnSurf> found;
      ASSERT_EQ(kStatusOk,
                projector->ComputeMinima(point, kTol, nullptr, nullptr, nullptr, found));
      ASSERT_NE(0u, found.GetSize()) << i;
      const QvgProjPtOnSurf& nearest = Nearest(found);
      EXPECT_NEAR(LeastDistance(*c.surface, point, 40), nearest.distance, 2 * kTol) << i;
      const gp_Pnt there = c.surface->Value(nearest.uv.x, nearest.uv.y);
      EXPECT_NEAR(0, QvgFromOcc(there).Distance(nearest.Point()), 1e-9);
    }

    // Segment() cuts a surface in place, so it works on a copy and leaves the projector's surface
    // as it was. The brute-force search can then treat the edges of the part as ordinary ends.
    const auto part = Handle(Geom_BSplineSurface)::DownCast(c.surface->Copy());
    double u1, u2, v1, v2;
    part->Bounds(u1, u2, v1, v2);
    // The wavy patch has u and v from 0 to 5, so its part covers u from 1 to 2.25 and v from 2.5
    // to 4.5, with edges both on and between knots.
    const QvgDomain all({u1, v1}, {u2, v2}), cut(all.PointAt(0.2, 0.5), all.PointAt(0.45, 0.9));
    part->Segment(cut.Min().x, cut.Max().x, cut.Min().y, cut.Max().y, 1e-12, 1e-12);
    for (int i = 0; i < 30; ++i) {
      const QvgVector3d point = random.Vector(-1, c.around);
      QvTStructArray<QvgProjPtOnSurf> found;
      // The same projector has just searched the whole surface, so this also covers a change of
      // domain between calls.
      projector->ComputeMinima(point, kTol, &cut, nullptr, nullptr, found);
      ASSERT_NE(0u, found.GetSize()) << i;
      EXPECT_NEAR(LeastDistance(*part, point, 40), Nearest(found).distance, 2 * kTol) << i;
    }
  }
}

// There always is a nearest one.  Where parameters run aslant, a search far from the surface may go
// to and fro between the edges of the patch that has it.
TEST(QvgProjectPointOnBSurface, FindsOneForEveryPoint) {
  Random random;
  for (int round = 0; round < 10; ++round) {
    const Handle(Geom_BSplineSurface) cloth = RandomSurface(random, 4, 3, 1);
    for (int i = 1; i <= cloth->NbUPoles(); ++i) {
      for (int j = 1; j <= cloth->NbVPoles(); ++j) {
        const gp_Pnt pole = cloth->Pole(i, j);
        // Shears the cloth: a step in u still goes along x, but a step in v now goes along (1,
        // 0.5), about 27 degrees from it instead of 90. Doubled heights make the waves steeper.
        cloth->SetPole(i, j, gp_Pnt(pole.X() + pole.Y(), 0.5 * pole.Y(), 2 * pole.Z()));
      }
    }
    QvPtr<QvgProjectPointOnBSurface> projector;
    ASSERT_EQ(kStatusOk, QvgProjectPointOnBSurface::Create(cloth, QvOut(projector)));
    for (int i = 0; i < 1000; ++i) {
      const double u = random(0, 4), v = random(0, 4);
      const QvgVector3d point = QvgFromOcc(cloth->Value(u, v)) + random.Vector();
      QvTStructArray<QvgProjPtOnSurf> found;
      ASSERT_EQ(kStatusOk,
                projector->ComputeMinima(point, kTol, nullptr, nullptr, nullptr, found));
      // Only the presence of a result matters here. EXPECT lets the loop go on, so that all
      // failing points get listed.
      EXPECT_GT(found.GetSize(), 0u) << "surface " << round << ", point " << i;
    }
  }
}

// Shapes don't change when their knots are drawn together or apart, and neither do distances.
TEST(QvgProjectPoint, MindsPiecesOfShortAndLongSpans) {
  // The null pointer `made` only tells which class to use, as Create is static, and then receives
  // the new projector. Both it and `found` are taken by value, so the caller's stay null and empty
  // for the next call. ASSERT can't be used in a lambda that returns a value; instead NAN makes
  // the EXPECT_NEAR of the caller fail when nothing is found.
  const auto distance = [](auto made, auto found, const auto& shape, const QvgVector3d& point) {
    EXPECT_EQ(kStatusOk, made->Create(shape, made));
    const QvPtr projector = made;
    EXPECT_EQ(kStatusOk, made->ComputeMinima(point, kTol, nullptr, nullptr, nullptr, found));
    return found.GetSize() == 0 ? NAN : Nearest(found).distance;
  };
  Random random;
  for (int i = 0; i < 20; ++i) {
    const auto curve = RandomCurve(random, 2, 3, 1);
    const auto surface = RandomSurface(random, 2, 3, 1);
    const QvgVector3d point = random.Vector();
    // Powers of two change only the exponent of a knot, so scaling adds no rounding of its own.
    // Knots 0, 1, 2 become 0, 2147483648, 4294967296 for the larger factor.
    for (const double factor : {0x1p-31, 0x1p31}) {  // 4.7e-10 and its reciprocal
      SCOPED_TRACE(testing::Message() << "shape " << i << ", knots times " << factor);
      const auto sameCurve = Handle(Geom_BSplineCurve)::DownCast(curve->Copy());
      const auto sameSurface = Handle(Geom_BSplineSurface)::DownCast(surface->Copy());
      // Curve and surface were made with the same spans, degree and multiplicity, so these knots
      // fit both directions of the surface too.
      TColStd_Array1OfReal knots = curve->Knots();
      for (double& knot : knots) knot *= factor;
      sameCurve->SetKnots(knots);
      sameSurface->SetUKnots(knots);
      sameSurface->SetVKnots(knots);
      QvgProjectPointOnBCurve* onCurve = nullptr;
      QvgProjectPointOnBSurface* onSurface = nullptr;
      const QvTStructArray<QvgProjPtOnCrv> ofCurve;
      const QvTStructArray<QvgProjPtOnSurf> ofSurface;
      EXPECT_NEAR(distance(onCurve, ofCurve, curve, point),
                  distance(onCurve, ofCurve, sameCurve, point), 2 * kTol);
      EXPECT_NEAR(distance(onSurface, ofSurface, surface, point),
                  distance(onSurface, ofSurface, sameSurface, point), 2 * kTol);
    }
  }
}

// Every place is equally near, so that nothing can be left out.
TEST(QvgProjectPointOnBSurface, EndsAtTheCentreOfASphere) {
  for (const int degree : {2, 11}) {
    SCOPED_TRACE(degree);
    const auto sphere =
        GeomConvert::SurfaceToBSplineSurface(new Geom_SphericalSurface(gp_Ax3(), 2));
    // Keeps the shape but adds poles: a patch of degree 11 has 12 * 12 = 144 of them, one of
    // degree 2 only 9.
    sphere->IncreaseDegree(degree, degree);
    QvgProjectPointOnBSurface* made = nullptr;
    ASSERT_EQ(kStatusOk, QvgProjectPointOnBSurface::Create(sphere, made));
    QvPtr<QvgProjectPointOnBSurface> projector = made;
    QvTStructArray<QvgProjPtOnSurf> found;
    EXPECT_EQ(kStatusOk, projector->ComputeMinima({}, kTol, nullptr, nullptr, nullptr, found));
    ASSERT_NE(0u, found.GetSize());
    // Any result will do, since the whole sphere lies at its radius of 2 from the centre.
    EXPECT_NEAR(2, found[0].distance, 1e-9);
    // The limit is 20 MiB, or 20971520 bytes. It is checked after the search, so that memory
    // gained by endless splitting would show.
    EXPECT_LT(projector->GetMemorySize(), 20u << 20);
  }
}
