/*
 * Builds B-spline surfaces from random or hand-made nets and compares points, derivatives,
 * normals, boxes and projections with values worked out another way: by ReferencePoint on the same
 * net, by a formula, or by a second call on the surface. The two Make overloads turn a net into a
 * surface, one handing back the status, the other expecting success. RandomSurface fixes the
 * domain at [1, 3] in u and [-2, 0] in v, and several tests have those bounds written into their
 * parameters. The two budget tests set the shared counter theEvaluations.left and see how far it
 * falls.
 */
#include "geometry/nurbs/QvgBSplineSurface.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "foundation/QvBudget.h"
#include "foundation/QvScopedValue.h"
#include "geometry/core/QvgAxis2Placement.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/solvers/QvgProjectPointManager.h"
#include "tests/support/EvenSpline.h"
#include "tests/support/PointOf.h"
#include "tests/support/SplineReference.h"

using Surface = QvPtr<QvgBSplineSurface>;

// Hands over whatever Create left in `made`. That starts as null, so after a refusal that leaves
// it alone `surface` is empty, even if it held something before; the test of refused nets checks
// this.
static enum_QvStatus Make(const QvgSplineNet& net, Surface& surface,
                          const bool* uPeriodic = nullptr) {
  QvgBSplineSurface* made = nullptr;
  const enum_QvStatus status =
      QvgBSplineSurface::Create(net.poles, &net.weights, net.u.knots, net.v.knots, net.u.mults,
                                net.v.mults, net.u.degree, net.v.degree, uPeriodic, nullptr, made);
  surface = made;
  return status;
}

// For nets that must work. EXPECT does not stop the test, so after a failure the caller goes on
// with an empty pointer.
static Surface Make(const QvgSplineNet& net) {
  Surface surface;
  EXPECT_EQ(kStatusOk, Make(net, surface));
  return surface;
}

// The bounds 1, 3, -2 and 0 are part of the contract: tests below place points just inside them,
// exactly on them and beyond them. Degrees are drawn per direction, from 1 to maxDegree.
static QvgSplineNet RandomSurface(Random& random, int maxDegree, bool hasWeights) {
  const QvgKnots u = RandomKnots(random, random.Whole(1, maxDegree), random.Whole(1, 4), 1.0, 3.0);
  const QvgKnots v = RandomKnots(random, random.Whole(1, maxDegree), random.Whole(1, 4), -2.0, 0.0);
  return RandomNet(random, u, &v, hasWeights);
}

// Asks for just the total order i + j and picks one entry. The array has room for order 4, so i +
// j must not go beyond that.
static QvgVector3d Derivative(const QvgBSplineSurface& surface, const QvgVector2d& uv, int i,
                              int j) {
  QvgVector3d d[QvgDerivatives::Count(4, 4)];
  EXPECT_EQ(kStatusOk, surface.Evaluate(uv, i + j, 0.0, false, d, false, false));
  return d[QvgDerivatives::Index(i, j, i + j)];
}

TEST(QvgBSplineSurface, HasEachDerivativeAtItsPlace) {
  Random random;
  for (int n = 0; n < 200; ++n) {
    const QvgSplineNet net = RandomSurface(random, 5, /*hasWeights=*/n % 2 == 0);
    const Surface surface = Make(net);
    // Stays 0.001 away from the bounds, where the side from which a derivative is taken would
    // matter.
    const QvgVector2d uv(random(1.001, 2.999), random(-1.999, -0.001));
    EXPECT_LT(PointOf(*surface, uv).Distance(ReferencePoint(net, uv)), 1e-12);
    for (int order = 1; order <= 4; ++order) {
      // Index needs the order asked for as well as i and j, so one high order would not prove the
      // places for the lower ones. Hence a fresh array and a new call for orders 1 to 4.
      QvgVector3d d[QvgDerivatives::Count(4, 4)];
      ASSERT_EQ(kStatusOk, surface->Evaluate(uv, order, 0.0, false, d));
      for (int i = 0; i <= order; ++i) {
        for (int j = 0; i + j <= order; ++j) {
          const QvgVector3d expected = ReferencePoint(net, uv, i, j, /*below=*/false);
          // Relative for large derivatives, and absolute near 0, where a purely relative bound
          // could not be met.
          ASSERT_LT(d[QvgDerivatives::Index(i, j, order)].Distance(expected),
                    1e-8 * (1.0 + expected.length()))
              << "surface " << n << ", order " << order << ", " << i << " in u, " << j << " in v";
        }
      }
    }
  }
}

// A point of degree 25 takes five times as long as one of degree 11.
TEST(QvgBSplineSurface, PaysForHighDegreesAsCurvesDo) {
  Random random;
  const struct {
    unsigned int degree, cost;
  } cases[] = {{1, 1}, {11, 1}, {12, 2}, {25, 5}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.degree);
    const QvgKnots knots = RandomKnots(random, c.degree, 1, 0.0, 1.0);
    const Surface surface = Make(RandomNet(random, knots, &knots, /*hasWeights=*/false));
    const auto curve = EvenSpline(std::vector<QvgVector3d>(c.degree + 1, {1, 2, 3}), c.degree);
    // The counter starts at 100 for each degree. At degree 25 the surface point must bring it to
    // 95, and the curve point then to 90. The points themselves are of no interest, so their
    // results are dropped.
    const QvScopedValue evaluations(theEvaluations.left, 100);
    PointOf(*surface, {0.5, 0.5});
    EXPECT_EQ(100 - c.cost, theEvaluations.left);
    PointOf(*curve, 0.5);
    EXPECT_EQ(100 - 2 * c.cost, theEvaluations.left);
  }
}

// Thousands of faces may share a surface of a million poles, and each asks for a box.
TEST(QvgBSplineSurface, PaysForALookAtEachPole) {
  Random random;
  const QvgKnots knots = RandomKnots(random, 1, 50, 0.0, 1.0);
  const Surface surface = Make(RandomNet(random, knots, &knots, /*hasWeights=*/false));
  // With 10000 evaluations at least one box must succeed and the twentieth must not, so a box has
  // to cost more than 500 on average. The limit of 100 in the loop ends it even if boxes were
  // free.
  const QvScopedValue evaluations(theEvaluations.left, 10000);
  QvgBoundingBox box;
  int boxes = 0;
  while (boxes < 100 && !QvFailed(surface->GetAABox(surface->GetDomain(), box))) ++boxes;
  EXPECT_GT(boxes, 0);
  EXPECT_LT(boxes, 20);
}

TEST(QvgBSplineSurface, GoesOnStraightBeyondItsDomain) {
  Random random;
  for (int n = 0; n < 50; ++n) {
    const Surface surface = Make(RandomSurface(random, 4, n % 2 == 0));
    const QvgDomain domain = surface->GetDomain();
    // The point may lie up to 2 beyond either bound in both directions. `way` is what ClosestPoint
    // cut off: for uv = (4, -1) the edge is (3, -1) and the way (1, 0), which is skipped below
    // because v stays inside.
    const QvgVector2d uv(random(-1, 5), random(-4, 2)), edge = domain.ClosestPoint(uv),
                                                        way = uv - edge;
    // The expected continuation is linear in u and in v separately, which leaves the mixed term
    // w.x * w.y. Without it the corner regions, the ones tested here, would be wrong.
    const auto straight = [&](const QvgVector2d& w) {
      return PointOf(*surface, edge) + w.x * Derivative(*surface, edge, 1, 0) +
             w.y * Derivative(*surface, edge, 0, 1) + w.x * w.y * Derivative(*surface, edge, 1, 1);
    };
    // In a direction in which the point does not leave the domain the surface stays curved.
    if (way.x == 0.0 || way.y == 0.0) continue;
    QvgVector3d point, d[QvgDerivatives::Count(3, 3)];
    ASSERT_EQ(kStatusOk, surface->Evaluate(uv, 0, 0.0, /*onExtension=*/true, &point));
    EXPECT_LT(point.Distance(straight(way)), 1e-9 * (1 + point.length()));
    ASSERT_EQ(kStatusOk, surface->Evaluate(uv, 3, 0.0, /*onExtension=*/true, d));
    const QvgVector3d mixed = Derivative(*surface, edge, 1, 1);
    const double tol = 1e-9 * (1 + point.length() + mixed.length());
    // The formula is linear in w.x, so a step of exactly 1 gives the derivative without any error
    // of differencing: S(w.x + 1) - S(w.x) = Su + w.y Suv. The same holds for v.
    EXPECT_LT(d[QvgDerivatives::Index(1, 0, 3)].Distance(straight({way.x + 1, way.y}) - point),
              tol);
    EXPECT_LT(d[QvgDerivatives::Index(0, 1, 3)].Distance(straight({way.x, way.y + 1}) - point),
              tol);
    EXPECT_LT(d[QvgDerivatives::Index(1, 1, 3)].Distance(mixed), tol);
    // Two derivatives in u of something linear in u leave exactly 0, so no tolerance is needed.
    EXPECT_EQ(QvgVector3d(), d[QvgDerivatives::Index(2, 1, 3)]);
    EXPECT_LT(PointOf(*surface, uv).Distance(PointOf(*surface, edge)), 1e-15)
        << "without extension";
    // Order 4 is refused on the extension, though inside the domain it is granted.
    EXPECT_EQ(kStatusSevere, surface->Evaluate(uv, 4, 0.0, true, d));
  }
}

TEST(QvgBSplineSurface, TakesDerivativesOnABoundFromTheSideAskedFor) {
  Random random;
  // Drawn again until u has degree 2. With degree 1 the second derivative would be 0 inside too,
  // and could not be told from the straight side.
  QvgSplineNet net = RandomSurface(random, 2, false);
  while (net.u.degree < 2) net = RandomSurface(random, 2, false);
  const Surface surface = Make(net);
  // At u = 1 the side below lies outside the domain, and at u = 3 the side above does; there the
  // surface counts as straight. At 2.2 both sides lie inside.
  const struct {
    double u;
    bool fromBelow, isStraight;
  } cases[] = {{1.0, true, true},
               {1.0, false, false},
               {3.0, true, false},
               {3.0, false, true},
               {2.2, true, false}};
  for (const auto& c : cases) {
    QvgVector3d d[QvgDerivatives::Count(4, 4)], own[QvgDerivatives::Count(4, 4)];
    ASSERT_EQ(kStatusOk, surface->Evaluate({c.u, -1.3}, 2, 0.0, false, d, c.fromBelow, true));
    // `own` always looks from the inner side: from below at u = 3, otherwise from above. The point
    // must agree exactly with that of the other side, while the second derivative may differ.
    ASSERT_EQ(kStatusOk, surface->Evaluate({c.u, -1.3}, 2, 0.0, false, own, c.u == 3.0, true));
    const int uu = QvgDerivatives::Index(2, 0, 2);
    EXPECT_EQ(own[0], d[0]);
    EXPECT_EQ(c.isStraight ? QvgVector3d() : own[uu], d[uu]) << c.u << c.fromBelow;
    // Order 4 serves as a probe: it fails just where the straight side was chosen, as it does on
    // the extension.
    EXPECT_EQ(c.isStraight,
              QvFailed(surface->Evaluate({c.u, -1.3}, 4, 0.0, false, d, c.fromBelow, true)));
  }
  QvgVector3d d[QvgDerivatives::Count(5, 5)];
  // Too high an order and a parameter that is no number are told apart by their status.
  EXPECT_EQ(kStatusSevere, surface->Evaluate({2, -1}, 5, 0.0, false, d));
  EXPECT_EQ(kStatusInvalidInput, surface->Evaluate({2, std::nan("")}, 0, 0.0, false, d));
}

// A half circle from the lowest to the highest point, turned about the vertical axis through the
// centre. So u is the angle in degrees, 0 to 360, and v runs from 0 at the bottom to 1 at the top.
// At both ends of v a whole line in u shrinks to a point.
static Surface Sphere(double radius, const QvgVector3d& centre) {
  const QvgAxis2Placement upright(centre, {0, -1, 0}, {1, 0, 0});  // Y points up
  QvgBSplineCurve* made = nullptr;
  QvgBSplineCurve::CreateQuadraticCircleSegment(upright, radius, -QvgMath::Pi_2(), QvgMath::Pi_2(),
                                                3, made);
  const QvPtr<QvgBSplineCurve> meridian = made;
  QvgBSplineSurface* sphere = nullptr;
  EXPECT_EQ(kStatusOk,
            QvgBSplineSurface::CreateSurfOfRevolution(meridian, centre, {0, 0, 1}, 360.0, sphere));
  return sphere;
}

TEST(QvgBSplineSurface, HasNormalsAtPolesToo) {
  for (const double radius : {0.01, 1.0, 5000.0}) {
    const QvgVector3d centre(1, -2, 3);
    const Surface sphere = Sphere(radius, centre);
    ASSERT_TRUE(sphere);
    EXPECT_TRUE(sphere->IsPeriodic(true));
    EXPECT_FALSE(sphere->IsPeriodic(false));
    // The order matters: SwapUV changes the sphere itself, so the plain pass has to come first.
    for (const bool isSwapped : {false, true}) {
      if (isSwapped) sphere->SwapUV();
      for (int i = 0; i <= 12; ++i) {
        // Eighths are exact in binary, so j = 0 and j = 8 hit the poles exactly. There the
        // derivative in u vanishes and the cross product of the first derivatives gives no normal.
        for (int j = 0; j <= 8; ++j) {
          const QvgVector2d uv =
              isSwapped ? QvgVector2d(j / 8.0, 30.0 * i) : QvgVector2d(30.0 * i, j / 8.0);
          QvgVector3d normal;
          ASSERT_EQ(kStatusOk, sphere->EvaluateNormal(uv, 1e-9, false, normal)) << i << ' ' << j;
          // Exchanging u and v exchanges the factors of the cross product, so the normal then
          // points inwards.
          const QvgVector3d outward =
              (PointOf(*sphere, uv) - centre) / radius * (isSwapped ? -1.0 : 1.0);
          EXPECT_LT(normal.Distance(outward), 1e-9) << i << ' ' << j;
          // Starts as the opposite of the right answer at a pole. Unswapped, it must turn from
          // false to true there, as the line in u collapses; swapped, from true to false.
          // Elsewhere it must keep its value.
          bool inU = isSwapped;
          EXPECT_EQ(j % 8 == 0, sphere->IsSingularity(uv, inU, 1e-6 * radius));
          EXPECT_EQ(isSwapped != (j % 8 == 0), inU);
        }
      }
    }
  }
}

TEST(QvgBSplineSurface, LiesInItsBoxes) {
  Random random;
  for (int n = 0; n < 60; ++n) {
    const Surface surface = Make(RandomSurface(random, 5, n % 2 == 0));
    const QvgDomain whole = surface->GetDomain();
    QvgDomain part = whole;
    // Every third run takes the whole domain, the others a part spanned by two random points.
    if (n % 3 != 0) {
      part.Set(whole.PointAt(random(0, 1), random(0, 1)), false);
      part.Set(whole.PointAt(random(0, 1), random(0, 1)), true);
    }
    QvgBoundingBox box;
    QvgOrientedBox oriented;
    ASSERT_EQ(kStatusOk, surface->GetAABox(part, box));
    ASSERT_EQ(kStatusOk, surface->GetAOBox(part, oriented));
    QvgVector3d axes[3];
    QvgInterval ranges[3];
    oriented.Axis(axes[0], axes[1], axes[2]);
    oriented.Intervals(ranges[0], ranges[1], ranges[2]);
    for (int i = 0; i < 170; ++i) {
      const QvgVector3d p = PointOf(*surface, part.PointAt(random(0, 1), random(0, 1)));
      ASSERT_TRUE(box.IsPointIn(p, 1e-12, false)) << n;
      for (int k = 0; k < 3; ++k) {
        // The ranges are measured along the axes from the origin, not from the box's centre, so
        // the plain dot product is the coordinate to compare.
        ASSERT_TRUE(QvgInterval(ranges[k]).Enlarge(1e-12).IsPointIn(p.dot(axes[k]), false)) << n;
      }
    }
  }
}

TEST(QvgBSplineSurface, HasBoxesForAnyDomain) {
  Random random;
  const Surface surface = Make(RandomSurface(random, 3, false));
  const QvgVector2d corner(3.0, 0.0);
  QvgBoundingBox box, whole;
  // Lies wholly outside the domain; the box then has to hold the nearest corner, (3, 0).
  ASSERT_EQ(kStatusOk, surface->GetAABox({{7, 7}, {8, 8}}, box));
  EXPECT_TRUE(box.IsPointIn(PointOf(*surface, corner), 1e-12, false)) << "the nearest corner";
  ASSERT_EQ(kStatusOk, surface->GetAABox({{-9, -9}, {9, 9}}, box));
  ASSERT_EQ(kStatusOk, surface->GetAABox(surface->GetDomain(), whole));
  // Compared without tolerance: a domain that is too large must be cut down to the surface's own,
  // giving the very same box.
  EXPECT_EQ(whole.Min(), box.Min());
  EXPECT_EQ(whole.Max(), box.Max());
}

TEST(QvgBSplineSurface, RepairsKnotsThatCountTooOften) {
  // Two Bezier patches in u, and one in v; then the same with the directions exchanged.
  Random random;
  QvgSplineNet patches[2], chain;
  for (QvgSplineNet& patch : patches) {
    const QvgKnots u = RandomKnots(random, 3, 1), v = RandomKnots(random, 2, 1);
    patch = RandomNet(random, u, &v, false);
  }
  // A patch has 4 rows of 3 poles, v running fastest, so poles 9 to 11 are its last row in u.
  for (int c = 0; c < 3; ++c) patches[1].poles[c] = patches[0].poles[9 + c];  // their common edge
  chain = patches[0];
  chain.poles.Append(patches[1].poles);
  chain.u.knots.Add(2.0);
  // The chain now has 8 rows, the common one twice, and knot 1 counts 4 times: 12 knots - 3 - 1 =
  // 8. That is once more than degree 3 allows an inner knot in a connected spline.
  chain.u.mults.Add(4);
  for (const bool isSwapped : {false, true}) {
    if (isSwapped) chain.SwapUV();
    const Surface surface = Make(chain);
    for (int i = 0; i < 100; ++i) {
      const QvgVector2d uv(random(0, 2), random(0, 1));
      const int patch = uv.x < 1.0 ? 0 : 1;
      ASSERT_LT(PointOf(*surface, isSwapped ? QvgVector2d(uv.y, uv.x) : uv)
                    .Distance(ReferencePoint(patches[patch], {uv.x - patch, uv.y})),
                1e-12);
    }
  }
}

TEST(QvgBSplineSurface, KeepsItsShapeWhenKnotsReachBeyondItsDomain) {
  Random random;
  for (unsigned int degree = 1; degree <= 4; ++degree) {
    QvgSplineNet net;
    QvTArray<double> flat;
    // Neighbours stay at least 0.6 apart, so the knots rise strictly and none is repeated at the
    // ends. For degree p there are 10 - p poles, and the domain starts at flat[p]; knots before
    // that lie outside.
    for (int i = 0; i < 11; ++i) flat.Add(i + random(0.0, 0.4));
    net.u = QvgKnots::FromFlat(flat, degree);
    net.v = RandomKnots(random, 3, 2);
    for (int i = 0; i < net.u.CountPoles() * net.v.CountPoles(); ++i)
      net.poles.Add(random.Vector());
    const Surface surface = Make(net);
    EXPECT_EQ(flat[degree], surface->GetDomain().Min().x);
    // With ends counting degree + 1 times and K different knots, the inner ones single, there are
    // K + 2p knots in the flat list and so K + p - 1 poles.
    EXPECT_EQ(surface->NbCtrlPt(true), surface->NbKnots(true) + degree - 1) << "full at both ends";
    for (int i = 0; i < 50; ++i) {
      const QvgVector2d uv = surface->GetDomain().PointAt(random(0, 1), random(0, 1));
      ASSERT_LT(PointOf(*surface, uv).Distance(ReferencePoint(net, uv)), 1e-12);
    }
  }
}

TEST(QvgBSplineSurface, RemembersWhetherItRunsRound) {
  Random random;
  const bool yes = true, no = false;
  Surface surface;
  ASSERT_EQ(kStatusOk, Make(RandomSurface(random, 3, false), surface, &yes));
  EXPECT_TRUE(surface->IsPeriodic(true)) << "a wish counts";
  EXPECT_FALSE(surface->IsPeriodic(false));

  const Surface sphere = Sphere(1.0, {0, 0, 0});
  QvgSplineNet net;
  sphere->GetNet(net);
  ASSERT_EQ(kStatusOk, Make(net, surface, &no));
  EXPECT_TRUE(surface->IsPeriodic(true)) << "a no does not";
  // A quarter turn back and three quarters forward are the same place, 360 apart.
  EXPECT_LT(PointOf(*surface, {-90, 0.5}).Distance(PointOf(*surface, {270, 0.5})), 1e-12);
  ASSERT_EQ(kStatusOk, surface->Trim({{0, 0}, {90, 1}}));
  EXPECT_FALSE(surface->IsPeriodic(true));
}

TEST(QvgBSplineSurface, RefusesWhatIsNoSurface) {
  constexpr double kInfinite = std::numeric_limits<double>::infinity();
  Random random;
  // Has weights, so that the cases below can spoil them. Even the smallest net has 2 by 2 poles,
  // so poles[3] exists.
  QvgSplineNet sound = RandomSurface(random, 3, true);
  const struct {
    const char* what;
    void (*change)(QvgSplineNet&);
    enum_QvStatus status;
  } cases[] = {
      {"pole infinite", [](QvgSplineNet& n) { n.poles[3].x = kInfinite; }, kStatusInvalidInput},
      {"knot no number", [](QvgSplineNet& n) { n.v.knots[0] = std::nan(""); }, kStatusInvalidInput},
      {"weights all 0",
       [](QvgSplineNet& n) {
         for (double& w : n.weights) w = 0;
       },
       kStatusInvalidInput},
      {"degree 0", [](QvgSplineNet& n) { n.v.degree = 0; }, kStatusInvalidInput},
      {"degree 26", [](QvgSplineNet& n) { n.u.degree = 26; }, kStatusInvalidInput},
      {"pole missing", [](QvgSplineNet& n) { n.poles.RemoveAt(0); }, kStatusSevere},
      {"weight missing", [](QvgSplineNet& n) { n.weights.RemoveAt(0); }, kStatusSevere},
      {"counts whose product is right in 64 bits",
       [](QvgSplineNet& n) {
         // (2^32 + 1) (2^32 - 1) = -1
         n.u.mults[0] = 0xFFFFFFFF;
         n.v.mults[0] = 0xFFFFFFFF;
       },
       kStatusSevere},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // A fresh copy, so that one case's damage does not reach the next.
    QvgSplineNet net = sound;
    c.change(net);
    Surface surface;
    EXPECT_EQ(c.status, Make(net, surface));
    EXPECT_FALSE(surface);
  }
}

TEST(QvgBSplineSurface, ProjectionsFollowEachChange) {
  QvgProjectPointManager_Init();  // as in an import
  Random random;
  const QvgAxis2Placement placement = random.Placement();
  using S = QvgBSplineSurface;
  // `after` tells where a parameter point goes under `edit`. Stretching [0, 1] to [0, 3] in u and
  // [5, 6] in v takes (0.5, 0.5) to (1.5, 5.5). Cutting leaves parameters as they are, and points
  // between 0.2 and 0.8 survive it.
  const struct {
    const char* what;
    enum_QvStatus (*edit)(S&);
    QvgVector2d (*after)(const QvgVector2d&);
  } cases[] = {
      {"nothing", [](S&) { return kStatusOk; }, [](const QvgVector2d& p) { return p; }},
      {"exchanged", [](S& s) { return s.SwapUV(); },
       [](const QvgVector2d& p) { return QvgVector2d(p.y, p.x); }},
      {"reversed", [](S& s) { return s.Reverse(true); },
       [](const QvgVector2d& p) { return QvgVector2d(1 - p.x, p.y); }},
      {"stretched",
       [](S& s) {
         return s.Reparameterize({{0, 5}, {3, 6}});
       },
       [](const QvgVector2d& p) { return QvgVector2d(3 * p.x, 5 + p.y); }},
      {"cut",
       [](S& s) {
         return s.Trim({{0.1, 0}, {1, 0.9}});
       },
       [](const QvgVector2d& p) { return p; }},
  };
  const QvgKnots u = RandomKnots(random, 3, 4), v = RandomKnots(random, 2, 3);
  const Surface original = Make(RandomNet(random, u, &v, true));
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const Surface surface = new S(*original);
    const auto nearest = [&](const QvgVector3d& point) {
      QvTStructArray<QvgProjPtOnSurf> results;
      EXPECT_EQ(kStatusOk, surface->ProjectPoint(point, true, nullptr, 1e-9, false, results));
      // Far from any expected place, so a missing result fails the comparison instead of reading
      // from an empty list.
      return results.GetSize() > 0 ? results[0].uv : QvgVector2d(99, 99);
    };
    const QvgVector2d uv(random(0.2, 0.8), random(0.2, 0.8));
    QvgVector3d point = PointOf(*original, uv);
    // Projecting before the edit matters: whatever the surface may keep from this first call must
    // not spoil the answers after the edit and the transform.
    EXPECT_LT(nearest(point).Distance(uv), 1e-6);
    ASSERT_EQ(kStatusOk, c.edit(*surface));
    EXPECT_LT(nearest(point).Distance(c.after(uv)), 1e-6);
    ASSERT_EQ(kStatusOk, surface->Transform(placement, nullptr));
    // The point moves along with the surface, so its parameters stay the same.
    placement.TransformPoint(point, point);
    EXPECT_LT(nearest(point).Distance(c.after(uv)), 1e-6);
  }
  QvgProjectPointManager_Destroy();
}

TEST(QvgBSplineSurface, ImprovesProjectionsBeyondItsDomainWhenAsked) {
  // A wavy strip, and a point over its straight continuation in u.
  QvgSplineNet net;
  Random random;
  net.u = RandomKnots(random, 1, 1);
  net.v = RandomKnots(random, 2, 1, 0.0, 2.0);
  for (const double x : {0.0, 1.0}) {
    // At v = 1 the weights are 1/4, 1/2, 1/4, which gives y = 1 and z = 0.5, the crest. With u =
    // 1.5 on the extension that is the foot (1.5, 1, 0.5) used below.
    for (int j = 0; j < 3; ++j) net.poles.Add({x, 1.0 * j, j == 1 ? 1.0 : 0.0});
  }
  const Surface strip = Make(net);
  const auto project = [&](const QvgVector3d& point, bool onExtension, const double* expected) {
    QvTStructArray<QvgProjPtOnSurf> results;
    EXPECT_EQ(kStatusOk, strip->ProjectPoint(point, true, expected, 1e-9, onExtension, results));
    return results;
  };
  // The tangent planes at the crest are level, so a point 0.25 straight above has its foot there
  // and that distance.
  const QvgVector3d foot(1.5, 1.0, 0.5), above = foot + QvgVector3d(0, 0, 0.25);
  QvTStructArray<QvgProjPtOnSurf> results = project(above, true, nullptr);
  ASSERT_EQ(1u, results.GetSize());
  EXPECT_LT(results[0].uv.Distance({1.5, 1.0}), 1e-9);
  EXPECT_LT(results[0].Point().Distance(foot), 1e-9);
  EXPECT_NEAR(0.25, results[0].distance, 1e-9);
  results = project(above, false, nullptr);
  ASSERT_GE(results.GetSize(), 1u);
  EXPECT_LT(results[0].uv.Distance({1.0, 1.0}), 1e-9) << "the nearest place inside";

  // The point lies on the continuation itself, so the distance expected is 0.
  const double touching = 0.0;
  results = project(foot, true, &touching);
  ASSERT_EQ(1u, results.GetSize());
  EXPECT_LT(results[0].distance, 1e-9);
}
