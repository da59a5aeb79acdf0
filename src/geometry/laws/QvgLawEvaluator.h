#pragma once

#include <vector>

#include "geometry/laws/QvgLaw.h"

/// Gives the numbers of a law, with derivatives:
///
///     QvPtr<QvgLawEvaluator> evaluator;
///     QV_RETURN_IF_FAILED(QvgLawEvaluator::Create(law, variables, QvOut(evaluator)));
///     double out[4];   // for X*X at 3: 9, 6, 2, 0
///     QV_RETURN_IF_FAILED(evaluator->Evaluate(&x, 1, /*order=*/3, out));
///
/// Derivatives are formulas too.  They are made when an order is first asked for, and kept.
class QvgLawEvaluator
    : public QvKindRoot<QvgLawEvaluator, QvgCountedObjectWithType, kTypeLaw> {
 public:
  /// The variables are X or T, X2 and X3; they become the inputs in this order.  -1 for any others,
  /// for X2 without X, and for a law that yields neither a number nor a vector.
  static enum_QvStatus Create(const QvPtr<QvgLaw>& law, const QvgLawList& variables,
                              QvgLawEvaluator*& out);

  unsigned int GetNbParam() const { return static_cast<unsigned int>(m_nbParam); }
  /// How many numbers a value has: 1, or 3 for a vector.
  unsigned int GetDimension() const { return m_dimension; }
  const QvPtr<QvgLaw>& GetLaw() const { return m_law; }

  /// The value, then all derivatives by one input after the other, then those of the second and of
  /// the third order: with m inputs 1 + m + m^2 + m^3 values.  A law without variables has those of
  /// `nbInputs`, all 0.  -1 for fewer inputs than the law has, and for derivatives that are too
  /// large to be made.  Beyond the third order, -1 after all that there is.
  enum_QvStatus Evaluate(const double* inputs, unsigned int nbInputs, unsigned int order,
                         double* out) const;

 private:
  using Laws = std::vector<QvPtr<QvgLaw>>;

  enum_QvStatus MakeDerivatives(unsigned int order) const;

  QvPtr<QvgLaw> m_law;
  mutable QvgLawList m_variables;
  std::size_t m_nbParam = 0;
  unsigned int m_dimension = 1;
  mutable Laws m_derivatives[4];   // by order; that of 0 is the law alone
  mutable bool m_isMade[4] = {true};
};
