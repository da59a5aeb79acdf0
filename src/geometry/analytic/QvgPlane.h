#pragma once

#include "geometry/shape/QvgShapeKind.h"
#include "geometry/shape/QvgSurface.h"

/// A plane.  In its simple frame it is z = 0, and u and v are x and y; made by Create, they are
/// lengths in the model along X and Y.
///
///     QvPtr<QvgPlane> plane;
///     if (QvFailed(QvgPlane::Create(placement, QvOut(plane)))) return ...;
///
/// One without ends has the bounds -12345 and 12345 (QvgMath::Infinite), which real parts can
/// reach: see HasQvgInfiniteIntervalOverflowNearLocation.
class QvgPlane : public QvgShapeKind<QvgPlane, QvgSurface, kTypeGeomPlane> {
 public:
  /// Neither placed nor with parameters, for a reader to fill.
  QvgPlane() = default;
  /// Without ends.
  QvgPlane(const QvgVector3d& origin, const QvgVector3d& xDirection, const QvgVector3d& yDirection);
  static enum_QvStatus Create(const QvgAxis2Placement& placement, QvgPlane*& out);

  /// The user parameters of the foot of `point`; without `unclamped` the nearest ones in the
  /// domain.
  enum_QvStatus GetClosestUVPoint(const QvgVector3d& point, QvgVector2d& uv, bool unclamped) const;

  /// See QvgSurface.  Also takes up factors of the parameters, so that they become lengths in the
  /// model: old parameters become new ones when they are multiplied by uFactor and vFactor.
  enum_QvStatus CreateUnscaledCanonique(QvgSurface*& out, bool& changed, double& uFactor,
                                        double& vFactor) const override;

  // See QvgSurface.  A plane needs no search, and none of these fails but for the two that make
  // new geometry.
  enum_QvStatus AnalyticEvaluatePoint(const QvgVector2d& auv, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  enum_QvStatus AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool uSide,
                                 bool vSide, bool third, double tol, bool onExtension,
                                 QvgVector3d* out) const override;
  using QvgSurface::AnalyticEvaluate;
  enum_QvStatus AnalyticEvaluateNormal(const QvgVector2d& auv, bool uSide, bool vSide, double tol,
                                       bool onExtension, QvgVector3d& normal) const override;
  enum_QvStatus AnalyticPointSolve(const QvgDomain& adomain, bool nearestOnly,
                                   const QvgVector3d& apoint, double halfTol, double tol,
                                   bool onExtension, QvTStructArray<QvgVector2d>& solutions,
                                   const double* expected,
                                   const double* maxDistance) const override;
  enum_QvStatus AnalyticLocalPointSolve(const QvgVector3d& apoint, const QvgVector2d& astart,
                                        const QvgDomain& adomain, double halfTol, double tol,
                                        bool onExtension, bool& found, QvgVector2d& result,
                                        bool seamCrossing) const override;
  /// Nowhere, however large the tolerance is.
  enum_QvStatus AnalyticIsSingularity(const QvgVector2d& auv, double tol, bool& direction,
                                      bool& singular) const override;
  enum_QvStatus AnalyticBoundingBox(const QvgDomain& adomain, QvgOrientedBox& box) const override;
  enum_QvStatus AnalyticFindDependantLengthParameters(bool& u, bool& v) const override;
  enum_QvStatus CreateAnalyticIsoParametricCurve(bool isAnalyticU, double value, double tol,
                                                 QvgCurve*& out) const override;
  enum_QvStatus MakeAnalyticNurb(const QvgDomain& adomain, const QvgApproxParameters& params,
                                 QvgBSplineSurface*& out, double& deviation) const override;
  enum_QvStatus AnalyticScaleCanonique(double factor) override;
  enum_QvStatus AnalyticExtendTo(const QvgDomain& adomain, bool& changed) override;
  enum_QvStatus HasQvgInfiniteIntervalOverflowNearLocation(const QvgVector3d& point, bool& has,
                                                           const double* distance) const override;
  enum_QvStatus RemoveQvgInfiniteIntervalOverflowNearLocation(const QvgVector3d& point,
                                                              QvgVector2d* factor,
                                                              QvgVector2d* offset) override;
};
