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
