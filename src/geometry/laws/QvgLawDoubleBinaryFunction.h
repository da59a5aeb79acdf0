/*
 * Declares the operators on two numbers and splits the work between a common base and each
 * operator. The base evaluates, differentiates and simplifies both inputs, and calls Apply,
 * Derive, Reduce and HasFactors for what differs. The operators add no state of their own; the
 * type code of each leads to its keyword in the written text. Inputs have to be set before a law
 * is evaluated or printed.
 */
#pragma once

#include "geometry/laws/QvgLawDouble.h"

/// An operation on two numbers.
class QvgLawDoubleBinaryFunction
    : public QvKind<QvgLawDoubleBinaryFunction, QvgLawOf<QvgLawDouble, QvgLawDouble, QvgLawDouble>,
                    kTypeLawDoubleBinaryFunction> {
 public:
  using QvKind::QvKind;

  // See QvgLaw.
  enum_QvStatus Eval(QvgLawList& variables, double& out) const override;
  // Answers -1 while an input is not set, or when an input's derivative is not a scalar law.
  enum_QvStatus ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                     QvPtr<QvgLaw>& out) const override;
  enum_QvStatus ComputeSimplifiedLaw(QvPtr<QvgLaw>& out) const override;
  // Brackets go round each operation, so a sum inside a product keeps its place when the text is
  // parsed again.
  enum_QvStatus CreateString(QvgLawStringHelper& text) const override {
    return WriteOperator(text);
  }
  void Printf(unsigned int* column) const override;

 protected:
  // Also folds two constant inputs into one while simplifying, so the result may depend on a and b
  // alone.
  virtual double Apply(double a, double b) const = 0;
  /// The derivative, from those of both inputs.
  virtual QvPtr<QvgLaw> Derive(const QvPtr<QvgLawDouble>& da,
                               const QvPtr<QvgLawDouble>& db) const = 0;
  /// What the operation makes of these inputs when one of them is 0 or 1, where that is simpler.
  virtual QvPtr<QvgLaw> Reduce(const QvPtr<QvgLawDouble>& a,
                               const QvPtr<QvgLawDouble>& b) const = 0;
  /// Whether the result is a product or quotient, whose factors can be put in order.
  virtual bool HasFactors() const { return false; }

 private:
  /// The simpler law, but for the order of its own factors.
  enum_QvStatus Shorten(QvPtr<QvgLaw>& out) const;
};

/// The sum.
class QvgLawDoubleAdd
    : public QvgLawKind<QvgLawDoubleAdd, QvgLawDoubleBinaryFunction, kTypeLawDoubleAdd> {
 public:
  using QvgLawKind::QvgLawKind;

 protected:
  double Apply(double a, double b) const override { return a + b; }
  QvPtr<QvgLaw> Derive(const QvPtr<QvgLawDouble>& da,
                       const QvPtr<QvgLawDouble>& db) const override;
  // x + 0 and 0 + x are x.
  QvPtr<QvgLaw> Reduce(const QvPtr<QvgLawDouble>& a,
                       const QvPtr<QvgLawDouble>& b) const override;
};

/// The difference.
class QvgLawDoubleSubst
    : public QvgLawKind<QvgLawDoubleSubst, QvgLawDoubleBinaryFunction, kTypeLawDoubleSubst> {
 public:
  using QvgLawKind::QvgLawKind;

 protected:
  double Apply(double a, double b) const override { return a - b; }
  QvPtr<QvgLaw> Derive(const QvPtr<QvgLawDouble>& da,
                       const QvPtr<QvgLawDouble>& db) const override;
  // x - 0 is x, and 0 - x the negation of x.
  QvPtr<QvgLaw> Reduce(const QvPtr<QvgLawDouble>& a,
                       const QvPtr<QvgLawDouble>& b) const override;
};

/// The product.
class QvgLawDoubleMult
    : public QvgLawKind<QvgLawDoubleMult, QvgLawDoubleBinaryFunction, kTypeLawDoubleMult> {
 public:
  using QvgLawKind::QvgLawKind;

 protected:
  double Apply(double a, double b) const override { return a * b; }
  // The product rule, da b + a db; the old inputs are shared, not copied.
  QvPtr<QvgLaw> Derive(const QvPtr<QvgLawDouble>& da,
                       const QvPtr<QvgLawDouble>& db) const override;
  QvPtr<QvgLaw> Reduce(const QvPtr<QvgLawDouble>& a,
                       const QvPtr<QvgLawDouble>& b) const override;
  // Makes a product part of a chain: a nested one is only shortened, and the outermost puts the
  // factors in order.
  bool HasFactors() const override { return true; }
};

/// The quotient.  A divisor of 0 gives what the processor gives.
class QvgLawDoubleDiv
    : public QvgLawKind<QvgLawDoubleDiv, QvgLawDoubleBinaryFunction, kTypeLawDoubleDiv> {
 public:
  using QvgLawKind::QvgLawKind;

 protected:
  double Apply(double a, double b) const override { return a / b; }
  QvPtr<QvgLaw> Derive(const QvPtr<QvgLawDouble>& da,
                       const QvPtr<QvgLawDouble>& db) const override;
  QvPtr<QvgLaw> Reduce(const QvPtr<QvgLawDouble>& a,
                       const QvPtr<QvgLawDouble>& b) const override;
  // Quotients belong to the same chains as products, so the x in (x y) / x cancels.
  bool HasFactors() const override { return true; }
};

/// The power.
class QvgLawDoublePow
    : public QvgLawKind<QvgLawDoublePow, QvgLawDoubleBinaryFunction, kTypeLawDoublePow> {
 public:
  using QvgLawKind::QvgLawKind;
  // A power is written as a function, its keyword in front, while the other operators stand
  // between their inputs.
  enum_QvStatus CreateString(QvgLawStringHelper& text) const override {
    return WriteFunction(text);
  }
  void Printf(unsigned int* column) const override;

 protected:
  double Apply(double a, double b) const override;
  QvPtr<QvgLaw> Derive(const QvPtr<QvgLawDouble>& da,
                       const QvPtr<QvgLawDouble>& db) const override;
  // Looks at the exponent alone; a base of 0 or 1 is folded only together with a constant
  // exponent.
  QvPtr<QvgLaw> Reduce(const QvPtr<QvgLawDouble>& a,
                       const QvPtr<QvgLawDouble>& b) const override;
};
