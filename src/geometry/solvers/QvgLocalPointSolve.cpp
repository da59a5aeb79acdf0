#include "geometry/solvers/QvgLocalPointSolve.h"

#include <cfloat>

#include "geometry/intersections/QvgIntersectionCurve.h"
#include "geometry/shape/QvgSurface.h"
#include "geometry/solvers/QvgTimeControl.h"

namespace {

constexpr int kMostSteps = 50;
constexpr double kNoStep = DBL_MAX;

// Newton's steps towards the zero of f(t) = (Q - P(t)) . P'(t), which change to halving an interval
// where they swing or hardly get nearer.
class CurveSolve {
 public:
  CurveSolve(const QvgCurve& curve, const QvgVector3d& point, double guess, double tolerance,
             bool extend, bool overSeam, const QvgInterval& interval)
      : m_curve(curve), m_point(point), m_tolerance(tolerance), m_extend(extend),
        m_overSeam(overSeam), m_range(interval), m_t(guess) {}

  enum_QvStatus Run(bool& found, double& parameter) {
    const enum_QvStatus status = Newton();
    // Long steps may have led round several times, and a swing over the seam.
    if (!QvFailed(status) && !m_range.IsPointIn(m_t, /*strict=*/false) && GoesRound()) {
      const double turns = std::floor((m_t - m_range.Min()) / m_range.Length());
      m_t = m_range.ClosestPoint(m_t - turns * m_range.Length());
    }
    parameter = m_t;
    found = !QvFailed(status);
    return status;
  }

 private:
  // What the curve and the point have to do with each other at one t.
  struct Place {
    double speedSqr;  // |P'|^2
    double along;     // (Q - P) . P'
    double bend;      // (Q - P) . P''
    bool isFoot;
    double FirstOrderStep() const { return along / speedSqr; }
    // At a pole that a spline counts twice, for example.
    bool StandsStill() const { return speedSqr <= QvgMath::ZeroTolSq(); }
  };

  enum_QvStatus Evaluate(unsigned int order, Place& place) const {
    QvgVector3d at[3];
    QV_RETURN_IF_FAILED(m_curve.Evaluate(m_t, order, m_tolerance / 2, m_extend, at,
                                         /*side=*/true, false));
    const QvgVector3d way = m_point - at[0];
    place.speedSqr = at[1].lengthSqr();
    place.along = way.dot(at[1]);
    place.bend = order > 1 ? way.dot(at[2]) : 0.0;
    if (place.StandsStill()) {
      place.isFoot = way.length() < m_tolerance || NearerNeighbour(way.length()) == m_t;
    } else {
      place.isFoot = m_tolerance > std::fabs(place.along) / std::sqrt(place.speedSqr);
    }
    return kStatusOk;
  }

  // Every way stands upright on a curve that stands still, so that there the distance itself tells:
  // the t a little aside from where it is less than here, or this t when it grows on both sides.
  double NearerNeighbour(double distance) const {
    double nearest = m_t;
    for (const double share : {-0.01, 0.01}) {
      const double t = m_range.ClosestPoint(m_t + share * m_range.Length());
      QvgVector3d point;
      if (QvFailed(m_curve.EvaluatePoint(t, m_tolerance / 2, m_extend, point)) ||
          !(point.Distance(m_point) < distance)) {
        continue;
      }
      distance = point.Distance(m_point);
      nearest = t;
    }
    return nearest;
  }

  enum_QvStatus Newton() {
    bool wasTroubled = false;
    while (m_steps < kMostSteps) {
      ++m_steps;
      Place place;
      if (QvFailed(Evaluate(2, place))) QV_RETURN_IF_FAILED(Evaluate(1, place));
      if (place.isFoot) return kStatusOk;
      if (place.StandsStill()) {
        m_t = NearerNeighbour(HUGE_VAL);
        continue;
      }

      double step = 0.0;
      if (!NextStep(place, step) || m_last == 0.0) return kStatusSevere;
      // Swinging about the foot, or creeping towards it: one such step may happen, two are a habit.
      const bool swings = 1.5 * std::fabs(step) > std::fabs(m_last) && step * m_last < 0.0;
      const bool creeps = m_last != kNoStep && std::fabs(step / m_last) > 0.7 &&
                          m_t != m_range.Min() && m_t != m_range.Max();
      if ((swings || creeps) && wasTroubled) return swings ? HalveSwing() : HalveTowards(step);
      wasTroubled = swings || creeps;

      if (!Move(step)) break;
    }
    return m_steps < kMostSteps ? kStatusOk : kStatusSevere;
  }

  bool NextStep(const Place& place, double& step) const {
    double bend = place.bend;
    // Beyond its ends a B-spline is straight.
    if (m_extend && m_curve.GetType() == kTypeGeomBSplineCurve) {
      if (place.speedSqr == 0.0) return false;
      if (!m_range.IsPointIn(m_t + place.FirstOrderStep(), /*strict=*/true)) bend = 0.0;
    }
    const double slope = place.speedSqr - bend;
    if (slope == 0.0) return false;
    step = place.along / slope;
    // Towards a farthest point, or too far to be believed.
    if (place.speedSqr * slope < 0.0 || std::fabs(step) > m_range.Length()) {
      step = place.FirstOrderStep();
    }
    return true;
  }

  // Only a whole turn has a seam.
  bool GoesRound() {
    if (m_goesRound < 0) {
      m_goesRound = m_overSeam && m_curve.IsPeriodic() &&
                    QvgMath::IsEqual(m_range.Length(), m_curve.GetInterval().Length());
    }
    return m_goesRound;
  }

  // Beyond a singular end there is nothing but the end.
  bool IsSingular(bool atEnd) const {
    const auto* const curve = QvCast<QvgIntersectionCurve>(&m_curve);
    if (!curve) return false;
    return (atEnd != curve->IsReversed() ? curve->EndLimit() : curve->StartLimit()).IsSingular();
  }

  // False when the way leads out of an end where t already stands.
  bool Move(double step) {
    m_last = step;
    for (const bool atEnd : {true, false}) {
      const double end = atEnd ? m_range.Max() : m_range.Min();
      const bool passes = atEnd ? m_t + step > end : m_t + step < end;
      if (!passes) continue;
      if (GoesRound()) {
        m_t += atEnd ? -m_range.Length() : m_range.Length();
      } else if (!m_extend || IsSingular(atEnd)) {
        if (m_t == end) return false;
        m_last = end - m_t;
        m_t = end;
        return true;
      }
    }
    m_t += step;
    return true;
  }

  // The foot lies between this t and the one before it.
  enum_QvStatus HalveSwing() { return Halve(m_t - m_last, m_last, m_t); }

  // The foot lies between this t and the end ahead.
  enum_QvStatus HalveTowards(double step) {
    const double from = m_t;
    m_t = step > 0.0 ? m_range.Max() : m_range.Min();
    Place place;
    QV_RETURN_IF_FAILED(Evaluate(1, place));
    if (place.speedSqr == 0.0) return kStatusSevere;
    // The way leads on beyond the end, so that there is no foot before it.
    if (place.along * step > 0.0 && !m_extend && !GoesRound()) return kStatusOk;
    return Halve(from, step, m_t);
  }

  enum_QvStatus Halve(double from, double stepAtFrom, double to) {
    while (m_steps < kMostSteps) {
      ++m_steps;
      if (QvgIsOutOfTime()) return kStatusSevere;
      m_t = (from + to) / 2;
      Place place;
      QV_RETURN_IF_FAILED(Evaluate(1, place));
      if (place.isFoot) return kStatusOk;
      if (place.speedSqr == 0.0) return kStatusSevere;
      const double step = place.FirstOrderStep();
      if (step * stepAtFrom < 0.0) {
        to = m_t;
      } else {
        from = m_t;
        stepAtFrom = step;
      }
    }
    return kStatusSevere;
  }

  const QvgCurve& m_curve;
  const QvgVector3d& m_point;
  const double m_tolerance;
  const bool m_extend;
  const bool m_overSeam;
  const QvgInterval m_range;
  double m_t;
  double m_last = kNoStep;
  int m_steps = 0;
  int m_goesRound = -1;  // asked for only where it matters
};

}  // namespace

enum_QvStatus QvgLocalPointSolve(const QvgCurve& curve, const QvgVector3d& point, double guess,
                                 double tolerance, bool& found, double& parameter, bool extend,
                                 bool overSeam, const QvgInterval* interval) {
  return CurveSolve(curve, point, guess, tolerance, extend, overSeam,
                    interval ? *interval : curve.GetInterval())
      .Run(found, parameter);
}
