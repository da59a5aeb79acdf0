/*
 * Evaluates, derives, simplifies and prints laws whose value is a vector: constants, three number
 * laws side by side, a curve's point or derivative, a vector law with two limits, and the law that
 * picks one coordinate out of a vector. Evaluation goes down into the inputs and stops at the
 * first one that fails. Deriving builds new nodes and leaves the old ones as they are, sharing
 * what doesn't change, such as the curve or the index. Where a kind simplifies, it asks
 * SimplifyInputs first and looks for constants afterwards, so that constants found deeper down
 * count too.
 */
#include "geometry/laws/QvgLawVector3d.h"

#include <cstdio>

#include "foundation/QvgMath.h"
#include "geometry/shape/QvgCurve.h"

using Scalar = QvPtr<QvgLawDouble>;
using Vector = QvPtr<QvgLawVector3d>;

// The vector goes into a local first, so a failure leaves `out` as it was. The caller provides
// room for three doubles.
enum_QvStatus QvgLawVector3d::Evaluate(QvgLawList& variables, double* out) const {
  QvgVector3d value;
  QV_RETURN_IF_FAILED(Eval(variables, value));
  out[0] = value.x;
  out[1] = value.y;
  out[2] = value.z;
  return kStatusOk;
}

// Three parts, each in a line of its own where the column is known.
template <class PrintPart>
static void stPrintVector(unsigned int* column, PrintPart printPart) {
  QvgPrintLawText("Vector3d(", column);
  // Read once, after the opening text and before the first part, so that the second and third
  // parts start at the same column. The 0 is a filler: without a column no line is broken.
  const unsigned int start = column ? *column : 0;
  for (int i = 0; i < 3; ++i) {
    if (i) QvgPrintLawText(",", nullptr);
    if (i && column) QvgPrintLawLine(start);
    printPart(i);
  }
  QvgPrintLawText(")", nullptr);
}

// --- Constants and coordinates ------------------------------------------------------------------

enum_QvStatus QvgLawVector3dConstant::ComputeDerivativeLaw(const QvPtr<QvgLaw>&,
                                                           QvPtr<QvgLaw>& out) const {
  // The derivative is the default-made constant, whichever variable is asked for.
  out = new QvgLawVector3dConstant;
  return kStatusOk;
}

enum_QvStatus QvgLawVector3dConstant::CreateString(QvgLawStringHelper& text) const {
  // A constant is written under the symbol of the coordinates kind, as a vector of three numbers,
  // and not under a symbol of its own.
  text.AddSymbol(kTypeLawVector3dCoords, 0);
  text.AddOpen();
  for (int i = 0; i < 3; ++i) {
    if (i) text.AddSeparator();
    // A number that can't be written ends the work here, and what was added to the text before it
    // stays there.
    QV_RETURN_IF_FAILED(text.AddNumber(i == 0 ? m_value.x : i == 1 ? m_value.y : m_value.z));
  }
  text.AddClose();
  return kStatusOk;
}

void QvgLawVector3dConstant::Printf(unsigned int* column) const {
  stPrintVector(column, [&](int i) {
    std::printf("%g", i == 0 ? m_value.x : i == 1 ? m_value.y : m_value.z);
  });
}

enum_QvStatus QvgLawVector3dCoords::Eval(QvgLawList& variables, QvgVector3d& out) const {
  const auto& [x, y, z] = m_laws;
  // The coordinates go straight into `out`: if y fails, out.x has already been replaced. Callers
  // must not use `out` after a failure.
  QV_RETURN_IF_FAILED(x->Eval(variables, out.x));
  QV_RETURN_IF_FAILED(y->Eval(variables, out.y));
  return z->Eval(variables, out.z);
}

enum_QvStatus QvgLawVector3dCoords::ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                                         QvPtr<QvgLaw>& out) const {
  QvgLawList derivatives;
  // A vector is derived coordinate by coordinate. The list must be filled in the order x, y, z,
  // because SetInLaws gets nothing but the order to tell them apart.
  for (const Scalar& law : {std::get<0>(m_laws), std::get<1>(m_laws), std::get<2>(m_laws)}) {
    QvPtr<QvgLaw> derivative;
    QV_RETURN_IF_FAILED(law->ComputeDerivativeLaw(variable, derivative));
    derivatives.Add(derivative);
  }
  const QvPtr<QvgLaw> made = new QvgLawVector3dCoords;
  QV_RETURN_IF_FAILED(made->SetInLaws(derivatives));
  return QvgKeepLaw(made, out);
}

enum_QvStatus QvgLawVector3dCoords::ComputeSimplifiedLaw(QvPtr<QvgLaw>& out) const {
  Laws inputs;
  bool found = false;
  QV_RETURN_IF_FAILED(SimplifyInputs(inputs, found));
  // The casts look at the simplified inputs, not at m_laws. With 1+1, 0 and 3 as coordinates, the
  // first may have become the constant 2 by now, and the whole vector folds to (2, 0, 3).
  const auto* x = QvCast<QvgLawDoubleConstant>(std::get<0>(inputs).Value());
  const auto* y = QvCast<QvgLawDoubleConstant>(std::get<1>(inputs).Value());
  const auto* z = QvCast<QvgLawDoubleConstant>(std::get<2>(inputs).Value());
  if (x && y && z) {
    out = new QvgLawVector3dConstant(x->Value(), y->Value(), z->Value());
  } else {
    // A null `out` tells that nothing became simpler.
    out = found ? With(inputs) : QvPtr<QvgLaw>();
  }
  return kStatusOk;
}

void QvgLawVector3dCoords::Printf(unsigned int* column) const {
  const Scalar parts[] = {std::get<0>(m_laws), std::get<1>(m_laws), std::get<2>(m_laws)};
  stPrintVector(column, [&](int i) { parts[i]->Printf(nullptr); });
}

// --- Curves -------------------------------------------------------------------------------------

QvgLawVector3dCurve::QvgLawVector3dCurve() = default;
// Copy and destructor are defined here, after the include of QvgCurve.h, so that m_curve is copied
// and released where the full type of the curve is known.
QvgLawVector3dCurve::QvgLawVector3dCurve(const QvgLawVector3dCurve&) = default;
QvgLawVector3dCurve::~QvgLawVector3dCurve() = default;
QvgLawVector3dCurve::QvgLawVector3dCurve(const QvCstPtr<QvgCurve>& curve,
                                         const QvPtr<QvgLawDoubleVariable>& variable,
                                         unsigned int derivativeOrder)
    : QvgLawKind(variable), m_curve(curve), m_derivativeOrder(derivativeOrder) {}

enum_QvStatus QvgLawVector3dCurve::Eval(QvgLawList& variables, QvgVector3d& out) const {
  double t = 0.0;
  // The variable comes first, so a missing one is answered with its own status, ahead of the
  // checks on the order and the curve.
  const enum_QvStatus known = Law1()->Eval(variables, t);
  if (QvFailed(known)) return known;
  // This must come before the call and the indexing below: `values` has room for the point and
  // three derivatives, places 0 to 3.
  if (m_derivativeOrder > 3) return QvReported(kStatusSevere);
  if (!m_curve) return QvReported(kStatusNullPointer);
  QvgVector3d values[4];
  QV_RETURN_IF_FAILED(m_curve->Evaluate(t, m_derivativeOrder, QvgMath::ZeroTol(),
                                        /*onExtension=*/true, values));
  out = values[m_derivativeOrder];
  return kStatusOk;
}

enum_QvStatus QvgLawVector3dCurve::ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                                        QvPtr<QvgLaw>& out) const {
  // The variable is recognized by identity: another object counts as another variable, on which
  // the curve doesn't depend, and the result is then a constant.
  if (variable.Value() == Law1().Value()) {
    // The order isn't checked here. Deriving a third derivative succeeds and gives a law of order
    // 4, and only its Eval fails, with kStatusSevere.
    out = new QvgLawVector3dCurve(m_curve, Law1(), m_derivativeOrder + 1);
  } else {
    out = new QvgLawVector3dConstant;
  }
  return kStatusOk;
}

enum_QvStatus QvgLawVector3dCurve::CreateString(QvgLawStringHelper& text) const {
  if (!m_curve || !Law1()) return QvReported(kStatusNullPointer);
  text.AddSymbol(GetType(), m_derivativeOrder);
  text.AddOpen();
  // The curve itself isn't written, only the number that AddCurve returns for it, so the text has
  // meaning only together with the helper's curves.
  text.AddText(std::to_string(text.AddCurve(m_curve)).c_str());
  text.AddSeparator();
  // Order 0 is left out. A point on curve 2 is written as 2 and the variable, its first derivative
  // as 2, 1 and the variable.
  if (m_derivativeOrder) {
    text.AddText(std::to_string(m_derivativeOrder).c_str());
    text.AddSeparator();
  }
  QV_RETURN_IF_FAILED(Law1()->CreateString(text));
  text.AddClose();
  return kStatusOk;
}

enum_QvStatus QvgLawVector3dCurve::GetGeometry(QvTArray<const QvgGeometry*>& geometry) const {
  if (m_curve) geometry.AddUnique(m_curve);
  return kStatusOk;
}

// The names under which these kinds are printed, from 14301 on.
static const char* stNameOfCurve(unsigned int type) {
  static const char* const names[] = {
      "QvgSubTrimCurve",     "QvgPeriodicCurve",   "QvgEllipse",           "QvgCircle",
      "QvgLine",             "QvgParabola",        "QvgHyperbola",         "QvgIntersectionCurve",
      "QvgOffsetCurve",      "QvgBBoundary",       "QvgAnalyticIsoCurve",  "QvgSatVarBlendCurve",
      "QvgCompositeCurve",   "QvgEquationCurve",   "QvgInterpolatedSpline", "QvgPolyLine",
      "QvgHelix",            "QvgTransfoCurve",    "QvgSatIntCur",         "QvgSatSurfIntCur",
      "QvgSatOffSurfIntCur", "QvgSatCrvOnSurf",    "QvgSatExactIntCur",    "QvgSatOffCrvOnSurf",
      "QvgPrcCurve",         "QvgLawCurve",        "QvgSatLawIntCur",      "QvgSatOffIntCur",
      "QvgSatCompIntCur",    "QvgSatHelixIntCur"};
  // One unsigned comparison covers both ends of the table. Type 14304 gives place 3, the circle;
  // type 0, used for a missing curve, wraps round to a huge place and gets the fallback name. New
  // names must follow the order of the type numbers.
  const unsigned int place = type - 14301;
  return place < sizeof names / sizeof *names ? names[place] : "Unkwnown";
}

void QvgLawVector3dCurve::Printf(unsigned int* column) const {
  QvgPrintLawText("3dCurve(", column);
  Law1()->Printf(column);
  const unsigned int type = m_curve ? m_curve->GetType() : 0;
  // The literal is split after the second \xE9 because a hex escape takes in all hex digits that
  // follow, and the "e" would become part of it. The byte is an e with acute accent in Latin-1.
  const std::string rest = ",d\xE9riv\xE9" "e d'ordre " + std::to_string(m_derivativeOrder) +
                           ",type " + std::to_string(type) + " (" + stNameOfCurve(type) + "))";
  QvgPrintLawText(rest.c_str(), column);
}

// --- Limits and single coordinates --------------------------------------------------------------

enum_QvStatus QvgLawVector3dDomain::EvalLimits(QvgLawList& variables, double& low,
                                               double& high) const {
  // The limits are laws too and may depend on the variables. If the lower one fails, `high` isn't
  // touched.
  QV_RETURN_IF_FAILED(Law2()->Eval(variables, low));
  return std::get<2>(m_laws)->Eval(variables, high);
}

// The limits are printed ahead of the vector, although the vector is the first input.
void QvgLawVector3dDomain::Printf(unsigned int* column) const {
  QvgPrintLawText("Domain(", column);
  Law2()->Printf(column);
  QvgPrintLawText(",", column);
  std::get<2>(m_laws)->Printf(column);
  QvgPrintLawText(",", column);
  Law1()->Printf(column);
  QvgPrintLawText(")", column);
}

// Any number gives a valid coordinate: -3 gives 0, 0.7 gives 1, and 1.5 or 8 gives 2. Eval and the
// simplification both go through this function, so folding can't pick another coordinate than
// evaluation.
static int stCoordinateOf(double index) { return index < 0.5 ? 0 : index < 1.5 ? 1 : 2; }

static double stCoordinate(const QvgVector3d& vector, double index) {
  const int place = stCoordinateOf(index);
  return place == 0 ? vector.x : place == 1 ? vector.y : vector.z;
}

enum_QvStatus QvgLawDoubleVector3dTerm::Eval(QvgLawList& variables, double& out) const {
  QvgVector3d vector;
  double index = 0.0;
  QV_RETURN_IF_FAILED(Law1()->Eval(variables, vector));
  QV_RETURN_IF_FAILED(Law2()->Eval(variables, index));
  out = stCoordinate(vector, index);
  return kStatusOk;
}

enum_QvStatus QvgLawDoubleVector3dTerm::ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                                             QvPtr<QvgLaw>& out) const {
  QvPtr<QvgLaw> derivative;
  QV_RETURN_IF_FAILED(Law1()->ComputeDerivativeLaw(variable, derivative));
  const Vector vector = QvCast<QvgLawVector3d>(derivative.Value());
  // Only the vector is derived. The index is kept as it is, since it chooses a coordinate and adds
  // nothing to the value.
  return QvgKeepLaw(new QvgLawDoubleVector3dTerm(vector, Law2()), out);
}

enum_QvStatus QvgLawDoubleVector3dTerm::ComputeSimplifiedLaw(QvPtr<QvgLaw>& out) const {
  Laws inputs;
  bool found = false;
  QV_RETURN_IF_FAILED(SimplifyInputs(inputs, found));
  const auto& [vector, index] = inputs;
  const auto* place = QvCast<QvgLawDoubleConstant>(index.Value());
  const auto* constant = QvCast<QvgLawVector3dConstant>(vector.Value());
  if (place && constant) {
    out = new QvgLawDoubleConstant(stCoordinate(constant->Value(), place->Value()));
  } else if (place && vector->IsKindOf(kTypeLawVector3dCoords)) {
    QvgLawList coordinates;
    QV_RETURN_IF_FAILED(vector->GetInLaws(coordinates));
    QvChainedListPosition<QvPtr<QvgLaw>> at(coordinates);
    // GetInLaws must list the laws as x, y, z for this walk. An index of 1.2 means coordinate 1,
    // so one step leads from the law of x to that of y.
    for (int i = stCoordinateOf(place->Value()); i > 0; --i) at.Next();
    if (!at.Get(out)) return QvReported(kStatusSevere);
  } else {
    // An unchanged node hands out itself, not null as the coordinates kind does. The cast is
    // needed because `out` holds a law that isn't const.
    out = inputs == m_laws ? QvPtr<QvgLaw>(const_cast<QvgLawDoubleVector3dTerm*>(this))
                           : With(inputs);
  }
  return kStatusOk;
}

void QvgLawDoubleVector3dTerm::Printf(unsigned int* column) const {
  QvgPrintLawText("Term(", column);
  Law1()->Printf(nullptr);
  QvgPrintLawText(",", nullptr);
  if (column) QvgPrintLawLine(*column);
  Law2()->Printf(nullptr);
  QvgPrintLawText(")", nullptr);
}
