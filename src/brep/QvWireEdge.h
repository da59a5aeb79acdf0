#pragma once

#include "brep/QvTopoItem.h"
#include "geometry/core/QvgInterval.h"

class QvgCurve;
class SCopyBrepDataMap;

/// A bounded piece of a curve in space.
class QvWireEdge : public QvKind<QvWireEdge, QvTopoItem, kTypeWireEdge, kPrcWireEdge> {
 public:
  QvWireEdge();
  QvWireEdge(QvgCurve* curve, const QvgInterval& interval);
  ~QvWireEdge() override;

  /// The curve, or null.
  QvgCurve* Curve() const;
  void SetCurve(QvgCurve* curve);

  /// The piece that the edge covers: the whole curve, unless an interval was stored.
  QvgInterval GetInterval() const;
  /// The stored interval; empty while it stands for the whole curve.
  const QvgInterval& GetInternalInterval() const { return m_interval; }
  bool SameIntervalAsCurve() const;
  /// Stores the part that lies on the curve: up to a turn, wherever it begins, on one that goes
  /// round.  What covers the curve is accepted (0), but not stored.  -1 for what misses it.
  enum_QvStatus SetInterval(const QvgInterval& interval);

  /// `out` is a new edge, which the caller owns; the curve is the one that the map has for it.
  virtual enum_QvStatus Copy(SCopyBrepDataMap& map, QvWireEdge*& out) const;

 private:
  QvPtr<QvgCurve> m_curve;
  QvgInterval m_interval;
};
