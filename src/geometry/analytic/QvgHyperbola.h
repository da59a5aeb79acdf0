#pragma once

#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgShapeKind.h"

/// What the parameter s of a hyperbola counts.
enum EHyperbolaType : unsigned char {
  kHyperbolaByHeight = 0,  // s is y:  (a sqrt((s / b)^2 + 1), s, 0)
  kHyperbolaByAngle = 1,   // (a cosh s, b sinh s, 0)
};

/// One branch of a hyperbola, with its vertex at (a, 0, 0) of its canonical frame and the slopes
/// +-b / a far away.
///
///     QvgHyperbola* hyperbola = nullptr;   // the caller owns it
///     if (QvFailed(QvgHyperbola::Create(placement, 2, 1, kHyperbolaByAngle, hyperbola))) ...
///
/// A new one reaches from -21 to 21 by angle, some 10^9 times its size, and from -12345 to 12345 by
/// height.  By height, b is not 0: every evaluation then answers 20.
class QvgHyperbola : public QvgShapeKind<QvgHyperbola, QvgCurve, kTypeGeomHyperbola> {
 public:
  /// Without transform, parameterisation and axes; readers fill them in.
  QvgHyperbola() = default;
  QvgHyperbola(const QvgVector3d& origin, const QvgVector3d& xDirection,
               const QvgVector3d& yDirection, const QvgInterval& interval, double a, double b,
               EHyperbolaType type, unsigned int dim);
  static enum_QvStatus Create(const QvgAxis2Placement& placement, double a, double b,
                              EHyperbolaType type, QvgHyperbola*& out);

  enum_QvStatus GetData(QvgAxis2Placement& placement, double& a, double& b,
                        QvgVector3d& scale) const;
  void SetData(double a, double b, EHyperbolaType type);

  // See QvgCurve.  Derivatives up to the third; more answer -1.
  enum_QvStatus AnalyticEvaluatePoint(double s, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  enum_QvStatus AnalyticEvaluate(double s, unsigned int order, bool side, double tol,
                                 bool onExtension, QvgVector3d* out) const override;
  enum_QvStatus AnalyticBoundingBox(const QvgInterval& interval,
                                    QvgOrientedBox& box) const override;
  enum_QvStatus AnalyticPointSolve(bool closestOnly, const QvgVector3d& point, double tol,
                                   bool onExtension, QvTArray<double>& solutions,
                                   const double* distance, const double* limit) const override;
  // See QvgCurve.  One exact arc, with weights; answers 22 when there may be none.
  enum_QvStatus MakeAnalyticNurb(const QvgInterval& interval, const QvgApproxParameters& settings,
                                 double& error, QvgBSplineCurve*& out) const override;
  enum_QvStatus AnalyticScaleCanonique(double scale) override;
  bool AnalyticIsParameterLengthDependant() const override { return m_type == kHyperbolaByHeight; }
  enum_QvStatus AnalyticExtendTo(const QvgInterval&) override { return kStatusOk; }

 private:
  double m_a = 0.0;
  double m_b = 0.0;
  EHyperbolaType m_type = kHyperbolaByAngle;
};
