#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
#include "foundation/QvTypeCodes.h"
#include "geometry/core/QvgCopiedKind.h"

/// A function of one number, by which files describe curves of their own: one for each coordinate
/// of an equation curve, three for a helix of varying pitch.
///
///     const double c[] = {1, 2, 3};
///     double value = 0;
///     QvgMathPolynom1d(c, 3).Evaluate(2, value);    // 1 + 2 x + 3 x^2 = 17
///
/// A function owns the functions it is made of, and a copy has copies of them.  What fails leaves
/// its result as it was.
class QvgMathFunction1d
    : public QvKindRoot<QvgMathFunction1d, QvgCountedObjectWithType, kTypeMathFunction1d> {
 public:
  /// `out` is a new function that the caller owns.  Answers -1 for what is no kind.
  virtual enum_QvStatus Copy(QvgMathFunction1d*& out) const;
  /// f(x).  Answers -1 where the function has no value, and 200 when a part is missing.
  virtual enum_QvStatus Evaluate(double x, double& value) const;

  /// For QvPtrHas; null when there is no copy.
  QvgMathFunction1d* Clone() const;
};

/// c0 + c1 x + c2 x^2 + ...; 0 without coefficients.
class QvgMathPolynom1d
    : public QvgCopiedKind<QvgMathPolynom1d, QvgMathFunction1d, kTypeMathPolynom1d> {
 public:
  QvgMathPolynom1d() = default;
  explicit QvgMathPolynom1d(const QvTArray<double>& coefficients) : m_coefficients(coefficients) {}
  QvgMathPolynom1d(const double* coefficients, unsigned int count)
      : m_coefficients(count, coefficients) {}

  /// c0 first.
  QvTArray<double>& Coeff() { return m_coefficients; }
  const QvTArray<double>& Coeff() const { return m_coefficients; }

  // See QvgMathFunction1d.
  enum_QvStatus Evaluate(double x, double& value) const override;

 private:
  QvTArray<double> m_coefficients;
};

/// offset + amplitude cos(frequency x - phase), in radians.
class QvgMathTrigonometric1d
    : public QvgCopiedKind<QvgMathTrigonometric1d, QvgMathFunction1d, kTypeMathTrigonometric1d> {
 public:
  QvgMathTrigonometric1d() = default;
  QvgMathTrigonometric1d(double amplitude, double phase, double frequency, double offset)
      : m_amplitude(amplitude), m_phase(phase), m_frequency(frequency), m_offset(offset) {}

  const double& GetAmplitute() const { return m_amplitude; }
  const double& GetPhase() const { return m_phase; }
  const double& GetFreq() const { return m_frequency; }
  const double& GetDCOffset() const { return m_offset; }
  enum_QvStatus SetAmplitute(double amplitude) { return Set(m_amplitude, amplitude); }
  enum_QvStatus SetPhase(double phase) { return Set(m_phase, phase); }
  enum_QvStatus SetFreq(double frequency) { return Set(m_frequency, frequency); }
  enum_QvStatus SetDCOffset(double offset) { return Set(m_offset, offset); }
  enum_QvStatus GetParameters(double& amplitude, double& phase, double& frequency,
                              double& offset) const;
  enum_QvStatus SetParameters(double amplitude, double phase, double frequency, double offset);

  // See QvgMathFunction1d.
  enum_QvStatus Evaluate(double x, double& value) const override;

 private:
  static enum_QvStatus Set(double& field, double value) {
    field = value;
    return kStatusOk;
  }

  double m_amplitude = 0.0;
  double m_phase = 0.0;
  double m_frequency = 0.0;
  double m_offset = 0.0;
};

/// numerator(x) / denominator(x); no value where the denominator is exactly 0.
class QvgMathFraction1d
    : public QvgCopiedKind<QvgMathFraction1d, QvgMathFunction1d, kTypeMathFraction1d> {
 public:
  QvgMathFraction1d() = default;
  /// Takes both functions over.
  QvgMathFraction1d(QvgMathFunction1d* numerator, QvgMathFunction1d* denominator)
      : m_numerator(numerator), m_denominator(denominator) {}

  /// Null when missing.
  QvgMathFunction1d* GetNumerator() const { return m_numerator; }
  QvgMathFunction1d* GetDenominator() const { return m_denominator; }

  // See QvgMathFunction1d.
  enum_QvStatus Evaluate(double x, double& value) const override;

 private:
  QvPtrHas<QvgMathFunction1d> m_numerator;
  QvPtrHas<QvgMathFunction1d> m_denominator;
};

/// p1 atan(p2 cos(p3 x + p4)), in radians.  Files store a fifth parameter, which has no part in it.
class QvgMathArctanCos1d
    : public QvgCopiedKind<QvgMathArctanCos1d, QvgMathFunction1d, kTypeMathArctanCos1d> {
 public:
  QvgMathArctanCos1d() = default;
  QvgMathArctanCos1d(double p1, double p2, double p3, double p4, double p5)
      : m_p1(p1), m_p2(p2), m_p3(p3), m_p4(p4), m_p5(p5) {}

  enum_QvStatus GetParameters(double& p1, double& p2, double& p3, double& p4, double& p5) const;
  enum_QvStatus SetParameters(double p1, double p2, double p3, double p4, double p5);

  // See QvgMathFunction1d.
  enum_QvStatus Evaluate(double x, double& value) const override;

 private:
  double m_p1 = 0.0;
  double m_p2 = 0.0;
  double m_p3 = 0.0;
  double m_p4 = 0.0;
  double m_p5 = 0.0;
};

/// c0 f0(x) + c1 f1(x) + ... + constant.  The constant is the coefficient after those of the
/// functions, and 0 when there is none, as in every file.
class QvgMathCombination1d
    : public QvgCopiedKind<QvgMathCombination1d, QvgMathFunction1d, kTypeMathCombination1d> {
 public:
  QvgMathCombination1d() = default;
  /// Takes the functions over.
  QvgMathCombination1d(const QvTArray<QvgMathFunction1d*>& functions,
                       const QvTArray<double>& coefficients);

  unsigned int GetNbFunctions() const { return m_functions.GetSize(); }
  /// Null beyond the last function.
  QvgMathFunction1d* GetFunction(unsigned int i) const;
  /// -1 beyond the last coefficient.
  double GetCoeff(unsigned int i) const;

  // See QvgMathFunction1d.
  enum_QvStatus Evaluate(double x, double& value) const override;

 private:
  QvSArray<QvPtrHas<QvgMathFunction1d>> m_functions;
  QvTArray<double> m_coefficients;
};

/// outer(inner(x)).
class QvgMathComposition1d
    : public QvgCopiedKind<QvgMathComposition1d, QvgMathFunction1d, kTypeMathComposition1d> {
 public:
  QvgMathComposition1d() = default;
  /// Takes both functions over.
  QvgMathComposition1d(QvgMathFunction1d* inner, QvgMathFunction1d* outer)
      : m_inner(inner), m_outer(outer) {}

  /// The inner function and the outer one; null when missing.
  QvgMathFunction1d* GetFunction1() const { return m_inner; }
  QvgMathFunction1d* GetFunction2() const { return m_outer; }

  // See QvgMathFunction1d.
  enum_QvStatus Evaluate(double x, double& value) const override;

 private:
  QvPtrHas<QvgMathFunction1d> m_inner;
  QvPtrHas<QvgMathFunction1d> m_outer;
};
