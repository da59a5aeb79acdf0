#pragma once

#include <cmath>

#include "foundation/QvgVector.h"

/// A number or vector that changes with a parameter, together with its first three derivatives.
/// What is calculated from such values then has the derivatives of the result, without a formula of
/// its own for each:
///
///     const QvgSeries<QvgVector3d> way(derivativesOfCurve, /*order=*/3);
///     const QvgSeries<double> length = QvgPower(QvgDot(way, way), 0.5);
///     const double bending = length.Derivative(2);
///
/// Kept are the coefficients of f(t + h) = c0 + c1 h + c2 h^2 + c3 h^3.
template <class Value>
struct QvgSeries {
  static constexpr int kOrder = 3;

  QvgSeries() = default;
  /// The derivatives above `order` count as zero.
  QvgSeries(const Value* derivatives, int order) {
    for (int k = 0; k <= order && k <= kOrder; ++k) c[k] = derivatives[k] / kFactorial[k];
  }
  Value Derivative(int k) const { return c[k] * kFactorial[k]; }

  QvgSeries operator+(const QvgSeries& other) const {
    return Each([&](int k) { return c[k] + other.c[k]; });
  }
  QvgSeries operator-(const QvgSeries& other) const {
    return Each([&](int k) { return c[k] - other.c[k]; });
  }
  QvgSeries operator*(double factor) const {
    return Each([&](int k) { return c[k] * factor; });
  }

  template <class Term>
  static QvgSeries Each(Term term) {
    QvgSeries result;
    for (int k = 0; k <= kOrder; ++k) result.c[k] = term(k);
    return result;
  }

  static constexpr double kFactorial[kOrder + 1] = {1, 1, 2, 6};
  Value c[kOrder + 1] = {};
};

/// `product` multiplies two single values.
template <class Result, class A, class B, class Product>
QvgSeries<Result> QvgMultiply(const QvgSeries<A>& a, const QvgSeries<B>& b, Product product) {
  return QvgSeries<Result>::Each([&](int k) {
    Result sum{};
    for (int i = 0; i <= k; ++i) sum += product(a.c[i], b.c[k - i]);
    return sum;
  });
}
template <class Value>
QvgSeries<Value> operator*(const QvgSeries<double>& a, const QvgSeries<Value>& b) {
  return QvgMultiply<Value>(a, b, [](double x, const Value& y) { return x * y; });
}
inline QvgSeries<double> QvgDot(const QvgSeries<QvgVector3d>& a, const QvgSeries<QvgVector3d>& b) {
  return QvgMultiply<double>(a, b, [](auto& x, auto& y) { return x.dot(y); });
}
inline QvgSeries<QvgVector3d> QvgCross(const QvgSeries<QvgVector3d>& a,
                                       const QvgSeries<QvgVector3d>& b) {
  return QvgMultiply<QvgVector3d>(a, b, [](auto& x, auto& y) { return x * y; });
}

/// a^p for a above 0.  From  a (a^p)' = p a' a^p  follows one coefficient after the other.
inline QvgSeries<double> QvgPower(const QvgSeries<double>& a, double p) {
  QvgSeries<double> power;
  power.c[0] = std::pow(a.c[0], p);
  for (int k = 1; k <= power.kOrder; ++k) {
    double sum = 0.0;
    for (int i = 1; i <= k; ++i) sum += (p * i - (k - i)) * a.c[i] * power.c[k - i];
    power.c[k] = sum / (k * a.c[0]);
  }
  return power;
}
inline QvgSeries<QvgVector3d> QvgUnit(const QvgSeries<QvgVector3d>& v) {
  return QvgPower(QvgDot(v, v), -0.5) * v;
}

/// The same for an angle: (cos a)' = -a' sin a, and (sin a)' = a' cos a.
inline void QvgCosSin(const QvgSeries<double>& angle, QvgSeries<double>& cosine,
                      QvgSeries<double>& sine) {
  cosine.c[0] = std::cos(angle.c[0]);
  sine.c[0] = std::sin(angle.c[0]);
  for (int k = 1; k <= angle.kOrder; ++k) {
    cosine.c[k] = sine.c[k] = 0.0;
    for (int i = 1; i <= k; ++i) {
      cosine.c[k] -= i * angle.c[i] * sine.c[k - i] / k;
      sine.c[k] += i * angle.c[i] * cosine.c[k - i] / k;
    }
  }
}
