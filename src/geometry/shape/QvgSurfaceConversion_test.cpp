/*
 * Checks that what a surface is converted to has the same points at the same parameters. Cushion
 * supplies exact splines for its analytic pieces, so any gap beyond rounding comes from the steps
 * that QvgSurface adds: cutting at seams, joining, reversing, swapping and placing. Further tests
 * cover straight lines on very large planes, and the search for a simple surface that fits a given
 * one, which must otherwise hand back a copy.
 */
#include <gtest/gtest.h>

#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgSurfOfExtrusion.h"
#include "geometry/core/QvgPeriodicParam1d.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgSurface.h"
#include "tests/support/FormulaShapes.h"
#include "tests/support/PointOf.h"
#include "tests/support/Random.h"

namespace {

// A cubic by its coefficients from the constant on: its control points over an interval are the
// products of three parameters each, of which 3 - i are the lower bound and i the upper one.
struct Cubic {
  double At(double t) const { return ((c[3] * t + c[2]) * t + c[1]) * t + c[0]; }
  // For t (1 - t) over 0 to 1 the four values are 0, 1/3, 1/3, 0. With i = 0 or 3 all three
  // parameters are equal and the result is At() of that bound, so the splines of neighbouring
  // pieces meet.
  double Pole(const QvgInterval& range, int i) const {
    const double a = i > 2 ? range.Max() : range.Min(), b = i > 1 ? range.Max() : range.Min(),
                 d = i > 0 ? range.Max() : range.Min();
    return c[0] + c[1] * (a + b + d) / 3 + c[2] * (a * b + a * d + b * d) / 3 + c[3] * a * b * d;
  }
  double c[4];
};
const Cubic kOut{{0, 1, -1, 0}};   // t (1 - t): 0 at both ends
const Cubic kWave{{0, 1, -3, 2}};  // the same times 1 - 2 t

// Closes after 1 in both directions, with a crease at each seam, and is exactly a bicubic patch.
class Cushion : public QvgSurface {
 public:
  Cushion() {
    GetParam()->SetParam(QvgPeriodicParam1d({0, 1}, 0, 1), QvgPeriodicParam1d({0, 1}, 0, 1));
  }
  // Linear in its arguments, so it makes control points from control values just as it makes
  // points from values.
  static QvgVector3d Point(double x, double y, double z, double w) { return {x, y + z, 2 * w}; }
  // Expects parameters already brought into 0 to 1, for the cubics don't repeat: kOut.At(1.5) is
  // -0.75, not 0.25. Only the point is written, no derivatives, so the tests can compare nothing
  // but points.
  enum_QvStatus AnalyticEvaluate(const QvgVector2d& auv, int, int, bool, bool, bool, double, bool,
                                 QvgVector3d* out) const override {
    out[0] = Point(kOut.At(auv.x), kWave.At(auv.x), kOut.At(auv.y), kWave.At(auv.y));
    return kStatusOk;
  }
  using QvgSurface::AnalyticEvaluate;
  // Called for one piece between seams at a time: u from 0.7 to 1.2 arrives as 0.7 to 1 and 0 to
  // 0.2. The control points run through v fastest.
  enum_QvStatus MakeAnalyticNurb(const QvgDomain& d, const QvgApproxParameters& params,
                                 QvgBSplineSurface*& out, double& deviation) const override {
    QvTStructArray<QvgVector3d> poles;
    for (int i = 0; i < 4; ++i) {
      for (int j = 0; j < 4; ++j) {
        poles.Add(Point(kOut.Pole(d.Range(0), i), kWave.Pole(d.Range(0), i),
                        kOut.Pole(d.Range(1), j), kWave.Pole(d.Range(1), j)));
      }
    }
    QvTArray<double> u, v;
    QvTArray<unsigned int> mults;
    for (int i = 0; i < 2; ++i) {
      u.Add(d.Corner(i, i).x);
      v.Add(d.Corner(i, i).y);
      mults.Add(4);
    }
    // The patch is exact, but a deviation of 0 would hide whether it is scaled back to the model.
    // Returning the scaled tolerance makes the caller's own tolerance come out again.
    deviation = params.Tolerance;
    return QvgBSplineSurface::Create(poles, nullptr, u, v, mults, mults, 3, 3, nullptr, nullptr,
                                     out);
  }
  // Holds one parameter at `value` and lets the other run over its whole period; cutting it to the
  // surface's range is left to CreateIso.
  enum_QvStatus CreateAnalyticIsoParametricCurve(bool isAnalyticU, double value, double,
                                                 QvgCurve*& out) const override {
    QvTStructArray<QvgVector3d> poles;
    QvTArray<double> knots;
    QvTArray<unsigned int> mults;
    const QvgInterval all(0, 1);
    for (int i = 0; i < 4; ++i) {
      poles.Add(
          isAnalyticU
              ? Point(kOut.At(value), kWave.At(value), kOut.Pole(all, i), kWave.Pole(all, i))
              : Point(kOut.Pole(all, i), kWave.Pole(all, i), kOut.At(value), kWave.At(value)));
    }
    for (int i = 0; i < 2; ++i) {
      knots.Add(i);
      mults.Add(4);
    }
    QvPtr<QvgBSplineCurve> curve;
    const enum_QvStatus status =
        QvgBSplineCurve::Create(poles, nullptr, knots, mults, 3, 3, nullptr, QvOut(curve));
    out = curve.Release();
    return status;
  }
};

}  // namespace

TEST(QvgSurface, ConvertsOverEverySeamWithTheSameParameters) {
  Random random;
  // The four low bits of `round` choose the swap, the two reversals and the mirroring scale, so
  // 160 rounds meet each of the 16 combinations ten times.
  for (int round = 0; round < 160; ++round) {
    const double s = random(0.1, 5), u = random(-2, 2), v = random(-2, 2);
    const QvgVector3d scale(s, s, round & 8 ? s : -s);
    Cushion surface;
    surface.SetTransform(QvgTransform(random.Placement(), &scale));
    // Both directions cross their seams or not, and some go round once; a few start just on one.
    const double uLength = round % 5 ? random(0.1, 0.9) : 1,
                 vLength = round % 7 ? random(0.1, 0.9) : 1;
    // No length exceeds the period 1, so a direction crosses at most one seam. When `round` is a
    // multiple of 15, u goes from one seam exactly to the next.
    const QvgVector2d start(round % 3 ? u : std::floor(u), v);
    ASSERT_EQ(kStatusOk, surface.Trim({start, start + QvgVector2d(uLength, vLength)}));
    if (round & 2) surface.Reverse(true);
    if (round & 4) surface.Reverse(false);
    if (round & 1) surface.SwapUV();
    const QvgDomain domain = surface.GetDomain();
    SCOPED_TRACE(::testing::Message() << round << ": " << domain.Min().x << ' ' << domain.Max().x
                                      << "  " << domain.Min().y << ' ' << domain.Max().y);

    QvgApproxParameters settings;
    settings.Tolerance = 0.25;
    QvPtr<QvgBSplineSurface> spline;
    double deviation = 0;
    ASSERT_EQ(kStatusOk, surface.MakeQvNurb(nullptr, settings, QvOut(spline), &deviation));
    EXPECT_NEAR(0.25, deviation, 1e-12) << "that of the kind, back in the model";
    const QvgVector2d fixed = domain.PointAt(random(0, 1), random(0, 1));
    QvPtr<QvgCurve> isoU, isoV;
    ASSERT_EQ(kStatusOk, surface.CreateIso(fixed.x, 1e-9, true, QvOut(isoU)));
    ASSERT_EQ(kStatusOk, surface.CreateIso(fixed.y, 1e-9, false, QvOut(isoV)));
    for (int i = 0; i <= 20; ++i) {
      QvgVector3d expected, found;
      for (int j = 0; j <= 20; ++j) {
        const QvgVector2d uv = domain.PointAt(i / 20.0, j / 20.0);
        surface.EvaluatePoint(uv, expected);
        spline->EvaluatePoint(uv, found);
        ASSERT_LT(expected.Distance(found), 1e-9) << uv.x << ' ' << uv.y;
      }
      const QvgVector2d along = domain.PointAt(i / 20.0, i / 20.0);
      surface.EvaluatePoint({fixed.x, along.y}, expected);
      isoU->EvaluatePoint(along.y, 1e-9, false, found);
      EXPECT_LT(expected.Distance(found), 1e-9);
      surface.EvaluatePoint({along.x, fixed.y}, expected);
      isoV->EvaluatePoint(along.x, 1e-9, false, found);
      EXPECT_LT(expected.Distance(found), 1e-9);
    }
  }
}

// Also beyond the reach of a line that has no ends.
TEST(QvgSurface, LinesCutOutReachAsFarAsTheSurface) {
  QvPtr<QvgLine> profile;
  QvgLine::CreateSegment({1, 0, 0}, {3, 0, 0}, 3, QvOut(profile));
  QvPtr<QvgSurfOfExtrusion> wall;
  QvPtr<QvgPlane> plane;
  ASSERT_EQ(kStatusOk, QvgSurfOfExtrusion::Create(profile, {0, 0, 2}, QvOut(wall)));
  ASSERT_EQ(kStatusOk, QvgPlane::Create(QvgAxis2Placement(), QvOut(plane)));
  // Analytic u is 20000 t, from -20000 to 20000, and analytic v is 5 - t, from 20005 down to
  // -19995: far out, and one of them reversed.
  plane->GetParam()->SetParam(QvgParam1d({-1, 1}, 20000, 0), QvgParam1d({-20000, 20000}, -1, 5));
  for (const QvPtr<QvgSurface>& surface : {QvPtr<QvgSurface>(wall), QvPtr<QvgSurface>(plane)}) {
    for (const bool isU : {true, false}) {
      QvPtr<QvgCurve> line;
      ASSERT_EQ(kStatusOk, surface->CreateIso(0.5, 1e-9, isU, QvOut(line)));
      const QvgInterval along = surface->GetDomain().Range(isU ? 1 : 0);
      // Two points settle a straight line that runs evenly, so its ends are enough.
      for (const double t : {along.Min(), along.Max()}) {
        EXPECT_LT(PointOf(*surface, isU ? QvgVector2d(0.5, t) : QvgVector2d(t, 0.5))
                      .Distance(PointOf(*line, t)),
                  1e-9);
      }
    }
  }
}

TEST(QvgSurface, SplinesBecomeTheSimpleSurfaceThatTheyAre) {
  QvPtr<QvgCylinder> cylinder;
  ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad(Random().Placement(), 2, QvOut(cylinder)));
  QvPtr<QvgBSplineSurface> piece;
  const QvgDomain domain({1, -1}, {4.5, 3});
  ASSERT_EQ(kStatusOk, cylinder->MakeQvNurb(&domain, QvgApproxParameters(), QvOut(piece)));
  QvPtr<QvgSurface> simple;
  ASSERT_EQ(kStatusOk, piece->CreateAnalyticFromPointRegression(1e-6, QvOut(simple)));
  const QvgCylinder* found = QvCast<QvgCylinder>(simple.Value());
  ASSERT_TRUE(found);
  EXPECT_NEAR(2, found->Radius(), 1e-6);

  // Flat but for a dent in the middle of a cell, where no point is fitted.
  const QvPtr<QvgSurface> dented = new FormulaSurface({{0, 0}, {1, 1}}, [](const QvgVector2d& uv,
                                                                           int, int) {
    // The dent has a radius of about 0.032 around (1.5 / 6, 1.5 / 6), the middle of one of the 6
    // by 6 cells. The nearest corners are 0.118 away, so they fit a plane perfectly, and only the
    // check of the middles finds the 0.1.
    const double squared = uv.SquareDistance({0.25, 0.25});
    return QvgVector3d(uv.x, uv.y, squared < 0.001 ? 0.1 : 0.0);
  });
  const QvPtr<QvgSurface> wave = FormulaSurface::Wave();
  // None of these may be replaced: the first two fit no simple surface within 1e-3, and the
  // cylinder is one already. Each must come back as a separate object of its own type.
  for (const QvPtr<QvgSurface>& surface : {wave, dented, QvPtr<QvgSurface>(cylinder)}) {
    ASSERT_EQ(kStatusOk, surface->CreateAnalyticFromPointRegression(1e-3, QvOut(simple)));
    ASSERT_TRUE(simple);
    EXPECT_EQ(surface->GetType(), simple->GetType());
    EXPECT_NE(surface.Value(), simple.Value());
  }
}
