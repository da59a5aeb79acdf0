#pragma once

#include "geometry/intersections/QvgSatIntCur.h"
#include "geometry/shape/QvgShapeKind.h"

class QvgLawEvaluator;

/// A curve that runs beside another one, its base, at a distance that is constant or follows a
/// law.  It lies to the side of B' x N, where N is the normal of the plane that the distance is
/// measured in: a circle of radius 5 that runs anticlockwise about N gets a radius of 7 by 2, and
/// of 3 by -2.  s is the base's user parameter.
///
///     QvPtr<QvgSatOffIntCur> beside;
///     QV_RETURN_IF_FAILED(QvgSatOffIntCur::CreateOffsetCurve(base, 2, normal, QvOut(beside)));
class QvgSatOffIntCur
    : public QvgShapeKind<QvgSatOffIntCur, QvgSatIntCur, kTypeGeomSatOffIntCur> {
 public:
  QvgSatOffIntCur() = default;
  /// For a reader, who goes on with Initialize.
  QvgSatOffIntCur(const QvCstPtr<QvgCurve>& base, double distance, const QvgVector3d& planeNormal);
  /// See QvgSatIntCur.  The twist, in radians, turns the way to the curve about the base's tangent:
  /// by a quarter turn it leads along -N.
  QvgSatOffIntCur(const QvCstPtr<QvgSurface>& surface0, const QvCstPtr<QvgSurface>& surface1,
                  const QvCstPtr<QvgBSplineCurve>& approximation,
                  const QvCstPtr<QvgBSplineCurve>& pCurve0,
                  const QvCstPtr<QvgBSplineCurve>& pCurve1, double tolerance,
                  unsigned int parameterKind, const QvTArray<double>& parameters,
                  const QvCstPtr<QvgCurve>& base, double distance, double twist,
                  const QvgVector3d& planeNormal);

  /// With all that is known of an intersection.  Answers 200 without approximation or base, and -1
  /// for a normal without length.  A twist that is not given is 0.
  static enum_QvStatus Create(const QvCstPtr<QvgSurface>& surface0,
                              const QvCstPtr<QvgSurface>& surface1,
                              const QvCstPtr<QvgBSplineCurve>& approximation,
                              const QvCstPtr<QvgBSplineCurve>& pCurve0,
                              const QvCstPtr<QvgBSplineCurve>& pCurve1, double tolerance,
                              unsigned int parameterKind, const QvTArray<double>& parameters,
                              const QvCstPtr<QvgCurve>& base, double distance, const double* twist,
                              const QvgVector3d& planeNormal, QvgSatOffIntCur*& out);
  /// With the parameter of the base.
  static enum_QvStatus CreateOffsetCurve(const QvCstPtr<QvgCurve>& base, double distance,
                                         const QvgVector3d& planeNormal, QvgSatOffIntCur*& out,
                                         const double* tolerance = nullptr);

  /// Lets the distance and the twist change with s.  The laws have at most one variable; 20 for any
  /// others, and 200 for one of them alone.  Two empty ones bring the constants back.
  enum_QvStatus SetLaws(const QvCstPtr<QvgLawEvaluator>& offsetLaw,
                        const QvCstPtr<QvgLawEvaluator>& twistLaw);
  /// The distance, and the twist, with their derivatives up to `order`.
  enum_QvStatus EvalOffsetDist(double s, unsigned int order, double* out) const;
  enum_QvStatus EvalTwist(double s, unsigned int order, double* out) const;

  /// Gives a curve without parameters those of its base, and sets the tolerance of the
  /// approximation: without a positive one, a thousandth of the curve's size.
  enum_QvStatus Initialize(double tolerance);

  const QvgVector3d& GetCurvePlane() const { return m_curvePlane; }

  enum_QvStatus Init() const override { return InitFromShape(); }

  // See QvgCurve.
  enum_QvStatus AnalyticEvaluatePoint(double s, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  /// From the third to the ninth, derivatives are those of the approximation.  -1 beyond, and
  /// without one.
  enum_QvStatus AnalyticEvaluate(double s, unsigned int order, bool side, double tol,
                                 bool onExtension, QvgVector3d* out) const override;
  enum_QvStatus AnalyticGetBreaks(const QvgInterval& interval, bool kinksOnly,
                                  QvTArray<double>& breaks) const override;

 private:
  enum_QvStatus EvaluateBase(double s, unsigned int order, double tol, bool onExtension,
                             QvgVector3d* out) const;
  enum_QvStatus LargestDistance(const QvgInterval& range, double& out) const;

  double m_distance = 0.0;
  double m_twist = 0.0;
  QvCstPtr<QvgLawEvaluator> m_offsetLaw;  // both or none
  QvCstPtr<QvgLawEvaluator> m_twistLaw;
  QvgVector3d m_curvePlane{0, 0, 1};
  QvCstPtr<QvgCurve> m_base;
};
