#pragma once

#include "foundation/QvPtr.h"
#include "geometry/shape/QvgShapeKind.h"
#include "geometry/shape/QvgSurface.h"

class QvgAxis2Placement;
class QvgBSplineSurface;

/// A surface in cylindrical coordinates: each point (x, y, z) of a base surface is read as radius
/// x, angle y in radians and height z.  The base keeps its own parameters, which are the analytic
/// ones here.
///
///     // The plane x = 3 becomes a cylinder of radius 3 about the z axis of `place`.
///     QV_RETURN_IF_FAILED(QvgCylindricalSurface::Create(place, plane, tol, QvOut(cylinder)));
///
/// Without a base every operation answers 200.
class QvgCylindricalSurface
    : public QvgShapeKind<QvgCylindricalSurface, QvgSurface, kTypeGeomCylindricalSurface> {
 public:
  /// For a reader, who goes on with SetData and the parameters.
  QvgCylindricalSurface() = default;
  QvgCylindricalSurface(const QvgAxis2Placement& placement, const QvgSurface* base);
  QvgCylindricalSurface(const QvgCylindricalSurface& other);
  static enum_QvStatus Create(const QvgAxis2Placement& placement, const QvCstPtr<QvgSurface>& base,
                              double tolerance, QvgCylindricalSurface*& out);

  const QvgSurface* GetBaseSurface() const { return m_base; }
  /// Takes a copy of another base, with its parameters.
  enum_QvStatus SetBaseSurface(const QvgSurface* base);
  /// Shares the base, and leaves the parameters as they are.  `tolerance` is for Initialise, which
  /// a projection calls when it has to.
  void SetData(const QvCstPtr<QvgSurface>& base, double tolerance);
  /// Makes the B-spline in which projections start, unless there is one as fine as that.  Without a
  /// usable tolerance a thousandth of the surface's size counts.
  enum_QvStatus Initialise(const double& tolerance) const;

  // See QvgGeometry and QvgSurface.
  enum_QvStatus GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const override;
  bool DoIterativeLocalPointSolve() const override { return true; }
  enum_QvStatus AnalyticEvaluatePoint(const QvgVector2d& auv, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  /// Up to the second derivatives, and as many in u as in v; otherwise 20.
  enum_QvStatus AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool uSide,
                                 bool vSide, bool third, double tol, bool onExtension,
                                 QvgVector3d* out) const override;
  using QvgSurface::AnalyticEvaluate;
  enum_QvStatus AnalyticPointSolve(const QvgDomain& adomain, bool nearestOnly,
                                   const QvgVector3d& apoint, double halfTol, double tol,
                                   bool onExtension, QvTStructArray<QvgVector2d>& solutions,
                                   const double* expected,
                                   const double* maxDistance) const override;
  enum_QvStatus AnalyticBoundingBox(const QvgDomain& adomain, QvgOrientedBox& box) const override;
  enum_QvStatus MakeAnalyticNurb(const QvgDomain& adomain, const QvgApproxParameters& params,
                                 QvgBSplineSurface*& out, double& deviation) const override;
  enum_QvStatus AnalyticExtendTo(const QvgDomain& adomain, bool& changed) override;
  /// The base then is a mapped surface: its angles stay.
  enum_QvStatus AnalyticScaleCanonique(double factor) override;

 private:
  void Forget() const;

  QvCstPtr<QvgSurface> m_base;
  double m_wantedTolerance = -1.0;
  mutable QvPtr<QvgBSplineSurface> m_approximation;
  mutable double m_tolerance = -1.0;  // that of the approximation
};
