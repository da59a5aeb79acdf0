/*
 * Holds the helix against shapes found another way: a straight line in the parameters of an Open
 * CASCADE cone, closed formulas, and dense samples of its own points for the box. Constant pitch
 * goes through the helper Helix, which takes pitch and growth for a whole turn; variable pitch is
 * built from polynomials. Random cases also cover places far from the origin, where digits are
 * lost first.
 */
#include "geometry/analytic/QvgHelix.h"

#include <Geom_ConicalSurface.hxx>
#include <gtest/gtest.h>

#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgOcc.h"
#include "tests/support/PointOf.h"
#include "tests/support/Random.h"

static QvPtr<QvgCurve> Helix(bool orientation, const QvgVector3d& start, const QvgVector3d& origin,
                             const QvgVector3d& axis, double pitch, double growth) {
  QvgHelix* helix = nullptr;
  EXPECT_EQ(kStatusOk,
            QvgHelix::CreateCstPitch(orientation, start, origin, axis, pitch, growth, helix));
  return helix;
}

// On a cone it is a straight line in the angle and the height, also far from the origin of space.
TEST(QvgHelix, RunsStraightOnACone) {
  // CreateCstPitch counts by whole turns, so h and g, which are per radian, go in times 2 pi. The
  // axis is handed over three times too long, as its length must not matter.
  Random random;
  for (int i = 0; i < 200; ++i) {
    QvgAxis2Placement far = random.Placement();
    if (i % 2) far.Translate({10000, -10000, 10000});
    const double radius = random(0.5, 4), h = random(0.1, 2), g = random(0.1, 1);
    const QvgVector3d start = far.GetLocation() + radius * far.GetXDirection();
    const QvPtr<QvgCurve> helix = Helix(/*orientation=*/false, start, far.GetLocation(),
                                        3 * far.GetZDirection(), h * QvgMath::Pi2(),
                                        g * QvgMath::Pi2());

    // The cone's second parameter runs along its ruling. After ruling * t it has risen by h t and
    // widened by g t, just like the helix at angle t, so d1 and d2 follow by the chain rule with u
    // = t, v = ruling t.
    const double t = random(0, 20), size = radius + t;
    const Geom_ConicalSurface cone(gp_Ax3(far.Ax2()), std::atan(g / h), radius);
    const double ruling = std::hypot(g, h);
    gp_Pnt p;
    gp_Vec u, v, uu, vv, uv;
    cone.D2(t, ruling * t, p, u, v, uu, vv, uv);
    const gp_Vec d1 = u + ruling * v, d2 = uu + 2 * ruling * uv + ruling * ruling * vv;
    QvgVector3d at[3];
    ASSERT_EQ(kStatusOk, helix->Evaluate(t, 2, 1e-9, false, at));
    // Only the point's tolerance grows with the shift of 10000; derivatives do not contain the
    // location.
    EXPECT_LT(at[0].Distance(QvgFromOcc(p)), 1e-11 * (size + (i % 2 ? 1e4 : 0))) << i;
    EXPECT_LT(at[1].Distance(QvgFromOcc(d1)), 1e-9 * size) << i;
    EXPECT_LT(at[2].Distance(QvgFromOcc(d2)), 1e-9 * size) << i;
  }
}

TEST(QvgHelix, TurnsByItsFlagAndHasAllItsWidthInItsBox) {
  // A pitch of 2 * turn is a rise of 2 per radian, so a quarter turn ends at height turn / 2 on
  // both sides.
  const double turn = QvgMath::Pi2();
  EXPECT_LT(PointOf(*Helix(false, {1, 0, 0}, {0, 0, 0}, {0, 0, 1}, 2 * turn, 0), turn / 4)
                .Distance({0, 1, turn / 2}), 1e-15);
  EXPECT_LT(PointOf(*Helix(true, {1, 0, 0}, {0, 0, 0}, {0, 0, 1}, 2 * turn, 0), turn / 4)
                .Distance({0, -1, turn / 2}), 1e-15);

  const QvPtr<QvgCurve> helix = Helix(false, {5, 0, 0}, {0, 0, 0}, {0, 0, 1}, 1, 0);
  QvgBoundingBox box;
  ASSERT_EQ(kStatusOk, helix->GetAABox({0, 19 * turn}, box));
  EXPECT_LT(box.Diagonal().Distance({10, 10, 19}), 1e-12);

  Random random;
  for (int i = 0; i < 100; ++i) {
    // Every third helix has no growth and lies on a cylinder. Lengths up to 9 radians give both
    // parts of a turn and more than one.
    const QvPtr<QvgCurve> any = Helix(i % 2, random.Vector(), random.Vector(), random.Vector(),
                                      random(), i % 3 ? random() : 0);
    const double from = random(-10, 10), length = random(0.1, 9);
    ASSERT_EQ(kStatusOk, any->GetAABox({from, from + length}, box));
    for (int j = 0; j <= 200; ++j) {
      EXPECT_TRUE(box.IsPointIn(PointOf(*any, from + length * j / 200), 1e-12, false)) << i;
    }
  }
}

// Radius 2 + s, height s^2, angle 3 s: far from the origin the differences still have their digits.
TEST(QvgHelix, OfVariablePitchFollowsItsFunctions) {
  // Coefficients start at the constant term: {0, 0, 1} is s^2.
  const double radius[] = {2, 1}, height[] = {0, 0, 1}, angle[] = {0, 3}, none[4] = {};
  for (const bool orientation : {true, false}) {
    QvgHelix* made = nullptr;
    ASSERT_EQ(kStatusOk, QvgHelix::CreateVarPitch(
                             orientation, {10000, 0, 0}, {0, 0, 1}, {1, 0, 0},
                             new QvgMathPolynom1d(radius, 2), new QvgMathPolynom1d(height, 3),
                             new QvgMathPolynom1d(angle, 2), none, made));
    const QvPtr<QvgCurve> helix = made;
    // Here the set flag means +angle, the reverse of constant pitch.
    const double s = 0.4, r = 2 + s, sense = orientation ? 1 : -1;
    const double c = std::cos(3 * s), d = std::sin(3 * s);
    QvgVector3d at[3];
    ASSERT_EQ(kStatusOk, helix->Evaluate(s, 2, 1e-9, false, at));
    EXPECT_LT(at[0].Distance({10000 + r * c, sense * r * d, s * s}), 1e-11);
    // Tolerances widen from 1e-11 to 1e-4 and 0.01, as the derivatives are differences.
    EXPECT_LT(at[1].Distance({c - 3 * r * d, sense * (d + 3 * r * c), 2 * s}), 1e-4);
    EXPECT_LT(at[2].Distance({-6 * d - 9 * r * c, sense * (6 * c - 9 * r * d), 2}), 0.01);
  }
  // Creation accepts missing functions; evaluation is what fails.
  QvgHelix* none2 = nullptr;
  ASSERT_EQ(kStatusOk, QvgHelix::CreateVarPitch(true, {0, 0, 0}, {0, 0, 1}, {1, 0, 0}, nullptr,
                                                nullptr, nullptr, none, none2));
  const QvPtr<QvgCurve> empty = none2;
  QvgVector3d point;
  EXPECT_EQ(kStatusNullPointer, empty->EvaluatePoint(0, 1e-9, false, point));
}

// With a start radius of 0 the start gives no direction for X, so only the distance from the axis
// is tested: 1 after one turn. An axis without length is refused.
TEST(QvgHelix, MayStartOnItsAxis) {
  const QvPtr<QvgCurve> helix = Helix(false, {0, 0, 2}, {0, 0, 0}, {0, 0, 1}, 1, 1);
  EXPECT_NEAR(1, std::hypot(PointOf(*helix, QvgMath::Pi2()).x, PointOf(*helix, QvgMath::Pi2()).y),
              1e-15);
  QvgHelix* none = nullptr;
  EXPECT_EQ(kStatusInvalidInput,
            QvgHelix::CreateCstPitch(false, {1, 0, 0}, {0, 0, 0}, {0, 0, 0}, 1, 0, none));
}
