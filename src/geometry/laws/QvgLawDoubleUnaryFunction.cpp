/*
 * Turns a scalar function of one scalar law into numbers, derivative laws, simpler laws and text.
 * The base class handles the input law and passes the result to hooks that the concrete functions
 * fill in: Apply for the number, Derive for the outer part of the chain rule, OfNegated for a rule
 * on negated inputs. Derivatives are new nodes that refer to the same input law and leave the
 * original node unchanged.
 */
#include "geometry/laws/QvgLawDoubleUnaryFunction.h"

#include <cmath>

#include "geometry/laws/QvgLawDoubleBinaryFunction.h"

using Scalar = QvPtr<QvgLawDouble>;

enum_QvStatus QvgLawDoubleUnaryFunction::Eval(QvgLawList& variables, double& out) const {
  double u = 0.0;
  QV_RETURN_IF_FAILED(Law()->Eval(variables, u));
  out = Apply(u);
  return kStatusOk;
}

enum_QvStatus QvgLawDoubleUnaryFunction::ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                                              QvPtr<QvgLaw>& out) const {
  QvPtr<QvgLaw> du;
  // Chain rule: the input is differentiated first, then Derive puts du into the outer formula. For
  // sin(X*X), du is the derivative of X*X and the result is du*cos(X*X).
  QV_RETURN_IF_FAILED(Law()->ComputeDerivativeLaw(variable, du));
  return QvgKeepLaw(Derive(QvCast<QvgLawDouble>(du.Value())), out);
}

enum_QvStatus QvgLawDoubleUnaryFunction::ComputeSimplifiedLaw(QvPtr<QvgLaw>& out) const {
  Laws inputs;
  bool found = false;
  QV_RETURN_IF_FAILED(SimplifyInputs(inputs, found));
  const Scalar& u = std::get<0>(inputs);
  // Null together with kStatusOk means that nothing simpler was found; QvgLawEvaluator then keeps
  // the law it has.
  out = nullptr;
  if (QvCast<QvgLawDoubleConstant>(u.Value())) {
    // With its own input: one that only simplifies to a constant, as 0*X does, fails here.
    double value = 0.0;
    QvgLawList none;
    QV_RETURN_IF_FAILED(Eval(none, value));
    out = new QvgLawDoubleConstant(value);
  } else if (found) {
    // cos(-w) becomes cos(w) and sin(-w) becomes -sin(w). Where OfNegated gives null, the result
    // comes from With and the simplified inputs.
    const QvgLawDoubleOpp* negation = QvCast<QvgLawDoubleOpp>(u.Value());
    if (negation) out = OfNegated(negation->Law());
    if (!out) out = With(inputs);
  }
  return kStatusOk;
}

void QvgLawDoubleUnaryFunction::Printf(unsigned int* column) const {
  QvgPrintLawText(PrintedName(), column);
  if (!column) QvgPrintLawText("(", nullptr);
  Law()->Printf(column);
  if (!column) QvgPrintLawText(")", nullptr);
}

double QvgLawDoubleCos::Apply(double u) const { return std::cos(u); }
double QvgLawDoubleSin::Apply(double u) const { return std::sin(u); }
double QvgLawDoubleTan::Apply(double u) const { return std::tan(u); }
double QvgLawDoubleLn::Apply(double u) const { return std::log(u); }

QvPtr<QvgLaw> QvgLawDoubleCos::Derive(const Scalar& du) const {
  const Scalar sine = new QvgLawDoubleSin(Law());
  return new QvgLawDoubleOpp(Scalar(new QvgLawDoubleMult(du, sine)));
}

QvPtr<QvgLaw> QvgLawDoubleSin::Derive(const Scalar& du) const {
  return new QvgLawDoubleMult(du, Scalar(new QvgLawDoubleCos(Law())));
}

QvPtr<QvgLaw> QvgLawDoubleTan::Derive(const Scalar& du) const {
  // The outer factor is 1 / cos(u)^2; at u = 0 the result equals du.
  const Scalar cosine = new QvgLawDoubleCos(Law());
  const Scalar two = new QvgLawDoubleConstant(2.0);
  return new QvgLawDoubleDiv(du, Scalar(new QvgLawDoublePow(cosine, two)));
}

QvPtr<QvgLaw> QvgLawDoubleLn::Derive(const Scalar& du) const {
  return new QvgLawDoubleDiv(du, Law());
}

QvPtr<QvgLaw> QvgLawDoubleOpp::Derive(const Scalar& du) const { return new QvgLawDoubleOpp(du); }

QvPtr<QvgLaw> QvgLawDoubleCos::OfNegated(const Scalar& w) const { return new QvgLawDoubleCos(w); }

QvPtr<QvgLaw> QvgLawDoubleSin::OfNegated(const Scalar& w) const {
  return new QvgLawDoubleOpp(Scalar(new QvgLawDoubleSin(w)));
}
