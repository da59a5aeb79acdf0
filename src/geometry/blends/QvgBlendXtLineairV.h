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
  /// For a reader that goes on with Initialize, and sets the parameters itself.
  QvgBlendXtLineairV() = default;
  /// A copy of `blend`; u keeps its range.
  explicit QvgBlendXtLineairV(const QvgBlendXt& blend);

  /// v as QvgBlendXt counts it, 0 to 1 between the contacts, for a place on the tube.
  enum_QvStatus myComputeLastVFromLinearV(const QvgVector2d& uv, double& fraction) const;

  // See QvgBlendXt.
  /// Across the path too, where the surface covers the whole turn.
  bool IsClosed(bool inU, const double* tol = nullptr) const override;

 protected:
  bool IsTube() const override { return true; }
};
