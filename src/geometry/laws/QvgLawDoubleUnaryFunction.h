/*
 * Declares cosine, sine, tangent, natural logarithm and negation as laws over one scalar input.
 * Evaluation, differentiation, simplification and printing are written once in the base, which
 * calls the protected hooks of the concrete class. A further function therefore needs Apply,
 * Derive and PrintedName, and OfNegated only if it has a rule for a negated input. To be usable in
 * parsed text it also has to be known to QvgLaw::InitDefinitions and QvgLaw::CreateLaw.
 */
#pragma once

#include "geometry/laws/QvgLawDouble.h"

/// A function of one number.  Angles are radians; what the C library answers outside of a
/// function's domain is the value there.
class QvgLawDoubleUnaryFunction
    : public QvKind<QvgLawDoubleUnaryFunction, QvgLawOf<QvgLawDouble, QvgLawDouble>,
                    kTypeLawDoubleUnaryFunction> {
 public:
  using QvKind::QvKind;
  const QvPtr<QvgLawDouble>& Law() const { return Law1(); }

  // See QvgLaw.
  enum_QvStatus Eval(QvgLawList& variables, double& out) const override;
  enum_QvStatus ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                     QvPtr<QvgLaw>& out) const override;
  enum_QvStatus ComputeSimplifiedLaw(QvPtr<QvgLaw>& out) const override;
  enum_QvStatus CreateString(QvgLawStringHelper& text) const override {
    return WriteFunction(text);
  }
  void Printf(unsigned int* column) const override;

 protected:
  // Called by Eval once the input law has given its number. It has no status to return, so an
  // error can only come from the input.
  virtual double Apply(double u) const = 0;
  /// The derivative, from that of the input.
  virtual QvPtr<QvgLaw> Derive(const QvPtr<QvgLawDouble>& du) const = 0;
  virtual const char* PrintedName() const = 0;
  /// What the function makes of the negation of w, where that is simpler.
  virtual QvPtr<QvgLaw> OfNegated(const QvPtr<QvgLawDouble>&) const { return nullptr; }
};

class QvgLawDoubleCos
    : public QvgLawKind<QvgLawDoubleCos, QvgLawDoubleUnaryFunction, kTypeLawDoubleCos> {
 public:
  using QvgLawKind::QvgLawKind;

 protected:
  double Apply(double u) const override;
  QvPtr<QvgLaw> Derive(const QvPtr<QvgLawDouble>& du) const override;
  const char* PrintedName() const override { return "cos"; }
  QvPtr<QvgLaw> OfNegated(const QvPtr<QvgLawDouble>& w) const override;
};

class QvgLawDoubleSin
    : public QvgLawKind<QvgLawDoubleSin, QvgLawDoubleUnaryFunction, kTypeLawDoubleSin> {
 public:
  using QvgLawKind::QvgLawKind;

 protected:
  double Apply(double u) const override;
  QvPtr<QvgLaw> Derive(const QvPtr<QvgLawDouble>& du) const override;
  const char* PrintedName() const override { return "sin"; }
  QvPtr<QvgLaw> OfNegated(const QvPtr<QvgLawDouble>& w) const override;
};

// Leaves OfNegated at its default, so tan(-w) stays the tangent of a negation.
class QvgLawDoubleTan
    : public QvgLawKind<QvgLawDoubleTan, QvgLawDoubleUnaryFunction, kTypeLawDoubleTan> {
 public:
  using QvgLawKind::QvgLawKind;

 protected:
  double Apply(double u) const override;
  QvPtr<QvgLaw> Derive(const QvPtr<QvgLawDouble>& du) const override;
  const char* PrintedName() const override { return "tan"; }
};

class QvgLawDoubleLn
    : public QvgLawKind<QvgLawDoubleLn, QvgLawDoubleUnaryFunction, kTypeLawDoubleLn> {
 public:
  using QvgLawKind::QvgLawKind;

 protected:
  double Apply(double u) const override;
  QvPtr<QvgLaw> Derive(const QvPtr<QvgLawDouble>& du) const override;
  // Serves printing; in parsed text this function is called LN.
  const char* PrintedName() const override { return "log"; }
};

/// The negation.
class QvgLawDoubleOpp
    : public QvgLawKind<QvgLawDoubleOpp, QvgLawDoubleUnaryFunction, kTypeLawDoubleOpp> {
 public:
  using QvgLawKind::QvgLawKind;

 protected:
  // OfNegated keeps its default here too, so a negated negation gets no rule of its own from this
  // class.
  double Apply(double u) const override { return -u; }
  QvPtr<QvgLaw> Derive(const QvPtr<QvgLawDouble>& du) const override;
  const char* PrintedName() const override { return "-"; }
};
