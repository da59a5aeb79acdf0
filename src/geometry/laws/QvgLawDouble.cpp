/*
 * Evaluates, differentiates, writes and prints the two leaves that numbers come from, constants
 * and variables. A variable holds its value itself, but gives it out only while its node is in the
 * list passed to Eval. Evaluating with an empty list therefore fails as soon as a variable is
 * asked, which tells constant formulas from others.
 */
#include "geometry/laws/QvgLawDouble.h"

#include <cstdio>

enum_QvStatus QvgLawDouble::Evaluate(QvgLawList& variables, double* out) const {
  double value = 0.0;
  QV_RETURN_IF_FAILED(Eval(variables, value));
  *out = value;
  return kStatusOk;
}

enum_QvStatus QvgLawDoubleConstant::Eval(QvgLawList&, double& out) const {
  out = m_value;
  return kStatusOk;
}

enum_QvStatus QvgLawDoubleConstant::ComputeDerivativeLaw(const QvPtr<QvgLaw>&,
                                                         QvPtr<QvgLaw>& out) const {
  out = new QvgLawDoubleConstant(0.0);
  return kStatusOk;
}

enum_QvStatus QvgLawDoubleConstant::CreateString(QvgLawStringHelper& text) const {
  return text.AddNumber(m_value);
}

void QvgLawDoubleConstant::Printf(unsigned int* column) const {
  char text[32];
  // %g keeps six significant digits, 0.12345678 becoming 0.123457, which is enough to look at;
  // CreateString goes through AddNumber instead.
  std::snprintf(text, sizeof text, "%g", m_value);
  QvgPrintLawText(text, column);
}

void QvgLawDoubleVariable::SetIdentifier(const char* identifier) {
  // Keeps a variable without a name apart from one whose name is empty.
  m_hasIdentifier = identifier;
  m_identifier = identifier ? identifier : "";
}

enum_QvStatus QvgLawDoubleVariable::Eval(QvgLawList& variables, double& out) const {
  for (const QvNextNode<QvPtr<QvgLaw>>* node = variables.First(); node; node = node->next) {
    if (node->value.Value() != this) continue;
    out = m_value;
    return kStatusOk;
  }
  return kStatusSevere;
}

enum_QvStatus QvgLawDoubleVariable::ComputeDerivativeLaw(const QvPtr<QvgLaw>& variable,
                                                         QvPtr<QvgLaw>& out) const {
  // Compared by address: another variable of the same name counts as a constant here.
  out = new QvgLawDoubleConstant(variable.Value() == this ? 1.0 : 0.0);
  return kStatusOk;
}

enum_QvStatus QvgLawDoubleVariable::ComputeSimplifiedLaw(QvPtr<QvgLaw>& out) const {
  // As this is not null, a binary parent counts the input as simplified and is built anew.
  out = const_cast<QvgLawDoubleVariable*>(this);
  return kStatusOk;
}

enum_QvStatus QvgLawDoubleVariable::CreateString(QvgLawStringHelper& text) const {
  if (!m_hasIdentifier) return QvReported(kStatusNullPointer);
  text.AddText(m_identifier.c_str());
  return kStatusOk;
}

void QvgLawDoubleVariable::Printf(unsigned int* column) const {
  char address[32];
  std::snprintf(address, sizeof address, "<%p>", static_cast<const void*>(this));
  QvgPrintLawText(m_hasIdentifier ? m_identifier.c_str() : address, column);
}
