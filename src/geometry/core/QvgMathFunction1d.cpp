/*
 * Evaluates functions of one variable, from polynomials and cosines up to fractions, sums and
 * compositions that call other functions in turn. A function built from others pays for its parts
 * through stPay before it evaluates them, so a huge or deeply nested one stops when the budget
 * refuses. Failures travel up as a status.
 */
#include "geometry/core/QvgMathFunction1d.h"

#include <cmath>
#include <utility>

#include "foundation/QvBudget.h"

// The curve pays for one evaluation, whatever its functions are made of: a file of a kilobyte may
// give it a sum of a million.  So these count too, in hundredths of the point of a spline.  Sound
// functions are made of a few, which together don't make one.
constexpr unsigned long long kCostOfFunction = 12, kCostOfCoefficient = 2;

// Small costs pile up in s_begun, which all functions share, and only whole points are spent. With
// 95 pending, a charge of 12 makes 107: one point is spent and 7 stay for the next call.
static bool stPay(unsigned long long hundredths) {
  static unsigned long long s_begun = 0;
  s_begun += hundredths;
  return theEvaluations.Spend(std::exchange(s_begun, s_begun % 100) / 100);
}

enum_QvStatus QvgMathFunction1d::Copy(QvgMathFunction1d*&) const { return kStatusSevere; }

enum_QvStatus QvgMathFunction1d::Evaluate(double, double&) const { return kStatusSevere; }

QvgMathFunction1d* QvgMathFunction1d::Clone() const {
  QvgMathFunction1d* copy = nullptr;
  // The status is dropped on purpose of the return value: a kind that cannot be copied leaves copy
  // null, so callers must check for null.
  Copy(copy);
  return copy;
}

enum_QvStatus QvgMathPolynom1d::Evaluate(double x, double& value) const {
  if (!stPay(kCostOfCoefficient * m_coefficients.GetSize())) return kStatusSevere;
  double sum = 0.0, power = 1.0;
  // Coefficients run from the constant term upwards: 1, 2, 3 at x = 2 give 1 + 4 + 12 = 17.
  // Without coefficients the value is 0.
  for (const double c : m_coefficients) {
    sum += c * power;
    power *= x;
  }
  value = sum;
  return kStatusOk;
}

enum_QvStatus QvgMathTrigonometric1d::GetParameters(double& amplitude, double& phase,
                                                    double& frequency, double& offset) const {
  amplitude = m_amplitude;
  phase = m_phase;
  frequency = m_frequency;
  offset = m_offset;
  return kStatusOk;
}

enum_QvStatus QvgMathTrigonometric1d::SetParameters(double amplitude, double phase,
                                                    double frequency, double offset) {
  *this = QvgMathTrigonometric1d(amplitude, phase, frequency, offset);
  return kStatusOk;
}

enum_QvStatus QvgMathTrigonometric1d::Evaluate(double x, double& value) const {
  // The phase is taken off after x is multiplied by the frequency, so it is an angle and not a
  // shift in x.
  value = m_offset + std::cos(x * m_frequency - m_phase) * m_amplitude;
  return kStatusOk;
}

enum_QvStatus QvgMathFraction1d::Evaluate(double x, double& value) const {
  if (!m_numerator || !m_denominator) return QvReported(kStatusNullPointer);
  if (!stPay(2 * kCostOfFunction)) return kStatusSevere;
  double above = 0.0, below = 0.0;
  QV_RETURN_IF_FAILED(m_numerator->Evaluate(x, above));
  QV_RETURN_IF_FAILED(m_denominator->Evaluate(x, below));
  // Only an exact zero is refused; a tiny denominator still divides and may give a very large
  // value.
  if (below == 0.0) return kStatusSevere;
  value = above / below;
  return kStatusOk;
}

enum_QvStatus QvgMathArctanCos1d::GetParameters(double& p1, double& p2, double& p3, double& p4,
                                                double& p5) const {
  p1 = m_p1;
  p2 = m_p2;
  p3 = m_p3;
  p4 = m_p4;
  p5 = m_p5;
  return kStatusOk;
}

enum_QvStatus QvgMathArctanCos1d::SetParameters(double p1, double p2, double p3, double p4,
                                                double p5) {
  *this = QvgMathArctanCos1d(p1, p2, p3, p4, p5);
  return kStatusOk;
}

enum_QvStatus QvgMathArctanCos1d::Evaluate(double x, double& value) const {
  value = std::atan(std::cos(x * m_p3 + m_p4) * m_p2) * m_p1;
  return kStatusOk;
}

QvgMathCombination1d::QvgMathCombination1d(const QvTArray<QvgMathFunction1d*>& functions,
                                           const QvTArray<double>& coefficients)
    : m_coefficients(coefficients) {
  for (QvgMathFunction1d* function : functions) {
    // A null function keeps its place, so that the indexes still match the coefficients; Evaluate
    // fails when it reaches it.
    m_functions.Add(QvPtrHas<QvgMathFunction1d>(function));
  }
}

QvgMathFunction1d* QvgMathCombination1d::GetFunction(unsigned int i) const {
  return i < m_functions.GetSize() ? m_functions[i].Value() : nullptr;
}

double QvgMathCombination1d::GetCoeff(unsigned int i) const {
  // -1 can also be a real coefficient, so it doesn't prove that i is out of range.
  return i < m_coefficients.GetSize() ? m_coefficients[i] : -1.0;
}

enum_QvStatus QvgMathCombination1d::Evaluate(double x, double& value) const {
  const unsigned int n = m_functions.GetSize(), given = m_coefficients.GetSize();
  // One coefficient more than functions is a constant term: 2, 3, 5 with two functions means 2 f0
  // + 3 f1 + 5.
  if (given == 0 || (given != n && given != n + 1)) return kStatusSevere;
  // Paid in full before the loop, so a sum of a million parts asks for 120000 points before the
  // first is evaluated.
  if (!stPay(kCostOfFunction * n)) return kStatusSevere;
  double sum = given == n ? 0.0 : m_coefficients[n];
  for (unsigned int i = 0; i < n; ++i) {
    double part = 0.0;
    if (!m_functions[i]) return kStatusSevere;
    QV_RETURN_IF_FAILED(m_functions[i]->Evaluate(x, part));
    sum += m_coefficients[i] * part;
  }
  value = sum;
  return kStatusOk;
}

enum_QvStatus QvgMathComposition1d::Evaluate(double x, double& value) const {
  if (!m_inner || !m_outer) return QvReported(kStatusNullPointer);
  if (!stPay(2 * kCostOfFunction)) return kStatusSevere;
  double y = 0.0;
  // The inner result is the outer function's argument, so a failure here must end the evaluation
  // before y is used.
  QV_RETURN_IF_FAILED(m_inner->Evaluate(x, y));
  return QvReported(m_outer->Evaluate(y, value));
}
