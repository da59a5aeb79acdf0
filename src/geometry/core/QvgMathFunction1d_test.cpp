/*
 * Checks the value, the status and the copy of each kind of one-variable function against a table,
 * and then the limit on the work of nested ones. What the helpers build belongs to the function it
 * is put into, or to a QvPtr. A row is evaluated, copied and let go, and then the copy must give
 * the same answer.
 */
#include "geometry/core/QvgMathFunction1d.h"

#include <gtest/gtest.h>

#include <cmath>

#include "foundation/QvBudget.h"
#include "foundation/QvScopedValue.h"

static QvgMathFunction1d* Polynom(std::initializer_list<double> c) {
  return new QvgMathPolynom1d(c.begin(), static_cast<unsigned int>(c.size()));
}

static QvgMathFunction1d* Combination(std::initializer_list<QvgMathFunction1d*> functions,
                                      std::initializer_list<double> coefficients) {
  return new QvgMathCombination1d(
      QvTArray<QvgMathFunction1d*>(static_cast<unsigned int>(functions.size()), functions.begin()),
      QvTArray<double>(static_cast<unsigned int>(coefficients.size()), coefficients.begin()));
}

TEST(QvgMathFunction1d, EveryKindHasItsValueAndSoHasItsCopy) {
  // Stands in the result before a call and is what the failing rows expect, so a failure that
  // writes something shows up. No row that succeeds yields 77.
  const double untouched = 77;
  // The wave has the angle 3 * 0.4 - 0.5 = 0.7. The combinations reach 11 in two ways: 2 * 3 with
  // the 5 left over as the constant, and 2 * 3 + 5 * 1 with a constant polynomial as second
  // function.
  const struct {
    const char* what;
    QvgMathFunction1d* function;
    double x;
    enum_QvStatus status;
    double value;
  } cases[] = {
      {"no kind", new QvgMathFunction1d, 1, kStatusSevere, untouched},
      {"1 + 2x + 3x^2", Polynom({1, 2, 3}), 2, kStatusOk, 17},
      {"no coefficients", Polynom({}), 2, kStatusOk, 0},
      {"a wave", new QvgMathTrigonometric1d(2, 0.5, 3, 1), 0.4, kStatusOk, 1 + 2 * std::cos(0.7)},
      {"arc tangent", new QvgMathArctanCos1d(2, 3, 4, 5, 6), 1, kStatusOk,
       2 * std::atan(3 * std::cos(9.0))},
      {"a fraction", new QvgMathFraction1d(Polynom({1}), Polynom({0, 1})), 4, kStatusOk, 0.25},
      {"over 0", new QvgMathFraction1d(Polynom({1}), Polynom({0, 1})), 0, kStatusSevere, untouched},
      {"without denominator", new QvgMathFraction1d(Polynom({1}), nullptr), 4, kStatusNullPointer,
       untouched},
      {"of a part without value",
       new QvgMathFraction1d(new QvgMathFraction1d(Polynom({1}), Polynom({0})), Polynom({1})), 4,
       kStatusSevere, untouched},
      {"a combination with its constant", Combination({Polynom({0, 1})}, {2, 5}), 3, kStatusOk, 11},
      {"one from a file", Combination({Polynom({0, 1}), Polynom({1})}, {2, 5}), 3, kStatusOk, 11},
      {"too many coefficients", Combination({Polynom({0, 1})}, {2, 5, 6}), 3, kStatusSevere,
       untouched},
      {"none", Combination({}, {}), 3, kStatusSevere, untouched},
      {"a missing part", Combination({nullptr}, {2}), 3, kStatusSevere, untouched},
      {"(2x)^2", new QvgMathComposition1d(Polynom({0, 2}), Polynom({0, 0, 1})), 3, kStatusOk, 36},
      {"without inner function", new QvgMathComposition1d(nullptr, Polynom({1})), 3,
       kStatusNullPointer, untouched},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    QvPtr<QvgMathFunction1d> function = c.function;
    double value = untouched;
    EXPECT_EQ(c.status, function->Evaluate(c.x, value));
    EXPECT_DOUBLE_EQ(c.value, value);

    const QvPtr<QvgMathFunction1d> copy = function->Clone();
    // The base class has no copy, so its row ends here.
    if (!copy) continue;
    EXPECT_EQ(function->GetType(), copy->GetType());
    function = nullptr;  // the copy has parts of its own
    value = untouched;
    EXPECT_EQ(c.status, copy->Evaluate(c.x, value));
    EXPECT_DOUBLE_EQ(c.value, value);
  }
}

// A file of a kilobyte may nest them by the million.
TEST(QvgMathFunction1d, EndsWhenItsPartsTakeTooLong) {
  QvPtr<QvgMathFunction1d> function = Polynom({1});
  // A round adds two copies of the function and the constant 1, which takes the value from v to 2v
  // + 1: 1, 3, 7 and, after 12 rounds, 2^13 - 1 = 8191.
  for (int i = 0; i < 12; ++i) {
    function = Combination({function->Clone(), function->Clone(), Polynom({1})}, {1, 1, 1});
  }
  double value = 0;
  // Both calls below draw on this one allowance: the first fits into it, and what is left is too
  // little for the second.
  const QvScopedValue evaluations(theEvaluations.left, 2000);
  EXPECT_EQ(kStatusOk, function->Evaluate(1, value));
  EXPECT_EQ(8191, value);
  EXPECT_EQ(kStatusSevere, function->Evaluate(1, value));
}
