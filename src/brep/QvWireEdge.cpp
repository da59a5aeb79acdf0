#include "brep/QvWireEdge.h"

#include "geometry/shape/QvgCurve.h"

QvWireEdge::QvWireEdge() = default;
QvWireEdge::QvWireEdge(QvgCurve* curve, const QvgInterval& interval)
    : m_curve(curve), m_interval(interval) {}
QvWireEdge::~QvWireEdge() = default;

QvgCurve* QvWireEdge::Curve() const { return m_curve; }
void QvWireEdge::SetCurve(QvgCurve* curve) { m_curve = curve; }

QvgInterval QvWireEdge::GetInterval() const {
  return m_curve && SameIntervalAsCurve() ? m_curve->GetInterval() : m_interval;
}

bool QvWireEdge::SameIntervalAsCurve() const {
  if (!m_curve || m_interval.Min() > m_interval.Max()) return true;
  const QvgInterval whole = m_curve->GetInterval();
  return QvgMath::IsZero(whole.Min() - m_interval.Min()) &&
         QvgMath::IsZero(whole.Max() - m_interval.Max());
}

// Whether the parameter runs on over the curve's ends, which meet.
static bool stGoesRound(const QvgCurve& curve) {
  return curve.GetParam() && curve.GetParam()->IsPeriodic() && curve.IsPeriodic();
}

enum_QvStatus QvWireEdge::SetInterval(const QvgInterval& interval) {
  const QvgInterval whole = m_curve ? m_curve->GetInterval() : interval;
  if (!m_curve || whole.IncludesStrict(interval, /*strict=*/false)) {
    m_interval = interval;
    return kStatusOk;
  }
  if (interval.IncludesStrict(whole, /*strict=*/false)) return kStatusOk;

  const bool goesRound = stGoesRound(*m_curve);
  QvgInterval part = interval;
  if (!goesRound) {
    part.Intersection(whole);
  } else if (part.Length() > whole.Length()) {
    part.Init(part.Min(), part.Min() + whole.Length());
  }
  // A curve with ends is only touched by what leaves a single point of it.  On one that goes round
  // that is an edge, too: rounding has made both ends of a tiny one the same number.
  const bool isPart = goesRound ? part.IsValid() : part.Length() > 0.0;
  if (!isPart || !std::isfinite(part.Length())) return kStatusSevere;
  m_interval = part;
  return kStatusOk;
}
