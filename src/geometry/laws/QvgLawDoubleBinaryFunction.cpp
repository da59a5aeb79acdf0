/*
 * Evaluates, differentiates and simplifies sums, differences, products, quotients and powers. The
 * common class handles both inputs first, then asks the concrete operator for Apply, Derive or
 * Reduce on the results. Simplifying has two stages: Shorten folds constants and drops zeros and
 * ones from the bottom up, and for a product or quotient the outermost node then collects the
 * factors of the whole chain into one sign, one coefficient and one power for each distinct node.
 * New nodes are built beside the old ones and share their inputs.
 */
#include "geometry/laws/QvgLawDoubleBinaryFunction.h"

#include <cmath>
#include <cstdio>
#include <unordered_map>
#include <vector>

#include "geometry/laws/QvgLawDoubleUnaryFunction.h"

using Scalar = QvPtr<QvgLawDouble>;

// --- Products in order --------------------------------------------------------------------------

namespace {

// A product or quotient as a coefficient and powers.  Factors are the same when they are one node.
struct Factors {
  bool isPositive = true;
  double coefficient = 1.0;
  std::vector<std::pair<Scalar, double>> powers;  // in the order in which they were met
  std::unordered_map<const QvgLawDouble*, std::size_t> places;

  // Callers pass 1 for a numerator and -1 for a denominator. For a constant the sign alone
  // decides: 6 over 3 leaves the coefficient at 6 / 3 = 2.
  void Multiply(Scalar factor, double exponent) {
    if (const auto* constant = QvCast<QvgLawDoubleConstant>(factor.Value())) {
      const double value = constant->Value();
      coefficient = exponent > 0.0 ? coefficient * value : coefficient / value;
      return;
    }
    if (const auto* power = QvCast<QvgLawDoublePow>(factor.Value())) {
      double own = 0.0;
      QvgLawList none;
      // Succeeds when the exponent asks no variable: x^3 in a denominator becomes x with -1 * 3 =
      // -3 and can meet other powers of x. Just one level is opened, so (x^2)^0.5 keeps x^2 as its
      // base; for negative x it is not x.
      if (!QvFailed(power->Law2()->Eval(none, own))) {
        exponent *= own;
        factor = power->Law1();
      }
    }
    // Inserts nothing when the node is there already, and then gives its index in `powers`. The
    // entries there hold the nodes, which keeps the addresses valid as keys. x * x ends with
    // exponent 1 + 1 = 2.
    const auto [place, isNew] = places.emplace(factor.Value(), powers.size());
    if (isNew) {
      powers.emplace_back(factor, exponent);
    } else {
      powers[place->second].second += exponent;
    }
  }
};

using Product = std::vector<Scalar>;

}  // namespace

// A divisor's factors change sides, so its recursion swaps the two lists: a / (b / c) puts a and c
// into the numerators and b into the denominators. A minus sign flips `isPositive` on either side
// alike.
static void st_FindNumeratorAndDenominators(const Scalar& law, Product& numerators,
                                            Product& denominators, bool& isPositive) {
  const auto* pair = QvCast<QvgLawDoubleBinaryFunction>(law.Value());
  if (law->IsKindOf(kTypeLawDoubleMult)) {
    st_FindNumeratorAndDenominators(pair->Law1(), numerators, denominators, isPositive);
    st_FindNumeratorAndDenominators(pair->Law2(), numerators, denominators, isPositive);
  } else if (law->IsKindOf(kTypeLawDoubleDiv)) {
    st_FindNumeratorAndDenominators(pair->Law1(), numerators, denominators, isPositive);
    st_FindNumeratorAndDenominators(pair->Law2(), denominators, numerators, isPositive);
  } else if (const auto* negation = QvCast<QvgLawDoubleOpp>(law.Value())) {
    isPositive = !isPositive;
    st_FindNumeratorAndDenominators(negation->Law(), numerators, denominators, isPositive);
  } else {
    numerators.push_back(law);
  }
}

// Chains to the left, {a, b, c} giving (a b) c. An empty list gives null, so the caller checks the
// denominators first.
static Scalar st_BuildMultTree(const Product& laws) {
  Scalar product;
  for (const Scalar& law : laws) product = product ? new QvgLawDoubleMult(product, law) : law;
  return product;
}

// -(c f g^2 / h): the sign first, then one quotient, whose numerator leads with the coefficient.
static QvPtr<QvgLaw> st_SimplifyMultDiv(const Scalar& law) {
  Factors factors;
  Product numerators;
  Product denominators;
  st_FindNumeratorAndDenominators(law, numerators, denominators, factors.isPositive);
  for (const Scalar& factor : numerators) factors.Multiply(factor, 1.0);
  for (const Scalar& factor : denominators) factors.Multiply(factor, -1.0);
  if (factors.coefficient < 0.0) {
    factors.coefficient = -factors.coefficient;
    factors.isPositive = !factors.isPositive;
  }

  // The coefficient leads even when it is 1, so the numerator is never empty: x / x ends as the
  // constant 1.
  numerators = {new QvgLawDoubleConstant(factors.coefficient)};
  denominators.clear();
  for (auto& [factor, exponent] : factors.powers) {
    const double size = std::fabs(exponent);
    if (size != 1.0) {
      const Scalar constant = new QvgLawDoubleConstant(size);
      factor = new QvgLawDoublePow(factor, constant);
    }
    // An exponent that cancelled to 0 goes into neither list, and the factor is gone.
    if (exponent > 0.0) numerators.push_back(factor);
    if (exponent < 0.0) denominators.push_back(factor);
  }
  Scalar result = st_BuildMultTree(numerators);
  if (!denominators.empty()) result = new QvgLawDoubleDiv(result, st_BuildMultTree(denominators));
  if (!factors.isPositive) result = new QvgLawDoubleOpp(result);
  return result;
}

// --- All operators ------------------------------------------------------------------------------

enum_QvStatus QvgLawDoubleBinaryFunction::Eval(QvgLawList& variables, double& out) const {
  double a = 0.0;
  double b = 0.0;
  QV_RETURN_IF_FAILED(Law1()->Eval(variables, a));
  QV_RETURN_IF_FAILED(Law2()->Eval(variables, b));
  out = Apply(a, b);
  return kStatusOk;
}

enum_QvStatus QvgLawDoubleBinaryFunction::ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                                               QvPtr<QvgLaw>& out) const {
  if (!Law1() || !Law2()) return QvReported(kStatusSevere);
  QvPtr<QvgLaw> da;
  QvPtr<QvgLaw> db;
  QV_RETURN_IF_FAILED(Law1()->ComputeDerivativeLaw(variable, da));
  QV_RETURN_IF_FAILED(Law2()->ComputeDerivativeLaw(variable, db));
  const Scalar a = QvCast<QvgLawDouble>(da.Value());
  const Scalar b = QvCast<QvgLawDouble>(db.Value());
  if (!a || !b) return QvReported(kStatusSevere);
  // Each level is measured as it is built, so the recursion ends at the first law over
  // kMaxLawNodes rather than after the whole tree.
  return QvgKeepLaw(Derive(a, b), out);
}

enum_QvStatus QvgLawDoubleBinaryFunction::ComputeSimplifiedLaw(QvPtr<QvgLaw>& out) const {
  QV_RETURN_IF_FAILED(Shorten(out));
  // Where Shorten found nothing, `out` is null and the factors keep their order.
  if (out && HasFactors()) out = st_SimplifyMultDiv(QvCast<QvgLawDouble>(out.Value()));
  return kStatusOk;
}

enum_QvStatus QvgLawDoubleBinaryFunction::Shorten(QvPtr<QvgLaw>& out) const {
  Laws inputs = m_laws;
  bool found = false;
  for (Scalar* const input : {&std::get<0>(inputs), &std::get<1>(inputs)}) {
    if (!*input) continue;
    // Of a chain of products only the whole is put in order: each part anew would take long.
    const auto* const part = QvCast<QvgLawDoubleBinaryFunction>(input->Value());
    const bool isInChain = HasFactors() && part && part->HasFactors();
    QvPtr<QvgLaw> simpler;
    QV_RETURN_IF_FAILED(isInChain ? part->Shorten(simpler)
                                  : (*input)->ComputeSimplifiedLaw(simpler));
    if (!simpler) continue;
    *input = QvCast<QvgLawDouble>(simpler.Value());
    found = true;
  }
  const auto& [first, second] = inputs;
  const auto* a = QvCast<QvgLawDoubleConstant>(first.Value());
  const auto* b = QvCast<QvgLawDoubleConstant>(second.Value());
  QvPtr<QvgLaw> simpler;
  if (a && b) {
    simpler = new QvgLawDoubleConstant(Apply(a->Value(), b->Value()));
  } else if (found) {
    simpler = With(inputs);
  }
  // Reduce works on the simplified inputs and has the last word: x + 0 is first copied, as x
  // counts as simplified, and then becomes x alone.
  if (const QvPtr<QvgLaw> reduced = Reduce(first, second)) simpler = reduced;
  out = simpler;
  return kStatusOk;
}

void QvgLawDoubleBinaryFunction::Printf(unsigned int* column) const {
  QvgPrintLawPair(*Law1(), *Law2(), QvgLawStringHelper::GetSymbol(GetType()), column);
}

// --- Their rules --------------------------------------------------------------------------------

static Scalar stConstant(double value) { return new QvgLawDoubleConstant(value); }
static Scalar stProduct(const Scalar& a, const Scalar& b) { return new QvgLawDoubleMult(a, b); }

// Matches a constant node exactly, -0.0 counting as 0; a formula that merely comes to the value,
// like 1 - 1, has to be folded before.
static bool stIs(const Scalar& law, double value) {
  const auto* constant = QvCast<QvgLawDoubleConstant>(law.Value());
  return constant && constant->Value() == value;
}

QvPtr<QvgLaw> QvgLawDoubleAdd::Derive(const Scalar& da, const Scalar& db) const {
  return new QvgLawDoubleAdd(da, db);
}

QvPtr<QvgLaw> QvgLawDoubleAdd::Reduce(const Scalar& a, const Scalar& b) const {
  return stIs(a, 0.0) ? b : stIs(b, 0.0) ? a : nullptr;
}

QvPtr<QvgLaw> QvgLawDoubleSubst::Derive(const Scalar& da, const Scalar& db) const {
  return new QvgLawDoubleSubst(da, db);
}

QvPtr<QvgLaw> QvgLawDoubleSubst::Reduce(const Scalar& a, const Scalar& b) const {
  if (stIs(a, 0.0)) return new QvgLawDoubleOpp(b);
  return stIs(b, 0.0) ? a : nullptr;
}

QvPtr<QvgLaw> QvgLawDoubleMult::Derive(const Scalar& da, const Scalar& db) const {
  return new QvgLawDoubleAdd(stProduct(da, Law2()), stProduct(Law1(), db));
}

// A factor 0 is handed back as the result, and the other factor goes, with its variables.
QvPtr<QvgLaw> QvgLawDoubleMult::Reduce(const Scalar& a, const Scalar& b) const {
  return stIs(a, 1.0) ? b : stIs(b, 1.0) ? a : stIs(a, 0.0) ? a : stIs(b, 0.0) ? b : nullptr;
}

// A second derivative would have the fourth power below, and a third the eighth, which leaves the
// range of numbers early.  So what stands over a power already becomes  (a' - (a / b) b') / b.
QvPtr<QvgLaw> QvgLawDoubleDiv::Derive(const Scalar& da, const Scalar& db) const {
  // The first derivative of a / b stands over b^2; the second comes through here and stands over
  // b^2 again, not b^4.
  if (Law2()->IsKindOf(kTypeLawDoublePow)) {
    const Scalar same = new QvgLawDoubleDiv(Law1(), Law2());
    return new QvgLawDoubleDiv(new QvgLawDoubleSubst(da, stProduct(same, db)), Law2());
  }
  const Scalar above = new QvgLawDoubleSubst(stProduct(da, Law2()), stProduct(Law1(), db));
  const Scalar below = new QvgLawDoublePow(Law2(), stConstant(2.0));
  return new QvgLawDoubleDiv(above, below);
}

QvPtr<QvgLaw> QvgLawDoubleDiv::Reduce(const Scalar& a, const Scalar& b) const {
  return stIs(a, 0.0) || stIs(b, 1.0) ? a : nullptr;
}

double QvgLawDoublePow::Apply(double a, double b) const { return std::pow(a, b); }

// With a constant exponent  b a^(b-1) a',  which holds for negative a too.  Otherwise
// a^b (a' b / a + b' ln a).
QvPtr<QvgLaw> QvgLawDoublePow::Derive(const Scalar& da, const Scalar& db) const {
  const Scalar& a = Law1();
  double exponent = 0.0;
  QvgLawList none;
  // With an empty list Eval succeeds for an exponent without variables, 1 + 2 as well as 3; x^3
  // then gives 3 x^2 x'.
  if (!QvFailed(Law2()->Eval(none, exponent))) {
    // Without this, a^0 would give 0 * a^-1, which is NaN at a = 0.
    if (exponent == 0.0) return stConstant(0.0);
    const Scalar lower = new QvgLawDoublePow(a, stConstant(exponent - 1.0));
    return stProduct(stProduct(stConstant(exponent), lower), da);
  }
  const Scalar same = new QvgLawDoublePow(a, Law2());
  const Scalar ofBase = new QvgLawDoubleDiv(stProduct(da, Law2()), a);
  const Scalar ofExponent = stProduct(db, new QvgLawDoubleLn(a));
  return stProduct(same, new QvgLawDoubleAdd(ofBase, ofExponent));
}

QvPtr<QvgLaw> QvgLawDoublePow::Reduce(const Scalar& a, const Scalar& b) const {
  // a^0 is 1 whatever a is, 0 and NaN included, as std::pow has it too.
  return stIs(b, 1.0) ? a : stIs(b, 0.0) ? stConstant(1.0) : nullptr;
}

void QvgLawDoublePow::Printf(unsigned int* column) const {
  if (column) return QvgPrintLawPair(*Law1(), *Law2(), "Pow", column);
  const auto* exponent = QvCast<QvgLawDoubleConstant>(Law2().Value());
  // 0.5 serves for an exponent that is no constant node: it is not whole, so the long form below
  // is taken.
  const double value = exponent ? exponent->Value() : 0.5;
  // The range is tested before the cast, which is undefined for a double that no int can hold; NaN
  // fails the test as well. An exponent of 3.0 prints as x^3, one of 0.5 as Pow(x,0.5).
  if (value >= -2147483648.0 && value < 2147483648.0 && value == std::trunc(value)) {
    Law1()->Printf(nullptr);
    std::printf("^%d", static_cast<int>(value));
    return;
  }
  QvgPrintLawText("Pow(", nullptr);
  Law1()->Printf(nullptr);
  QvgPrintLawText(",", nullptr);
  Law2()->Printf(nullptr);
  QvgPrintLawText(")", nullptr);
}
