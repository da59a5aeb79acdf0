#pragma once

#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgShapeKind.h"

/// What the parameter s of a parabola with the focal length f counts.
enum EParabolaType : unsigned char {
  // Near the vertex s runs like y, far away like x:  x = s^2 / sqrt(s^2 + 16 f^2).
  kParabolaByLength = 0,
  kParabolaByHeight = 1,  // (f s^2, 2 f s, 0): in units of twice the focal length
};

/// The parabola y^2 = 4 f x of its canonical frame.
///
///     QvgParabola* parabola = nullptr;   // the caller owns it
///     if (QvFailed(QvgParabola::Create(placement, 2, kParabolaByHeight, parabola))) ...
///
/// A new one reaches from -12345 to 12345.  By length, f is above 0: every evaluation answers 20
/// otherwise.
class QvgParabola : public QvgShapeKind<QvgParabola, QvgCurve, kTypeGeomParabola> {
 public:
  /// Without transform and parameterisation; readers fill them in.
  QvgParabola() = default;
  QvgParabola(const QvgVector3d& origin, const QvgVector3d& xDirection,
              const QvgVector3d& yDirection, const QvgInterval& interval, double focalLength,
              EParabolaType type, unsigned int dim);
  static enum_QvStatus Create(const QvgAxis2Placement& placement, double focalLength,
                              EParabolaType type, QvgParabola*& out);

  enum_QvStatus GetData(QvgAxis2Placement& placement, double& focalLength,
                        QvgVector3d& scale) const;
  void SetData(double focalLength, EParabolaType type);

  // See QvgCurve.  Derivatives up to the third; more answer -1 by length, and are 0 by height.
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
  bool AnalyticIsParameterLengthDependant() const override { return m_type == kParabolaByLength; }
  enum_QvStatus AnalyticExtendTo(const QvgInterval&) override { return kStatusOk; }

 private:
  double m_focalLength = 1.0;
  EParabolaType m_type = kParabolaByHeight;
};
