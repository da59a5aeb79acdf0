/*
 * Tests the matrix on a small system with a known solution and on singular or ill-fitting input,
 * then the solvers for polynomials of degree 2 to 4. Those get products of known linear factors,
 * so their roots can be compared with the ones put in.
 */
#include "geometry/core/QvgMatrix.h"

#include <gtest/gtest.h>

#include <cmath>

#include "geometry/core/QvgResolvePoly.h"
#include "tests/support/Random.h"

TEST(QvgMatrix, SolvesAndInverts) {
  QvgMatrix a(1, 2, 1, 2);
  a(1, 1) = 2;
  a(1, 2) = 1;
  a(2, 1) = 4;
  a(2, 2) = 3;
  QvgVector b(1, 2), x(1, 2, 7.0);
  b(1) = 4;
  b(2) = 10;
  ASSERT_EQ(kStatusOk, a.Gauss_Solve(b, x));
  EXPECT_DOUBLE_EQ(1, x(1));
  EXPECT_DOUBLE_EQ(2, x(2));
  EXPECT_DOUBLE_EQ(10, (a * x)(2));
  EXPECT_EQ(2, a.Determinant());

  QvgMatrix inverse = a;
  ASSERT_EQ(kStatusOk, inverse.Invert());
  EXPECT_DOUBLE_EQ(1, (a * inverse)(1, 1));
  EXPECT_DOUBLE_EQ(0, (a * inverse)(2, 1));

  // Two equal rows make it singular. The x of the first solve and the ones in the matrix must
  // outlast the failures.
  QvgMatrix singular(1, 2, 1, 2, 1.0);
  EXPECT_EQ(kStatusException, singular.Gauss_Solve(b, x));
  EXPECT_DOUBLE_EQ(2, x(2));
  EXPECT_EQ(kStatusException, singular.Invert());
  EXPECT_EQ(1, singular(2, 2));
  EXPECT_EQ(5, (QvgMatrix(0, 2, 0, 2) * QvgVector(1, 2, 5.0))(1)) << "sizes don't fit: v itself";
  EXPECT_THROW(a.Row(3, x), Standard_Failure);
}

// Multiplies (x - r) for every root.
static std::vector<double> Product(const std::vector<double>& roots) {
  // Coefficients run from the highest power down. The roots 2 and 3 give {1}, {1, -2} and {1, -5,
  // 6}. The inner loop runs backwards because c[i] needs the c[i - 1] from before this root.
  std::vector<double> c = {1};
  for (double r : roots) {
    c.push_back(0);
    for (std::size_t i = c.size() - 1; i > 0; --i) c[i] -= r * c[i - 1];
  }
  return c;
}

static unsigned int Solve(const std::vector<double>& c, double* roots) {
  // An odd start value, so that a solver that doesn't set the count is noticed.
  unsigned int count = 77;
  enum_QvStatus status = kStatusOk;
  switch (c.size()) {
    case 3: status = QvgResolvePoly::QvgResovePoly2(c[0], c[1], c[2], count, roots); break;
    case 4: status = QvgResolvePoly::QvgResovePoly3(c[0], c[1], c[2], c[3], count, roots); break;
    case 5:
      status = QvgResolvePoly::QvgResovePoly4(c[0], c[1], c[2], c[3], c[4], count, roots);
      break;
  }
  EXPECT_EQ(kStatusOk, status);
  return count;
}

TEST(QvgResolvePoly, FindsTheRootsOfProducts) {
  Random random;
  for (int round = 0; round < 20000; ++round) {
    std::vector<double> known(2 + round % 3);
    for (double& r : known) r = random(-5, 5);
    // Half of the time the curve touches zero without crossing it, once or twice.
    if (round % 4 >= 2) {
      // Two roots become one double root, three a double and a single one, four two double ones. A
      // double root is still expected to be counted twice.
      known[1] = known[0];
      if (known.size() == 4) known[3] = known[2];
      // Rounding makes one root of two double ones this close.
      if (std::fabs(known[0] - known.back()) < 1e-2 && known.size() > 2) continue;
    }
    double roots[4];
    const unsigned int count = Solve(Product(known), roots);
    EXPECT_EQ(known.size(), count);
    for (double r : known) {
      // Looks for the nearest root found, so the solvers may answer in any order.
      double closest = 1e9;
      for (unsigned int i = 0; i < count; ++i) {
        closest = std::min(closest, std::fabs(roots[i] - r));
      }
      // Close roots answer to rounding with its square root, or worse.
      EXPECT_LT(closest, 1e-3) << ::testing::PrintToString(known);
    }
  }
}

TEST(QvgResolvePoly, AnswersOddPolynomials) {
  double roots[4];
  unsigned int count = 77;
  EXPECT_EQ(0u, Solve({1, 0, 1}, roots));
  // A leading 0 lowers the degree: 2x - 1 has the single root 0.5.
  EXPECT_EQ(1u, Solve({0, 2, -1}, roots));
  EXPECT_EQ(0.5, roots[0]);
  EXPECT_EQ(kStatusSevere, QvgResolvePoly::QvgResovePoly2(1, NAN, 0, count, roots));
  EXPECT_EQ(77u, count);
  // Here every x is a root, which has a status of its own and a count of 0.
  EXPECT_EQ(kStatusFullSolution, QvgResolvePoly::QvgResovePoly4(0, 0, 0, 0, 0, count, roots));
  EXPECT_EQ(0u, count);
}
