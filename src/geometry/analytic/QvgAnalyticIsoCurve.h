#pragma once

#include "foundation/QvPtr.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgShapeKind.h"
#include "geometry/shape/QvgSurface.h"

class QvgBSplineCurve;

/// The curve of constant u or v of a surface that has no formula for it.  Points and parameters are
/// those of the surface's simple frame, without its transform and its mapping of the parameters: t
/// is the analytic parameter that goes on.
///
///     QvPtr<QvgAnalyticIsoCurve> section =
///         new QvgAnalyticIsoCurve(surface, /*isConstantU=*/false, v, tol);
///
/// Most callers want QvgSurface::CreateIso, which answers in the model.  This curve has neither a
/// transform nor a parameterisation of its own, so whatever would change or trim it answers 200; so
/// does everything without a surface.
class QvgAnalyticIsoCurve
    : public QvgShapeKind<QvgAnalyticIsoCurve, QvgCurve, kTypeGeomAnalyticIsoCurve> {
 public:
  /// Has no tolerance yet, and answers -1 until it gets one.
  QvgAnalyticIsoCurve() = default;
  /// `tolerance` is the surface's own where it has to search for its points, and how far
  /// projections may miss.
  QvgAnalyticIsoCurve(const QvCstPtr<QvgSurface>& surface, bool isConstantU, const double& value,
                      const double& tolerance);
  QvgAnalyticIsoCurve(const QvgAnalyticIsoCurve& other);

  double GetTolerance() const { return m_tolerance; }
  void SetTolerance(double tolerance);

  // See QvgGeometry and QvgCurve.  The tolerances that are handed in are not used, and nothing lies
  // beyond the ends of the surface.
  enum_QvStatus GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const override;
  enum_QvStatus EvaluatePoint(double t, double tol, bool onExtension, QvgVector3d& point,
                              bool = true) const override;
  /// Up to the third derivative; -1 beyond.
  enum_QvStatus Evaluate(double t, unsigned int order, double tol, bool onExtension,
                         QvgVector3d* out, bool side = true, bool = true) const override;
  enum_QvStatus MakeQvNurb(const QvgInterval* interval, const QvgApproxParameters& settings,
                           double& error, QvgBSplineCurve*& out) const override;
  QvgInterval GetInterval() const override;
  enum_QvStatus GetBreaks(const QvgInterval& interval, bool kinksOnly,
                          QvTArray<double>& breaks) const override;
  /// Both projections are exact to the curve's tolerance: they ask a B-spline, made once.
  enum_QvStatus ProjectPointWithGuess(const QvgInterval& interval, const QvgVector3d& point,
                                      double guess, bool closestOnly, double tol, bool onExtension,
                                      bool& found, QvgProjPtOnCrv& result,
                                      bool overSeam = true) const override;
  enum_QvStatus ProjectPoint(const QvgInterval& interval, const QvgVector3d& point,
                             bool closestOnly, const double* distance, double tol, bool onExtension,
                             QvTStructArray<QvgProjPtOnCrv>& results,
                             const double* limit = nullptr) const override;

 private:
  enum_QvStatus CheckUsable() const;
  enum_QvStatus PrepareApproximation() const;
  QvgVector2d PlaceAt(double t) const {
    return m_isConstantU ? QvgVector2d(m_value, t) : QvgVector2d(t, m_value);
  }

  QvCstPtr<QvgSurface> m_surface;
  double m_value = 0.0;
  bool m_isConstantU = true;
  double m_tolerance = -1.0;
  mutable QvPtr<QvgBSplineCurve> m_approximation;  // the whole curve, for projections
};
