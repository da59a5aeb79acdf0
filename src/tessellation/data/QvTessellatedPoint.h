#pragma once

#include <cmath>

#include "tessellation/data/QvStripe.h"

/// A point of a curve or an edge that was cut into pieces.
///
///     QvTStructArray<QvTessellatedPoint> points;
///     QV_RETURN_IF_FAILED(TessellateCurve(curve, nullptr, settings, points));
///     for (QvTessellatedPoint& point : points) point.AddToStripe(stripe, pool);
class QvTessellatedPoint {
 public:
  QvTessellatedPoint() = default;
  /// Without a place on the face: its (u, v) are infinite.
  QvTessellatedPoint(double param, const QvgVector3d& point, int indexInPool = -1)
      : m_param(param), m_point3d(point), m_indexInPool(indexInPool) {}
  QvTessellatedPoint(double param, const QvgVector2d& uv, const QvgVector3d& point,
                     int indexInPool = -1)
      : m_param(param), m_point3d(point), m_indexInPool(indexInPool), m_point2d(uv) {}

  /// Where on the curve.
  double Param() const { return m_param; }
  void SetParam(double param) { m_param = param; }
  /// Where in space.
  const QvgVector3d& Point3d() const { return m_point3d; }
  void SetPoint3d(const QvgVector3d& point) { m_point3d = point; }
  /// Where on the face that is being cut, as (u, v); in a stripe it has single precision.
  const QvgVector2d& Point2d() const { return m_point2d; }
  void SetPoint2d(const QvgVector2d& uv) { m_point2d = uv; }
  void SetPoint2d(double u, double v) { m_point2d.set(u, v); }
  QvPoint2dTess Point2dTess() const { return QvPoint2dTess(m_point2d); }

  /// Where on the surfaces that the curve knows, whatever face is being cut (see EdgePlaces.h).
  const QvgVector2d& KnownPlace(int surface) const { return m_knownPlaces[surface]; }
  void SetKnownPlace(int surface, const QvgVector2d& uv) { m_knownPlaces[surface] = uv; }
  bool HasKnownPlace(int surface) const {
    return std::isfinite(m_knownPlaces[surface].x) && std::isfinite(m_knownPlaces[surface].y);
  }

  /// Its index in the pool; -1 as long as it is in none.
  int IndexInPool() const { return m_indexInPool; }
  void SetIndexInPool(int index) { m_indexInPool = index; }

  /// Whether the point is almost the one before it on its edge, which then stands for both.  The
  /// face that gives an edge its indexes decides; `indexBefore` is what the one before had by then.
  /// A vertex keeps its own place: its other edges begin exactly there.
  bool Repeats(const QvTessellatedPoint& before, int indexBefore, double nearest,
               bool isVertex) const {
    return m_indexInPool >= 0
               ? m_indexInPool == indexBefore
               : !(m_point3d.Distance(before.m_point3d) > (isVertex ? 0.0 : nearest));
  }

  /// Appends the point to a stripe, and to the pool unless it is there; answers its index.
  int AddToStripe(QvStripe& stripe, QvPoolOfPoints& pool) {
    if (m_indexInPool < 0) m_indexInPool = pool.Add(m_point3d);
    return stripe.AddPoint(m_indexInPool, Point2dTess());
  }
  /// The same for a point that is known to stand at `index`, whatever it was.
  int AddToStripe(QvStripe& stripe, int index) {
    m_indexInPool = index;
    return stripe.AddPoint(index, Point2dTess());
  }

 private:
  double m_param = 0.0;
  QvgVector3d m_point3d;
  int m_indexInPool = -1;
  QvgVector2d m_point2d{QvgMath::Infinite(), QvgMath::Infinite()};
  QvgVector2d m_knownPlaces[2] = {{HUGE_VAL, HUGE_VAL}, {HUGE_VAL, HUGE_VAL}};
};
