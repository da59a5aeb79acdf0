#include "geometry/intersections/QvgChartPoint.h"

#include <algorithm>

#include "geometry/shape/QvgGeom.h"

// The normals of the circle meet in its centre, each a radius away.
double QvgChartPoint::CurvatureRadiusTo(const QvgChartPoint& next) const {
  constexpr double kStraight = 1000.0;
  QvgVector3d chord = next.point - point;
  if (QvFailed(chord.normalize())) return kStraight;
  QvgVector3d axis = tangent * chord;
  if (axis.lengthSqr() < QvgMath::ZeroTolSq()) axis = next.tangent * chord;
  if (QvFailed(axis.normalize())) return kStraight;
  QvgVector3d toCentre = tangent * axis, toCentreFromNext = next.tangent * axis;
  double here = 0.0, there = 0.0;
  if (QvFailed(toCentre.normalize()) || QvFailed(toCentreFromNext.normalize()) ||
      QvFailed(QvgGeomClosestPoint_LineLine(point, toCentre, next.point, toCentreFromNext, here,
                                            there))) {
    return kStraight;
  }
  return (std::fabs(here) + std::fabs(there)) / 2;
}

// The cubic with both points and tangents.  With a speed of  2 |c| / (1 + cos a)  it keeps to an
// arc, where c is the chord and a the angle between it and the tangent.
QvgVector3d QvgChartPoint::GuessPointTo(const QvgChartPoint& next, double ratio,
                                        QvgVector3d* direction) const {
  const QvgVector3d c = next.point - point;
  const double length = c.length();
  QvgVector3d w[2];  // what the speeds have beside c
  double along[2];
  for (int end = 0; end < 2; ++end) {
    const QvgVector3d& there = end == 0 ? tangent : next.tangent;
    const double cosine = there.dot(c) / length;
    // One that leads back tells nothing.
    if (cosine > -0.1) w[end] = 2.0 * length / (1.0 + cosine) * there - c;
    along[end] = w[end].dot(c) / (length * length);
  }
  // Its pace along the chord is not quite even.
  double r = ratio, q = 1.0 - r;
  for (int step = 0; step < 4; ++step) {
    const double pace = 1.0 + q * (1.0 - 3.0 * r) * along[0] + r * (1.0 - 3.0 * q) * along[1];
    if (!(pace > 0.0)) break;
    r += (ratio - r - r * q * (q * along[0] - r * along[1])) / pace;
    q = 1.0 - r;
  }
  if (direction) *direction = c + q * (1.0 - 3.0 * r) * w[0] + r * (1.0 - 3.0 * q) * w[1];
  return point + r * c + r * q * (q * w[0] - r * w[1]);
}

static const QvgGuessPoint* stFirstBehind(const QvTStructArray<QvgGuessPoint>& guesses, double t) {
  return std::upper_bound(
      guesses.begin(), guesses.end(), t,
      [](double wanted, const QvgGuessPoint& guess) { return wanted < guess.parameter; });
}

void QvgChartPoint::AddGuess(const QvgGuessPoint& guess) {
  const QvgGuessPoint* const behind = stFirstBehind(m_guesses, guess.parameter);
  m_guesses.InsertAt(static_cast<unsigned int>(behind - m_guesses.begin()), guess);
}

void QvgChartPoint::FindParametricGuessInterval(double t, QvgGuessInterval& interval) const {
  const QvgGuessPoint* const behind = stFirstBehind(m_guesses, t);
  if (behind != m_guesses.begin()) {
    interval.low = behind[-1].parameter;
    std::copy_n(behind[-1].uv, 2, interval.uvLow);
  }
  if (behind != m_guesses.end()) {
    interval.high = behind->parameter;
    std::copy_n(behind->uv, 2, interval.uvHigh);
  }
  interval.ratio = (t - interval.low) / (interval.high - interval.low);
}
