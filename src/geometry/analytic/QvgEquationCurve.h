#pragma once

#include "geometry/core/QvgMathFunction1d.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgShapeKind.h"

/// A curve whose coordinates are functions of s, given over an interval.  In a parameter plane z is
/// 0, with or without a function.
///
///     QvgEquationCurve* curve = nullptr;   // the caller owns it, and it owns the functions
///     if (QvFailed(QvgEquationCurve::Create({0, 1}, x, y, z, 3, curve))) ...
///
/// Points are projected onto it from a start value alone (ProjectPointWithGuess).
class QvgEquationCurve : public QvgShapeKind<QvgEquationCurve, QvgCurve, kTypeGeomEquationCurve> {
 public:
  /// Without anything; readers fill it in.
  QvgEquationCurve() = default;
  QvgEquationCurve(unsigned int dim, const QvgInterval& interval, QvgMathFunction1d* x,
                   QvgMathFunction1d* y, QvgMathFunction1d* z);
  /// Answers 20 for a `dim` that is neither 2 nor 3, and 200 for a missing function; the functions
  /// then stay the caller's.
  static enum_QvStatus Create(const QvgInterval& interval, QvgMathFunction1d* x,
                              QvgMathFunction1d* y, QvgMathFunction1d* z, unsigned int dim,
                              QvgEquationCurve*& out);

  /// The functions stay the curve's.
  enum_QvStatus GetData(QvgMathFunction1d*& x, QvgMathFunction1d*& y, QvgMathFunction1d*& z,
                        QvgInterval& interval) const;
  /// For readers: where the functions are defined, and the functions, which it takes over.
  void SetData(const QvgInterval& interval, QvgMathFunction1d* x, QvgMathFunction1d* y,
               QvgMathFunction1d* z);

  // See QvgCurve.  Derivatives are differences over a thousandth of the interval, up to the second.
  // A missing function answers 200.
  enum_QvStatus AnalyticEvaluatePoint(double s, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  enum_QvStatus AnalyticEvaluate(double s, unsigned int order, bool side, double tol,
                                 bool onExtension, QvgVector3d* out) const override;
  // See QvgCurve.  The box of 11 points, and no more.
  enum_QvStatus AnalyticBoundingBox(const QvgInterval& interval,
                                    QvgOrientedBox& box) const override;

 private:
  QvgInterval m_definition;
  QvPtrHas<QvgMathFunction1d> m_x, m_y, m_z;
};
