// Parabolas and hyperbolas, in both ways to count their parameter.
#include <gtest/gtest.h>

#include "geometry/analytic/QvgHyperbola.h"
#include "geometry/analytic/QvgParabola.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "tests/support/PointOf.h"
#include "tests/support/Random.h"

namespace {

constexpr double kTol = 1e-9;

QvPtr<QvgCurve> Parabola(double f, EParabolaType type) {
  QvgParabola* curve = nullptr;
  EXPECT_EQ(kStatusOk, QvgParabola::Create(QvgAxis2Placement(), f, type, curve));
  return curve;
}
QvPtr<QvgCurve> Hyperbola(double a, double b, EHyperbolaType type) {
  QvgHyperbola* curve = nullptr;
  EXPECT_EQ(kStatusOk, QvgHyperbola::Create(QvgAxis2Placement(), a, b, type, curve));
  return curve;
}

// Each kind, and how far it is followed here, to some 50 times its size.
struct Conic {
  const char* what;
  QvPtr<QvgCurve> curve;
  double reach;
  std::function<double(const QvgVector3d&)> equation;  // 0 on the curve
};
std::vector<Conic> EveryConic() {
  // With f = 2 the curve is y*y = 8x. On it x is not negative, so the divisor is at least 1, and
  // it keeps the remainder relative where the squares grow large.
  const auto parabola = [](const QvgVector3d& p) {
    return (p.y * p.y - 8 * p.x) / (8 * p.x + 1);
  };
  // With a = 2 and b = 1, x*x/4 - y*y is 1. The divisor cannot vanish, as the curve keeps 2 or
  // more from the origin.
  const auto hyperbola = [](const QvgVector3d& p) {
    return (p.x * p.x / 4 - p.y * p.y - 1) / p.lengthSqr();
  };
  // By angle the size grows exponentially, so a reach of 4 is enough: 2 cosh(4) is about 54.6.
  return {{"parabola by height", Parabola(2, kParabolaByHeight), 5, parabola},
          {"parabola by length", Parabola(2, kParabolaByLength), 50, parabola},
          {"hyperbola by angle", Hyperbola(2, 1, kHyperbolaByAngle), 4, hyperbola},
          {"hyperbola by height", Hyperbola(2, 1, kHyperbolaByHeight), 50, hyperbola}};
}

QvTStructArray<QvgProjPtOnCrv> Project(const QvgCurve& curve, const QvgVector3d& point,
                                       bool closestOnly) {
  QvTStructArray<QvgProjPtOnCrv> found;
  EXPECT_EQ(kStatusOk, curve.ProjectPoint(curve.GetInterval(), point, closestOnly, nullptr, kTol,
                                          /*onExtension=*/false, found));
  return found;
}

}  // namespace

TEST(Conics, PointsLieOnTheirEquation) {
  for (const Conic& conic : EveryConic()) {
    SCOPED_TRACE(conic.what);
    for (int i = -50; i <= 50; ++i) {
      EXPECT_NEAR(0, conic.equation(PointOf(*conic.curve, i * conic.reach / 50)), 1e-14);
    }
  }
}

TEST(Conics, ThirdDerivativesAgreeWithDifferences) {
  const double h = 1e-4;
  for (const Conic& conic : EveryConic()) {
    SCOPED_TRACE(conic.what);
    for (const double t : {-3.0, 0.0, 0.7, 2.5}) {
      QvgVector3d at[4], before[4], after[4];
      ASSERT_EQ(kStatusOk, conic.curve->Evaluate(t, 3, kTol, false, at));
      ASSERT_EQ(kStatusOk, conic.curve->Evaluate(t - h, 3, kTol, false, before));
      ASSERT_EQ(kStatusOk, conic.curve->Evaluate(t + h, 3, kTol, false, after));
      // Each order is checked against the central difference of the order below it. The error of
      // that difference goes with h*h, here 1e-8, which leaves room below the limit of 1e-6.
      for (int n = 0; n < 3; ++n) {
        const QvgVector3d difference = (after[n] - before[n]) / (2 * h);
        EXPECT_LT(at[n + 1].Distance(difference), 1e-6 * (1 + at[1].length()));
      }
    }
  }
}

TEST(Conics, TheirBSplinesLieOnTheSameEquation) {
  for (const Conic& conic : EveryConic()) {
    SCOPED_TRACE(conic.what);
    // Lopsided about the vertex: by angle it runs from -1 to 2.
    const QvgInterval part(-conic.reach / 4, conic.reach / 2);
    QvPtr<QvgBSplineCurve> spline;
    QvgApproxParameters settings;
    // A start that differs from the expected answer, so the 0 below shows that MakeQvNurb wrote
    // it.
    double error = 77;
    ASSERT_EQ(kStatusOk, conic.curve->MakeQvNurb(&part, settings, error, QvOut(spline)));
    EXPECT_EQ(0, error);
    for (int i = 0; i <= 50; ++i) {
      EXPECT_NEAR(0, conic.equation(PointOf(*spline, part.ParameterAt(i / 50.0))), 1e-12);
    }
    // The spline covers the same parameter range but may run through it at its own pace. Equal
    // parameters must give equal points at the ends alone; in between only the equation is asked
    // for.
    for (const double end : {part.Min(), part.Max()}) {
      EXPECT_LT(PointOf(*conic.curve, end).Distance(PointOf(*spline, end)), 1e-12);
    }
  }

  const QvgInterval part(-1, 2);
  QvPtr<QvgBSplineCurve> spline;
  double error = 0;
  ASSERT_EQ(kStatusOk, Hyperbola(2, 1, kHyperbolaByAngle)
                           ->MakeQvNurb(&part, QvgApproxParameters(), error, QvOut(spline)));
  QvTStructArray<QvgVector3d> poles;
  QvTArray<double> weights;
  spline->GetCtrlPt(poles);
  spline->GetWeight(weights);
  ASSERT_EQ(3u, poles.GetSize());
  // The middle pole is where the end tangents meet. For (2 cosh t, sinh t) from -1 to 2 it is the
  // point at t = 0.5 divided by cosh(1.5), so x is 2 * 1.127626 / 2.352410 = 0.958699.
  EXPECT_LT(poles[1].Distance({0.958699, 0.221516, 0}), 1e-6);
  EXPECT_NEAR(std::cosh(1.5), weights[1] / weights[0], 1e-12);
}

// Over the whole range, with another parameter, and after the curve has taken up its factors.
TEST(Conics, NoPointIsNearerThanTheFirstAnswer) {
  Random random;
  for (const Conic& conic : EveryConic()) {
    for (const char* what : {"as made", "trimmed", "stretched", "scaled", "squeezed"}) {
      SCOPED_TRACE(testing::Message() << conic.what << ", " << what);
      QvgCurve* copied = nullptr;
      ASSERT_EQ(kStatusOk, conic.curve->Copy(copied));
      QvPtr<QvgCurve> curve = copied;
      QvgVector3d scale(3, 3, -3);
      if (*what == 't') curve->Trim({-0.3 * conic.reach, 0.1 * conic.reach});
      if (std::string("stretched") == what) {
        curve->SetParam(QvgParam1d({-7, 7}, conic.reach / 10, 1));
      }
      if (std::string("squeezed") == what) scale = {0.3, 2, 1};
      // The letter alone would let "stretched" in as well; a curve whose parameter factor is not 1
      // is passed over, whatever its name.
      if (*what == 's' && curve->GetParam()->GetCoeffA() == 1) {
        ASSERT_EQ(kStatusOk, curve->Transform(QvgAxis2Placement(), &scale));
        bool scaled = false;
        double factor = 0;
        const QvPtr<QvgCurve> before = curve;
        ASSERT_EQ(kStatusOk, before->CreateUnscaledCanonique(copied, scaled, factor));
        curve = copied;
      }
      // Over an unbounded range 1001 samples would lie too far apart, so they keep within five
      // reaches of 0. The projection still searches the whole interval.
      const QvgInterval all = curve->GetInterval(), near = {std::max(all.Min(), -5 * conic.reach),
                                                            std::min(all.Max(), 5 * conic.reach)};
      for (int i = 0; i < 100; ++i) {
        QvgVector3d point = random.Vector(-20, 20);
        // On the axis of symmetry feet can come in mirrored pairs that merge at the vertex. The
        // points taken from the curve, next, must give a distance of about 0.
        if (i % 10 == 0) point.y = 0;
        if (i % 10 == 1) point = PointOf(*curve, random(near.Min(), near.Max()));
        double nearest = HUGE_VAL;
        for (int j = 0; j <= 1000; ++j) {
          const QvgVector3d here = PointOf(*curve, near.ParameterAt(j / 1000.0));
          nearest = std::min(nearest, here.Distance(point));
        }
        const double allowed = 1e-9 + 1e-14 * point.length();  // points lie up to 10^9 away
        const auto found = Project(*curve, point, /*closestOnly=*/true);
        ASSERT_GT(found.GetSize(), 0u);
        // Samples can miss the true minimum but not undercut it, so the answer is bounded from
        // above only.
        EXPECT_LE(found[0].distance, nearest + allowed) << i;
        // A foot in the full list must see the point at a right angle. The closest answer is not
        // held to this, since on a trimmed curve it may be an end.
        for (const QvgProjPtOnCrv& foot : Project(*curve, point, /*closestOnly=*/false)) {
          QvgVector3d at[2];
          ASSERT_EQ(kStatusOk, curve->Evaluate(foot.parameter, 1, kTol, false, at));
          EXPECT_NEAR(0, (point - at[0]).dot(at[1]) / at[1].length(), allowed) << i;
        }
      }
    }
  }
}

TEST(Conics, WithoutSizeTheyAnswerAStatusOrTheirPoint) {
  QvgVector3d point;
  for (const EParabolaType type : {kParabolaByLength, kParabolaByHeight}) {
    const QvPtr<QvgCurve> curve = Parabola(0, type);
    const enum_QvStatus status = curve->EvaluatePoint(3, kTol, false, point);
    EXPECT_EQ(type == kParabolaByLength ? kStatusInvalidInput : kStatusOk, status);
    // The answer is dropped, but Project still expects kStatusOk, so projecting has to succeed
    // even for the type that cannot be evaluated at 3.
    Project(*curve, {1, 2, 3}, true);
  }
  for (const EHyperbolaType type : {kHyperbolaByHeight, kHyperbolaByAngle}) {
    const QvPtr<QvgCurve> curve = Hyperbola(0, 0, type);
    const enum_QvStatus status = curve->EvaluatePoint(3, kTol, false, point);
    EXPECT_EQ(type == kHyperbolaByHeight ? kStatusInvalidInput : kStatusOk, status);
    Project(*curve, {1, 2, 3}, true);
  }
}
