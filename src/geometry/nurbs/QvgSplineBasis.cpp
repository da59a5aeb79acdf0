#include "geometry/nurbs/QvgSplineBasis.h"

#include <algorithm>

// The basis functions of degree d are made of those of degree d - 1.  The function r of these, of
// the d that are not zero on the span from t[0] to t[1], reaches from t[r - d + 1] to t[r + 1].
// With
//
//     a = (u - t[r - d + 1]) / (t[r + 1] - t[r - d + 1])
//
// it gives the part 1 - a of itself to the new function r, and the part a to the new one r + 1.  To
// their derivatives it gives d / (t[r + 1] - t[r - d + 1]) of itself: less for r, more for r + 1.
//
// Where knots count several times, neighbours reach equally far.  Most surfaces have no inner knots
// at all, so that one division does for all functions.
template <typename Factor, typename Share>
static void stShareOut(const double* t, int d, double* values, Factor factorOf, Share share) {
  double from = 0.0, to = 0.0, factor = 0.0;
  values[d] = 0.0;
  for (int r = d - 1; r >= 0; --r) {
    if (t[r + 1] != to || t[r - d + 1] != from) {
      from = t[r - d + 1];
      to = t[r + 1];
      factor = factorOf(from, to);
    }
    share(factor, values[r], values[r + 1]);
  }
}

static void stRaise(const double* t, int d, double u, double* values) {
  stShareOut(
      t, d, values, [u](double from, double to) { return (u - from) / (to - from); },
      [](double a, double& value, double& next) {
        next += a * value;
        value *= 1.0 - a;
      });
}

static void stDeriveRaised(const double* t, int d, double* values) {
  stShareOut(
      t, d, values, [d](double from, double to) { return d / (to - from); },
      [](double factor, double& value, double& next) {
        const double part = factor * value;
        next += part;
        value = -part;
      });
}

QvgSplineBasis::QvgSplineBasis(const double* knots, int poleCount, int degree, double u,
                               int order) {
  // The last span has its end too.
  const double* const t = std::upper_bound(knots + degree + 1, knots + poleCount, u) - 1;
  first = static_cast<int>(t - knots) - degree;

  double* const points = values[0];
  points[0] = 1.0;
  for (int d = 0;; ++d) {
    // From the functions of degree d on, each further degree is a derivative.
    const int k = degree - d;
    if (k > 0 && k <= order) {
      std::copy(points, points + d + 1, values[k]);
      for (int raised = d + 1; raised <= degree; ++raised) stDeriveRaised(t, raised, values[k]);
    }
    if (d == degree) break;
    stRaise(t, d + 1, u, points);
  }
  for (int k = degree + 1; k <= order; ++k) std::fill(values[k], values[k] + degree + 1, 0.0);
}
