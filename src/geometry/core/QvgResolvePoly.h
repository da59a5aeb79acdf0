#pragma once

#include "foundation/QvStatus.h"

/// The real roots of polynomials up to degree 4, coefficients from the highest degree down.  A
/// double root is given twice.  `roots` has room for as many values as the degree; they come in
/// no order.  Answers 302 with count 0 when every number is a root, -1 with `count` untouched
/// when the polynomial could not be solved.
///
///     double roots[2];
///     unsigned int count = 0;
///     if (QvFailed(QvgResolvePoly::QvgResovePoly2(1, -3, 2, count, roots))) return ...;
class QvgResolvePoly {
 public:
  static enum_QvStatus QvgResovePoly2(const double& a, const double& b, const double& c,
                                      unsigned int& count, double* roots);
  static enum_QvStatus QvgResovePoly3(const double& a, const double& b, const double& c,
                                      const double& d, unsigned int& count, double* roots);
  static enum_QvStatus QvgResovePoly4(const double& a, const double& b, const double& c,
                                      const double& d, const double& e, unsigned int& count,
                                      double* roots);
};
