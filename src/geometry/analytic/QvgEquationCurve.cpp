/*
 * Gets each coordinate of a point from a function of its own, and everything else from such
 * points. Derivatives are differences between neighbouring points and the box is spanned by
 * samples, so a function that fails ends either of them with its status.
 */
#include "geometry/analytic/QvgEquationCurve.h"

#include "geometry/core/QvgOrientedBox.h"

QvgEquationCurve::QvgEquationCurve(unsigned int dim, const QvgInterval& interval,
                                   QvgMathFunction1d* x, QvgMathFunction1d* y, QvgMathFunction1d* z)
    : QvgShapeKind(dim), m_definition(interval), m_x(x), m_y(y), m_z(z) {
  // At first t equals s and runs over the whole definition.
  SetParam(QvgParam1d(interval, 1.0, 0.0));
}

enum_QvStatus QvgEquationCurve::Create(const QvgInterval& interval, QvgMathFunction1d* x,
                                       QvgMathFunction1d* y, QvgMathFunction1d* z,
                                       unsigned int dim, QvgEquationCurve*& out) {
  out = nullptr;
  // Both checks come before anything is made, as the new curve takes the functions over.
  if (dim != 2 && dim != 3) return QvReported(kStatusInvalidInput);
  if (!x || !y || (dim == 3 && !z)) return QvReported(kStatusNullPointer);
  return QvgGuarded([&] { out = new QvgEquationCurve(dim, interval, x, y, z); });
}

enum_QvStatus QvgEquationCurve::GetData(QvgMathFunction1d*& x, QvgMathFunction1d*& y,
                                        QvgMathFunction1d*& z, QvgInterval& interval) const {
  x = m_x;
  y = m_y;
  z = m_z;
  interval = m_definition;
  return kStatusOk;
}

void QvgEquationCurve::SetData(const QvgInterval& interval, QvgMathFunction1d* x,
                               QvgMathFunction1d* y, QvgMathFunction1d* z) {
  // The parameterisation stays as it was and nothing is checked; a missing x or y shows only at
  // evaluation.
  m_definition = interval;
  m_x = x;
  m_y = y;
  m_z = z;
}

enum_QvStatus QvgEquationCurve::AnalyticEvaluatePoint(double s, double, bool,
                                                      QvgVector3d& point) const {
  if (!m_x || !m_y) return QvReported(kStatusNullPointer);
  // Collected apart, so that a failing function leaves `point` untouched.
  QvgVector3d at;
  QV_RETURN_IF_FAILED(m_x->Evaluate(s, at.x));
  QV_RETURN_IF_FAILED(m_y->Evaluate(s, at.y));
  if (GetDim() != 2 && m_z) QV_RETURN_IF_FAILED(m_z->Evaluate(s, at.z));
  point = at;
  return kStatusOk;
}

enum_QvStatus QvgEquationCurve::AnalyticEvaluate(double s, unsigned int order, bool, double tol,
                                                 bool onExtension, QvgVector3d* out) const {
  QvgVector3d at[3];
  QV_RETURN_IF_FAILED(AnalyticEvaluatePoint(s, tol, onExtension, at[0]));
  double step = m_definition.Length() > 0.0 ? m_definition.Length() / 1000 : 1e-6;
  // Near the upper end the differences look backwards. Over {0, 1} the step is 0.001, so s = 0.999
  // would reach 1.001 and uses 0.998 and 0.997 instead. Dividing by the negative step keeps the
  // sign right.
  if (s + 2 * step > m_definition.Max()) step = -step;
  for (unsigned int i = 1; i <= std::min(order, 2u); ++i) {
    QV_RETURN_IF_FAILED(AnalyticEvaluatePoint(s + i * step, tol, onExtension, at[i]));
  }
  out[0] = at[0];
  if (order > 0) out[1] = (at[1] - at[0]) / step;
  if (order > 1) out[2] = ((at[2] - at[1]) / step - out[1]) / step;
  return kStatusOk;
}

enum_QvStatus QvgEquationCurve::AnalyticBoundingBox(const QvgInterval& interval,
                                                    QvgOrientedBox& box) const {
  box.Destroy();
  // Eleven places from 0 to 1, both ends included.
  for (int i = 0; i <= 10; ++i) {
    QvgVector3d point;
    QV_RETURN_IF_FAILED(AnalyticEvaluatePoint(interval.ParameterAt(i / 10.0), QvgMath::ZeroTol(),
                                              /*onExtension=*/true, point));
    box.Set(point);
  }
  return kStatusOk;
}
