#pragma once

#include <cmath>

#include "foundation/QvgVector.h"

class QvgCurve;

/// A number or a vector that changes along a path: its value, and its first two derivatives by the
/// path's parameter.  Ordinary arithmetic then derives as it goes:
///
///     const QvgAlongPath<QvgVector3d> way = foot - centre;
///     const QvgAlongPath<double> squared = Dot(way, way);    // squared.d[1] is 2 way . way'
///
/// Derivatives that nobody filled in only spoil those of their own order and above.
template <class T>
struct QvgAlongPath {
  QvgAlongPath() = default;
  QvgAlongPath(const T& value) : d{value, T(), T()} {}  // the same all along
  QvgAlongPath(const T& value, const T& first, const T& second) : d{value, first, second} {}

  QvgAlongPath operator+(const QvgAlongPath& o) const {
    return {d[0] + o.d[0], d[1] + o.d[1], d[2] + o.d[2]};
  }
  QvgAlongPath operator-(const QvgAlongPath& o) const {
    return {d[0] - o.d[0], d[1] - o.d[1], d[2] - o.d[2]};
  }

  T d[3] = {};
};

using QvgNumberAlongPath = QvgAlongPath<double>;
using QvgVectorAlongPath = QvgAlongPath<QvgVector3d>;

/// For any product that is linear in both factors.
template <class A, class B, class Product>
auto QvgProductAlongPath(const QvgAlongPath<A>& a, const QvgAlongPath<B>& b, Product product)
    -> QvgAlongPath<decltype(product(a.d[0], b.d[0]))> {
  return {product(a.d[0], b.d[0]), product(a.d[1], b.d[0]) + product(a.d[0], b.d[1]),
          product(a.d[2], b.d[0]) + 2.0 * product(a.d[1], b.d[1]) + product(a.d[0], b.d[2])};
}
template <class T>
QvgAlongPath<T> operator*(const QvgNumberAlongPath& a, const QvgAlongPath<T>& b) {
  return QvgProductAlongPath(a, b, [](double f, const T& t) { return f * t; });
}
template <class T>
QvgAlongPath<T> operator*(double f, const QvgAlongPath<T>& a) {
  return {f * a.d[0], f * a.d[1], f * a.d[2]};
}
inline QvgNumberAlongPath Dot(const QvgVectorAlongPath& a, const QvgVectorAlongPath& b) {
  return QvgProductAlongPath(a, b, [](const QvgVector3d& p, const QvgVector3d& q) {
    return p.dot(q);
  });
}
inline QvgVectorAlongPath Cross(const QvgVectorAlongPath& a, const QvgVectorAlongPath& b) {
  return QvgProductAlongPath(a, b, [](const QvgVector3d& p, const QvgVector3d& q) {
    return p * q;
  });
}

/// f(x), given the values of f, f' and f'' at x.
inline QvgNumberAlongPath QvgChainAlongPath(const QvgNumberAlongPath& x, double f, double df,
                                            double ddf) {
  return {f, df * x.d[1], df * x.d[2] + ddf * x.d[1] * x.d[1]};
}
inline QvgNumberAlongPath Reciprocal(const QvgNumberAlongPath& x) {
  const double r = 1.0 / x.d[0];
  return QvgChainAlongPath(x, r, -r * r, 2.0 * r * r * r);
}
inline void SinCos(const QvgNumberAlongPath& x, QvgNumberAlongPath& sine,
                   QvgNumberAlongPath& cosine) {
  const double s = std::sin(x.d[0]), c = std::cos(x.d[0]);
  sine = QvgChainAlongPath(x, s, c, -s);
  cosine = QvgChainAlongPath(x, c, -s, -c);
}
/// The vector made 1 long.  One without length gives no numbers.
inline QvgVectorAlongPath Unit(const QvgVectorAlongPath& v) {
  return {v.d[0] / v.d[0].length(), v.d[0].NormalizedDerivative(v.d[1]),
          v.d[0].NormalizedDerivative2(v.d[1], v.d[2])};
}

/// The point of a curve and its derivatives up to `order`, at most 3.  Many kinds know two: then
/// the third comes from the second ones beside.
enum_QvStatus QvgEvaluateUpToThird(const QvgCurve& curve, double t, unsigned int order, double tol,
                                   QvgVector3d* out);
