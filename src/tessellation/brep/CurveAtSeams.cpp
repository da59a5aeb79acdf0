#include "tessellation/brep/CurveAtSeams.h"

#include <cmath>

#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgSurface.h"
#include "tessellation/brep/TessellateCurve.h"

CurveAtSeams::CurveAtSeams(const QvgSurface& surface, const QvgDomain& domain, bool closedU,
                           bool closedV, const QvgCurve& curve, const UVCurveError& error)
    : m_surface(surface),
      m_domain(domain),
      m_closed{closedU, closedV},
      m_interval(curve.GetInterval()) {
  for (const int axis : {0, 1}) {
    if (!m_closed[axis]) continue;
    const auto isAtSeam = [&](double part, double tolerance) {
      QvgVector3d place;
      return tolerance > 0.0 &&
             !QvFailed(curve.EvaluatePoint(m_interval.Min() + part * m_interval.Length(),
                                           QvgMath::TolEvalPt(), /*onExtension=*/false, place)) &&
             IsAtSeam(axis, {place.x, place.y}, tolerance);
    };
    m_starts[axis] = isAtSeam(0.0, error.atStart);
    m_ends[axis] = isAtSeam(1.0, error.atEnd);
    m_runsAlong[axis] = m_starts[axis] && m_ends[axis] && isAtSeam(0.5, error.between) &&
                        isAtSeam(0.2137, error.between) && isAtSeam(0.6419, error.between);
  }
}

// The seam nearest to it, of any turn.  Exactly: rounding would carry it beyond the bound, and back
// a whole period away.
double CurveAtSeams::SeamNear(int axis, double value) const {
  const QvgInterval range = m_domain.Range(axis);
  const double turns = std::round((value - range.Min()) / range.Length());
  return turns == 0.0   ? range.Min()
         : turns == 1.0 ? range.Max()
                        : range.Min() + turns * range.Length();
}

bool CurveAtSeams::IsAtSeam(int axis, const QvgVector2d& uv, double tolerance) const {
  constexpr double kMostOfTurn = 0.05;  // round a thin pin the tolerance reaches much farther
  QvgVector2d places[] = {uv, uv};
  places[1][axis] = SeamNear(axis, uv[axis]);
  const double beside = std::fabs(uv[axis] - places[1][axis]);
  if (beside == 0.0) return true;
  if (!(beside <= kMostOfTurn * m_domain.Range(axis).Length())) return false;
  QvgVector3d points[2];
  for (const int i : {0, 1}) {
    if (QvFailed(MyClampPoint2d(places[i], m_domain, m_closed[0], m_closed[1])) ||
        QvFailed(m_surface.EvaluatePoint(places[i], points[i]))) {
      return false;
    }
  }
  return points[0].Distance(points[1]) <= tolerance;
}

void CurveAtSeams::Correct(double t, QvgVector2d& uv) const {
  CorrectAlong(uv);
  const double rounding = 1e-9 * m_interval.Length();
  for (const int axis : {0, 1}) {
    if ((m_starts[axis] && t - m_interval.Min() <= rounding) ||
        (m_ends[axis] && m_interval.Max() - t <= rounding)) {
      uv[axis] = SeamNear(axis, uv[axis]);
    }
  }
}
