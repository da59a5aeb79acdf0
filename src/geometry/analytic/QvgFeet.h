#pragma once

#include <algorithm>
#include <cmath>

#include "foundation/QvArrays.h"
#include "foundation/QvgVector.h"

class QvgCurve;

// Feet of perpendiculars on curves that a formula gives.  The kind finds the places where they can
// be, so that none is missed; the rest is the same for all of them.

/// The zero between two places where f has opposite signs: Newton's steps, or halves where these
/// leave the interval or hardly shorten it.
template <class Function, class Slope>
double QvgZeroBetween(Function f, Slope slope, double below, double above) {
  if (f(below) > 0.0) std::swap(below, above);
  double x = (below + above) / 2, last = std::fabs(above - below);
  for (int i = 0; i < 200 && last > 4e-16 * std::fabs(x); ++i) {
    const double value = f(x);
    (value < 0.0 ? below : above) = x;
    double next = x - value / slope(x);
    const bool isInside = next > std::min(below, above) && next < std::max(below, above);
    if (!isInside || std::fabs(next - x) > last / 2) next = (below + above) / 2;
    last = std::fabs(next - x);
    x = next;
  }
  return x;
}

/// The zeros of f between the first and the last of `count` places, where f only rises or only
/// falls from one place to the next.  Answers how many there are, at most count - 1.
template <class Function, class Slope>
unsigned int QvgZerosBetween(Function f, Slope slope, const double* places, unsigned int count,
                             double* zeros) {
  unsigned int n = 0;
  for (unsigned int i = 1; i < count; ++i) {
    if (places[i] == places[i - 1]) continue;
    const double before = f(places[i - 1]), after = f(places[i]);
    if (after == 0.0) {
      zeros[n++] = places[i];
    } else if (before * after < 0.0) {
      zeros[n++] = QvgZeroBetween(f, slope, places[i - 1], places[i]);
    }
  }
  return n;
}

/// Chooses among `n` feet, given by their s, what AnalyticPointSolve of a curve answers (see
/// QvgCurve).  With `closestOnly` that is the nearest one, or an end of the trimmed curve when that
/// is nearer.  Otherwise it is all of them, or those that lie at `distance`; when none does, again
/// the nearest.
enum_QvStatus QvgChooseFeet(const QvgCurve& curve, const double* feet, unsigned int n,
                            bool closestOnly, const QvgVector3d& point, double tol,
                            bool onExtension, const double* distance, QvTArray<double>& solutions);
