#include "geometry/core/QvgResolvePoly.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <math_DirectPolynomialRoots.hxx>

namespace {

struct Polynomial {
  int degree;
  double c[5];  // from the highest degree down

  double At(double x, double& slope) const {
    double value = 0.0;
    slope = 0.0;
    for (int i = 0; i <= degree; ++i) {
      slope = slope * x + value;
      value = value * x + c[i];
    }
    return value;
  }
  // What rounding alone can make of a value that ought to be 0.
  double NoiseAt(double x) const {
    double size = 0.0;
    for (int i = 0; i <= degree; ++i) size = size * std::fabs(x) + std::fabs(c[i]);
    return 8.0 * DBL_EPSILON * size;
  }
  Polynomial Derivative() const {
    Polynomial d{degree - 1, {}};
    for (int i = 0; i < degree; ++i) d.c[i] = (degree - i) * c[i];
    return d;
  }
};

void stAddLostDoubleRoots(const Polynomial& p, unsigned int& count, double* roots);

math_DirectPolynomialRoots stDirectRoots(const Polynomial& p) {
  const double* c = p.c;
  switch (p.degree) {
    case 2: return {c[0], c[1], c[2]};
    case 3: return {c[0], c[1], c[2], c[3]};
    default: return {c[0], c[1], c[2], c[3], c[4]};
  }
}

// The closed formulas are off by up to 7e-4 where roots are close.  Longer steps than that would
// leave for another root.
double stPolished(const Polynomial& p, double x) {
  double slope = 0.0;
  double value = p.At(x, slope);
  for (int i = 0; i < 8 && value != 0.0 && slope != 0.0; ++i) {
    const double next = x - value / slope;
    const double nextValue = p.At(next, slope);
    if (!(std::fabs(nextValue) < std::fabs(value)) ||
        std::fabs(next - x) > 1e-3 * (1.0 + std::fabs(x))) {
      break;
    }
    x = next;
    value = nextValue;
  }
  return x;
}

enum_QvStatus stResolve(const Polynomial& p, unsigned int& count, double* roots) {
  // The formulas would answer with roots that are no numbers.
  if (!std::all_of(p.c, p.c + p.degree + 1, [](double c) { return std::isfinite(c); })) {
    return kStatusSevere;
  }
  const math_DirectPolynomialRoots direct = stDirectRoots(p);
  if (!direct.IsDone()) return kStatusSevere;
  count = 0;
  if (direct.InfiniteRoots()) return kStatusFullSolution;
  for (int i = 1; i <= direct.NbSolutions(); ++i) roots[count++] = stPolished(p, direct.Value(i));
  if (p.degree > 2) stAddLostDoubleRoots(p, count, roots);
  return kStatusOk;
}

bool stAreClose(double a, double b) { return std::fabs(a - b) < 1e-3 * (1.0 + std::fabs(b)); }

// Takes out one value that is there more than once; false when there is none.
bool stDropRepeatedRoot(unsigned int& count, double* roots) {
  for (unsigned int i = 0; i + 1 < count; ++i) {
    double* last = roots + count - 1;
    double* twin = std::find_if(roots + i + 1, last + 1, [&](double root) {
      return stAreClose(root, roots[i]);
    });
    if (twin > last) continue;
    *twin = *last;
    --count;
    return true;
  }
  return false;
}

// Where the curve touches zero without crossing it, the formulas may miss it, and may give
// another root more than once instead: in one cubic out of six with a double root, in one quartic
// out of four.  Such a point is a root of the derivative too.
void stAddLostDoubleRoots(const Polynomial& p, unsigned int& count, double* roots) {
  double turns[3];
  unsigned int turnCount = 0;
  if (QvFailed(stResolve(p.Derivative(), turnCount, turns))) return;
  for (unsigned int i = 0; i < turnCount; ++i) {
    const double x = turns[i];
    const bool known =
        std::any_of(roots, roots + count, [x](double root) { return stAreClose(root, x); });
    double slope = 0.0;
    if (known || std::fabs(p.At(x, slope)) > p.NoiseAt(x)) continue;
    while (count + 2 > unsigned(p.degree)) {
      if (!stDropRepeatedRoot(count, roots)) return;
    }
    roots[count++] = x;
    roots[count++] = x;
  }
}

}  // namespace

enum_QvStatus QvgResolvePoly::QvgResovePoly2(const double& a, const double& b, const double& c,
                                             unsigned int& count, double* roots) {
  return stResolve({2, {a, b, c}}, count, roots);
}

enum_QvStatus QvgResolvePoly::QvgResovePoly3(const double& a, const double& b, const double& c,
                                             const double& d, unsigned int& count,
                                             double* roots) {
  return stResolve({3, {a, b, c, d}}, count, roots);
}

enum_QvStatus QvgResolvePoly::QvgResovePoly4(const double& a, const double& b, const double& c,
                                             const double& d, const double& e,
                                             unsigned int& count, double* roots) {
  return stResolve({4, {a, b, c, d, e}}, count, roots);
}
