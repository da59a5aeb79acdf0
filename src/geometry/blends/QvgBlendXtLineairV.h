#pragma once

#include "geometry/blends/QvgBlendXt.h"

/// The whole tube that a rolling ball sweeps: v is the angle about the path, from the contact of
/// side 0, over the full turn [0, 2 pi].  It grows towards the contact of side 1, and the radius is
/// that of side 0 all round.
///
///     const QvPtr<QvgSurface> tube = new QvgBlendXtLineairV(fillet);
///
/// Fillets are seen so where they carry others: a second ball may touch the tube beside the arc.
/// Files store some fillets so, with faces that cover less than the turn.
class QvgBlendXtLineairV
    : public QvgShapeKind<QvgBlendXtLineairV, QvgBlendXt, kTypeGeomBlendXtLineairV> {
 public:
  /// A copy of `blend`; u keeps its range.
  explicit QvgBlendXtLineairV(const QvgBlendXt& blend);

  /// v as QvgBlendXt counts it, 0 to 1 between the contacts, for a place on the tube.
  enum_QvStatus myComputeLastVFromLinearV(const QvgVector2d& uv, double& fraction) const;

  // See QvgBlendXt.
  enum_QvStatus GetOppositePoint(const QvgVector2d& auv, double tol,
                                 QvgVector2d& opposite) const override;
  /// An angle in [0, 2 pi), which no arc limits.
  enum_QvStatus myFindVFromU(double tol, const QvgVector3d& point, double u, bool onExtension,
                             double& v, double& halfTurn) const override;

  /// Across the path always.
  bool IsClosed(bool inU, const double* tol = nullptr) const override;
  enum_QvStatus AnalyticEvaluatePoint(const QvgVector2d& auv, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  enum_QvStatus AnalyticEvaluate(const QvgVector2d& auv, int uOrder, int vOrder, bool uSide,
                                 bool vSide, bool third, double tol, bool onExtension,
                                 QvgVector3d* out, QvgVector3d* spine) const override;
  using QvgBlendXt::AnalyticEvaluate;
  enum_QvStatus AnalyticEvaluateNormal(const QvgVector2d& auv, bool uSide, bool vSide, double tol,
                                       bool onExtension, QvgVector3d& normal) const override;
};
