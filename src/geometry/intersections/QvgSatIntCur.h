#pragma once

#include <memory>

#include "foundation/QvArrays.h"
#include "geometry/intersections/QvgSatIntcurEvalData.h"
#include "geometry/shape/QvgCurve.h"

class QvgSurface;

/// A curve that is known by the one or two surfaces it lies on.  Each kind evaluates it exactly.
/// Boxes, projections and conversions begin with a B-spline that follows it: the approximation, in
/// the canonical frame and by s.  Most callers only want points, so that it is made when first
/// asked for.
class QvgSatIntCur : public QvKind<QvgSatIntCur, QvgCurve, kTypeGeomSatIntCur> {
 public:
  /// The curve repeats after its interval; any other kind of parameters does not.
  static constexpr unsigned int kPeriodicParameters = 2;

  QvgSatIntCur() = default;
  /// All pointers may be null.  The p-curves are the curve in the parameter plane of a surface.
  /// `parameters` rise; without an approximation, one is drawn through the curve's points there.
  QvgSatIntCur(const QvCstPtr<QvgSurface>& surface0, const QvCstPtr<QvgSurface>& surface1,
               const QvCstPtr<QvgBSplineCurve>& approximation,
               const QvCstPtr<QvgBSplineCurve>& pCurve0, const QvCstPtr<QvgBSplineCurve>& pCurve1,
               double tolerance, unsigned int parameterKind, const QvTArray<double>& parameters);

  const QvgSurface* GetSurf0() const { return m_surfaces[0]; }
  const QvgSurface* GetSurf1() const { return m_surfaces[1]; }
  /// The approximation; null when none can be made.
  const QvgBSplineCurve* GetCurve() const;
  /// How far it may lie beside the curve, in canonical lengths.
  double GetTolerance() const { return m_tolerance; }

  /// Makes the approximation from the parameters given, if it is missing and there are any.  It
  /// runs through the curve's points and along its tangents there.  -1 for a single parameter.
  virtual enum_QvStatus Init() const;

  /// Whether points are those of the approximation.  Without one this stays off.
  bool UseApprox() const { return m_useApprox; }
  /// Answers what holds from now on.
  bool SetUseApprox(bool use);

  /// What a caller has noted about a point; null until one has.
  const QvgSatIntcurEvalData* GetLastEvaluatedData() const { return m_lastEvaluatedData.get(); }
  void SetLastEvaluatedData(const QvgSatIntcurEvalData& data) {
    m_lastEvaluatedData = std::make_shared<const QvgSatIntcurEvalData>(data);
  }

  /// Notes which surfaces are planes, cylinders, tori or spheres.
  void InitSurfaceAnalytic();
  bool IsSurfaceAnalytic(int index) const { return m_isSurfaceAnalytic[index]; }

  // See QvgCurve.
  enum_QvStatus AnalyticEvaluatePoint(double s, double tol, bool onExtension,
                                      QvgVector3d& point) const override = 0;
  enum_QvStatus AnalyticEvaluate(double s, unsigned int order, bool side, double tol,
                                 bool onExtension, QvgVector3d* out) const override = 0;
  enum_QvStatus AnalyticBoundingBox(const QvgInterval& interval,
                                    QvgOrientedBox& box) const override;
  enum_QvStatus AnalyticPointSolve(bool closestOnly, const QvgVector3d& point, double tol,
                                   bool onExtension, QvTArray<double>& solutions,
                                   const double* distance, const double* limit) const override;
  /// Answers 22 when the approximation is coarser than asked.
  enum_QvStatus MakeAnalyticNurb(const QvgInterval& interval, const QvgApproxParameters& settings,
                                 double& error, QvgBSplineCurve*& out) const override;

 protected:
  const QvCstPtr<QvgBSplineCurve>& PCurve(int index) const { return m_pCurves[index]; }
  /// The s of the trimmed interval; of a closed curve, which may be trimmed to any other, all.
  QvgInterval AnalyticInterval() const;
  /// Init for kinds that need no parameters given: within the tolerance of the curve at the same s.
  enum_QvStatus InitFromShape() const;
  /// For approximations that are still to be made.
  void SetTolerance(double tolerance);

 private:
  QvCstPtr<QvgSurface> m_surfaces[2];
  QvCstPtr<QvgBSplineCurve> m_pCurves[2];
  bool m_isSurfaceAnalytic[2] = {false, false};
  bool m_useApprox = false;
  mutable bool m_isTried = false;  // one that can't be made is not tried again for each point
  mutable QvCstPtr<QvgBSplineCurve> m_approximation;
  double m_tolerance = 0.0;
  QvTArray<double> m_parameters;
  std::shared_ptr<const QvgSatIntcurEvalData> m_lastEvaluatedData;
};
