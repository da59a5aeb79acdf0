#pragma once

#include <vector>

#include "geometry/nurbs/QvgBSplineCurve.h"

/// The B-spline with these poles and the knots 0, 1, 2 and so on, from the first pole to the last.
/// With the degree 1 it is a line through all of them.  Null when they are too few.
///
///     const QvPtr<QvgBSplineCurve> corner = EvenSpline({{0, 0, 0}, {4, 0, 0}, {4, 3, 0}}, 1);
inline QvPtr<QvgBSplineCurve> EvenSpline(const std::vector<QvgVector3d>& poles,
                                         unsigned int degree = 3, unsigned int dimension = 3) {
  QvTStructArray<QvgVector3d> list;
  for (const QvgVector3d& pole : poles) list.Add(pole);
  QvTArray<double> knots;
  QvTArray<unsigned int> mults;
  for (unsigned int i = 0; i + degree <= poles.size(); ++i) {
    knots.Add(i);
    mults.Add(i == 0 || i + degree == poles.size() ? degree + 1 : 1);
  }
  QvPtr<QvgBSplineCurve> spline;
  QvgBSplineCurve::Create(list, nullptr, knots, mults, degree, dimension, nullptr, QvOut(spline));
  return spline;
}
