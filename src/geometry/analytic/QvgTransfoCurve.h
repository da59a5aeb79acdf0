#pragma once

#include "geometry/core/QvgMathFunction3d.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgShapeKind.h"

/// Another curve as a map of space leaves it, such as a line that is wound into a helix.  s is the
/// parameter of that curve; a missing map changes nothing.  Without a curve every operation answers
/// 200.
class QvgTransfoCurve : public QvgShapeKind<QvgTransfoCurve, QvgCurve, kTypeGeomTransfoCurve> {
 public:
  /// Without curve and parameterisation, for a reader to fill.
  QvgTransfoCurve() = default;
  /// Takes the map over, which may be null.
  static enum_QvStatus Create(const QvPtr<const QvgCurve>& base, QvgMathFunction3d* map,
                              QvgTransfoCurve*& out);

  void SetData(const QvPtr<const QvgCurve>& base, QvgMathFunction3d* map) {
    m_base = base;
    m_map = map;
  }

  // See QvgGeometry and QvgCurve.
  enum_QvStatus GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const override;
  /// Searches from where points along the curve come nearest, and from where the base does.
  enum_QvStatus ProjectPoint(const QvgInterval& interval, const QvgVector3d& point,
                             bool closestOnly, const double* distance, double tol, bool onExtension,
                             QvTStructArray<QvgProjPtOnCrv>& results,
                             const double* limit = nullptr) const override;
  enum_QvStatus AnalyticEvaluatePoint(double s, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  /// Up to the 19th derivative; -1 beyond.
  enum_QvStatus AnalyticEvaluate(double s, unsigned int order, bool side, double tol,
                                 bool onExtension, QvgVector3d* out) const override;
  /// Holds 11 points along the curve, and no more.
  enum_QvStatus AnalyticBoundingBox(const QvgInterval& interval,
                                    QvgOrientedBox& box) const override;
  enum_QvStatus AnalyticGetBreaks(const QvgInterval& interval, bool kinksOnly,
                                  QvTArray<double>& breaks) const override;
  /// For linear maps; what bends space is approximated.
  enum_QvStatus MakeAnalyticNurb(const QvgInterval& interval, const QvgApproxParameters& settings,
                                 double& error, QvgBSplineCurve*& out) const override;

  // ---- For callers; no import needs it ---------------------------------------------------------

  /// The other curve, and the map, which stays this one's own.  Both may be null.
  enum_QvStatus GetData(QvPtr<const QvgCurve>& base, QvgMathFunction3d*& map) const;

 private:
  QvPtr<const QvgCurve> m_base;
  QvPtrHas<QvgMathFunction3d> m_map;
};
