/*
 * Computes a law and its partial derivatives up to the third order for given inputs. Create sorts
 * the variables into input slots and checks them; Evaluate writes the inputs into the variable
 * nodes and walks the orders upwards, letting MakeDerivatives build each order from the one
 * before. The formulas stay in the evaluator, so later calls only evaluate. Since the inputs live
 * in shared variable nodes, calls on one evaluator must not overlap.
 */
#include "geometry/laws/QvgLawEvaluator.h"

#include <cstring>

#include "geometry/laws/QvgLawDouble.h"

static int stInputOf(const char* name) {
  if (!name) return -1;
  if (!std::strcmp(name, "X") || !std::strcmp(name, "T")) return 0;
  return !std::strcmp(name, "X2") ? 1 : !std::strcmp(name, "X3") ? 2 : -1;
}

enum_QvStatus QvgLawEvaluator::Create(const QvPtr<QvgLaw>& law, const QvgLawList& variables,
                                      QvgLawEvaluator*& out) {
  if (!law) return QvReported(kStatusNullPointer);
  const EQvgLawValue value = law->OutVariableType();
  if (value != kLawScalar && value != kLawVector) return QvReported(kStatusSevere);

  QvPtr<QvgLaw> inputs[3];
  std::size_t count = 0;
  for (const auto* node = variables.First(); node; node = node->next, ++count) {
    const auto* variable = QvCast<QvgLawDoubleVariable>(node->value.Value());
    const int input = variable ? stInputOf(variable->GetIdentifier()) : -1;
    // X and T share slot 0, so a law with both is refused, as is a variable listed twice. This
    // also keeps count at 3 or less.
    if (input < 0 || inputs[input]) return QvReported(kStatusSevere);
    inputs[input] = node->value;
  }
  QvPtr<QvgLawEvaluator> made = new QvgLawEvaluator;
  for (std::size_t i = 0; i < count; ++i) {
    // The filled slots must have no gap: X with X3 gives count 2, but slot 1 is empty.
    if (!inputs[i]) return QvReported(kStatusSevere);
    made->m_variables.Add(inputs[i]);
  }
  made->m_law = law;
  made->m_nbParam = count;
  made->m_dimension = value == kLawVector ? 3 : 1;
  made->m_derivatives[0] = {law};
  out = made.Release();
  return kStatusOk;
}

enum_QvStatus QvgLawEvaluator::MakeDerivatives(unsigned int order) const {
  if (m_isMade[order]) return kStatusOk;
  Laws made;
  unsigned long long nodes = 0;
  for (const QvPtr<QvgLaw>& law : m_derivatives[order - 1]) {
    for (auto* variable = m_variables.First(); variable; variable = variable->next) {
      QvPtr<QvgLaw> derivative;
      QV_RETURN_IF_FAILED(law->ComputeDerivativeLaw(variable->value, derivative));
      QvPtr<QvgLaw> simpler;
      // A failed or fruitless simplification is no error; the derivative is then used as it came.
      if (order == 1 && !QvFailed(derivative->ComputeSimplifiedLaw(simpler)) && simpler)
        derivative = simpler;
      nodes += derivative->GetNbNodes();
      if (nodes > kMaxLawNodes) return QvReported(kStatusSevere);
      made.push_back(derivative);
    }
  }
  // Stored only when the whole order is made, so a failure leaves no partial list and a later call
  // starts this order again.
  m_derivatives[order].swap(made);
  m_isMade[order] = true;
  return kStatusOk;
}

enum_QvStatus QvgLawEvaluator::Evaluate(const double* inputs, unsigned int nbInputs,
                                        unsigned int order, double* out) const {
  if (!m_law || nbInputs < m_nbParam) return QvReported(kStatusSevere);
  for (auto* node = m_variables.First(); node; node = node->next)
    QvCast<QvgLawDoubleVariable>(node->value.Value())->SetValue(*inputs++);

  std::size_t blocks = 1;
  for (unsigned int i = 0; i <= std::min(order, 3u); ++i) {
    QV_RETURN_IF_FAILED(MakeDerivatives(i));
    for (const QvPtr<QvgLaw>& law : m_derivatives[i]) {
      QV_RETURN_IF_FAILED(law->Evaluate(m_variables, out));
      out += m_dimension;
    }
    // Without variables there are no derivative laws, so zeros fill their places. With 2 inputs
    // and a vector law, order 1 writes 2*3 = 6 zeros and order 2 writes 4*3 = 12.
    if (m_nbParam == 0 && i > 0) {
      blocks *= nbInputs;
      out = std::fill_n(out, blocks * m_dimension, 0.0);
    }
  }
  return order > 3 ? QvReported(kStatusSevere) : kStatusOk;
}
