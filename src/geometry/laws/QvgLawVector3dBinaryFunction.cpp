/*
 * Carries out the arithmetic on vector laws: sum, difference, cross product, dot product and
 * negation. For the first three, the base class evaluates, derives or simplifies both inputs and
 * leaves the last step to the hooks Apply, Derive, WithoutFirst and WithoutSecond. The dot
 * product, which yields a number, and the negation, which has one input, go through the same steps
 * in methods of their own. Derivatives are new nodes that share the old inputs where the product
 * rule needs them.
 */
#include "geometry/laws/QvgLawVector3dBinaryFunction.h"

#include "geometry/laws/QvgLawDoubleBinaryFunction.h"

using Vector = QvPtr<QvgLawVector3d>;

// The derivatives of two vectors.
static enum_QvStatus stDeriveBoth(const Vector& u, const Vector& v, const QvPtr<QvgLaw>& variable,
                                  Vector& du, Vector& dv) {
  // A node made without inputs is answered with a status here, before the calls below would go
  // through a null pointer.
  if (!u || !v) return QvReported(kStatusSevere);
  QvPtr<QvgLaw> first;
  QvPtr<QvgLaw> second;
  QV_RETURN_IF_FAILED(u->ComputeDerivativeLaw(variable, first));
  QV_RETURN_IF_FAILED(v->ComputeDerivativeLaw(variable, second));
  // Derivatives come back as plain laws, while Derive takes vectors. A cast that doesn't fit gives
  // null and ends in kStatusSevere, so Derive gets two usable vectors or isn't called.
  du = QvCast<QvgLawVector3d>(first.Value());
  dv = QvCast<QvgLawVector3d>(second.Value());
  return du && dv ? kStatusOk : QvReported(kStatusSevere);
}

// Null for any law that isn't a constant. The pointer is borrowed and lasts no longer than the
// law.
static const QvgLawVector3dConstant* stConstant(const Vector& law) {
  return QvCast<QvgLawVector3dConstant>(law.Value());
}

// Only a constant counts, and the comparison is exact: (0, 0, 1e-12) isn't zero, and neither is a
// law that merely happens to evaluate to zero.
static bool stIsZero(const Vector& law) {
  const QvgLawVector3dConstant* constant = stConstant(law);
  return constant && constant->Value().x == 0.0 && constant->Value().y == 0.0 &&
         constant->Value().z == 0.0;
}

enum_QvStatus QvgLawVector3dBinaryFunction::Eval(QvgLawList& variables, QvgVector3d& out) const {
  QvgVector3d u;
  QvgVector3d v;
  QV_RETURN_IF_FAILED(Law1()->Eval(variables, u));
  QV_RETURN_IF_FAILED(Law2()->Eval(variables, v));
  // `out` is written only once both inputs are known, so a failure leaves it alone.
  out = Apply(u, v);
  return kStatusOk;
}

enum_QvStatus QvgLawVector3dBinaryFunction::ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                                                 QvPtr<QvgLaw>& out) const {
  Vector du;
  Vector dv;
  QV_RETURN_IF_FAILED(stDeriveBoth(Law1(), Law2(), variable, du, dv));
  return QvgKeepLaw(Derive(du, dv), out);
}

// Constants are folded with the node's own inputs; see QvgLawDoubleUnaryFunction.
enum_QvStatus QvgLawVector3dBinaryFunction::ComputeSimplifiedLaw(QvPtr<QvgLaw>& out) const {
  Laws inputs;
  bool found = false;
  QV_RETURN_IF_FAILED(SimplifyInputs(inputs, found));
  const auto& [u, v] = inputs;
  QvPtr<QvgLaw> simpler;
  if (stConstant(u) && stConstant(v)) {
    QvgVector3d value;
    QvgLawList none;
    QV_RETURN_IF_FAILED(Eval(none, value));
    simpler = new QvgLawVector3dConstant(value);
  } else if (found) {
    simpler = With(inputs);
  }
  // A zero input takes precedence over the folded constant: 0 - (1, 2, 3) becomes the negation of
  // (1, 2, 3), not a new constant. u is tested first, so two zeros go to WithoutFirst. If no case
  // applies, `simpler` is still null and tells that nothing changed.
  out = stIsZero(u) ? WithoutFirst(u, v) : stIsZero(v) ? WithoutSecond(u, v) : simpler;
  return kStatusOk;
}

void QvgLawVector3dBinaryFunction::Printf(unsigned int* column) const {
  QvgPrintLawPair(*Law1(), *Law2(), PrintedSymbol(), column);
}

QvPtr<QvgLaw> QvgLawVector3dAdd::Derive(const Vector& du, const Vector& dv) const {
  return new QvgLawVector3dAdd(du, dv);
}

QvPtr<QvgLaw> QvgLawVector3dSubst::Derive(const Vector& du, const Vector& dv) const {
  return new QvgLawVector3dSubst(du, dv);
}

// Dropping the zero from 0 - v must keep the sign, so v alone would be wrong.
QvPtr<QvgLaw> QvgLawVector3dSubst::WithoutFirst(const Vector&, const Vector& v) const {
  return new QvgLawVector3dOpp(v);
}

QvPtr<QvgLaw> QvgLawVector3dCross::Derive(const Vector& du, const Vector& dv) const {
  // The product rule, u' x v + u x v'. Each term keeps u's side on the left, because swapping the
  // factors of a cross product turns its sign.
  const Vector first = new QvgLawVector3dCross(du, Law2());
  const Vector second = new QvgLawVector3dCross(Law1(), dv);
  return new QvgLawVector3dAdd(first, second);
}

// --- The dot product ----------------------------------------------------------------------------

enum_QvStatus QvgLawVector3dDot::Eval(QvgLawList& variables, double& out) const {
  QvgVector3d u;
  QvgVector3d v;
  QV_RETURN_IF_FAILED(Law1()->Eval(variables, u));
  QV_RETURN_IF_FAILED(Law2()->Eval(variables, v));
  out = u.dot(v);
  return kStatusOk;
}

enum_QvStatus QvgLawVector3dDot::ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                                      QvPtr<QvgLaw>& out) const {
  Vector du;
  Vector dv;
  QV_RETURN_IF_FAILED(stDeriveBoth(Law1(), Law2(), variable, du, dv));
  // The product rule again, but both terms are numbers, so they are joined by the sum of number
  // laws. For u = v = (t, 0, 0) it gives t + t, that is 2t.
  const QvPtr<QvgLawDouble> first = new QvgLawVector3dDot(du, Law2());
  const QvPtr<QvgLawDouble> second = new QvgLawVector3dDot(Law1(), dv);
  return QvgKeepLaw(new QvgLawDoubleAdd(first, second), out);
}

enum_QvStatus QvgLawVector3dDot::ComputeSimplifiedLaw(QvPtr<QvgLaw>& out) const {
  Laws inputs;
  bool found = false;
  QV_RETURN_IF_FAILED(SimplifyInputs(inputs, found));
  // Only two constants are folded. A single zero vector doesn't shorten the node, unlike in the
  // operations above.
  if (stConstant(std::get<0>(inputs)) && stConstant(std::get<1>(inputs))) {
    double value = 0.0;
    QvgLawList none;
    QV_RETURN_IF_FAILED(Eval(none, value));
    out = new QvgLawDoubleConstant(value);
  } else {
    out = found ? With(inputs) : QvPtr<QvgLaw>();
  }
  return kStatusOk;
}

void QvgLawVector3dDot::Printf(unsigned int* column) const {
  QvgPrintLawPair(*Law1(), *Law2(), ".", column);
}

// --- The negation -------------------------------------------------------------------------------

enum_QvStatus QvgLawVector3dOpp::Eval(QvgLawList& variables, QvgVector3d& out) const {
  // The input is evaluated into `out` itself and negated in place, so no second vector is needed.
  QV_RETURN_IF_FAILED(Law()->Eval(variables, out));
  out = -out;
  return kStatusOk;
}

enum_QvStatus QvgLawVector3dOpp::ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                                      QvPtr<QvgLaw>& out) const {
  QvPtr<QvgLaw> derivative;
  QV_RETURN_IF_FAILED(Law()->ComputeDerivativeLaw(variable, derivative));
  // The sign moves outside: the derivative of -u is the negation of u'.
  return QvgKeepLaw(new QvgLawVector3dOpp(Vector(QvCast<QvgLawVector3d>(derivative.Value()))), out);
}

enum_QvStatus QvgLawVector3dOpp::ComputeSimplifiedLaw(QvPtr<QvgLaw>& out) const {
  Laws inputs;
  bool found = false;
  QV_RETURN_IF_FAILED(SimplifyInputs(inputs, found));
  if (stConstant(std::get<0>(inputs))) {
    QvgVector3d value;
    QvgLawList none;
    QV_RETURN_IF_FAILED(Eval(none, value));
    out = new QvgLawVector3dConstant(value);
  } else {
    out = found ? With(inputs) : QvPtr<QvgLaw>();
  }
  return kStatusOk;
}

enum_QvStatus QvgLawVector3dOpp::CreateString(QvgLawStringHelper& text) const {
  if (!Law()) return QvReported(kStatusNullPointer);
  text.AddSymbol(kTypeLawVector3dDoubleMult, 0);
  text.AddOpen();
  QV_RETURN_IF_FAILED(Law()->CreateString(text));
  // The literal brings its own closing parenthesis, the partner of AddOpen above; an AddClose here
  // would write a second one.
  text.AddText(",-1)");
  return kStatusOk;
}

void QvgLawVector3dOpp::Printf(unsigned int* column) const {
  // Parentheses are printed only where no column is given.
  QvgPrintLawText(column ? "-" : "-(", column);
  Law()->Printf(column);
  if (!column) QvgPrintLawText(")", nullptr);
}
