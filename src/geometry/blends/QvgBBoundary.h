#pragma once

#include <cmath>

#include "foundation/QvPtr.h"
#include "geometry/intersections/QvgChartPoint.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgShapeKind.h"

class QvgBlendXt;
class QvgSurface;

/// The edge along which a fillet meets one of its supports: where the rolling ball touches that
/// side (see QvgBlendXt).
///
///     QvPtr<QvgBBoundary> edge;
///     QV_RETURN_IF_FAILED(QvgBBoundary::Create(fillet, /*side=*/0, QvOut(edge)));
///
/// Its parameter is that of the fillet along the path, as the fillet's user counts it: it runs
/// backwards and is stretched with the fillet.  Without a fillet every operation answers 200.
class QvgBBoundary : public QvgShapeKind<QvgBBoundary, QvgCurve, kTypeGeomBBoundary> {
 public:
  /// For a reader to fill.
  QvgBBoundary() = default;
  /// As long as the fillet, and closed where that is.
  static enum_QvStatus Create(const QvCstPtr<QvgBlendXt>& blend, int side, QvgBBoundary*& out);
  void SetData(const QvCstPtr<QvgBlendXt>& blend, int side);

  const QvgBlendXt* GetBlend() const { return m_blend; }
  /// 0 or 1.
  int GetSide() const { return m_side; }
  /// The number of the fillet, by which a face tells its own edges; 0 without one.
  int GetBlendIndice() const;

  /// Where the point that was evaluated last lies on the fillet, and on the support; infinite where
  /// that was not found, and at a cliff edge.
  void GetLastPlaces(QvgVector2d& onBlend, QvgVector2d& onSupport) const;

  // See QvgGeometry and QvgCurve.
  enum_QvStatus GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const override;
  enum_QvStatus AnalyticEvaluatePoint(double s, double tol, bool onExtension,
                                      QvgVector3d& point) const override;
  /// Up to the second derivative; -1 beyond.
  enum_QvStatus AnalyticEvaluate(double s, unsigned int order, bool side, double tol,
                                 bool onExtension, QvgVector3d* out) const override;
  enum_QvStatus AnalyticBoundingBox(const QvgInterval& interval,
                                    QvgOrientedBox& box) const override;
  enum_QvStatus AnalyticPointSolve(bool closestOnly, const QvgVector3d& point, double tol,
                                   bool onExtension, QvTArray<double>& solutions,
                                   const double* distance, const double* limit) const override;

  // ---- For callers; no import needs it -------------------------------------------------------

  /// What files store with an edge.  The fillet knows all of it better.
  struct Stored {
    QvTStructArray<QvgVector3d> chartPoints;  // along the edge
    double tolerances[2] = {-1.0, -1.0};      // the first one is that of the chords between them
    QvCstPtr<QvgSurface> surface;
    bool flags[3] = {false, false, false};
    double parameters[2] = {-1.0, -1.0};
    QvgIntersectionCurveLimit start, end;
  };
  const Stored& GetStored() const { return m_stored; }
  void SetStored(const Stored& stored) { m_stored = stored; }
  enum_QvStatus SetChartPoint3D(const QvTStructArray<QvgVector3d>& points);

  virtual bool IsClosedWithTol(const double& tol) const { return IsClosed(&tol); }
  /// Lets a path that is an intersection curve forget how it goes on beyond its ends, and find that
  /// again as far as the stored points need it.  -1 for any other path.
  enum_QvStatus ResetSpineCurveExtendedChartPointsWithBoundaryInterval();

 private:
  // How s becomes the parameter of the path; null without a fillet.
  const QvgParam1d* AlongPath() const;
  // The t from which searches for feet start.
  enum_QvStatus FindStarts(const QvgVector3d& point, double tol, QvTArray<double>& starts) const;
  enum_QvStatus KeepNearest(const QvgVector3d& point, double tol,
                            QvTArray<double>& solutions) const;

  QvCstPtr<QvgBlendXt> m_blend;
  int m_side = 0;
  Stored m_stored;

  // Of the last point: the parameter of the path, and the place on the support.
  mutable double m_lastU = HUGE_VAL;
  mutable QvgVector2d m_lastOnSupport{HUGE_VAL, HUGE_VAL};
};
