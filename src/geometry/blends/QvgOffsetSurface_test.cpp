// What every surface promises is tested in tests/support/Shapes_test.cpp, which has rows for these.
#include "geometry/blends/QvgOffsetSurface.h"

#include <Geom_OffsetSurface.hxx>
#include <gtest/gtest.h>

#include "foundation/QvBudget.h"
#include "foundation/QvScopedValue.h"
#include "geometry/analytic/QvgCircle.h"
#include "geometry/analytic/QvgCompositeCurve.h"
#include "geometry/analytic/QvgCone.h"
#include "geometry/analytic/QvgCylinder.h"
#include "geometry/analytic/QvgPlane.h"
#include "geometry/analytic/QvgSphere.h"
#include "geometry/analytic/QvgSurfOfExtrusion.h"
#include "geometry/analytic/QvgTorus.h"
#include "geometry/nurbs/QvgApproxParameters.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "tests/support/PointOf.h"
#include "tests/support/Random.h"
#include "tests/support/SplineReference.h"

namespace {

// Handed to evaluations and projections as their tolerance. Most comparisons below have their own,
// often wider bounds.
constexpr double kTol = 1e-9;
// Away from the origin and along no world axis, so that a lost shift or a mixed-up axis shows in
// the points.
const QvgAxis2Placement kPlace({1, -2, 3}, {1, 2, 0.5}, {-1, 1, 2});

using SurfacePtr = QvPtr<QvgSurface>;

// The check records a refusal but does not stop the test, so a caller would go on with the pointer
// as it is.
QvPtr<QvgOffsetSurface> Offset(double distance, const SurfacePtr& base) {
  QvPtr<QvgOffsetSurface> surface;
  EXPECT_EQ(kStatusOk, QvgOffsetSurface::Create(distance, base, QvOut(surface)));
  return surface;
}

// The sizes go between the placement and the result, as in Create(kPlace, 9.0, 3.0, out) for a
// torus. The result is a plain surface pointer, so that different kinds fit into one table.
template <class Surface, class... Size>
SurfacePtr Make(Size... sizes) {
  QvPtr<Surface> surface;
  EXPECT_EQ(kStatusOk, Surface::Create(kPlace, sizes..., QvOut(surface)));
  return surface;
}

// Smooth, some 6 long, with waves about 1 high.
QvPtr<QvgBSplineSurface> WavySpline(bool hasWeights) {
  // A new generator for each call: two calls with the same argument have to give the same surface,
  // since HasDerivativesWhereParametersRunFar compares such a pair.
  Random random;
  QvgKnots u = RandomKnots(random, 3, 4), v = RandomKnots(random, 4, 3);
  // Simple inner knots leave degree 3 twice and degree 4 three times continuously differentiable.
  // The end knots keep their multiplicity. This has to precede RandomNet, because the number of
  // poles follows from the multiplicities.
  for (QvgKnots* knots : {&u, &v}) {
    for (unsigned int i = 1; i + 1 < knots->mults.GetSize(); ++i) knots->mults[i] = 1;
  }
  QvgSplineNet net = RandomNet(random, u, &v, hasWeights);
  QvPtr<QvgBSplineSurface> spline;
  // Degrees 3 and 4 have to match those given to RandomKnots above.
  EXPECT_EQ(kStatusOk, QvgBSplineSurface::Create(net.poles, hasWeights ? &net.weights : nullptr,
                                                 u.knots, v.knots, u.mults, v.mults, 3, 4, nullptr,
                                                 nullptr, QvOut(spline)));
  return spline;
}

}  // namespace

TEST(QvgOffsetSurface, OfARoundSurfaceHasAnotherRadius) {
  // In degrees. The wall of the cone leans by this angle, so a step of 1.5 along its normal widens
  // the radius at a given height by 1.5 / cos 25° = 1.655, to 5.655. On the torus only the tube
  // grows, from 3 to 4.5.
  const double kAngle = 25;
  const struct {
    const char* what;
    SurfacePtr base, expected;
  } cases[] = {
      {"cylinder", Make<QvgCylinder>(4.0), Make<QvgCylinder>(5.5)},
      {"cone", Make<QvgCone>(4.0, kAngle, false),
       Make<QvgCone>(4 + 1.5 / std::cos(kAngle * QvgMath::Pi() / 180), kAngle, false)},
      {"sphere", Make<QvgSphere>(4.0), Make<QvgSphere>(5.5)},
      {"torus", Make<QvgTorus>(9.0, 3.0), Make<QvgTorus>(9.0, 4.5)},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // A v range starting below -1000 is taken as endless and starts at -1 instead; the upper end
    // is at most 6. Random points thus stay near enough for a bound of 1e-9. The trim has to come
    // before Offset, which takes its domain from the base.
    c.base->Trim({{0, c.base->GetDomain().Min().y < -1000 ? -1 : c.base->GetDomain().Min().y},
                  {360, std::min(6.0, c.base->GetDomain().Max().y)}});
    const QvPtr<QvgOffsetSurface> offset = Offset(1.5, c.base);
    Random random;
    for (int i = 0; i < 50; ++i) {
      const QvgVector2d uv = offset->GetDomain().PointAt(random(0, 1), random(0, 1));
      QvTStructArray<QvgProjPtOnSurf> feet;
      QvgVector3d normal, expected;
      ASSERT_EQ(kStatusOk,
                c.expected->ProjectPoint(PointOf(*offset, uv), true, nullptr, kTol, false, feet));
      ASSERT_GE(feet.GetSize(), 1u);
      EXPECT_LT(feet[0].distance, 1e-9);
      EXPECT_EQ(kStatusOk, offset->EvaluateNormal(uv, kTol, false, normal));
      // Taken at the foot's own parameters, as the two surfaces need not share them: on the cone,
      // a step along the normal also changes the height.
      EXPECT_EQ(kStatusOk, c.expected->EvaluateNormal(feet[0].uv, kTol, false, expected));
      EXPECT_LT(normal.Distance(expected), 1e-9);
    }
  }
}

TEST(QvgOffsetSurface, AgreesWithOpenCascade) {
  const QvPtr<QvgBSplineSurface> spline = WavySpline(/*hasWeights=*/false);
  const QvPtr<QvgOffsetSurface> offset = Offset(0.3, SurfacePtr(spline.Value()));
  // The same sign of the distance serves both, so this also checks that they count to the same
  // side of the spline.
  const Geom_OffsetSurface reference(spline->GetOccSurface(), 0.3);
  Random random;
  for (int i = 0; i < 1000; ++i) {
    const QvgVector2d uv = spline->GetDomain().PointAt(random(0.01, 0.99), random(0.01, 0.99));
    gp_Pnt p;
    gp_Vec u, v, uu, vv, uvMixed;
    reference.D2(uv.x, uv.y, p, u, v, uu, vv, uvMixed);
    QvgVector3d d[QvgDerivatives::Count(2, 2)];
    ASSERT_EQ(kStatusOk, offset->Evaluate(uv, 2, kTol, false, d));
    // Six of the nine places in `d`. The others have orders adding up to more than 2 and are not
    // written, so they must not be read.
    const struct {
      int i, j;
      gp_XYZ xyz;
    } expected[] = {{0, 0, p.XYZ()},  {1, 0, u.XYZ()},  {0, 1, v.XYZ()},
                    {2, 0, uu.XYZ()}, {0, 2, vv.XYZ()}, {1, 1, uvMixed.XYZ()}};
    for (const auto& e : expected) {
      const QvgVector3d vector(e.xyz.X(), e.xyz.Y(), e.xyz.Z());
      // Relative for long vectors and absolute for short ones: a length of 50 allows 5.1e-7, a
      // vanishing one still 1e-8.
      EXPECT_LT(vector.Distance(d[QvgDerivatives::Index(e.i, e.j, 2)]),
                1e-8 * (1 + vector.length()))
          << e.i << e.j << " at " << uv.x << " " << uv.y;
    }
  }
}

// In two steps: the inner offset alone, and from its own derivatives the point beside it.
TEST(QvgOffsetSurface, OfAnOffsetCountsFromThatOne) {
  Random random;
  const auto move = [&](const QvgVector3d& scale) {
    // The placement is drawn once, while the table is built, so a case moves the inner offsets of
    // all bases alike. The scale is captured by value because the argument is a temporary.
    return [place = random.Placement(), scale](QvgSurface& s) { s.Transform(place, &scale); };
  };
  const struct {
    const char* what;
    std::function<void(QvgSurface&)> change;
    bool hasDistance = true;  // the same everywhere, so that one calculation does for both
  } cases[] = {
      {"as it is", [](QvgSurface&) {}},
      {"moved", move({1, 1, 1})},
      {"mirrored", move({1, 1, -1})},
      {"twice as large", move({2, 2, 2})},
      {"turned inside out", [](QvgSurface& s) { s.Reverse(true); }},
      {"with u and v exchanged", [](QvgSurface& s) { s.SwapUV(); }},
      {"stretched", [](QvgSurface& s) { s.Reparameterize({{2, 1}, {3, 9}}); }},
      {"larger in one direction", move({1, 1, 2}), false},
  };
  // With all distances outward the tube reaches 9 + 1 + 3 + 2 = 15, still less than the 20 of the
  // ring, so the unscaled surfaces do not run into themselves.
  const SurfacePtr torus = Make<QvgTorus>(20.0, 9.0);
  const QvPtr<QvgOffsetSurface> offset = Offset(1, torus), exchanged = Offset(1, torus);
  // Exchanges only the parameters of this offset. The torus, shared with `offset`, stays as it is
  // and is still the expected basis.
  exchanged->SwapUV();
  const struct {
    const char* what;
    SurfacePtr surface;
    // Null means the base of the row itself.
    const QvgSurface* basis;
  } bases[] = {
      {"torus", torus, torus},
      {"spline", SurfacePtr(WavySpline(true).Value()), nullptr},
      {"offset", SurfacePtr(offset.Value()), torus},
      {"offset with u and v exchanged", SurfacePtr(exchanged.Value()), torus},
  };
  for (const auto& [ofWhat, base, basis] : bases) {
    for (const auto& c : cases) {
      SCOPED_TRACE(testing::Message() << c.what << ", of a " << ofWhat);
      const bool isSpline = base->GetType() == kTypeGeomBSplineSurface;
      // The spline gets distances of 0.15 and 0.1 instead of 3 and 2, small against its waves.
      const double unit = isSpline ? 0.05 : 1;
      const QvPtr<QvgOffsetSurface> inner = Offset(3 * unit, base);
      // Before the outer offset is made, because that one takes its parameters and its basis from
      // the inner one at creation.
      c.change(*inner);
      const QvPtr<QvgOffsetSurface> outer = Offset(2 * unit, SurfacePtr(inner.Value()));
      for (int i = 0; i < 30; ++i) {
        const QvgVector2d uv = inner->GetDomain().PointAt(random(0.01, 0.99), random(0.01, 0.99));
        QvgVector3d s[9], d[4], normal, outerNormal;
        ASSERT_EQ(kStatusOk, inner->Evaluate(uv, 2, kTol, false, s));
        ASSERT_EQ(kStatusOk, inner->EvaluateNormal(uv, kTol, false, normal));
        ASSERT_EQ(kStatusOk, outer->Evaluate(uv, 1, kTol, false, d));
        ASSERT_EQ(kStatusOk, outer->EvaluateNormal(uv, kTol, false, outerNormal));
        // Derivatives lie with the order in v running fastest: s[1] is by v, s[2] by v twice, s[3]
        // by u, s[4] mixed and s[6] by u twice. The product of two vectors is the cross product,
        // so this is the normal before it gets unit length.
        const QvgVector3d n = s[3] * s[1];
        // The derivative of s + d * n / |n| is that of s plus d times that of the unit normal.
        // `change` is the derivative of n by the product rule; by u it is s_uu x s_v + s_u x s_uv.
        // This only fits if n points to the side of EvaluateNormal.
        const auto beside = [&](const QvgVector3d& along, const QvgVector3d& change) {
          return along + 2 * unit * n.NormalizedDerivative(change);
        };
        // The outer distance is not scaled with the inner surface: after doubling, the inner 3
        // counts as 6, but the outer one still adds 2.
        EXPECT_LT(d[0].Distance(s[0] + 2 * unit * normal), 1e-9);
        EXPECT_LT(d[2].Distance(beside(s[3], s[6] * s[1] + s[3] * s[4])),
                  1e-8 * (1 + d[2].length()));
        EXPECT_LT(d[1].Distance(beside(s[1], s[4] * s[1] + s[3] * s[2])),
                  1e-8 * (1 + d[1].length()));
        EXPECT_LT(normal.Distance(outerNormal), 1e-9);
      }
      const QvgSurface* const below = basis ? basis : base.Value();
      // Over the rows that are offsets themselves, three offsets lie on one another and the torus
      // is still expected. Uneven scaling ends the descent at the inner offset.
      EXPECT_EQ(c.hasDistance ? below : inner.Value(), outer->GetFastBasisSurface());
    }
  }
}

// A ball as a spline, whose poles are single points with weights.
static QvPtr<QvgBSplineSurface> Ball() {
  QvPtr<QvgCircle> circle;
  QvPtr<QvgBSplineCurve> meridian;
  QvPtr<QvgBSplineSurface> ball;
  const QvgInterval half(0, 180);
  double deviation = 0;
  // The ends of the half circle lie on the z axis, so turning it about that axis collapses both
  // ends of v to points, while u runs around.
  EXPECT_EQ(kStatusOk, QvgCircle::CreateDeg({{0, 0, 0}, {0, -1, 0}, {0, 0, -1}}, 4, QvOut(circle)));
  EXPECT_EQ(kStatusOk, circle->MakeQvNurb(&half, {}, deviation, QvOut(meridian)));
  EXPECT_EQ(kStatusOk,
            QvgBSplineSurface::CreateSurfOfRevolution(meridian, {}, {0, 0, 1}, 360, QvOut(ball)));
  return ball;
}

TEST(QvgOffsetSurface, GoesOnSmoothlyBeyondAPole) {
  const QvPtr<QvgBSplineSurface> ball = Ball();
  const QvPtr<QvgOffsetSurface> offset = Offset(1, SurfacePtr(ball.Value()));
  const QvgDomain domain = ball->GetDomain();
  // So short that the surface moves by far less than 1e-3. A normal that flipped beyond the pole
  // would move the point by 2, twice the distance.
  const double step = 1e-5 * domain.Diagonal().y;
  for (const bool isMax : {false, true}) {
    EXPECT_TRUE(offset->IsBasisDegenerated(/*isU=*/false, isMax));
    EXPECT_FALSE(offset->IsBasisDegenerated(/*isU=*/true, isMax));
    // `isMax` serves as the fraction 0 or 1 of the v range, and so picks the pole.
    const QvgVector2d pole = domain.PointAt(0.3, isMax), beyond(0, isMax ? step : -step);
    QvgVector3d normal, normalBeyond, d[4], beside[4];
    EXPECT_LT(PointOf(*offset, pole).Distance(PointOf(*offset, pole + beyond, true)), 1e-3);
    ASSERT_EQ(kStatusOk, offset->EvaluateNormal(pole, kTol, true, normal));
    ASSERT_EQ(kStatusOk, offset->EvaluateNormal(pole + beyond, kTol, true, normalBeyond));
    EXPECT_LT(normal.Distance(normalBeyond), 1e-3);
    // Derivatives, too, are those of the larger ball.
    ASSERT_EQ(kStatusOk, offset->Evaluate(pole, 1, kTol, false, d));
    ASSERT_EQ(kStatusOk, ball->Evaluate(pole, 1, kTol, false, beside));
    // Radius 5 against 4 gives the factor 1.25 along the meridian. By u the derivative vanishes,
    // as the circle around a pole has no length.
    EXPECT_LT(d[1].Distance(1.25 * beside[1]), 1e-4 * beside[1].length());
    EXPECT_LT(d[2].length(), 1e-6);
  }
}

TEST(QvgOffsetSurface, OpensPointedSplines) {
  const QvPtr<QvgOffsetSurface> offset = Offset(1, SurfacePtr(Ball().Value()));
  ASSERT_EQ(kStatusOk, offset->ValidatePointedNurbsSurface(0.01));
  EXPECT_FALSE(offset->IsBasisDegenerated(/*isU=*/false, /*isMax=*/true));
  const QvgDomain domain = offset->GetDomain();
  // Fetched only after the opening, which may have put a copy in place of the base.
  const QvgSurface& base = *offset->GetBaseSurface();
  // A ring of a quarter of the tolerance.
  EXPECT_NEAR(0.005,
              PointOf(base, domain.PointAt(0, 1)).Distance(PointOf(base, domain.PointAt(0.5, 1))),
              2e-3);
}

// The speed of parameters that run far is tiny, and no sign of a pole.
TEST(QvgOffsetSurface, HasDerivativesWhereParametersRunFar) {
  const QvPtr<QvgBSplineSurface> spline = WavySpline(/*hasWeights=*/false), far = WavySpline(false);
  constexpr double kFar = 1e8;
  // Only v is stretched, from 0..1 to 0..1e8, so 0.6 becomes 0.6e8 for the same point.
  ASSERT_EQ(kStatusOk, far->Reparameterize({{0, 0}, {1, kFar}}));
  QvgVector3d d[9], ofFar[9];
  ASSERT_EQ(kStatusOk,
            Offset(0.3, SurfacePtr(spline.Value()))->Evaluate({0.3, 0.6}, 2, kTol, false, d));
  ASSERT_EQ(
      kStatusOk,
      Offset(0.3, SurfacePtr(far.Value()))->Evaluate({0.3, 0.6 * kFar}, 2, kTol, false, ofFar));
  for (int i = 0; i <= 2; ++i) {
    for (int j = 0; i + j <= 2; ++j) {
      const int at = QvgDerivatives::Index(i, j, 2);
      // Each derivation by v divides by 1e8, the second one thus by 1e16; the power undoes this
      // before comparing.
      EXPECT_LT((ofFar[at] * std::pow(kFar, j)).Distance(d[at]), 1e-6 * (1 + d[at].length())) << at;
    }
  }
}

// Its own distance and the base take the factor up.
TEST(QvgOffsetSurface, KeepsItsPointsWithoutScale) {
  const auto plane = Make<QvgPlane>(), cylinder = Make<QvgCylinder>(4.0);
  const auto large = Make<QvgCylinder>(4.0), mirrored = Make<QvgTorus>(9.0, 3.0);
  const QvgVector3d twice(2, 2, 2), mirror(2, 2, -2), factor(3, 3, 3);
  plane->Trim({{-2, 1}, {7, 6}});
  cylinder->Trim({{0, -2}, {360, 6}});
  large->Trim({{0, -2}, {360, 6}});
  // Before the offset is made, so its 0.5 counts from the scaled cylinder of radius 8. The later
  // factor 3 takes both along: 24 + 1.5 = 25.5.
  large->Transform(kPlace, &twice);
  mirrored->Transform(kPlace, &mirror);
  for (const SurfacePtr& base : {plane, cylinder, large, mirrored, SurfacePtr(Ball().Value()),
                                 SurfacePtr(Offset(1, large).Value())}) {
    SCOPED_TRACE(base->GetType());
    const QvPtr<QvgOffsetSurface> offset = Offset(0.5, base);
    const QvgDomain domain = offset->GetDomain();
    // Doubles the parameters of the offset alone, so that they differ from those of its base when
    // the scale is taken out.
    offset->Reparameterize({domain.Min() * 2, domain.Max() * 2});
    offset->Transform(kPlace, &factor);
    QvPtr<QvgSurface> unscaled;
    bool changed = false;
    QvgVector2d stretch(1, 1);
    ASSERT_EQ(kStatusOk,
              offset->CreateUnscaledCanonique(QvOut(unscaled), changed, stretch.x, stretch.y));
    EXPECT_TRUE(unscaled->GetTransform().HaveNoScale());
    for (const double part : {0.1, 0.4, 0.9}) {
      // Unequal fractions, such as 0.1 and 0.9, so that exchanged directions would show. `stretch`
      // leads from the old parameters to those of the unscaled surface.
      const QvgVector2d uv = offset->GetDomain().PointAt(part, 1 - part);
      EXPECT_LT(
          PointOf(*offset, uv).Distance(PointOf(*unscaled, {uv.x * stretch.x, uv.y * stretch.y})),
          1e-8);
    }
  }
}

TEST(QvgOffsetSurface, RefusesWhatMakesNoSurface) {
  QvPtr<QvgOffsetSurface> offset;
  const SurfacePtr sphere = Make<QvgSphere>(4.0);
  EXPECT_EQ(kStatusNullPointer, QvgOffsetSurface::Create(1, SurfacePtr(), QvOut(offset)));
  EXPECT_EQ(kStatusInvalidInput, QvgOffsetSurface::Create(NAN, sphere, QvOut(offset)));
  EXPECT_EQ(kStatusInvalidInput, QvgOffsetSurface::Create(HUGE_VAL, sphere, QvOut(offset)));
  // One pointer went through all three refusals and is still empty.
  EXPECT_FALSE(offset);

  const QvPtr<QvgOffsetSurface> empty = new QvgOffsetSurface;
  // Gives it the parameters a reader would have set, so that only the base is lacking.
  empty->GetParam()->SetParam(QvgParam1d({0, 1}, 1, 0), QvgParam1d({0, 1}, 1, 0));
  QvgVector3d point;
  QvTStructArray<QvgProjPtOnSurf> feet;
  EXPECT_EQ(kStatusNullPointer, empty->EvaluatePoint({0.5, 0.5}, point));
  EXPECT_EQ(kStatusNullPointer, empty->EvaluateNormal({0.5, 0.5}, kTol, false, point));
  EXPECT_EQ(kStatusNullPointer, empty->ProjectPoint(point, true, nullptr, kTol, false, feet));
  EXPECT_EQ(kStatusNullPointer, empty->SetOffsetDistance(1));
}

// A new distance leaves the offsets below as they are, and a base that others hold is copied.
TEST(QvgOffsetSurface, ChangesAlone) {
  const SurfacePtr inner = Offset(3, Make<QvgSphere>(4.0)).Value();
  const QvPtr<QvgOffsetSurface> outer = Offset(2, inner);
  ASSERT_EQ(kStatusOk, outer->SetOffsetDistance(1));
  // The sphere of 4 and the inner 3 make 7, and the new distance 1 makes 8. Any parameters would
  // do, since all points are equally far from the centre.
  EXPECT_NEAR(8, PointOf(*outer, {20, 30}).Distance(kPlace.GetLocation()), kTol);
  QvgSurface* base = nullptr;
  ASSERT_EQ(kStatusOk, outer->DuplicateIfNeedBaseSurface(base));
  // `inner` still holds the old base, so a copy was due. The second call finds the copy held by
  // `outer` alone and returns it unchanged.
  EXPECT_NE(inner.Value(), base);
  QvgSurface* again = nullptr;
  ASSERT_EQ(kStatusOk, outer->DuplicateIfNeedBaseSurface(again));
  EXPECT_EQ(base, again);
  EXPECT_EQ(base, outer->GetBaseSurface());

  // What has been written to the base counts once it is set again.
  ASSERT_EQ(kStatusOk, QvCast<QvgOffsetSurface>(base)->SetOffsetDistance(5));
  // Needed although the pointer is the same: `outer` keeps a basis and a total distance worked out
  // when the base was set. Now 4 + 5 + 1 = 10.
  ASSERT_EQ(kStatusOk, outer->SetBaseSurface(SurfacePtr(base)));
  EXPECT_NEAR(10, PointOf(*outer, {20, 30}).Distance(kPlace.GetLocation()), kTol);
}

// A corrugated sheet: every arc has a foot, and each search pays for them once.
TEST(QvgOffsetSurface, FindsPlacesOnThousandsOfArcs) {
  constexpr int kArcs = 2000;
  // Keeps the arcs alive, as `curves` holds plain pointers.
  std::vector<QvPtr<QvgCurve>> arcs;
  QvTArray<QvgCurve*> curves;
  QvTArray<bool> senses;
  for (int i = 0; i < kArcs; ++i) {
    const bool isUp = i % 2 == 0;
    // Both halves run counterclockwise, so the upper ones go from right to left and are entered as
    // reversed below. Arc 0 runs from (2, 0) over (1, 1) to (0, 0), arc 1 from (2, 0) over (3, -1)
    // to (4, 0); with arc 0 reversed they join at (2, 0).
    const QvgInterval half(isUp ? 0 : QvgMath::Pi(), isUp ? QvgMath::Pi() : QvgMath::Pi2());
    arcs.push_back(QvPtr<QvgCurve>(
        new QvgCircle({2.0 * i + 1, 0, 0}, {1, 0, 0}, {0, 1, 0}, half, /*radius=*/1, 3)));
    curves.Add(arcs.back());
    senses.Add(!isUp);
  }
  QvPtr<QvgCompositeCurve> wave;
  ASSERT_EQ(kStatusOk, QvgCompositeCurve::Create(curves, false, &senses, 3, QvOut(wave)));
  QvPtr<QvgSurfOfExtrusion> sheet;
  ASSERT_EQ(kStatusOk,
            QvgSurfOfExtrusion::Create(QvCstPtr<QvgCurve>(wave), {0, 0, 5}, QvOut(sheet)));
  // Less than the arc radius of 1, so the hollow sides shrink to 0.75 without folding.
  const QvPtr<QvgOffsetSurface> surface = Offset(0.25, SurfacePtr(sheet));

  // One allowance for all ten searches: 10 * 2 * 2000 = 40000, or two per arc and search. Going
  // through all arcs again for each arc would take 4 million.
  const QvScopedValue effort(theSearchEffort.left, 10 * 2 * kArcs);
  for (int i = 0; i < 10; ++i) {
    SCOPED_TRACE(i);
    // From 0.3 to 1800.3 in steps of 200, to reach places far along the sheet as well.
    const QvgVector2d place(i * kArcs / 10 + 0.3, 0.5);
    QvTStructArray<QvgProjPtOnSurf> feet;
    ASSERT_EQ(kStatusOk, surface->ProjectPoint(PointOf(*surface, place), /*nearestOnly=*/true,
                                               nullptr, kTol, /*onExtension=*/false, feet));
    ASSERT_EQ(1u, feet.GetSize());
    EXPECT_LT(place.Distance(feet[0].uv), 1e-6);
  }
}

// For points whose foot the basis does not give well enough.
TEST(QvgOffsetSurface, ImprovesFeetOnItselfWhenAsked) {
  const QvPtr<QvgOffsetSurface> offset = Offset(0.3, SurfacePtr(WavySpline(true).Value()));
  // A global switch, so the scoped value matters: it is set back even when an ASSERT leaves the
  // test early.
  const QvScopedValue adjust(theOffsetSurfaceLocalAdjust, true);
  // Lies on the offset itself, so the nearest foot has to be at distance 0.
  const QvgVector3d point = PointOf(*offset, {0.4, 0.7});
  QvTStructArray<QvgProjPtOnSurf> feet;
  ASSERT_EQ(kStatusOk, offset->ProjectPoint(point, true, nullptr, kTol, false, feet));
  ASSERT_GE(feet.GetSize(), 1u);
  EXPECT_LT(feet[0].distance, 1e-9);
}
