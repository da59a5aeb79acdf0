#pragma once

#include "foundation/QvPtr.h"
#include "geometry/shape/QvgShapeKind.h"
#include "geometry/shape/QvgSurface.h"

class QvgBSplineCurve;
class QvgBSplineSurface;
class QvgCurve;

/// The surface between two curves: straight lines, the rulings, join the points that both have at
/// the same parameter.  u runs from the first curve, at 0, to the second one, at 1; v along them.
/// A plain disc may be stored so, between its rim and its centre.
///
///     QvPtr<QvgRuledSurface> skin;
///     QV_RETURN_IF_FAILED(QvgRuledSurface::Create(rim, edge, QvOut(skin)));
///
/// The curves may be shared with others, and are copied before a change.  Without both of them
/// every operation answers 200.
class QvgRuledSurface : public QvgShapeKind<QvgRuledSurface, QvgSurface, kTypeGeomRuledSurface> {
 public:
  /// Without curves and parameters, for a reader to fill.
  QvgRuledSurface() = default;
  /// A second curve over another interval is first stretched to that of the first.
  static enum_QvStatus Create(const QvPtr<const QvgCurve>& first,
                              const QvPtr<const QvgCurve>& second, QvgRuledSurface*& out);

  const QvgCurve* GetFirstCurve() const { return m_curves[0]; }
  const QvgCurve* GetSecondCurve() const { return m_curves[1]; }
  void SetCurves(const QvPtr<const QvgCurve>& first, const QvPtr<const QvgCurve>& second);
  /// Copies of both, which the caller owns; null for a missing one.
  enum_QvStatus GetData(QvgCurve*& first, QvgCurve*& second) const;
  /// The user parameters at which the two lie.
  double GetFirstCurveParameter() const { return RulingParameter(0.0); }
  double GetSecondCurveParameter() const { return RulingParameter(1.0); }

  // See QvgGeometry and QvgSurface.
  enum_QvStatus GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const override;
  bool DoIterativeLocalPointSolve() const override { return true; }
  enum_QvStatus AnalyticEvaluatePoint(const QvgVector2d& auv, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  /// Up to the third derivatives; -1 beyond.
  enum_QvStatus AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool uSide,
                                 bool vSide, bool third, double tol, bool onExtension,
                                 QvgVector3d* out) const override;
  using QvgSurface::AnalyticEvaluate;
  /// Also where the two curves meet.  Fails where a whole side shrinks to a point.
  enum_QvStatus AnalyticEvaluateNormal(const QvgVector2d& auv, bool uSide, bool vSide, double tol,
                                       bool onExtension, QvgVector3d& normal) const override;
  enum_QvStatus AnalyticPointSolve(const QvgDomain& adomain, bool nearestOnly,
                                   const QvgVector3d& apoint, double halfTol, double tol,
                                   bool onExtension, QvTStructArray<QvgVector2d>& solutions,
                                   const double* expected,
                                   const double* maxDistance) const override;
  enum_QvStatus AnalyticBoundingBox(const QvgDomain& adomain, QvgOrientedBox& box) const override;
  enum_QvStatus CreateAnalyticIsoParametricCurve(bool isAnalyticU, double value, double tol,
                                                 QvgCurve*& out) const override;
  /// Without weights: curves that need some are approximated.
  enum_QvStatus MakeAnalyticNurb(const QvgDomain& adomain, const QvgApproxParameters& params,
                                 QvgBSplineSurface*& out, double& deviation) const override;
  enum_QvStatus AnalyticScaleCanonique(double factor) override;
  /// Says that something changed in any case.
  enum_QvStatus AnalyticExtendTo(const QvgDomain& adomain, bool& changed) override;

 private:
  struct Pair {  // what both curves have at one parameter
    QvgVector3d first[4];
    QvgVector3d second[4];
    QvgVector3d Between(int derivative, double u) const {
      return (1.0 - u) * first[derivative] + u * second[derivative];
    }
  };

  bool IsComplete() const { return m_curves[0] && m_curves[1]; }
  double RulingParameter(double u) const;
  enum_QvStatus EvaluateCurves(double v, int order, bool side, double tol, bool onExtension,
                               Pair& pair) const;
  enum_QvStatus RegularNormal(const QvgVector2d& auv, bool vSide, double tol, bool onExtension,
                              QvgVector3d& normal) const;
  enum_QvStatus MakeSplineOfCurve(int i, const QvgInterval& range,
                                  const QvgApproxParameters& params, double& deviation,
                                  QvPtr<QvgBSplineCurve>& out) const;

  QvPtr<const QvgCurve> m_curves[2];
  mutable QvCstPtr<QvgBSplineSurface> m_nurbSurface;  // for projections; made when first needed
};
