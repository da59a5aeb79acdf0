/*
 * Describes a transform by thirteen numbers and three flags: 0 to 8 are the matrix row by row, 9
 * to 11 the translation and 12 the scale. QvgLawTransformConstant holds the numbers themselves,
 * QvgLawTransformVariable a law for each, and evaluates, derives and simplifies them one by one.
 * Simplifying turns the second kind into the first once all thirteen laws are constants. Both
 * kinds write and print through the same helpers, which are told how to put out one number.
 */
#include "geometry/laws/QvgLawTransform.h"

#include <cstdio>

using Scalar = QvPtr<QvgLawDouble>;

// TRANSFORM(1,0,0,0,1,0,0,0,1,0,0,0,1,FALSE,FALSE,FALSE)
template <class WriteNumber>
static enum_QvStatus stWriteTransform(QvgLawStringHelper& text, const std::array<bool, 3>& flags,
                                      WriteNumber writeNumber) {
  // Neither use of AddSymbol can fail, as both codes are in its table, so only the numbers are
  // checked. A number that fails leaves the text half written.
  text.AddSymbol(kTypeLawTransform, 0);
  text.AddOpen();
  for (unsigned int i = 0; i < QvgLawTransform::kNumbers; ++i) {
    QV_RETURN_IF_FAILED(writeNumber(i));
    text.AddSeparator();
  }
  for (unsigned int i = 0; i < flags.size(); ++i) {
    if (i) text.AddSeparator();
    // Negated because 0 picks TRUE and 1 picks FALSE.
    text.AddSymbol(kTypeLawBoolConstant, !flags[i]);
  }
  text.AddClose();
  return kStatusOk;
}

template <class PrintNumber>
static void stPrintNumbers(unsigned int first, unsigned int count, PrintNumber printNumber) {
  for (unsigned int i = first; i < first + count; ++i) {
    if (i > first) QvgPrintLawText(",", nullptr);
    printNumber(i);
  }
}

// The flags appear in neither form, with a column or without.
template <class PrintNumber>
static void stPrintTransform(const unsigned int* column, PrintNumber printNumber) {
  if (!column) {
    QvgPrintLawText("Trans(", nullptr);
    stPrintNumbers(0, QvgLawTransform::kNumbers, printNumber);
    QvgPrintLawText(")", nullptr);
    return;
  }
  // "TRANSFO(" and "MATRICE(" have 8 characters each: from column 4, the second and third row
  // start at 20, under the first, and TRANSLATION and SCALE at 12.
  const unsigned int inside = *column + 8;  // behind either of the first two words
  QvgPrintLawText("TRANSFO(MATRICE(", nullptr);
  for (unsigned int row = 0; row < 3; ++row) {
    if (row) QvgPrintLawText(",", nullptr);
    if (row) QvgPrintLawLine(inside + 8);
    stPrintNumbers(3 * row, 3, printNumber);
  }
  QvgPrintLawText("),", nullptr);
  QvgPrintLawLine(inside);
  QvgPrintLawText("TRANSLATION(", nullptr);
  stPrintNumbers(9, 3, printNumber);
  QvgPrintLawText("),", nullptr);
  QvgPrintLawLine(inside);
  QvgPrintLawText("SCALE(", nullptr);
  printNumber(12);
  QvgPrintLawText("))", nullptr);
}

// --- Constants ----------------------------------------------------------------------------------

QvgLawTransformConstant::QvgLawTransformConstant(const double* values, const bool* flags) {
  // The caller's arrays must hold at least kNumbers values and kFlags flags.
  std::copy_n(values, kNumbers, m_values.begin());
  std::copy_n(flags, kFlags, m_flags.begin());
}

// The table is made once and shared by all constants, so the caller must not free it.
const EQvgLawValue* QvgLawTransformConstant::InVariablesType() const {
  static const auto types = [] {
    std::array<EQvgLawValue, kNumbers> none;
    none.fill(kLawNone);
    return none;
  }();
  return types.data();
}

enum_QvStatus QvgLawTransformConstant::Eval(QvgLawList&, double* values, bool* flags) const {
  std::copy(m_values.begin(), m_values.end(), values);
  std::copy(m_flags.begin(), m_flags.end(), flags);
  return kStatusOk;
}

enum_QvStatus QvgLawTransformConstant::Copy(QvgLawTransform*& out) const {
  out = new QvgLawTransformConstant(*this);
  return kStatusOk;
}

enum_QvStatus QvgLawTransformConstant::RemoveTranslation() {
  // Changes this law itself; whoever still needs the translation has to make a copy first.
  std::fill_n(m_values.begin() + 9, 3, 0.0);
  return kStatusOk;
}

enum_QvStatus QvgLawTransformConstant::ComputeDerivativeLaw(const QvPtr<QvgLaw>&,
                                                            QvPtr<QvgLaw>& out) const {
  // All thirteen derivatives are 0, that of the scale too, whatever the variable. Of the flags,
  // only the third is carried over.
  const double values[kNumbers] = {};
  const bool flags[kFlags] = {false, false, m_flags[2]};
  out = new QvgLawTransformConstant(values, flags);
  return kStatusOk;
}

enum_QvStatus QvgLawTransformConstant::CreateString(QvgLawStringHelper& text) const {
  return stWriteTransform(text, m_flags,
                          [&](unsigned int i) { return text.AddNumber(m_values[i]); });
}

void QvgLawTransformConstant::Printf(unsigned int* column) const {
  // %g shows six digits where CreateString writes up to 15, so the print can't replace the text.
  stPrintTransform(column, [&](unsigned int i) { std::printf("%g", m_values[i]); });
}

// --- A law for each number ----------------------------------------------------------------------

QvgLawTransformVariable::QvgLawTransformVariable(const Scalar* laws, const bool* flags) {
  std::copy_n(laws, kNumbers, m_laws.begin());
  std::copy_n(flags, kFlags, m_flags.begin());
  CountNodes();
}

// Has to run after every change of m_laws, since the count is stored. It is this law plus those
// below: thirteen laws of one node each give 14. The sum is taken in a wider type and capped at
// 2^31, so that a huge law can't wrap round to a small count.
void QvgLawTransformVariable::CountNodes() {
  unsigned long long nodes = 1;
  for (const Scalar& law : m_laws) nodes += law ? law->GetNbNodes() : 0;
  m_nbNodes = static_cast<unsigned int>(std::min<unsigned long long>(nodes, 1u << 31));
}

const EQvgLawValue* QvgLawTransformVariable::InVariablesType() const {
  // The empty braces set each entry to the enumerator of value 0, which therefore has to go on
  // meaning a number.
  static const EQvgLawValue types[kNumbers] = {};   // numbers all
  return types;
}

enum_QvStatus QvgLawTransformVariable::SetInLaws(QvgLawList& laws) {
  // Gathered aside first, so that a list that is too short, or has a law of another kind, leaves
  // m_laws as it was. Laws after the thirteenth are ignored.
  std::array<Scalar, kNumbers> taken;
  QvChainedListPosition<QvPtr<QvgLaw>> at(laws);
  for (Scalar& input : taken) {
    QvPtr<QvgLaw> law;
    if (!at.GetNext(law) || !(input = QvCast<QvgLawDouble>(law.Value()))) return kStatusSevere;
  }
  m_laws = taken;
  CountNodes();
  return kStatusOk;
}

// Adds the laws in the order that SetInLaws expects, so that the list can be changed and handed
// back.
enum_QvStatus QvgLawTransformVariable::GetInLaws(QvgLawList& laws) const {
  for (const Scalar& law : m_laws) laws.Add(law);
  return kStatusOk;
}

enum_QvStatus QvgLawTransformVariable::GetGeometry(QvTArray<const QvgGeometry*>& geometry) const {
  for (const Scalar& law : m_laws)
    if (law) QV_RETURN_IF_FAILED(law->GetGeometry(geometry));
  return kStatusOk;
}

enum_QvStatus QvgLawTransformVariable::Eval(QvgLawList& variables, double* values,
                                            bool* flags) const {
  // On a failure the values before it are already written, while the flags are untouched.
  for (const Scalar& law : m_laws) QV_RETURN_IF_FAILED(law->Eval(variables, *values++));
  std::copy(m_flags.begin(), m_flags.end(), flags);
  return kStatusOk;
}

enum_QvStatus QvgLawTransformVariable::Copy(QvgLawTransform*& out) const {
  out = new QvgLawTransformVariable(*this);
  return kStatusOk;
}

enum_QvStatus QvgLawTransformVariable::RemoveTranslation() {
  // New constants take the places; the old laws aren't altered, as others may hold them too.
  for (int i = 9; i < 12; ++i) m_laws[i] = new QvgLawDoubleConstant(0.0);
  CountNodes();
  return kStatusOk;
}

// Derives each number by itself and passes all three flags on.
enum_QvStatus QvgLawTransformVariable::ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                                            QvPtr<QvgLaw>& out) const {
  std::array<Scalar, kNumbers> derivatives;
  for (unsigned int i = 0; i < kNumbers; ++i) {
    QvPtr<QvgLaw> derivative;
    QV_RETURN_IF_FAILED(m_laws[i]->ComputeDerivativeLaw(variable, derivative));
    derivatives[i] = QvCast<QvgLawDouble>(derivative.Value());
  }
  return QvgKeepLaw(new QvgLawTransformVariable(derivatives.data(), m_flags.data()), out);
}

// `out` is null when no law got simpler and not all are constants. Say twelve are constants: if
// the last simplifies to X, a new variable transform comes out, and if it simplifies to 5, a
// constant one. Thirteen constants give a constant transform even when none of them got simpler.
// This law stays unchanged, as the work is done on a copy of the array.
enum_QvStatus QvgLawTransformVariable::ComputeSimplifiedLaw(QvPtr<QvgLaw>& out) const {
  std::array<Scalar, kNumbers> laws = m_laws;
  double values[kNumbers];
  bool areConstant = true;
  bool found = false;
  for (unsigned int i = 0; i < kNumbers; ++i) {
    QvPtr<QvgLaw> simpler;
    QV_RETURN_IF_FAILED(laws[i]->ComputeSimplifiedLaw(simpler));
    if (simpler) laws[i] = QvCast<QvgLawDouble>(simpler.Value());
    found = found || simpler;
    const auto* constant = QvCast<QvgLawDoubleConstant>(laws[i].Value());
    areConstant = areConstant && constant;
    // Entries of other laws stay unset, which is why `values` is read only when all are constants.
    if (constant) values[i] = constant->Value();
  }
  out = nullptr;
  if (areConstant) {
    out = new QvgLawTransformConstant(values, m_flags.data());
  } else if (found) {
    out = new QvgLawTransformVariable(laws.data(), m_flags.data());
  }
  return kStatusOk;
}

enum_QvStatus QvgLawTransformVariable::CreateString(QvgLawStringHelper& text) const {
  return stWriteTransform(text, m_flags, [&](unsigned int i) {
    // A place without a law is reported as an error and stops the writing.
    return m_laws[i] ? m_laws[i]->CreateString(text) : QvReported(kStatusNullPointer);
  });
}

void QvgLawTransformVariable::Printf(unsigned int* column) const {
  stPrintTransform(column, [&](unsigned int i) { m_laws[i]->Printf(nullptr); });
}
