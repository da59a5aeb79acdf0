/*
 * Checks a sphere's derivatives against Open CASCADE's spherical surface, and its projections,
 * offsets, boxes, poles and circles against values worked out by hand or its own evaluation. The
 * derivative test makes its spheres in degrees and turns half of them to radians; the others use
 * MakeSphere, in radians, so that expected numbers read as plain angles.
 */
#include "geometry/analytic/QvgSphere.h"

#include <gtest/gtest.h>

#include <Geom_SphericalSurface.hxx>

#include "geometry/core/QvgOcc.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "tests/support/Random.h"

namespace {

const double kPi = QvgMath::Pi();

// Uses EXPECT because the ASSERT macros of gtest return without a value, which a function with a
// result cannot do. A failure is recorded and the test goes on.
QvPtr<QvgSphere> MakeSphere(double radius) {
  QvPtr<QvgSphere> sphere;
  EXPECT_EQ(kStatusOk, QvgSphere::CreateRad(QvgAxis2Placement(), radius, QvOut(sphere)));
  return sphere;
}

}  // namespace

// The two low bits of the round choose the case: whether z is mirrored, and whether the sphere is
// in radians. Four rounds in a row meet each pairing once.
TEST(QvgSphere, DerivativesAreExactInTheModel) {
  Random random;
  for (int round = 0; round < 200; ++round) {
    SCOPED_TRACE(round);
    const QvgAxis2Placement place = random.Placement();
    const double s = random(0.1, 5);
    const QvgVector3d scale(s, s, round % 2 ? s : -s);
    QvPtr<QvgSphere> sphere;
    ASSERT_EQ(kStatusOk, QvgSphere::Create(place, 2, QvOut(sphere)));
    if (round & 2) sphere->ConvToRad();
    sphere->SetTransform(QvgTransform(place, &scale));
    const QvgVector2d uv = sphere->GetDomain().PointAt(random(0, 1), random(0, 1));
    const QvgVector2d auv = sphere->ConvParamToAnalyticParam(uv, true);
    // A unit of the sphere's parameter is a radians, so by the chain rule each derivative in u
    // brings a factor a, and each in v a factor a * up. In degrees with z mirrored, once in u and
    // twice in v gives a * (-a) * (-a) = a^3.
    const double a = round & 2 ? 1 : kPi / 180, up = round % 2 ? 1 : -1;

    const Handle(Geom_SphericalSurface) exact = new Geom_SphericalSurface(place.Ax2(), 2 * s);
    QvgVector3d d[QvgDerivatives::Count(3, 3)];
    ASSERT_EQ(kStatusOk, sphere->Evaluate(uv, 3, 1e-9, false, d));
    const gp_Pnt p = exact->Value(auv.x, up * auv.y);
    EXPECT_LT(d[0].Distance(QvgFromOcc(p)), 1e-12 * (1 + d[0].length()));
    for (int i = 0; i <= 3; ++i) {
      // Starts at j = 1 when i is 0: DN takes no order of 0 in both, and the point was compared
      // above.
      for (int j = i == 0; i + j <= 3; ++j) {
        const gp_Vec v = exact->DN(auv.x, up * auv.y, i, j) * std::pow(a, i) * std::pow(a * up, j);
        EXPECT_LT(d[QvgDerivatives::Index(i, j, 3)].Distance(QvgFromOcc(v)),
                  1e-12 * (1 + v.Magnitude()))
            << i << j;
      }
    }
  }
}

// Solutions are compared one by one, so their order counts too. With radius -1 the foot of (1, 1,
// 0) is at the longitude 5π/4, half a turn from the π/4 it has with radius 1.
TEST(QvgSphere, ListsBothEndsOfTheSeam) {
  const double u0 = 0;
  const struct {
    const char* what;
    double radius;
    QvgVector3d point;
    std::vector<QvgVector2d> solutions;  // the point opposite is last
  } cases[] = {
      {"beside the seam", 1, {1, 1, 0}, {{kPi / 4, 0}, {5 * kPi / 4, 0}}},
      {"on the seam", 1, {2, 0, 0}, {{u0, 0}, {0, 0}, {2 * kPi, 0}, {kPi, 0}, {kPi, 0}}},
      {"just before the seam",
       1,
       {1, -1e-8, 0},
       {{2 * kPi, 0}, {2 * kPi - 1e-8, 0}, {u0, 0}, {kPi, 0}, {kPi - 1e-8, 0}}},
      {"a pole",
       2,
       {0, 0, 5},
       {{u0, kPi / 2}, {0, kPi / 2}, {2 * kPi, kPi / 2}, {kPi, kPi / 2}, {kPi, -kPi / 2}}},
      {"a negative radius", -1, {1, 1, 0}, {{5 * kPi / 4, 0}, {kPi / 4, 0}}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvPtr<QvgSphere> sphere = MakeSphere(c.radius);
    QvTStructArray<QvgVector2d> solutions;
    for (bool nearestOnly : {false, true}) {
      ASSERT_EQ(kStatusOk, sphere->AnalyticPointSolve(QvgDomain(), nearestOnly, c.point, 5e-7, 1e-6,
                                                      false, solutions, nullptr, nullptr));
      // With nearestOnly the last entry is missing: true counts as 1, so 5 solutions become 4.
      ASSERT_EQ(c.solutions.size() - nearestOnly, solutions.GetSize());
      for (unsigned int i = 0; i < solutions.GetSize(); ++i) {
        EXPECT_LT(solutions[i].Distance(c.solutions[i]), 1e-12) << i;
      }
    }
  }
  QvTStructArray<QvgProjPtOnSurf> results;
  EXPECT_EQ(kStatusSevere,
            MakeSphere(1)->ProjectPoint({0, 0, 0}, true, nullptr, 1e-6, false, results));
}

// Radius 2 under the scale 3 is 6 in the model. The offset by 1 gives 7, which leaves 20 - 7 = 13
// to the point; the offset by -8 gives -2, a sphere of size 2, which leaves 18.
TEST(QvgSphere, AnOffsetIsMeasuredInTheModel) {
  const QvgVector3d scale(3, 3, 3);
  const QvPtr<QvgSphere> sphere = MakeSphere(2);
  sphere->SetTransform(QvgTransform(QvgAxis2Placement(), &scale));
  for (const double distance : {1.0, -8.0}) {  // the second one past the centre
    SCOPED_TRACE(distance);
    QvPtr<QvgSurface> offset;
    ASSERT_EQ(kStatusOk, sphere->CreateOffset(distance, QvOut(offset)));
    QvTStructArray<QvgProjPtOnSurf> results;
    ASSERT_EQ(kStatusOk, offset->ProjectPoint({0, 20, 0}, true, nullptr, 1e-6, false, results));
    ASSERT_GE(results.GetSize(), 1u);
    EXPECT_NEAR(20 - std::fabs(6 + distance), results[0].distance, 1e-12);
  }
}

// Over the pole, v runs from 60 to 120 degrees: x goes from 0.5 to -0.5, and z has its greatest
// value between the ends. Far round starts ten whole turns on and covers the same quarter as the
// eighth.
TEST(QvgSphere, BoxesReachTheExtremesInsideTheRange) {
  const struct {
    const char* what;
    QvgDomain domain;
    QvgVector3d min, max;
  } cases[] = {
      {"all", {{0, -kPi / 2}, {2 * kPi, kPi / 2}}, {-1, -1, -1}, {1, 1, 1}},
      {"an eighth", {{0, 0}, {kPi / 2, kPi / 2}}, {0, 0, 0}, {1, 1, 1}},
      {"over the pole", {{0, kPi / 3}, {0, 2 * kPi / 3}}, {-0.5, 0, std::sqrt(0.75)}, {0.5, 0, 1}},
      {"far round", {{20 * kPi, 0}, {20.5 * kPi, kPi / 2}}, {0, 0, 0}, {1, 1, 1}},
      {"beyond all angles", {{0, 0}, {1e300, 1e300}}, {-1, -1, -1}, {1, 1, 1}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvgOrientedBox box;
    ASSERT_EQ(kStatusOk, MakeSphere(1)->AnalyticBoundingBox(c.domain, box));
    EXPECT_LT(box.Corner(0, 0, 0).Distance(c.min), 1e-12);
    EXPECT_LT(box.Corner(1, 1, 1).Distance(c.max), 1e-12);
  }
}

TEST(QvgSphere, IsClosedRoundItsAxis) {
  const QvPtr<QvgSphere> sphere = MakeSphere(1);
  EXPECT_TRUE(sphere->IsClosed(true));
  EXPECT_TRUE(sphere->IsPeriodic(true));
  EXPECT_FALSE(sphere->IsClosed(false));
  EXPECT_FALSE(sphere->IsPeriodic(false));
  bool direction = false, singular = false;
  ASSERT_EQ(kStatusOk, sphere->IsSingularity({1, kPi / 2}, 1e-6, direction, singular));
  EXPECT_TRUE(direction && singular);
  // Rounded, it lies just below the domain, and comes back from a turn away.
  const double rounded = static_cast<float>(-kPi / 2);
  ASSERT_EQ(kStatusOk, sphere->IsSingularity({1, rounded}, 1e-4, direction, singular));
  EXPECT_TRUE(direction && singular);
  // The pole is the same one, but the longitude is now the second parameter, so direction has to
  // turn from true to false.
  sphere->SwapUV();
  ASSERT_EQ(kStatusOk, sphere->IsSingularity({kPi / 2, 1}, 1e-6, direction, singular));
  EXPECT_TRUE(!direction && singular);
}

// A curve with u held runs along v, so it is evaluated at the other coordinate. The third pair is
// at a pole, where the circle of latitude shrinks to a point.
TEST(QvgSphere, IsCutInCircles) {
  for (const QvgVector2d& uv : {QvgVector2d(1, 0.5), QvgVector2d(5, -1), QvgVector2d(2, kPi / 2)}) {
    const QvPtr<QvgSphere> sphere = MakeSphere(2);
    for (bool isU : {false, true}) {
      SCOPED_TRACE(::testing::Message() << uv.x << ' ' << isU);
      QvPtr<QvgCurve> iso;
      QvgVector3d onCurve, onSurface;
      ASSERT_EQ(kStatusOk, sphere->CreateIso(isU ? uv.x : uv.y, 1e-9, isU, QvOut(iso)));
      ASSERT_EQ(kStatusOk, iso->EvaluatePoint(isU ? uv.y : uv.x, 1e-9, false, onCurve));
      sphere->EvaluatePoint(uv, onSurface);
      EXPECT_LT(onCurve.Distance(onSurface), 1e-12);
    }
  }
}
