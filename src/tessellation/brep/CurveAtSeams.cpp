#include "tessellation/brep/CurveAtSeams.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>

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
    m_starts[axis] = IsAtSeam(axis, curve, m_interval.Min(), error.atStart);
    m_ends[axis] = IsAtSeam(axis, curve, m_interval.Max(), error.atEnd);
    m_runsAlong[axis] = m_starts[axis] && m_ends[axis] && RunsAlong(axis, curve, error.between);
  }
}

// Between two knots a curve is a polynomial, seldom of more than the fourth degree: five places
// tell all of it.  A few places of the whole curve would miss a short bulge.
bool CurveAtSeams::RunsAlong(int axis, const QvgCurve& curve, double tolerance) const {
  const auto isAtSeam = [&](const QvgInterval& piece, std::initializer_list<double> parts) {
    return std::all_of(parts.begin(), parts.end(), [&](double part) {
      return IsAtSeam(axis, curve, piece.ParameterAt(part), tolerance);
    });
  };
  if (!isAtSeam(m_interval, {0.5, 0.2137, 0.6419})) return false;  // most lie elsewhere
  QvTArray<double> ends;
  curve.GetBreaks(m_interval, /*kinksOnly=*/false, ends);
  if (ends.GetSize() == 0) return true;
  ends.Add(m_interval.Max());
  double start = m_interval.Min();
  for (const double end : ends) {
    if (!isAtSeam({start, end}, {0.2137, 0.5, 0.6419, 1.0})) return false;
    start = end;
  }
  return true;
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

bool CurveAtSeams::IsAtSeam(int axis, const QvgCurve& curve, double t, double tolerance) const {
  QvgVector3d place;
  return tolerance > 0.0 &&
         !QvFailed(curve.EvaluatePoint(t, QvgMath::TolEvalPt(), /*onExtension=*/false, place)) &&
         IsAtSeam(axis, {place.x, place.y}, tolerance);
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
