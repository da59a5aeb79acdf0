/*
 * Compares the derivatives that the maps give with differences of neighbouring values, on a curve
 * and a surface whose own derivatives are known in closed form. Further tests lead points back
 * through linear maps, take such maps apart into a frame and factors, and try the orders on both
 * sides of the limits.
 */
#include "geometry/core/QvgMathFunction3d.h"

#include <gtest/gtest.h>

#include "geometry/core/QvgAxis2Placement.h"
#include "tests/support/Random.h"

static QvgLinearTransfo3d* AnyLinear(Random& random) {
  double matrix[3][3], vector[3];
  for (double& value : vector) value = random(-1, 1);
  for (auto& row : matrix) {
    for (double& value : row) value = random(-1, 1);
  }
  return new QvgLinearTransfo3d(matrix, vector);
}

// A curve and a surface that bend in every direction, with their derivatives.
static QvgVector3d CurvePoint(double t, int n) {
  // A quarter turn more differentiates a sine or cosine once, and the inner factor 2 comes out
  // once for each order, hence 2^n. The 1.5 is a constant and drops out after order 0.
  const double turn = n * QvgMath::Pi_2();
  return {std::sin(t + turn) + (n == 0 ? 1.5 : 0), std::cos(2 * t + turn) * std::pow(2, n),
          std::exp(t)};
}
// Derivative i times along u and j times along v. In the last coordinate, 2u - v, a step along u
// brings a factor 2 and a quarter turn forward, and one along v a quarter turn back, hence i - j.
static QvgVector3d SurfacePoint(double u, double v, int i, int j) {
  return {std::exp(u + 0.5 * v) * std::pow(0.5, j),
          std::sin(u + i * QvgMath::Pi_2()) * std::cos(v + j * QvgMath::Pi_2()),
          std::sin(2 * u - v + (i - j) * QvgMath::Pi_2()) * std::pow(2, i)};
}

TEST(QvgMathFunction3d, DerivativesAgreeWithDifferences) {
  Random random;
  // The error of a central difference goes with h^2, about 1e-10, and its rounding with 1e-16 / h,
  // about 1e-11. Both stay below the 1e-8 allowed; a much smaller h would let rounding grow.
  const double h = 1e-5;
  for (int round = 0; round < 100; ++round) {
    const QvPtr<QvgMathFunction3d> map =
        round % 2 ? static_cast<QvgMathFunction3d*>(AnyLinear(random))
                  : new QvgNonLinearTransfo3d(AnyLinear(random), AnyLinear(random), 0, 0, 0, 0,
                                              random(0.3, 2));
    const double u = random(-1, 1), v = random(-1, 1);
    const auto along = [&](double d, int order) {
      QvgVector3d in[3], out[3];
      for (int i = 0; i < 3; ++i) in[i] = CurvePoint(u + d, i);
      EXPECT_EQ(kStatusOk, map->Evaluate1d(2, in, out));
      return out[order];
    };
    const auto on = [&](double du, double dv, int i, int j) {
      QvgVector3d in[9], out[9];
      for (int k = 0; k < 9; ++k) in[k] = SurfacePoint(u + du, v + dv, k / 3, k % 3);
      EXPECT_EQ(kStatusOk, map->Evaluate(2, in, out));
      return out[3 * i + j];
    };
    QvgVector3d point;
    ASSERT_EQ(kStatusOk, map->EvaluatePoint(CurvePoint(u, 0), point));
    // Both kinds compute the point and order 0 of a curve by the same steps, so no tolerance is
    // needed.
    EXPECT_EQ(point, along(0, 0));
    for (int n = 0; n < 2; ++n) {
      const double near = 1e-8 * (1 + along(0, n + 1).length());
      EXPECT_LT(along(0, n + 1).Distance((along(h, n) - along(-h, n)) / (2 * h)), near) << n;
    }
    // One step along u or v from these reaches total order 2, the last that the winding map
    // follows. The mixed derivative is reached twice, from (1, 0) and from (0, 1).
    for (const auto& [i, j] : {std::pair(0, 0), std::pair(1, 0), std::pair(0, 1)}) {
      const double near = 1e-8 * (1 + on(0, 0, i + 1, j).length() + on(0, 0, i, j + 1).length());
      EXPECT_LT(on(0, 0, i + 1, j).Distance((on(h, 0, i, j) - on(-h, 0, i, j)) / (2 * h)), near);
      EXPECT_LT(on(0, 0, i, j + 1).Distance((on(0, h, i, j) - on(0, -h, i, j)) / (2 * h)), near);
    }
  }
}

TEST(QvgMathFunction3d, LinearMapsLeadBackAndHaveAFrame) {
  Random random;
  for (int round = 0; round < 100; ++round) {
    const QvPtr<QvgLinearTransfo3d> map = AnyLinear(random);
    const QvgVector3d p = random.Vector();
    QvgVector3d image, back;
    map->EvaluatePoint(p, image);
    ASSERT_EQ(kStatusOk, map->InvPt(image, back));
    EXPECT_LT(back.Distance(p), 1e-9);

    // A map that is made of a frame and factors gives them back.
    const QvgAxis2Placement place = random.Placement();
    const QvgVector3d scale = random.Vector(0.1, 2), axes[3] = {
        place.GetXDirection(), place.GetYDirection(), place.GetZDirection()};
    // Row i becomes axis i times factor i; element 5, for example, is the z of the second axis
    // times the second factor. The vector part keeps its random values.
    for (int i = 0; i < 9; ++i) map->GetMat()[i] = axes[i / 3][i % 3] * scale[i / 3];
    QvgAxis2Placement found;
    QvgVector3d factors, expected;
    ASSERT_EQ(kStatusOk, map->GetPlacement(found, factors));
    map->EvaluatePoint(p, image);
    found.TransformPoint(factors.Scale(p), expected);
    EXPECT_LT(image.Distance(expected), 1e-13);
  }
  QvgVector3d untouched(7, 7, 7);
  // A new map has a zero matrix, which can't be inverted.
  EXPECT_EQ(kStatusSevere, QvgLinearTransfo3d().InvPt({1, 2, 3}, untouched));
  EXPECT_EQ(7, untouched.x);
}

TEST(QvgMathFunction3d, RefusesMissingMapsAndHighOrders) {
  Random random;
  // Order 4 on a surface would take (4 + 1)^2 = 25 vectors, so the arrays are long enough even for
  // the refused calls.
  std::vector<QvgVector3d> in(25, {1, 1, 1}), out(25, {7, 7, 7});
  QvgNonLinearTransfo3d map(AnyLinear(random), AnyLinear(random), 0, 0, 0, 0, 1);
  EXPECT_EQ(kStatusSevere, map.Evaluate1d(20, in.data(), out.data()));
  EXPECT_EQ(kStatusSevere, map.Evaluate(4, in.data(), out.data()));
  EXPECT_EQ(kStatusNullPointer, QvgNonLinearTransfo3d().Evaluate1d(1, in.data(), out.data()));
  for (const QvgVector3d& vector : out) EXPECT_EQ(7, vector.x);
  EXPECT_EQ(kStatusOk, map.Evaluate1d(19, in.data(), out.data()));
  EXPECT_EQ(kStatusOk, map.Evaluate(3, in.data(), out.data()));
  // With n = 3, entry 3 is the third derivative along v.
  EXPECT_EQ(QvgVector3d(), out[3]);  // derivatives above the second are not followed
}
