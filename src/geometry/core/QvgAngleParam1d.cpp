/*
 * Makes angle mappings with a positive slope and rescales existing ones to another value for half
 * a turn.
 */
#include "geometry/core/QvgAngleParam1d.h"

#include "geometry/core/QvgGuarded.h"

enum_QvStatus QvgAngleParam1d::MakeStick(QvgParam1d*& out) const {
  double period = 0.0;
  GetPeriod(period);
  if (!IsUsablePeriod(period)) return QvReported(kStatusInvalidInput);
  return QvgGuarded([&] {
    QvgAngleParam1d* stick = new QvgAngleParam1d(m_interval, m_corresPi / std::fabs(m_a), GetMin());
    stick->m_period = period;
    out = stick;
  });
}

enum_QvStatus QvgAngleParam1d::ConvAngleTo(double newPi, double* factor) {
  // From pi to 180 with m_a = 1, stretch is 180 / pi: the interval 0 to 2 pi becomes 0 to 360 and
  // m_a becomes pi / 180.
  const double stretch = std::fabs(m_a) * newPi / m_corresPi;
  if (stretch != 1.0) {
    m_a = m_a > 0.0 ? m_corresPi / newPi : -m_corresPi / newPi;
    m_interval.Init(stretch * GetMin(), stretch * GetMax());
  }
  if (factor) *factor = stretch;
  return kStatusOk;
}
