/*
 * Uses polynomials, for which the differences can be worked out by hand, to check values,
 * derivatives and the refusal of missing functions.
 */
#include "geometry/analytic/QvgEquationCurve.h"

#include <gtest/gtest.h>

// Coefficients start with the constant one: {5, 2} is 5 + 2s, which is 6 at 0.5.
static QvgMathFunction1d* Polynom(std::initializer_list<double> c) {
  return new QvgMathPolynom1d(c.begin(), static_cast<unsigned int>(c.size()));
}

TEST(QvgEquationCurve, FollowsItsFunctions) {
  for (const unsigned int dim : {2u, 3u}) {
    QvgEquationCurve* made = nullptr;
    ASSERT_EQ(kStatusOk, QvgEquationCurve::Create({0, 1}, Polynom({0, 1}), Polynom({0, 0, 1}),
                                                  Polynom({5, 2}), dim, made));
    const QvPtr<QvgCurve> curve = made;
    QvgVector3d at[3];
    ASSERT_EQ(kStatusOk, curve->Evaluate(0.5, 2, 1e-9, false, at));
    EXPECT_EQ(QvgVector3d(0.5, 0.25, dim == 3 ? 6 : 0), at[0]);
    // For s * s the forward difference at 0.5 is (0.251001 - 0.25) / 0.001 = 1.001, not 1. In two
    // dimensions z stays 0 despite its function.
    EXPECT_LT(at[1].Distance({1, 1.001, dim == 3 ? 2.0 : 0.0}), 1e-12);
    EXPECT_LT(at[2].Distance({0, 2, 0}), 1e-8);
    ASSERT_EQ(kStatusOk, curve->Evaluate(0.999, 1, 1e-9, false, at));
    EXPECT_NEAR(1.997, at[1].y, 1e-12);  // backwards, to stay inside
  }
}

TEST(QvgEquationCurve, NeedsItsFunctions) {
  // The pointers keep owning the functions, since each Create below is refused.
  QvPtr<QvgMathFunction1d> x = Polynom({0, 1}), y = Polynom({0, 1});
  QvgEquationCurve* made = nullptr;
  QvgVector3d point;
  EXPECT_EQ(kStatusInvalidInput, QvgEquationCurve::Create({0, 1}, x, y, nullptr, 4, made));
  EXPECT_EQ(kStatusNullPointer, QvgEquationCurve::Create({0, 1}, x, y, nullptr, 3, made));
  EXPECT_EQ(kStatusNullPointer, QvgEquationCurve::Create({0, 1}, x, nullptr, nullptr, 2, made));
  EXPECT_EQ(nullptr, made);
  EXPECT_EQ(kStatusNullPointer, QvgEquationCurve().AnalyticEvaluatePoint(0, 1e-9, false, point));
}
