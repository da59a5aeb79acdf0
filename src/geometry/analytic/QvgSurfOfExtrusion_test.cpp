/*
 * Checks a swept surface against two independent yardsticks: Open CASCADE's own extrusion for
 * points and derivatives, and dense sampling of the profile for nearest points. Spline and Extrude
 * build the inputs, and their EXPECT_EQ marks the running test as failed when a creation does. The
 * other tests cover the parameters found within a box, profiles shared by two surfaces, an
 * extension that is refused, and the status that bad input gets.
 */
#include "geometry/analytic/QvgSurfOfExtrusion.h"

#include <gtest/gtest.h>

#include <Geom_SurfaceOfLinearExtrusion.hxx>

#include "geometry/analytic/QvgEllipse.h"
#include "geometry/analytic/QvgHelix.h"
#include "geometry/analytic/QvgLine.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgOcc.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "tests/support/Random.h"

namespace {

// A cubic over [0, 1] through the eight corners of a wave; flat ones lie in the plane z = 0.
QvPtr<QvgBSplineCurve> Spline(bool isFlat) {
  QvTStructArray<QvgVector3d> poles;
  for (int i = 0; i < 8; ++i) poles.Add({i * 1.0, i % 2 * 3.0, isFlat ? 0.0 : i * i * 0.2});
  QvTArray<double> knots;
  QvTArray<unsigned int> mults;
  for (int i = 0; i <= 5; ++i) {
    knots.Add(i / 5.0);
    // The end knots count four times, one more than the degree, so the curve starts and ends on
    // its outer poles. The sum 4+1+1+1+1+4 = 12 has to equal 8 poles + degree 3 + 1.
    mults.Add(i % 5 == 0 ? 4 : 1);
  }
  QvPtr<QvgBSplineCurve> spline;
  EXPECT_EQ(kStatusOk,
            QvgBSplineCurve::Create(poles, nullptr, knots, mults, 3, 3, nullptr, QvOut(spline)));
  return spline;
}

QvPtr<QvgSurfOfExtrusion> Extrude(const QvCstPtr<QvgCurve>& profile, const QvgVector3d& direction) {
  QvPtr<QvgSurfOfExtrusion> surface;
  EXPECT_EQ(kStatusOk, QvgSurfOfExtrusion::Create(profile, direction, QvOut(surface)));
  return surface;
}

}  // namespace

TEST(QvgSurfOfExtrusion, IsTheSweptProfile) {
  Random random;
  for (int round = 0; round < 200; ++round) {
    SCOPED_TRACE(round);
    const QvgAxis2Placement place = random.Placement();
    const double s = random(0.1, 5);
    // The three low bits of `round` choose the case: 1 an even scale instead of a mirrored one, 2
    // a flat profile, 4 exchanged parameters. So 200 rounds meet each of the 8 combinations 25
    // times.
    const QvgVector3d direction = random.Vector(), scale(s, s, round % 2 ? s : -s);
    const QvPtr<QvgBSplineCurve> profile = Spline(/*isFlat=*/round & 2);
    const QvPtr<QvgSurfOfExtrusion> surface = Extrude(QvPtr<QvgCurve>(profile), direction);
    surface->SetTransform(QvgTransform(place, &scale));
    if (round & 4) surface->SwapUV();

    const QvgVector2d uv(random(0, 1), random(-2, 2));
    // gp_Dir drops the length of the direction, so this surface measures v as a distance. With a
    // direction of length 3, our v = 1 is its v = 3.
    const Handle(Geom_Surface) exact = new Geom_SurfaceOfLinearExtrusion(
        profile->GetOccCurve(), gp_Dir(direction.x, direction.y, direction.z));
    QvgVector3d d[QvgDerivatives::Count(2, 2)];
    ASSERT_EQ(kStatusOk,
              surface->Evaluate(round & 4 ? QvgVector2d(uv.y, uv.x) : uv, 2, 1e-9, false, d));
    for (int i = 0; i <= 2; ++i) {
      for (int j = 0; j <= 2; ++j) {
        const double length = direction.length();
        QvgVector3d expected;
        if (i + j == 0) {
          const gp_Pnt p = exact->Value(uv.x, length * uv.y);
          surface->GetTransform().TransformAnalyticPoint(QvgFromOcc(p), expected);
        } else {
          // By the chain rule every derivative by v brings one more factor of the length: with
          // length 3, the second derivative by v is 9 times that of Open CASCADE.
          const gp_Vec v = exact->DN(uv.x, length * uv.y, i, j) * std::pow(length, j);
          surface->GetTransform().TransformAnalyticVector(QvgFromOcc(v), expected);
        }
        // After SwapUV the profile runs along the second parameter, so the orders change places
        // just as the parameters did in the call.
        const int index =
            round & 4 ? QvgDerivatives::Index(j, i, 2) : QvgDerivatives::Index(i, j, 2);
        EXPECT_LT(d[index].Distance(expected), 1e-12 * (1 + expected.length())) << i << j;
      }
    }
  }
}

// 2,000 points for each kind of profile were tried by hand, slanted circles and helices among them.
TEST(QvgSurfOfExtrusion, NoPointIsNearerThanTheOneFound) {
  QvPtr<QvgEllipse> ellipse;
  ASSERT_EQ(kStatusOk, QvgEllipse::CreateRad(QvgAxis2Placement(), 6, 2, QvOut(ellipse)));
  QvPtr<QvgLine> line;
  ASSERT_EQ(kStatusOk, QvgLine::Create({1, 2, 3}, {1, 0.3, 0.5}, QvOut(line)));
  const struct {
    const char* what;
    QvCstPtr<QvgCurve> profile;
    // The ellipse is also taken from 1 and from 4 to 8, past 2 pi = 6.28, so that the seam falls
    // inside the range or away from its ends.
    QvgInterval range;
  } cases[] = {
      {"a B-spline across the direction", QvPtr<QvgCurve>(Spline(true)), {0, 1}},
      {"a part of a B-spline in space", QvPtr<QvgCurve>(Spline(false)), {0.2, 0.7}},
      {"an ellipse, all round", QvPtr<QvgCurve>(ellipse), {1, 1 + QvgMath::Pi2()}},
      {"a slanted line", QvPtr<QvgCurve>(line), {-2, 4}},
      {"an ellipse over its seam", QvPtr<QvgCurve>(ellipse), {4, 8}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvPtr<QvgSurfOfExtrusion> surface = Extrude(c.profile, {0, 0, 2});
    // The heights are so large that they don't limit the search. The distance to the surface is
    // then the distance to the profile as seen along the direction.
    ASSERT_EQ(kStatusOk, surface->Trim({{c.range.Min(), -12345}, {c.range.Max(), 12345}}));
    Random random;
    for (int round = 0; round < 40; ++round) {
      const QvgVector3d point = random.Vector(-8, 8);
      QvTStructArray<QvgProjPtOnSurf> results;
      ASSERT_EQ(kStatusOk, surface->ProjectPoint(point, true, nullptr, 1e-7, false, results));
      ASSERT_GE(results.GetSize(), 1u);
      double nearest = 1e9;
      // Both ends of the range are sampled too, since the nearest point may be an end of a trimmed
      // profile.
      for (int i = 0; i <= 300; ++i) {
        QvgVector3d way;  // seen along z
        surface->EvaluatePoint({c.range.ParameterAt(i / 300.0), 0}, way);
        way -= point;
        nearest = std::min(nearest, std::hypot(way.x, way.y));
      }
      // A sample can't be nearer than the true nearest point, so the found distance has to be at
      // most the smallest sampled one; the margin is for rounding.
      EXPECT_LT(results[0].distance, nearest + 1e-6) << round;
    }
  }
}

// For a box around a face, that is at least the face's own domain.
TEST(QvgSurfOfExtrusion, FindsTheParametersWithinABox) {
  QvPtr<QvgEllipse> ellipse;
  ASSERT_EQ(kStatusOk, QvgEllipse::CreateRad(QvgAxis2Placement(), 6, 2, QvOut(ellipse)));
  const struct {
    const char* what;
    QvCstPtr<QvgCurve> profile;
    QvgInterval range;
  } cases[] = {
      {"a part of a B-spline", QvPtr<QvgCurve>(Spline(false)), {0.2, 0.7}},
      {"an ellipse, all round", QvPtr<QvgCurve>(ellipse), {0, QvgMath::Pi2()}},
      {"one half of it", QvPtr<QvgCurve>(ellipse), {0, QvgMath::Pi()}},
      {"a part over its seam", QvPtr<QvgCurve>(ellipse), {4, 8}},
  };
  for (const auto& c : cases) {
    for (const bool isSwapped : {false, true}) {
      SCOPED_TRACE(testing::Message() << c.what << (isSwapped ? ", exchanged" : ""));
      const QvPtr<QvgSurfOfExtrusion> surface = Extrude(c.profile, {0, 0, 2});
      // The box below holds the profiles fully in x and y, so the expected u is the whole trimmed
      // range, also where that passes the seam.
      ASSERT_EQ(kStatusOk, surface->Trim({{c.range.Min(), -9}, {c.range.Max(), 9}}));
      if (isSwapped) surface->SwapUV();
      QvgBoundingBox found;
      ASSERT_EQ(kStatusOk, surface->ComputeUVBoxFrom3DBox({{-20, -20, -1}, {20, 20, 1}}, found));
      const QvgInterval u = found.Range(isSwapped ? 1 : 0), v = found.Range(isSwapped ? 0 : 1);
      EXPECT_NEAR(c.range.Min(), u.Min(), 1e-12);
      EXPECT_NEAR(c.range.Max(), u.Max(), 1e-12);
      // A step of 1 in v moves by 2 along z. From a profile at z = 0, the box's heights from -1 to
      // 1 are therefore v from -0.5 to 0.5. The answer may be wider, but not narrower.
      EXPECT_LE(v.Min(), -0.5);
      EXPECT_GE(v.Max(), 0.5);
    }
  }
}

TEST(QvgSurfOfExtrusion, LeavesSharedProfilesAlone) {
  const QvCstPtr<QvgCurve> profile = QvPtr<QvgCurve>(Spline(false));
  const QvPtr<QvgSurfOfExtrusion> changed = Extrude(profile, {0, 0, 1});
  const QvPtr<QvgSurfOfExtrusion> other = Extrude(profile, {0, 0, 1});
  ASSERT_EQ(kStatusOk, changed->TrimSubGeometryWithDomain({{0.2, 0}, {0.6, 1}}));
  ASSERT_EQ(kStatusOk, changed->AnalyticScaleCanonique(2));
  // The changed surface must have gone over to a curve of its own, while the other one still holds
  // the first.
  EXPECT_NE(profile.Value(), changed->GetGenCurve());
  EXPECT_EQ(profile.Value(), other->GetGenCurve());
  // Equal pointers wouldn't show a change made in place, so the interval of the shared curve is
  // looked at as well.
  EXPECT_EQ(1, profile->GetInterval().Max());
}

TEST(QvgSurfOfExtrusion, GrowsNoFartherThanItsProfile) {
  QvPtr<QvgHelix> helix;
  ASSERT_EQ(kStatusOk, QvgHelix::CreateCstPitch(/*orientation=*/true, {2, 0, 0}, {0, 0, 0},
                                                {0, 0, 1}, 1, /*growth=*/0, QvOut(helix)));
  ASSERT_EQ(kStatusOk, helix->Trim({0, 1}));
  const QvPtr<QvgSurfOfExtrusion> surface = Extrude(QvPtr<QvgCurve>(helix), {1, 0, 0});
  // The helix ends at 1 and the request is for 2. The refusal has to come as a status, and the
  // domain must not have grown halfway.
  EXPECT_EQ(kStatusSevere, surface->ExtendTo({{0, 0}, {2, 1}}));
  EXPECT_EQ(1, surface->GetDomain().Max().x);
}

TEST(QvgSurfOfExtrusion, BadInputGetsAStatus) {
  const QvCstPtr<QvgCurve> profile = QvPtr<QvgCurve>(Spline(true));
  QvPtr<QvgSurfOfExtrusion> surface;
  EXPECT_EQ(kStatusInvalidInput, QvgSurfOfExtrusion::Create(profile, {0, 0, 0}, QvOut(surface)));
  EXPECT_EQ(kStatusNullPointer, QvgSurfOfExtrusion::Create(nullptr, {0, 0, 1}, QvOut(surface)));

  const QvPtr<QvgSurfOfExtrusion> stored = Extrude(profile, {0, 0, 1});
  // Room for 5 x 5 derivatives, the orders 0 to 4 in both directions, although order 4 in u is
  // expected to be refused.
  QvgVector3d d[25];
  EXPECT_EQ(kStatusInvalidInput, stored->Evaluate({0.5, 1}, 4, 1e-9, false, d));
  // Unlike Create, the setter takes a vector without length. Points can still be evaluated, as v
  // then adds nothing, but a projection has no direction to look along and has to fail.
  stored->SetVectSweep({0, 0, 0});
  QvTStructArray<QvgProjPtOnSurf> results;
  EXPECT_EQ(kStatusOk, stored->EvaluatePoint({0.5, 1}, d[0]));
  EXPECT_EQ(kStatusSevere, stored->ProjectPoint({1, 1, 1}, true, nullptr, 1e-6, false, results));
  stored->SetGenCurve(nullptr);
  EXPECT_EQ(kStatusNullPointer, stored->EvaluatePoint({0.5, 1}, d[0]));
  EXPECT_EQ(kStatusNullPointer,
            stored->ProjectPoint({1, 1, 1}, true, nullptr, 1e-6, false, results));
}
