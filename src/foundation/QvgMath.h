#pragma once

#include <cmath>

/// The numbers and comparisons that every geometric test takes from one place.
///
/// Careful: IsLess and IsMore are also true for equal values, and Infinite is 12345, a bound that
/// stands for none and is compared exactly.
class QvgMath {
 public:
  static constexpr double Infinite() { return 12345.0; }
  /// For bounds that come out of a calculation: from here on they stand for none.
  static constexpr double NearlyInfinite() { return Infinite() - Infinite() / 10000.0; }

  static constexpr double ZeroTol() { return 1e-12; }
  static constexpr double ZeroTolSq() { return 1e-24; }    // for squared lengths
  static constexpr double ZeroTolSqrt() { return 1e-6; }
  static constexpr double TolEvalPt() { return 5e-9; }     // for points on curves and surfaces

  static constexpr double Pi_2() { return 1.5707963267948966; }
  static constexpr double Pi() { return 3.141592653589793; }
  static constexpr double Pi3_2() { return 4.71238898038469; }
  static constexpr double Pi2() { return 6.283185307179586; }

  /// Grows with the size of x.
  static double ToleranceZero(double x) { return ZeroTol() * (std::fabs(x) + 1.0); }

  static bool IsZero(double a) { return std::fabs(a) < ZeroTol(); }
  static bool IsEqual(double a, double b) { return std::fabs(a - b) < Tolerance(a, b); }
  static bool IsLess(double a, double b) { return a - b < Tolerance(a, b); }
  static bool IsMore(double a, double b) { return a - b > -Tolerance(a, b); }

  /// Of equal values, the second.
  template <class T>
  static constexpr T Max(T a, T b) {
    return a > b ? a : b;
  }
  template <class T>
  static constexpr T Min(T a, T b) {
    return a < b ? a : b;
  }

  static double Atan2(double y, double x) { return y == 0.0 && x == 0.0 ? 0.0 : std::atan2(y, x); }

  // Rounding may carry a sine or cosine just beyond 1.
  static double ASin(double a) { return std::asin(ToUnit(a)); }
  static double ACos(double a) { return std::acos(ToUnit(a)); }

 private:
  static double Tolerance(double a, double b) {
    return ToleranceZero(std::fabs(a) > std::fabs(b) ? a : b);
  }
  static double ToUnit(double a) { return a > 1.0 ? 1.0 : a < -1.0 ? -1.0 : a; }
};
