/*
 * Checks curves against independent answers: OpenCASCADE, a reference evaluation from the
 * definition of splines, simpler curves of the same shape, and points worked out by hand. The
 * usual path is a net of poles, weights and knots, written out with Line or drawn with RandomNet,
 * which Make turns into a curve whose points, boxes or projections are then compared. Two tests
 * use a fixture that sets up the shared projection managers and takes them down again; the last
 * test projects without them.
 */
#include "geometry/nurbs/QvgBSplineCurve.h"

#include <gtest/gtest.h>

#include <GeomConvert.hxx>
#include <Geom_Circle.hxx>
#include <cmath>
#include <limits>

#include "geometry/core/QvgAxis2Placement.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgOcc.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/solvers/QvgProjectPointManager.h"
#include "tests/support/PointOf.h"
#include "tests/support/SplineReference.h"

using Curve = QvPtr<QvgBSplineCurve>;

// The raw pointer goes into `curve` whatever the status is, so a refusal that leaves `made` null
// also empties a curve that was there before. With `periodic` null the curve decides for itself
// whether it closes; a pointer to false is an answer of its own.
static enum_QvStatus Make(const QvgSplineNet& net, Curve& curve, const bool* periodic = nullptr) {
  QvgBSplineCurve* made = nullptr;
  const enum_QvStatus status =
      QvgBSplineCurve::Create(net.poles, &net.weights, net.u.knots, net.u.mults, net.u.degree,
                              /*dimension=*/3, periodic, made);
  curve = made;
  return status;
}

// For data that must be accepted. A function that returns a value cannot use ASSERT_EQ, so a
// failure is recorded and the test goes on with an empty curve.
static Curve Make(const QvgSplineNet& net) {
  Curve curve;
  EXPECT_EQ(kStatusOk, Make(net, curve));
  return curve;
}

// `t` of the first curve is `factor` * t + `offset` of the second.
static void ExpectSamePoints(const QvgBSplineCurve& a, const QvgBSplineCurve& b,
                             double factor = 1.0, double offset = 0.0) {
  const QvgInterval range = a.GetInterval();
  for (int i = 0; i <= 100; ++i) {
    const double t = range.ParameterAt(i / 100.0);
    const QvgVector3d expected = PointOf(b, factor * t + offset);
    ASSERT_LT(PointOf(a, t).Distance(expected), 1e-12 * (1.0 + expected.length())) << "at " << t;
  }
}

// Takes flat knots, in which a knot is written as often as it counts: {0, 0, 0, 2, 2, 2} gives the
// knots 0 and 2 with multiplicity 3 each. Without weights the curve is a plain polynomial one.
// Counts are not checked here, so that tests can also write nets that do not fit together.
static QvgSplineNet Line(std::initializer_list<QvgVector3d> poles,
                         std::initializer_list<double> flatKnots, unsigned int degree,
                         std::initializer_list<double> weights = {}) {
  QvgSplineNet net;
  for (const QvgVector3d& p : poles) net.poles.Add(p);
  for (const double w : weights) net.weights.Add(w);
  QvTArray<double> flat;
  for (const double knot : flatKnots) flat.Add(knot);
  net.u = QvgKnots::FromFlat(flat, degree);
  return net;
}

// At a knot the pieces on both sides may have different derivatives, and the curve has to answer
// with those of the span that ends there. With knots 0, 1 and 2 and the first span, t = 1 belongs
// to the piece from 0 to 1.
TEST(QvgBSplineCurve, DerivativesAreThoseOfTheSpanBefore) {
  Random random;
  for (int n = 0; n < 1000; ++n) {
    // OpenCASCADE is the independent check up to degree 12.  Beyond it loses its digits, and
    // the definition of the splines, with twice the digits, takes its place.
    const unsigned int degree = n % 20 == 0 ? random.Whole(13, 25) : random.Whole(1, 12);
    const QvgSplineNet net = RandomNet(random, RandomKnots(random, degree, random.Whole(1, 6)),
                                       nullptr, /*hasWeights=*/n % 2 == 0);
    const Curve curve = Make(net), other = Make(net);
    const Handle(Geom_BSplineCurve)& occ = other->GetOccCurve();
    const int span = random.Whole(1, occ->NbKnots() - 1);
    const double from = occ->Knot(span), to = occ->Knot(span + 1);
    for (const double t : {to, random(from, to)}) {
      QvgVector3d d[5];
      ASSERT_EQ(kStatusOk, curve->Evaluate(t, 4, 0.0, false, d));
      for (int k = 0; k <= 4; ++k) {
        QvgVector3d expected;
        double largest = 1.0;
        if (degree > 12) {
          expected = ReferencePoint(net, {t, 0}, k);
        } else if (k == 0) {
          const gp_Pnt p = occ->LocalValue(t, span, span + 1);
          expected = QvgFromOcc(p);
        } else {
          const gp_Vec v = occ->LocalDN(t, span, span + 1, k);
          expected = QvgFromOcc(v);
        }
        // High derivatives over a short span can be huge, so the tolerance is relative to the
        // larger of those at its two ends, but at least to 1. LocalDN needs an order of 1 or more,
        // hence the first derivative is used for order 0.
        for (const double x : {from, to}) {
          largest = std::max(largest, occ->LocalDN(x, span, span + 1, std::max(k, 1)).Magnitude());
        }
        ASSERT_LT(d[k].Distance(expected), 1e-9 * largest)
            << "derivative " << k << " of degree " << degree << ", curve " << n;
      }
    }
  }
}

TEST(QvgBSplineCurve, GoesOnStraightBeyondItsEnds) {
  // The slope at the end is the degree times the last step between poles, divided by the length of
  // the range: 2 * (2, 0, 1) / 2 = (2, 0, 1). One unit beyond, this gives (3, 2, 1) + (2, 0, 1) =
  // (5, 2, 2). One unit before the start it is (0, 0, 0) - (1, 2, 0).
  const Curve curve = Make(Line({{0, 0, 0}, {1, 2, 0}, {3, 2, 1}}, {0, 0, 0, 2, 2, 2}, 2));
  QvgVector3d d[5];
  ASSERT_EQ(kStatusOk, curve->Evaluate(3.0, 4, 0.0, /*onExtension=*/true, d));
  EXPECT_EQ(QvgVector3d(5, 2, 2), d[0]);
  EXPECT_EQ(QvgVector3d(2, 0, 1), d[1]);
  for (int k = 2; k <= 4; ++k) EXPECT_EQ(QvgVector3d(), d[k]) << k;
  EXPECT_EQ(QvgVector3d(-1, -2, 0), PointOf(*curve, -1.0, /*onExtension=*/true));
  EXPECT_EQ(QvgVector3d(3, 2, 1), PointOf(*curve, 3.0));
  EXPECT_EQ(kStatusSevere, curve->Evaluate(1.0, 5, 0.0, false, d));
  EXPECT_EQ(kStatusInvalidInput, curve->Evaluate(std::nan(""), 0, 0.0, false, d));
}

TEST(QvgBSplineCurve, RunsRoundWhenItClosesSmoothly) {
  QvgBSplineCurve* made = nullptr;
  ASSERT_EQ(kStatusOk, QvgBSplineCurve::CreateQuadraticCircleSegment(QvgAxis2Placement(), 2.0, 0.0,
                                                                     QvgMath::Pi2(), 3, made));
  const Curve circle = made;
  EXPECT_TRUE(circle->IsPeriodic(nullptr));
  // One turn is one unit of the parameter. A closed curve wraps parameters from outside back into
  // its range, so the extension makes no difference: 7.75 and -2.25 both give the point at 0.75.
  for (const double turns : {-20000, -3, -1, 1, 2, 7}) {
    for (const bool onExtension : {false, true}) {
      const QvgVector3d point = PointOf(*circle, turns + 0.75, onExtension);
      EXPECT_LT(point.Distance(PointOf(*circle, 0.75)), 1e-10) << turns;
    }
  }

  // Without a word from the maker the curve looks for itself; a no counts, too.
  QvgSplineNet net;
  unsigned int dimension = 0;
  bool periodic = false;
  circle->GetData(net.poles, net.weights, net.u.knots, net.u.mults, net.u.degree, dimension,
                  periodic);
  Curve copy;
  ASSERT_EQ(kStatusOk, Make(net, copy));
  EXPECT_TRUE(copy->IsPeriodic(nullptr));
  // The assignment turns the true that GetData has written into false and passes its address. This
  // answer holds for a question without a tolerance; one with 1e-6 still finds the circle closed.
  ASSERT_EQ(kStatusOk, Make(net, copy, &(periodic = false)));
  const double tol = 1e-6;
  EXPECT_FALSE(copy->IsPeriodic(nullptr));
  EXPECT_TRUE(copy->IsPeriodic(&tol));
}

TEST(QvgBSplineCurve, AnswersForRangesOverItsSeam) {
  QvPtr<QvgBSplineCurve> circle;
  ASSERT_EQ(kStatusOk, QvgBSplineCurve::CreateQuadraticCircleSegment(
                           QvgAxis2Placement(), 1, 0, QvgMath::Pi2(), 3, QvOut(circle)));
  const QvgInterval range(0.8, 1.3);
  QvgBoundingBox box;
  ASSERT_EQ(kStatusOk, circle->GetAABox(range, box));
  const double size = box.Diagonal().length();
  EXPECT_LT(size, 2.6);  // half of it; the whole one measures 2.83
  for (const double t : {0.85, 0.9, 1.0, 1.1, 1.25}) {
    QvgVector3d point;
    ASSERT_EQ(kStatusOk, circle->EvaluatePoint(t, 1e-9, /*onExtension=*/false, point));
    EXPECT_TRUE(box.IsPointIn(point, 1e-12, false)) << t;
    for (const bool closestOnly : {true, false}) {
      // Moved out to 1.5 times its radius, the point has its foot where it came from. The opposite
      // side of the circle is an extremum too, but lies outside the range, so both kinds of search
      // find one result. It is numbered as the range is: 1.1 and not 0.1.
      QvTStructArray<QvgProjPtOnCrv> found;
      ASSERT_EQ(kStatusOk, circle->ProjectPoint(range, point * 1.5, closestOnly, nullptr, 1e-9,
                                                /*onExtension=*/false, found));
      ASSERT_EQ(1u, found.GetSize()) << t;
      EXPECT_NEAR(t, found[0].parameter, 1e-8);
    }
  }

  QvPtr<QvgBSplineSurface> wall;
  ASSERT_EQ(kStatusOk,
            QvgBSplineSurface::CreateExtrudeSurface(circle, {0, 0, 1}, {0, 1}, QvOut(wall)));
  QvPtr<QvgCurve> iso;
  QvgVector3d expected, start, end;
  // At u = 1.2 the wall is the straight line over the circle's point at 0.2, and it starts at v =
  // 0, on the circle itself.
  ASSERT_EQ(kStatusOk, wall->CreateIso(1.2, 1e-9, /*isU=*/true, QvOut(iso)));
  circle->EvaluatePoint(0.2, 1e-9, /*onExtension=*/false, expected);
  ASSERT_EQ(kStatusOk, iso->GetEnds(start, end));
  EXPECT_LT(start.Distance(expected), 1e-12);
  ASSERT_EQ(kStatusOk, wall->GetAABox({{0.8, 0}, {1.2, 1}}, box));
  EXPECT_LT(box.Diagonal().length(), 2.6);
}

TEST(QvgBSplineCurve, TakesOverPeriodicCurvesOfTheExactKernel) {
  const Handle(Geom_BSplineCurve) occ =
      GeomConvert::CurveToBSplineCurve(new Geom_Circle(gp_Ax2(), 2.0));
  ASSERT_TRUE(occ->IsPeriodic());
  QvPtr<QvgBSplineCurve> circle;
  ASSERT_EQ(kStatusOk, QvgBSplineCurve::CreateFromOCC(occ, 3, QvOut(circle)));
  EXPECT_TRUE(circle->IsPeriodic(nullptr));
  // The kernel's own flag is taken off, while the curve still answers that it closes.
  EXPECT_FALSE(circle->GetOccCurve()->IsPeriodic());
  for (int i = 0; i <= 20; ++i) {
    const double t = circle->GetInterval().ParameterAt(i / 20.0);
    const gp_Pnt p = occ->Value(t);
    EXPECT_LT(PointOf(*circle, t).Distance(QvgFromOcc(p)), 1e-12) << t;
  }
}

TEST(QvgBSplineCurve, RepairsKnotsThatCountTooOften) {
  // Two pieces that are written as a chain, with all knots full.
  const QvgVector3d p[] = {{0, 0, 0}, {1, 2, 0}, {2, -1, 1}, {3, 0, 0},
                           {5, 1, 2}, {6, 0, 0}, {7, 3, 1}};
  const auto bezier = [&](int first) {
    return Make(
        Line({p[first], p[first + 1], p[first + 2], p[first + 3]}, {0, 0, 0, 0, 1, 1, 1, 1}, 3));
  };
  const Curve pieces[] = {bezier(0), bezier(3)};
  const QvgVector3d nowhere(50, 50, 50);  // a pole that no point of the curve depends on
  // A knot inside a cubic curve can count at most 3 times if the curve is to hold together.
  // Written 4 times, it needs p[3] twice; a fifth time brings in a pole whose basis function has
  // no width, and that is where `nowhere` goes. Such a pole must vanish with the surplus knot, or
  // points would be drawn towards (50, 50, 50).
  const struct {
    const char* what;
    QvgSplineNet net;
  } cases[] = {
      {"inner knot", Line({p[0], p[1], p[2], p[3], p[3], p[4], p[5], p[6]},
                          {0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 2, 2}, 3)},
      {"first knot fuller still", Line({nowhere, p[0], p[1], p[2], p[3], p[3], p[4], p[5], p[6]},
                                       {0, 0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 2, 2}, 3)},
      {"last knot fuller still", Line({p[0], p[1], p[2], p[3], p[3], p[4], p[5], p[6], nowhere},
                                      {0, 0, 0, 0, 1, 1, 1, 1, 2, 2, 2, 2, 2}, 3)},
      {"inner knot fuller still", Line({p[0], p[1], p[2], p[3], nowhere, p[3], p[4], p[5], p[6]},
                                       {0, 0, 0, 0, 1, 1, 1, 1, 1, 2, 2, 2, 2}, 3)},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const Curve curve = Make(c.net);
    ASSERT_TRUE(curve);
    for (int i = 0; i <= 40; ++i) {
      const double t = i / 20.0;
      const int piece = t <= 1.0 ? 0 : 1;
      ASSERT_LT(PointOf(*curve, t).Distance(PointOf(*pieces[piece], t - piece)), 1e-12) << t;
    }
  }
}

TEST(QvgBSplineCurve, KeepsItsShapeWhenKnotsReachBeyondItsEnds) {
  Random random;
  for (unsigned int degree = 1; degree <= 5; ++degree) {
    QvgSplineNet net;
    QvTArray<double> flat;
    // No knot repeats, so the curve does not begin at its first knot but runs from flat[degree] to
    // flat[11 - degree]. For degree 3 that is flat[3] to flat[8] with 8 poles; degree 5 leaves a
    // single span, from flat[5] to flat[6].
    for (int i = 0; i < 12; ++i) flat.Add(i + random(0.0, 0.4));
    net.u = QvgKnots::FromFlat(flat, degree);
    for (int i = 0; i < net.u.CountPoles(); ++i) net.poles.Add(random.Vector());
    const Curve curve = Make(net);
    QvTArray<unsigned int> mults;
    curve->GetMult(mults);
    EXPECT_EQ(degree + 1, mults[0]);
    EXPECT_EQ(flat[degree], curve->StartParam());
    EXPECT_EQ(flat[11 - degree], curve->EndParam());
    for (int i = 0; i <= 50; ++i) {
      const double t = curve->GetInterval().ParameterAt(i / 50.0);
      ASSERT_LT(PointOf(*curve, t).Distance(ReferencePoint(net, {t, 0})), 1e-12);
    }
  }
}

TEST(QvgBSplineCurve, RefusesWhatIsNoCurve) {
  constexpr double kInfinite = std::numeric_limits<double>::infinity();
  constexpr double kNone = std::numeric_limits<double>::quiet_NaN();
  const QvgVector3d a(0, 0, 0), b(1, 2, 0), c(3, 2, 1);
  const auto sound = Line({a, b, c}, {0, 0, 0, 1, 1, 1}, 2, {1, 1, 1});
  const auto with = [&](auto change) {
    QvgSplineNet net = sound;
    change(net);
    return net;
  };
  // Unusable numbers give kStatusInvalidInput, counts that do not fit together kStatusSevere, and
  // knots that fall or span nothing kStatusException. Two multiplicities of 0x80000003 add up to
  // 0x100000006, which is cut to 6 in 32 bits, just the sum that 3 poles of degree 2 need; it
  // takes a wider sum to notice.
  const struct {
    const char* what;
    QvgSplineNet net;
    enum_QvStatus status;
  } cases[] = {
      {"pole no number", with([&](auto& n) { n.poles[1].y = kNone; }), kStatusInvalidInput},
      {"pole infinite", with([&](auto& n) { n.poles[2].z = kInfinite; }), kStatusInvalidInput},
      {"knot no number", with([&](auto& n) { n.u.knots[1] = kNone; }), kStatusInvalidInput},
      {"knot infinite", with([&](auto& n) { n.u.knots[1] = kInfinite; }), kStatusInvalidInput},
      {"weight no number", with([&](auto& n) { n.weights[1] = kNone; }), kStatusInvalidInput},
      {"weight negative", with([&](auto& n) { n.weights[1] = -1; }), kStatusInvalidInput},
      {"weight 0", with([&](auto& n) { n.weights[1] = 0; }), kStatusInvalidInput},
      {"weights all 0", with([&](auto& n) {
         for (double& w : n.weights) w = 0;
       }),
       kStatusInvalidInput},
      {"weights 1 and 2000000", with([&](auto& n) { n.weights[1] = 2e6; }), kStatusInvalidInput},
      {"degree 0", with([&](auto& n) { n.u.degree = 0; }), kStatusInvalidInput},
      {"degree 26", with([&](auto& n) { n.u.degree = 26; }), kStatusInvalidInput},
      {"pole missing", with([&](auto& n) { n.poles.RemoveAt(0); }), kStatusSevere},
      {"weight missing", with([&](auto& n) { n.weights.RemoveAt(0); }), kStatusSevere},
      {"multiplicity missing", with([&](auto& n) { n.u.mults.RemoveAt(0); }), kStatusSevere},
      {"no knots", with([&](auto& n) { n.u = QvgKnots::FromFlat({}, 2); }), kStatusSevere},
      {"multiplicities that add up to 6 in 32 bits",
       with([&](auto& n) { n.u.mults[0] = n.u.mults[1] = 0x80000003; }), kStatusSevere},
      {"falling knots", with([&](auto& n) { n.u.knots[1] = -1; }), kStatusException},
      {"fewer poles than the degree needs", Line({a, b}, {0, 0, 0, 1e-15, 1}, 2), kStatusSevere},
      {"a single knot", Line({a, b, c}, {0, 0, 0, 0, 0, 0}, 2), kStatusException},
  };
  for (const auto& row : cases) {
    SCOPED_TRACE(row.what);
    Curve curve;
    EXPECT_EQ(row.status, Make(row.net, curve));
    EXPECT_FALSE(curve);
  }
}

TEST(QvgBSplineCurve, ScalesExtremeWeightsWithoutChangingTheShape) {
  // Both lists of weights have the ratio 1 to 4000 to 1, and a common factor cancels out of a
  // rational curve.
  const Curve plain =
      Make(Line({{0, 0, 0}, {1, 2, 0}, {3, 2, 1}}, {0, 0, 0, 1, 1, 1}, 2, {1, 4000, 1}));
  const Curve small =
      Make(Line({{0, 0, 0}, {1, 2, 0}, {3, 2, 1}}, {0, 0, 0, 1, 1, 1}, 2, {0.0005, 2, 0.0005}));
  ExpectSamePoints(*plain, *small);
  QvTArray<double> weights;
  small->GetWeight(weights);
  // The divisor is the root of the smallest weight times the largest, sqrt(0.0005 * 2) = 0.0316.
  // So 0.0005 becomes about 0.0158 and 2 would become about 63.2, whose product is 1.
  EXPECT_DOUBLE_EQ(0.0005 / std::sqrt(0.001), weights[0]);
}

TEST(QvgBSplineCurve, LiesInItsBoxes) {
  Random random;
  for (int n = 0; n < 100; ++n) {
    const Curve curve =
        Make(RandomNet(random, RandomKnots(random, random.Whole(1, 6), 5), nullptr, n % 2 == 0));
    // Such a range can reach beyond the ends, where PointOf stays at the end point, so the boxes
    // have to hold that point too.
    const double a = random(-0.2, 1.2), b = random(-0.2, 1.2);
    const QvgInterval range =
        n % 4 == 0 ? curve->GetInterval() : QvgInterval(std::min(a, b), std::max(a, b));
    QvgBoundingBox box;
    QvgOrientedBox oriented;
    ASSERT_EQ(kStatusOk, curve->GetAABox(range, box));
    ASSERT_EQ(kStatusOk, curve->GetAOBox(range, oriented));
    QvgVector3d axes[3];
    QvgInterval ranges[3];
    oriented.Axis(axes[0], axes[1], axes[2]);
    oriented.Intervals(ranges[0], ranges[1], ranges[2]);
    for (int i = 0; i <= 100; ++i) {
      const QvgVector3d p = PointOf(*curve, range.ParameterAt(i / 100.0));
      ASSERT_TRUE(box.IsPointIn(p, 1e-12, false)) << n;
      for (int k = 0; k < 3; ++k) {
        ASSERT_TRUE(QvgInterval(ranges[k]).Enlarge(1e-12).IsPointIn(p.dot(axes[k]), false)) << n;
      }
    }
  }
}

// With a session's managers, as in an import.
class QvgBSplineCurveProjection : public testing::Test {
 protected:
  // Google Test makes a new fixture for each test, so nothing kept for projecting passes from one
  // test to the next. Curves that are local to a test are gone before the destructor takes the
  // managers away.
  QvgBSplineCurveProjection() { QvgProjectPointManager_Init(); }
  ~QvgBSplineCurveProjection() override { QvgProjectPointManager_Destroy(); }
};

static QvgProjPtOnCrv Nearest(const QvgBSplineCurve& curve, const QvgVector3d& point,
                              bool onExtension = false) {
  QvTStructArray<QvgProjPtOnCrv> results;
  EXPECT_EQ(kStatusOk, curve.ProjectPoint(curve.GetInterval(), point, /*closestOnly=*/true, nullptr,
                                          1e-9, onExtension, results));
  EXPECT_GT(results.GetSize(), 0u);
  return results.GetSize() > 0 ? results[0] : QvgProjPtOnCrv();
}

TEST_F(QvgBSplineCurveProjection, FollowsEachChange) {
  Random random;
  const QvgAxis2Placement placement = random.Placement();
  // Each change comes with the place to which it takes a parameter: 0.3 becomes 0.7 when reversed,
  // 2 + 2 * 0.3 = 2.6 when stretched, and stays 0.3 when a knot is inserted.
  const struct {
    const char* what;
    enum_QvStatus (*edit)(QvgBSplineCurve&);
    double (*parameter)(double);  // after the change
  } cases[] = {
      {"nothing", [](QvgBSplineCurve&) { return kStatusOk; }, [](double t) { return t; }},
      {"reversed", [](QvgBSplineCurve& c) { return c.Reverse(); }, [](double t) { return 1 - t; }},
      {"stretched",
       [](QvgBSplineCurve& c) {
         return c.Reparametrize({2, 4});
       },
       [](double t) { return 2 + 2 * t; }},
      {"knot inserted", [](QvgBSplineCurve& c) { return c.InsertKnot(0.4, 1); },
       [](double t) { return t; }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const Curve curve = Make(RandomNet(random, RandomKnots(random, 3, 5), nullptr, true));
    for (int i = 0; i < 20; ++i) {
      const double t = random(0.05, 0.95);
      const Curve changed = new QvgBSplineCurve(*curve);
      const QvgVector3d point = PointOf(*curve, t);
      // This projection before the change is part of the test: what may be kept from it for the
      // next search must not answer for the changed curve.
      EXPECT_NEAR(t, Nearest(*changed, point).parameter, 1e-6);
      ASSERT_EQ(kStatusOk, c.edit(*changed));
      EXPECT_NEAR(c.parameter(t), Nearest(*changed, point).parameter, 1e-6);
      ASSERT_EQ(kStatusOk, changed->Transform(placement, nullptr));
      QvgVector3d moved;
      placement.TransformPoint(point, moved);
      EXPECT_NEAR(c.parameter(t), Nearest(*changed, moved).parameter, 1e-6);
    }
  }
}

TEST_F(QvgBSplineCurveProjection, FindsFeetBeyondTheEndsWhenAsked) {
  // Two legs of length 1, each covering half a unit of the parameter, with the corner at 0.5. From
  // (-1, 1, 0) the foot on the extended first leg is (-1, 0, 0), one unit of length before the
  // start, hence -0.5. From (1.5, 3, 0) it is (1, 3, 0), three after the corner, hence 0.5 + 3 / 2
  // = 2.
  const Curve bent = Make(Line({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}, {0, 0, 0.5, 1, 1}, 1));
  const struct {
    QvgVector3d point;
    bool onExtension;
    double parameter, distance;
  } cases[] = {
      {{-1, 1, 0}, false, 0.0, std::sqrt(2.0)},
      {{-1, 1, 0}, true, -0.5, 1.0},
      {{1.5, 3, 0}, true, 2.0, 0.5},
      {{2, -1, 0}, true, 0.5, std::sqrt(2.0)},  // the corner
      {{0.4, 0.1, 0}, true, 0.2, 0.1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << c.point.x << ' ' << c.point.y);
    const QvgProjPtOnCrv nearest = Nearest(*bent, c.point, c.onExtension);
    EXPECT_NEAR(c.parameter, nearest.parameter, 1e-9);
    EXPECT_NEAR(c.distance, nearest.distance, 1e-12);
    EXPECT_LT(nearest.Point().Distance(PointOf(*bent, c.parameter, true)), 1e-9);
  }
  // Only where the curve passes through the point.
  const double touching = 0.0;
  QvTStructArray<QvgProjPtOnCrv> results;
  // The foot of (-1, 1, 0) lies 1 away, far more than the 1e-6 allowed, so nothing comes back;
  // (-1, 0, 0) lies on the extension itself.
  bent->ProjectPoint({0, 1}, {-1, 1, 0}, true, &touching, 1e-6, true, results);
  EXPECT_EQ(0u, results.GetSize());
  bent->ProjectPoint({0, 1}, {-1, 0, 0}, true, &touching, 1e-6, true, results);
  EXPECT_EQ(1u, results.GetSize());
}

TEST(QvgBSplineCurve, ProjectsWithoutManagers) {
  const Curve line = Make(Line({{0, 0, 0}, {4, 0, 0}}, {0, 0, 1, 1}, 1));
  EXPECT_NEAR(0.25, Nearest(*line, {1, 3, 0}).parameter, 1e-12);
}
