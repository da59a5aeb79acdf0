#pragma once

#include "brep/QvTopoItem.h"
#include "geometry/core/QvgInterval.h"

class QvgCurve;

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
  /// Stores an interval that lies on the curve.  One that covers the curve is accepted (0), but
  /// not stored: the edge keeps what it had.  -1 for any other.
  enum_QvStatus SetInterval(const QvgInterval& interval);

 private:
  QvPtr<QvgCurve> m_curve;
  QvgInterval m_interval;
};
