/*
 * Tests the approximations of curves, surfaces and circles against shapes whose exact form is
 * known, mostly waves given by formulas. The helpers at the top make such shapes and measure how
 * far two of them are apart at equal parameters, so a spline with the right shape but another
 * parameter fails too. Other cases look at hard input: kinks, jumps, tiny dents, unusable
 * tolerances, small budgets and a surface that throws. The last ones cover the node lists that
 * callers must delete, and the checks of knots, weights and multiplicities.
 */
#include "geometry/nurbs/QvgApproximate.h"

#include <gtest/gtest.h>

#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgCylindricalSurface.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/analytic/QvgPolyLine.h"
#include "geometry/analytic/QvgSurfOfRevolution.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/blends/QvgOffsetSurface.h"
#include "geometry/nurbs/CCurveNode.h"
#include "geometry/nurbs/CSurfNode.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/nurbs/QvgKnots.h"
#include "tests/support/FormulaShapes.h"
#include "tests/support/PointOf.h"
#include "tests/support/Random.h"

namespace {

constexpr double kPi = QvgMath::Pi();

// Any number of waves along a line.
FormulaCurve* Wave(double waves, double phase, double height) {
  // One derivative more brings out one more factor of k by the chain rule, hence the power below.
  // x is the parameter itself, so its first derivative is 1 and the later ones are 0.
  const double k = 2 * kPi * waves;
  return new FormulaCurve({0, 1}, [=](double s, int order) {
    return QvgVector3d(order == 0 ? s : order == 1, height * std::pow(k, order) *
                                                        SineDerivative(k * s + phase, order), 0);
  });
}

// Waves along u and v, in any numbers.
FormulaSurface* Cloth(double uWaves, double vWaves, double height) {
  const double k = 2 * kPi * uWaves, l = 2 * kPi * vWaves;
  return new FormulaSurface({{0, 0}, {1, 1}}, [=](const QvgVector2d& uv, int i, int j) {
    // The order is one higher than asked for, so the wave starts as a cosine with its crest at the
    // edge. With no waves in a direction the factor is 1 for the point and 0 for derivatives,
    // which leaves the surface constant that way: Cloth(4, 0, h) waves along u only.
    const double z = height * std::pow(k, i) * std::pow(l, j) * SineDerivative(k * uv.x, i + 1) *
                     SineDerivative(l * uv.y, j + 1);
    // x depends on u alone and y on v alone, so in mixed derivatives only z is left.
    return QvgVector3d(j > 0 ? 0 : i == 0 ? uv.x : i == 1, i > 0 ? 0 : j == 0 ? uv.y : j == 1, z);
  });
}

// A flat spline of 41 x 41 poles, of which one is raised.
QvPtr<QvgSurface> Dented(unsigned int degree, int i, int j, const QvgVector3d& origin = {}) {
  constexpr int kPoles = 41;
  QvTStructArray<QvgVector3d> poles;
  for (int u = 0; u < kPoles; ++u) {
    for (int v = 0; v < kPoles; ++v) {
      // A pole acts on no more than degree + 1 spans in each direction, so the rest of the sheet
      // stays exactly flat and gives no hint of the dent.
      poles.Add(origin + QvgVector3d(u / 40.0, v / 40.0, u == i && v == j ? 0.05 : 0));
    }
  }
  QvTArray<double> knots;
  QvTArray<unsigned int> mults;
  // Degree 3 gives 38 spans and 39 knots. Their multiplicities 4 + 37 + 4 make 45, which is 41
  // poles plus degree plus one.
  const unsigned int spans = kPoles - degree;
  for (unsigned int k = 0; k <= spans; ++k) {
    knots.Add(double(k) / spans);
    mults.Add(k == 0 || k == spans ? degree + 1 : 1);
  }
  QvPtr<QvgBSplineSurface> surface;
  EXPECT_EQ(kStatusOk, QvgBSplineSurface::Create(poles, nullptr, knots, knots, mults, mults, degree,
                                                 degree, nullptr, nullptr, QvOut(surface)));
  return surface;
}

// The places come from the interval of `a` and are used for both curves, so where one reaches
// farther, the shorter one has to be `a`.
double FarthestApart(const QvgCurve& a, const QvgCurve& b) {
  double worst = 0;
  for (int i = 0; i <= 1000; ++i) {
    const double t = a.GetInterval().ParameterAt(i / 1000.0);
    QvgVector3d p, q;
    EXPECT_EQ(kStatusOk, a.EvaluatePoint(t, 1e-9, false, p));
    EXPECT_EQ(kStatusOk, b.EvaluatePoint(t, 1e-9, false, q));
    worst = std::max(worst, p.Distance(q));
  }
  return worst;
}

// Random places do not line up with the regular ones at which an approximation may have looked.
// The result is the largest gap found, which can be less than the true one.
double FarthestApart(const QvgSurface& a, const QvgSurface& b, const QvgDomain& domain) {
  double worst = 0;
  Random random;
  for (int i = 0; i < 2000; ++i) {
    const QvgVector2d uv = domain.PointAt(random(0, 1), random(0, 1));
    QvgVector3d p, q;
    EXPECT_EQ(kStatusOk, a.EvaluatePoint(uv, p));
    EXPECT_EQ(kStatusOk, b.EvaluatePoint(uv, q));
    worst = std::max(worst, p.Distance(q));
  }
  return worst;
}

}  // namespace

TEST(QvApproximateCurve, KeepsItsToleranceOnWaves) {
  for (const double waves : {0.25, 1.0, 2.0, 8.0}) {
    // These phases begin the wave at a crest or where it crosses zero. One whole wave from phase 0
    // crosses zero at the middle, just where the cubic through its ends does, so a look at the
    // middle alone would find no gap.
    for (const double phase : {0.0, 0.5, 1.0, 1.5}) {
      for (const double tolerance : {1e-2, 1e-5}) {
        const QvPtr<QvgCurve> wave = Wave(waves, phase * kPi, 0.3);
        QvPtr<QvgBSplineCurve> spline;
        ASSERT_EQ(kStatusOk,
                  QvApproximateCurve(*wave, wave->GetInterval(), tolerance, QvOut(spline)));
        EXPECT_LE(FarthestApart(*wave, *spline), tolerance) << waves << " " << phase;
      }
    }
  }
}

TEST(QvApproximateCurve, PassesTheSeamOfACircle) {
  QvPtr<QvgCircle> circle;
  ASSERT_EQ(kStatusOk, QvgCircle::CreateRad(QvgAxis2Placement(), 10, QvOut(circle)));
  QvPtr<QvgBSplineCurve> spline;
  // The interval runs across 2 pi, about 6.283, where the circle closes, and ends beyond it.
  ASSERT_EQ(kStatusOk, QvApproximateCurve(*circle, {5, 7.85}, 1e-5, QvOut(spline)));
  // Compared with cosine and sine, not with the circle, since these go on past the seam by
  // themselves.
  for (double t = 5; t <= 7.85; t += 0.001) {
    EXPECT_LE(PointOf(*spline, t).Distance({10 * std::cos(t), 10 * std::sin(t), 0}), 1e-5) << t;
  }
}

// A straight way with a pocket that no place looked at first lies in.
TEST(QvApproximateCurve, FollowsPocketsAndCorners) {
  QvTStructArray<QvgVector3d> points;
  // Only point 15 is raised, so the line bends at 14, 15 and 16 and is straight elsewhere.
  for (int i = 0; i <= 40; ++i) points.Add({double(i), i == 15 ? 1.0 : 0.0, 0});
  QvPtr<QvgPolyLine> line;
  ASSERT_EQ(kStatusOk, QvgPolyLine::Create(points, 3, QvOut(line)));
  // The parts are the whole line, the pocket with its tip in the middle, and a piece that starts
  // inside a segment and ends on a corner. One span for each segment touched takes 121, 7 and 4
  // poles.
  for (const QvgInterval& part : {QvgInterval(0, 40), QvgInterval(14, 16), QvgInterval(14.5, 15)}) {
    QvPtr<QvgBSplineCurve> spline;
    ASSERT_EQ(kStatusOk, QvApproximateCurve(*line, part, 1e-3, QvOut(spline)));
    // The spline comes first because it covers only `part`, while the line runs from 0 to 40.
    EXPECT_LE(FarthestApart(*spline, *line), 1e-3);
    // Each side of a corner has its own tangent, and needs no steps towards it.
    EXPECT_EQ(3 * std::ceil(part.Length()) + 1, spline->NbCtrlPt());
  }
}

TEST(QvApproximateCurve, EndsWhateverIsAsked) {
  const QvPtr<QvgCurve> wave = Wave(1, 0, 0.3);
  QvPtr<QvgBSplineCurve> spline;
  // None of these can be used as a tolerance, NaN failing every comparison, so the finest
  // tolerance of point evaluation takes their place and the result must be close.
  for (const double tolerance : {0.0, -1.0, std::nan("")}) {
    EXPECT_EQ(kStatusOk, QvApproximateCurve(*wave, {0, 1}, tolerance, QvOut(spline)));
    EXPECT_LT(FarthestApart(*wave, *spline), 1e-8);
  }
  // An empty interval is refused before anything is evaluated.
  EXPECT_EQ(kStatusInvalidInput, QvApproximateCurve(*wave, {1, 1}, 0.1, QvOut(spline)));
  // A step: no cubic follows it.
  const QvPtr<QvgCurve> step = new FormulaCurve({0, 1}, [](double s, int order) {
    // The derivatives know nothing of the jump at 0.3; only the point shows it.
    return QvgVector3d(order == 0 ? s : order == 1, order == 0 && s > 0.3 ? 1 : 0, 0);
  });
  // Only an end is asked for, not closeness. Spans around the jump are halved until the middle of
  // two parameters rounds to one of them, and are then taken as they are.
  EXPECT_EQ(kStatusOk, QvApproximateCurve(*step, {0, 1}, 1e-3, QvOut(spline)));
}

TEST(QvApproxSurface, KeepsItsToleranceOnWaves) {
  // Equal waves both ways, waves along u only, and few against many, so that the directions need
  // different numbers of knots.
  for (const auto& [u, v] : {std::pair(1.0, 1.0), std::pair(4.0, 0.0), std::pair(0.5, 6.0)}) {
    const QvPtr<QvgSurface> cloth = Cloth(u, v, 0.1);
    QvPtr<QvgBSplineSurface> spline;
    double deviation = 0;
    ASSERT_EQ(kStatusOk, QvApproxSurface(*cloth, cloth->GetDomain(), 1e-3, nullptr, nullptr,
                                         nullptr, QvOut(spline), nullptr, &deviation));
    EXPECT_LE(FarthestApart(*cloth, *spline, cloth->GetDomain()), 1e-3) << u << " " << v;
    EXPECT_LE(deviation, 1e-3);
    // A quarter of the usual budget of 40,000, so that a tolerance kept by needless knots shows up
    // as well.
    EXPECT_LT(spline->NbCtrlPt(true) * spline->NbCtrlPt(false), 10000u);
  }
}

TEST(QvApproxSurface, HasKnotsAtBreaksAndAtBothEnds) {
  const QvPtr<QvgSurface> plane = Cloth(0, 0, 0);
  QvTArray<double> breaks, knots;
  // Out of order on purpose: one break lies outside the domain, one a hair before its end, and two
  // nearly coincide. What remains is 0, 0.3 and 1.
  for (const double t : {1 - 5e-9, 0.3, -1.0, 0.3 + 5e-9}) breaks.Add(t);
  QvPtr<QvgBSplineSurface> spline;
  ASSERT_EQ(kStatusOk, QvApproxSurface(*plane, plane->GetDomain(), 1e-3, &breaks, nullptr, nullptr,
                                       QvOut(spline)));
  ASSERT_EQ(kStatusOk, spline->GetKnots(/*inU=*/true, knots, nullptr));
  ASSERT_EQ(3u, knots.GetSize());
  EXPECT_EQ(0.3, knots[1]);
  EXPECT_EQ(1, knots[2]) << "not the break beside it";
}

TEST(QvApproxSurface, TellsWhatItsBudgetLeaves) {
  const QvPtr<QvgSurface> cloth = Cloth(5, 5, 0.1);
  const unsigned int budget = 200;
  QvPtr<QvgBSplineSurface> spline;
  double deviation = 0;
  // Success even though the tolerance is out of reach with 200 control points; the deviation has
  // to tell the caller.
  ASSERT_EQ(kStatusOk, QvApproxSurface(*cloth, cloth->GetDomain(), 1e-6, nullptr, nullptr, nullptr,
                                       QvOut(spline), &budget, &deviation));
  // The reported value may not play down the gap: it has to exceed half of what the random places
  // find.
  EXPECT_GT(deviation, 0.5 * FarthestApart(*cloth, *spline, cloth->GetDomain()));
  EXPECT_GT(deviation, 1e-3);
}

TEST(QvApproxSurface, EndsOnASurfaceThatJumps) {
  const QvPtr<QvgSurface> cliff = new FormulaSurface(
      {{0, 0}, {1, 1}}, [](const QvgVector2d& uv, int i, int j) {
        return QvgVector3d(j > 0 ? 0 : i == 0 ? uv.x : i == 1, i > 0 ? 0 : j == 0 ? uv.y : j == 1,
                           i + j == 0 && uv.x > 0.3 ? 1 : 0);
      });
  QvPtr<QvgBSplineSurface> spline;
  // As with the step in a curve, the test asks only that the work ends with a status of success.
  EXPECT_EQ(kStatusOk, QvApproxSurface(*cliff, cliff->GetDomain(), 1e-3, nullptr, nullptr, nullptr,
                                       QvOut(spline)));
}

TEST(QvApproximateSurface, KeepsItsToleranceOrFails) {
  const int kSurfaces = 30;
  Random random;
  for (int i = 0; i < kSurfaces; ++i) {
    SCOPED_TRACE(i);
    const double u = random(0, 3), v = random(0, 3), height = random(0, 0.3);
    QvPtr<QvgSurface> surface = Cloth(u, v, height);
    // Every third surface is a torus in a random place. Its first radius is at least 2 and its
    // second at most 1.3, so it does not meet itself.
    if (i % 3 == 0) {
      QvPtr<QvgTorus> torus;
      ASSERT_EQ(kStatusOk,
                QvgTorus::CreateRad(random.Placement(), 2 + u, 1 + height, QvOut(torus)));
      surface = torus;
    }
    QvPtr<QvgBSplineSurface> spline;
    ASSERT_EQ(kStatusOk,
              QvApproximateSurface(*surface, surface->GetDomain(), 1e-3, QvOut(spline)));
    EXPECT_LE(FarthestApart(*surface, *spline, surface->GetDomain()), 1e-3);
  }

  const QvPtr<QvgSurface> plane = Cloth(0, 0, 0);
  QvPtr<QvgBSplineSurface> spline;
  ASSERT_EQ(kStatusOk, QvApproximateSurface(*plane, plane->GetDomain(), 1e-9, QvOut(spline)));
  // Four poles each way are a single cubic patch: a flat sheet needs no inner knot, even at 1e-9.
  EXPECT_EQ(4u, spline->NbCtrlPt(true));
  EXPECT_EQ(4u, spline->NbCtrlPt(false));
  const QvPtr<QvgSurface> fine = Cloth(90, 90, 0.1);
  for (const auto& [tolerance, status] :
       {std::pair(1e-4, kStatusSevere), std::pair(0.0, kStatusInvalidInput),
        std::pair(-1.0, kStatusInvalidInput), std::pair(std::nan(""), kStatusInvalidInput)}) {
    // Too many waves for the budget is a failure here, not a larger deviation. Zero, negative and
    // NaN tolerances are invalid, whereas QvApproximateCurve replaces them.
    EXPECT_EQ(status, QvApproximateSurface(*fine, fine->GetDomain(), tolerance, QvOut(spline)));
    // The first round begins with the plane's spline still in the pointer, so this also shows that
    // nothing old remains after a failure.
    EXPECT_FALSE(spline);
  }
}

// Halves at the middle tell nothing of the parts that a cut at the crease leaves.
TEST(QvApproximateSurface, FollowsACreaseOffTheMiddle) {
  QvTStructArray<QvgVector3d> poles;
  QvTArray<double> across, along;
  QvTArray<unsigned int> acrossMults, alongMults;
  for (const double u : {0.0, 0.25, 1.0}) {
    // The ridge at a quarter of the width is 0.002 high, twice the tolerance, so it cannot be
    // passed over as flat.
    for (const double v : {0.0, 1.0}) poles.Add({10 * u, 10 * v, u == 0.25 ? 0.002 : 0});
    across.Add(u);
    acrossMults.Add(u == 0.25 ? 1 : 2);
  }
  for (const double v : {0.0, 1.0}) {
    along.Add(v);
    alongMults.Add(2);
  }
  QvPtr<QvgBSplineSurface> sheet, spline;
  ASSERT_EQ(kStatusOk, QvgBSplineSurface::Create(poles, nullptr, across, along, acrossMults,
                                                 alongMults, 1, 1, nullptr, nullptr, QvOut(sheet)));
  ASSERT_EQ(kStatusOk, QvApproximateSurface(*sheet, sheet->GetDomain(), 1e-3, QvOut(spline)));
  EXPECT_LE(FarthestApart(*sheet, *spline, sheet->GetDomain()), 1e-3);
  // Along the crease the sheet is straight, so no cuts are due in that direction.
  EXPECT_EQ(4u, spline->NbCtrlPt(/*inU=*/false));
}

// Most places at which approximations look first lie beside the dent.
TEST(QvApproximateSurface, FindsADentThatSurfacesFollow) {
  const double tolerance = 1e-3;
  QvgApproxParameters settings;
  settings.Tolerance = tolerance;
  for (const unsigned int degree : {1u, 3u}) {
    for (int i = 1; i < 40; i += 6) {
      SCOPED_TRACE(std::to_string(degree) + " " + std::to_string(i));
      // Scatters the dents off the diagonal and keeps them inside: i = 1 gives j = 11, and i = 37
      // gives 29. The remainder lies between 0 and 38, so j stays between 1 and 39 and never
      // reaches the rim.
      const int j = (i * 7 + 3) % 39 + 1;
      const QvPtr<QvgSurface> dented = Dented(degree, i, j);
      QvPtr<QvgBSplineSurface> spline;
      ASSERT_EQ(kStatusOk,
                QvApproximateSurface(*dented, dented->GetDomain(), tolerance, QvOut(spline)));
      EXPECT_LE(FarthestApart(*dented, *spline, dented->GetDomain()), tolerance);
      EXPECT_LT(spline->NbCtrlPt(true) * spline->NbCtrlPt(false), 3000u);

      QvPtr<QvgCylindricalSurface> bent;
      QvPtr<QvgSurfOfRevolution> turned;
      QvPtr<QvgOffsetSurface> beside;
      QvPtr<QvgCurve> profile;
      ASSERT_EQ(kStatusOk, QvgCylindricalSurface::Create(QvgAxis2Placement(),
                                                         Dented(degree, i, j, {1, 0, 0}), tolerance,
                                                         QvOut(bent)));
      // The profile is taken through the dent, so that the surface turned from it has a bump to
      // miss as well.
      ASSERT_EQ(kStatusOk, dented->CreateIso(j / 40.0, tolerance, /*isU=*/false, QvOut(profile)));
      ASSERT_EQ(kStatusOk, QvgSurfOfRevolution::Create(profile, {0, 0, 1}, {1, 0, 0}, tolerance,
                                                       QvOut(turned)));
      ASSERT_EQ(kStatusOk, QvgOffsetSurface::Create(0.01, dented, QvOut(beside)));
      for (const QvgSurface* surface : std::initializer_list<const QvgSurface*>{
               bent, turned, degree > 1 ? beside.Value() : nullptr}) {  // steps at each kink
        // For degree 1 the offset surface is left out of the list by a null pointer.
        if (!surface) continue;
        SCOPED_TRACE(surface->GetType());
        ASSERT_EQ(kStatusOk, surface->MakeQvNurb(nullptr, settings, QvOut(spline)));
        EXPECT_LE(FarthestApart(*surface, *spline, surface->GetDomain()), tolerance);
      }

      // Lines lead over the dent too.
      const double v = j / 40.0;
      QvPtr<QvgLine> line;
      QvPtr<QvgCurve> drawn, section;
      ASSERT_EQ(kStatusOk, QvgLine::CreateSegment({0, v, 0}, {1, v, 0}, 2, QvOut(line)));
      const QvgInterval along = line->GetInterval();
      ASSERT_EQ(kStatusOk, dented->CurveOnSurf(*line, along, tolerance, QvOut(drawn)));
      ASSERT_EQ(kStatusOk, bent->CreateIso(v, tolerance, /*isU=*/false, QvOut(section)));
      for (int k = 0; k <= 400; ++k) {
        const QvgVector2d uv(k / 400.0, v);
        // The drawn curve has the parameter of the line, so uv.x is mapped to that interval first.
        // The section below has u itself as its parameter.
        EXPECT_LE(PointOf(*dented, uv).Distance(PointOf(*drawn, along.ParameterAt(uv.x))),
                  tolerance);
        EXPECT_LE(PointOf(*bent, uv).Distance(PointOf(*section, uv.x)), tolerance);
      }
    }
  }
}

TEST(QvApproximateCurve, TellsItsNodes) {
  const QvPtr<QvgCurve> wave = Wave(2, 0.3, 0.1);
  QvPtr<QvgBSplineCurve> spline;
  CCurveNode* nodes = nullptr;
  ASSERT_EQ(kStatusOk, QvApproximateCurve(*wave, {0, 1}, 1e-3, true, QvOut(spline), nodes));
  QvTArray<double> knots;
  ASSERT_EQ(kStatusOk, spline->GetKnots(knots));
  // Exactly one node for each knot, both ends included.
  ASSERT_EQ(knots.GetSize(), nodes->GetNextSize(kCurveNodeRight));
  unsigned int i = 0;
  for (const CCurveNode* node = nodes; node; node = node->GetRight(), ++i) {
    EXPECT_EQ(knots[i], node->GetParam());
    // Equal to the last bit, since the node holds the point that was evaluated at this very
    // parameter.
    EXPECT_EQ(PointOf(*wave, knots[i]), node->GetDer(0));
    // 1 is the middle, 2 the middle of the first half, and so on.
    const unsigned int index = node->GetIndice();
    if (index == 0) continue;
    // The highest power of two in the index tells the depth of the cut, and the rest the place in
    // that row. Index 5 has 4 as its power: (5 - 4 + 0.5) / 4 = 0.375. Index 0 belongs to places
    // that did not come from halving, such as the ends.
    const double halves = std::exp2(std::ilogb(index));
    EXPECT_EQ((index - halves + 0.5) / halves, node->GetParam()) << index;
  }
  EXPECT_EQ(1, nodes->GetLast()->GetParam());
  CCurveNode::DeleteNodeList(nodes);
}

TEST(QvApproximateSurface, TellsItsNodesAlsoWithoutASurface) {
  const QvPtr<QvgSurface> cloth = Cloth(1, 0.5, 0.05);
  QvPtr<QvgBSplineSurface> spline, none;
  CSurfNode *nodes = nullptr, *alone = nullptr;
  const QvgDomain domain{{0, 0}, {1, 1}};
  ASSERT_EQ(kStatusOk, QvApproximateSurface(*cloth, domain, 1e-3, true, QvOut(spline), nodes));
  // Without a surface the nodes must be the same, so both grids are checked against the knots of
  // the first call.
  ASSERT_EQ(kStatusOk, QvApproximateSurface(*cloth, domain, 1e-3, false, QvOut(none), alone));
  EXPECT_FALSE(none);
  QvTArray<double> knots[2];
  ASSERT_EQ(kStatusOk, spline->GetKnots(true, knots[0], nullptr));
  ASSERT_EQ(kStatusOk, spline->GetKnots(false, knots[1], nullptr));
  for (CSurfNode* const start : {nodes, alone}) {
    ASSERT_EQ(knots[0].GetSize(), start->GetNextSize(kSurfNodeRight));
    ASSERT_EQ(knots[1].GetSize(), start->GetNextSize(kSurfNodeHight));
    unsigned int j = 0;
    // Steps to the right raise u and steps up raise v, so `j` counts the rows and `i` the places
    // in a row.
    for (const CSurfNode* row = start; row; row = row->GetHight(), ++j) {
      unsigned int i = 0;
      for (const CSurfNode* node = row; node; node = node->GetRight(), ++i) {
        EXPECT_EQ(QvgVector2d(knots[0][i], knots[1][j]), node->GetUV());
        EXPECT_EQ(PointOf(*cloth, node->GetUV()), node->GetDer(0));
        // The lowest row has nothing beneath it to compare with.
        if (j == 0) continue;
        EXPECT_EQ(QvgVector2d(knots[0][i], knots[1][j - 1]), node->GetLow()->GetUV());
      }
    }
    const CSurfNode* const corner = start->GetLast();
    EXPECT_EQ(QvgVector2d(1, 1), corner->GetUV());
    const CSurfNode* const middle = start->GetMidNode(*corner, kSurfNodeRight);
    ASSERT_TRUE(middle);
    // The search went to the right only, so the node found is on the lowest row although the
    // corner is at the top.
    EXPECT_EQ(QvgVector2d(0.5, 0), middle->GetUV());
    start->DeleteNodeList();
  }
}

// The sanitizer tells of nodes that are left over.
TEST(QvApproximateSurface, DropsTheNodesOfASurfaceThatThrows) {
  int calls = 0, last = 0;
  const auto sheet = [&](const QvgVector2d& uv, int i, int j) {
    // In the first run `last` is 0, which the count never equals, so nothing is thrown and the
    // calls are merely counted.
    if (++calls == last) throw 1;
    return QvgVector3d(j > 0 ? 0 : i == 0 ? uv.x : i == 1, i > 0 ? 0 : j == 0 ? uv.y : j == 1, 0);
  };
  const QvgDomain domain{{0, 0}, {1, 1}};
  const QvPtr<QvgSurface> surface = new FormulaSurface(domain, sheet);
  QvPtr<QvgBSplineSurface> none;
  CSurfNode* nodes = nullptr;
  ASSERT_EQ(kStatusOk, QvApproximateSurface(*surface, domain, 1, false, QvOut(none), nodes));
  nodes->DeleteNodeList();
  nodes = nullptr;
  // Sets the throw to the last evaluation of the first run and starts the count again. The second
  // run thus breaks off as late as it can, with nodes already made.
  last = std::exchange(calls, 0);
  // The exception must arrive as a status, and the caller's pointer must still be null.
  EXPECT_EQ(kStatusException,
            QvApproximateSurface(*surface, domain, 1, false, QvOut(none), nodes));
  EXPECT_FALSE(nodes);
}

TEST(QvApproximateCircle, FollowsTheSettings) {
  struct Case {
    const char* what;
    bool nonRational, bezier;
    unsigned int degree, maxDegree;
    enum_QvStatus status;
  };
  // Either setting is enough by itself, but piecewise Bezier only with degree 9. MaxDegree 8 fails
  // although weights are ruled out, since the arcs cannot have a lower degree than 9.
  for (const Case& c : {Case{"the default", false, false, 3, 9, kStatusSevere},
                        Case{"no weights", true, false, 3, 9, kStatusOk},
                        Case{"Bezier of degree 9", false, true, 9, 9, kStatusOk},
                        Case{"Bezier of degree 3", false, true, 3, 9, kStatusSevere},
                        Case{"too low a degree", true, false, 3, 8, kStatusInvalidInput}}) {
    SCOPED_TRACE(c.what);
    QvgApproxParameters settings;
    settings.NonRational = c.nonRational;
    settings.PiecewiseBezier = c.bezier;
    settings.Degree = c.degree;
    settings.MaxDegree = c.maxDegree;
    double deviation = 0;
    QvPtr<QvgBSplineCurve> arc;
    ASSERT_EQ(c.status, QvApproximateCircle(2, 30, 330, settings, deviation, QvOut(arc)));
    if (QvFailed(c.status)) continue;
    // A ten-millionth of the radius 2. Neither 30 nor 330 is near 180, so no snapping adds to it.
    EXPECT_NEAR(2e-7, deviation, 1e-20);
    for (double t = 30; t <= 330; t += 7.5) {
      QvgVector3d point;
      arc->EvaluatePoint(t, 1e-9, false, point);
      EXPECT_NEAR(2, point.length(), 2e-7);
    }
  }
}

TEST(QvApproximateCircle, MakesAPointOfAnArcWithoutSweep) {
  QvgApproxParameters settings;
  settings.NonRational = true;
  for (const double angle : {0.0, 30.0, 90.0, 359.0}) {
    // Any value that the call would not produce; it must still be there afterwards.
    double deviation = 7;
    QvPtr<QvgBSplineCurve> arc;
    ASSERT_EQ(kStatusOk, QvApproximateCircle(2, angle, angle, settings, deviation, QvOut(arc)));
    EXPECT_EQ(angle, arc->GetInterval().Min());
    // Doubles near 359 are about 5.7e-14 apart, so 1e-12 still leaves an interval that is not
    // empty.
    EXPECT_EQ(angle + 1e-12, arc->GetInterval().Max());
    EXPECT_EQ(7, deviation);
  }
}

TEST(QvBSplineSurfaceIsPiecewiseBezier, CountsTheInnerKnotsOfBothDirections) {
  for (const bool inU : {true, false}) {
    // Only 3 equals the degree and makes separate patches.
    for (const unsigned int inner : {3u, 2u, 1u}) {
      SCOPED_TRACE(inner);
      QvTArray<double> knots[2];
      QvTArray<unsigned int> mults[2];
      for (const double knot : {0.0, 1.0}) {
        knots[0].Add(knot);
        mults[0].Add(4);
      }
      for (const double knot : {0.0, 1.0, 2.0}) {
        knots[1].Add(knot);
        mults[1].Add(knot == 1.0 ? inner : 4);
      }
      QvTStructArray<QvgVector3d> poles;
      // The multiplicities 4 + inner + 4, less degree and one, leave 4 + inner poles one way,
      // against 4 the other.
      for (unsigned int i = 0; i < 4 * (4 + inner); ++i) poles.Add({double(i), 0, 0});
      // Puts the direction with the inner knot in u first and in v the second time, so a check
      // that looks at one direction only would fail.
      const int u = inU ? 1 : 0, v = 1 - u;
      QvPtr<QvgBSplineSurface> surface;
      ASSERT_EQ(kStatusOk, QvgBSplineSurface::Create(poles, nullptr, knots[u], knots[v], mults[u],
                                                     mults[v], 3, 3, nullptr, nullptr,
                                                     QvOut(surface)));
      EXPECT_EQ(inner == 3, QvBSplineSurfaceIsPiecewiseBezier(*surface));
    }
  }
}

TEST(QvgKnots, AreCheckedForCallers) {
  const auto list = [](auto... values) {
    QvTArray<std::common_type_t<decltype(values)...>> array;
    (array.Add(values), ...);
    return array;
  };
  EXPECT_TRUE(IsKnotValid(list(0.0, 0.0, 1.0)));
  // Knots may repeat but not fall, not even by 1e-15.
  EXPECT_FALSE(IsKnotValid(list(0.0, 1.0, 1.0 - 1e-15)));
  // Both limits are themselves allowed; the next two lines go just past each of them.
  EXPECT_TRUE(IsWeightValid(list(0.001, 100.0)));
  EXPECT_FALSE(IsWeightValid(list(1.0, 0.0009)));
  EXPECT_FALSE(IsWeightValid(list(101.0)));
  EXPECT_TRUE(IsMultValid(list(4u, 3u, 4u), 3));
  // An inner knot may count as often as the degree, here 3, and each end must count once more than
  // that. The cases below break the first end, the last end and then give no knots.
  EXPECT_FALSE(IsMultValid(list(4u, 4u, 4u), 3));
  EXPECT_FALSE(IsMultValid(list(3u, 1u, 4u), 3));
  EXPECT_FALSE(IsMultValid(list(4u, 1u, 3u), 3));
  EXPECT_FALSE(IsMultValid({}, 3));
}

TEST(QvgSurfOfRevolution, BecomesASplineWithoutWeights) {
  QvPtr<QvgCylinder> cylinder;
  QvPtr<QvgTorus> torus, ball;
  ASSERT_EQ(kStatusOk, QvgCylinder::CreateRad(QvgAxis2Placement(), 2, QvOut(cylinder)));
  ASSERT_EQ(kStatusOk, QvgTorus::CreateRad(QvgAxis2Placement(), 5, 1, QvOut(torus)));
  ASSERT_EQ(kStatusOk, QvgTorus::CreateRad(QvgAxis2Placement(), 0, 3, QvOut(ball)));
  // Each domain is only a part of its surface, so the arcs have to be trimmed and placed at the
  // right angle. With a first radius of 0 the torus is a ball.
  const struct {
    const char* what;
    const QvgSurface* surface;
    QvgDomain domain;
  } cases[] = {{"cylinder", cylinder, {{0.5, -1}, {2, 4}}},
               {"torus", torus, {{1, 2}, {4, 5}}},
               {"a torus that is a ball", ball, {{0.2, 0.1}, {1, 6}}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvgApproxParameters settings;
    settings.NonRational = true;
    settings.Tolerance = 1e-3;
    QvPtr<QvgBSplineSurface> spline;
    double deviation = 0;
    ASSERT_EQ(kStatusOk, c.surface->MakeAnalyticNurb(c.domain, settings, QvOut(spline), deviation));
    EXPECT_FALSE(spline->IsRational());
    // Equal parameters are compared, so the spline has to keep those of the surface, not the
    // degrees in which the arcs are made.
    EXPECT_LE(FarthestApart(*c.surface, *spline, c.domain), 1e-3);
  }
}
