#pragma once

#include "foundation/QvPtr.h"
#include "geometry/core/QvgMathFunction3d.h"
#include "geometry/shape/QvgShapeKind.h"
#include "geometry/shape/QvgSurface.h"

class QvgBSplineSurface;

/// Another surface as a map of space leaves it, such as a ball that becomes a lens or a plane that
/// is wound about an axis.  The parameters of that surface are the analytic ones here.
///
///     QV_RETURN_IF_FAILED(QvgTransfoSurface::Create(ball, flatten, QvOut(lens)));
///
/// Without a surface or a map every operation answers 200.
class QvgTransfoSurface
    : public QvgShapeKind<QvgTransfoSurface, QvgSurface, kTypeGeomTransfoSurface> {
 public:
  /// For a reader, who goes on with SetData and the parameters.
  QvgTransfoSurface() = default;
  /// Takes the map over.
  static enum_QvStatus Create(const QvCstPtr<QvgSurface>& base, QvgMathFunction3d* map,
                              QvgSurface*& out);

  const QvgSurface* GetBaseSurface() const { return m_base; }
  /// The surface itself, and the map, which stays this one's own.
  enum_QvStatus GetData(QvCstPtr<QvgSurface>& base, QvgMathFunction3d*& map) const;
  void SetData(const QvCstPtr<QvgSurface>& base, QvgMathFunction3d* map);
  void SetBaseSurface(const QvgSurface* base);
  /// The surface for writing; a copy takes its place first when others hold it too.
  enum_QvStatus DuplicateIfNeedBaseSurface(QvgSurface*& out);

  // See QvgGeometry and QvgSurface.
  bool CanBeExtended() const override { return m_base && m_base->CanBeExtended(); }
  bool GoesOnForEver() const override { return m_base && m_base->GoesOnForEver(); }
  enum_QvStatus GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const override;
  bool DoIterativeLocalPointSolve() const override { return true; }
  enum_QvStatus AnalyticEvaluatePoint(const QvgVector2d& auv, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  /// Up to the third derivatives, and as many in u as in v; otherwise 20.
  enum_QvStatus AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool uSide,
                                 bool vSide, bool third, double tol, bool onExtension,
                                 QvgVector3d* out) const override;
  using QvgSurface::AnalyticEvaluate;
  /// -1 for a map that flattens space.
  enum_QvStatus AnalyticPointSolve(const QvgDomain& adomain, bool nearestOnly,
                                   const QvgVector3d& apoint, double halfTol, double tol,
                                   bool onExtension, QvTStructArray<QvgVector2d>& solutions,
                                   const double* expected,
                                   const double* maxDistance) const override;
  /// Holds 11 x 11 points of the surface, and no more.
  enum_QvStatus AnalyticBoundingBox(const QvgDomain& adomain, QvgOrientedBox& box) const override;
  /// For linear maps; what bends space is approximated.
  enum_QvStatus MakeAnalyticNurb(const QvgDomain& adomain, const QvgApproxParameters& params,
                                 QvgBSplineSurface*& out, double& deviation) const override;
  enum_QvStatus AnalyticExtendTo(const QvgDomain& adomain, bool& changed) override;
  enum_QvStatus AnalyticScaleCanonique(double factor) override;

 private:
  bool IsComplete() const { return m_base && m_map; }

  QvCstPtr<QvgSurface> m_base;
  QvPtrHas<QvgMathFunction3d> m_map;
  mutable QvCstPtr<QvgBSplineSurface> m_approximation;  // for projections; see QvgPrepareSpline
};
