#pragma once

/// How much each control point of a B-spline counts at one parameter: the point there is their sum,
/// each times its value.  Only `degree` + 1 points in a row count at all.
///
///     const QvgSplineBasis basis(flatKnots, poleCount, /*degree=*/3, u, /*order=*/1);
///     for (int i = 0; i <= 3; ++i) tangent += basis.values[1][i] * poles[basis.first + i];
///
/// On an inner knot the span behind it counts.
struct QvgSplineBasis {
  static constexpr int kMaxDegree = 25, kMaxOrder = 4;

  /// `knots` repeat as often as they count; u lies between the ends.
  QvgSplineBasis(const double* knots, int poleCount, int degree, double u, int order);

  int first = 0;  // the first point that counts
  /// [derivative][point]
  double values[kMaxOrder + 1][kMaxDegree + 1];
};

/// What a point of a spline takes of theEvaluations; a curve has its degree twice.  The work grows
/// with the square of the degree, but usual ones, up to 11, all count as one.
constexpr unsigned int QvgCostOfSplinePoint(int uDegree, int vDegree) {
  return 1 + (uDegree * uDegree + vDegree * vDegree) / (2 * 12 * 12);
}
