#include "geometry/intersections/QvgIntersectionCurve.h"

#include <algorithm>

#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgOrientedBox.h"
#include "geometry/core/QvgPeriodicParam1d.h"
#include "geometry/intersections/QvgThreeSurfaceSolve.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgGeom.h"
#include "geometry/shape/QvgSurface.h"

// The chart, and what follows from it.  Points are found in QvgIntersectionPoints.cpp, feet in
// QvgIntersectionProjection.cpp.

// ---- Making a curve -----------------------------------------------------------------------------

enum_QvStatus QvgIntersectionCurve::SetChartParam(const QvgParam1d& param) {
  if (!IsComplete()) return QvReported(kStatusNullPointer);
  if (!IsChartSound()) return QvReported(kStatusInvalidInput);
  DropEqualNeighbours();
  const QvgInterval whole(m_chart[0].parameter, m_chart[LastIndex()].parameter);
  const bool isClosed = IsPointChartClosed(whole, /*tol=*/0.0);
  QvPtr<QvgParam1d> made;
  QV_RETURN_IF_FAILED(param.ReconstructFromType(isClosed ? kTypePeriodicParam1d : kTypeParam1d,
                                                whole.Min(), whole.Length(), QvOut(made)));
  QV_RETURN_IF_FAILED(SetParam(*made));
  if (isClosed) m_chart[LastIndex()].point = m_chart[0].point;

  for (int i = 0; i <= LastIndex(); ++i) {
    if (QvFailed(m_chart[i].tangent.normalize())) QV_RETURN_IF_FAILED(ComputeTangent(i));
  }
  ComputeApproxCurvatureRadiusFromEachChartPoint();
  FitChordTolerance();
  m_isAgainstNormals.reset();
  m_gap.reset();
  m_memory.last.parameter = kNowhere;
  return kStatusOk;
}

bool QvgIntersectionCurve::IsChartSound() const {
  double last = -DBL_MAX;
  for (const QvgChartPoint& p : m_chart) {
    double sum = p.parameter;
    for (const QvgVector3d& v : {p.point, p.tangent}) sum += v.x + v.y + v.z;
    for (const QvgVector2d& uv : p.uv) sum += uv.x + uv.y;
    if (!std::isfinite(sum) || p.parameter < last) return false;
    last = p.parameter;
  }
  return true;
}

// Without a chord or a step between them, nothing can be found there.  Both ends stay.
void QvgIntersectionCurve::DropEqualNeighbours() {
  int kept = 0;
  for (int i = 1; i <= LastIndex(); ++i) {
    const bool isApart = m_chart[i].parameter > m_chart[kept].parameter &&
                         m_chart[i].point.Distance(m_chart[kept].point) > QvgMath::ZeroTol();
    if (isApart) ++kept;
    if (isApart || (i == LastIndex() && kept > 0)) m_chart[kept] = m_chart[i];
  }
  m_chart.SetSize(kept + 1);
}

enum_QvStatus QvgIntersectionCurve::ComputeTangent(int index) {
  QvgChartPoint& point = m_chart[index];
  QvgVector3d normals[2];
  for (int i = 0; i < 2; ++i) {
    m_surfaces[i]->EvaluateNormal(point.uv[i], 1e-8, /*onExtension=*/true, normals[i]);
  }
  point.tangent = normals[0] * normals[1];
  if (LastIndex() == 0) return point.tangent.normalize();

  const QvgVector3d chord = Chord(std::min(index, LastIndex() - 1));
  if (point.tangent.length() < kTouchingSine) {
    QvgGeomProj_VectorOnPlane(CircleThrough(index), normals[0], point.tangent);
  }
  if ((index == 0 && m_startLimit.IsSingular()) ||
      (index == LastIndex() && m_endLimit.IsSingular())) {
    point.tangent = chord;
  }
  QV_RETURN_IF_FAILED(point.tangent.normalize());
  if (point.tangent.dot(chord) < 0.0) point.tangent = -point.tangent;
  return kStatusOk;
}

// Along the circle through the point and two neighbours, or back: with the ways a and b to these it
// runs along  a / |a|^2 - b / |b|^2.
QvgVector3d QvgIntersectionCurve::CircleThrough(int index) const {
  const int last = LastIndex();
  if (last < 2) return Chord(0);
  const int middle = std::clamp(index, 1, last - 1);
  QvgVector3d along;
  for (int i = middle - 1; i <= middle + 1; ++i) {
    if (i == index) continue;
    const QvgVector3d way = m_chart[i].point - m_chart[index].point;
    along = way / way.lengthSqr() - along;
  }
  return along;
}

// ---- How it bends -------------------------------------------------------------------------------

void QvgIntersectionCurve::ComputeApproxCurvatureRadiusFromEachChartPoint() {
  const int last = LastIndex();
  if (last == 0) m_chart[0].curvatureRadius = 0.001;
  if (last <= 0) return;
  for (int i = 0; i < last; ++i) {
    m_chart[i].curvatureRadius = m_chart[i].CurvatureRadiusTo(m_chart[i + 1]);
  }
  m_chart[last].curvatureRadius = m_chart[last - 1].curvatureRadius;
  if (last < 2) return;
  // Tangents at singular ends tell nothing.
  if (m_endLimit.IsSingular()) {
    m_chart[last].curvatureRadius = m_chart[last - 1].curvatureRadius =
        m_chart[last - 2].curvatureRadius;
  }
  if (m_startLimit.IsSingular()) {
    m_chart[0].curvatureRadius = m_chart[1].curvatureRadius = m_chart[2].curvatureRadius;
  }
}

// An arc that leaves its chord c at the angle a rises by |c| / 2 tan(a / 2).  Half the chord times
// the sine is twice that for a small angle, which leaves room for ways that are no arcs.
double QvgIntersectionCurve::SegmentBend(int segment) const {
  const QvgVector3d chord = Chord(segment);
  return 0.5 * std::max((m_chart[segment].tangent * chord).length(),
                        (m_chart[segment + 1].tangent * chord).length());
}

// Files may state less than their chart bends, nothing, or what no curve can have.
void QvgIntersectionCurve::FitChordTolerance() {
  double bend = 0.0, longest = 0.0;
  QvgBoundingBox box;
  for (int i = 0; i <= LastIndex(); ++i) box.Set(m_chart[i].point, /*extend=*/i != 0);
  for (int i = 0; i < LastIndex(); ++i) {
    bend = std::max(bend, SegmentBend(i));
    longest = std::max(longest, Chord(i).length());
  }
  bend = std::max(bend, longest / 1000);  // what rounding leaves of a straight line
  const bool counts = m_chordTolerance > bend && m_chordTolerance < box.Diagonal().length();
  if (!counts) m_chordTolerance = bend;
}

std::pair<int, int> QvgIntersectionCurve::InitialPoints() const {
  int first = 0, last = LastIndex();
  while (first < last && !m_chart[first].InitialPoint()) ++first;
  while (last > first && !m_chart[last].InitialPoint()) --last;
  return {first, last};
}

enum_QvStatus QvgIntersectionCurve::RunsAgainstNormals(double tol, bool& isAgainst) const {
  if (!m_isAgainstNormals) {
    // The ends may be singular, so that they tell nothing.
    const auto [first, last] = InitialPoints();
    const int middle = first < last ? (first + last) / 2 : (LastIndex() + 1) / 2;
    QvgVector3d normals[2];
    for (int i = 0; i < 2; ++i) {
      QV_RETURN_IF_FAILED(
          QvgUnitNormal(*m_surfaces[i], m_chart[middle].uv[i], tol, normals[i]));
    }
    const QvgVector3d chord =
        LastIndex() == 0 ? m_chart[0].tangent : Chord(std::min(middle, LastIndex() - 1));
    m_isAgainstNormals = (normals[0] * normals[1]).dot(chord) < 0.0;
  }
  isAgainst = *m_isAgainstNormals;
  return kStatusOk;
}

// ---- Questions about the chart ------------------------------------------------------------------

int QvgIntersectionCurve::GetChartInterval(double s) const {
  const QvgChartPoint* const behind = std::upper_bound(
      m_chart.begin(), m_chart.end(), s,
      [](double wanted, const QvgChartPoint& point) { return wanted < point.parameter; });
  return std::max(static_cast<int>(behind - m_chart.begin()) - 1, 0);
}

bool QvgIntersectionCurve::IsSegmentDegenerated(int segment) const {
  const int last = LastIndex();
  if (last < 0) return false;
  return (segment <= 0 && m_startLimit.IsSingular() && m_chart[0].point == m_startLimit.Point()) ||
         (segment + 1 >= last && m_endLimit.IsSingular() &&
          m_chart[last].point == m_endLimit.Point());
}

bool QvgIntersectionCurve::IsPointChartClosed(const QvgInterval& interval, double tol) const {
  const int last = LastIndex();
  if (last < 2) return false;
  const QvgInterval whole(m_chart[0].parameter, m_chart[last].parameter);
  return whole.IncludesTol(interval, /*strict=*/false) &&
         interval.IncludesTol(whole, /*strict=*/false) &&
         m_chart[0].point.Distance(m_chart[last].point) < (tol == 0.0 ? 1e-8 : tol);
}

enum_QvStatus QvgIntersectionCurve::InsertAdditionalChartPoint(unsigned int index,
                                                               const QvgChartPoint& point) {
  constexpr unsigned int sChartPointDensity = 1;
  if (index >= m_chart.GetSize()) return QvReported(kStatusInvalidInput);
  const double whole = m_chart[LastIndex()].parameter - m_chart[0].parameter;
  const double least = whole / 200 / sChartPointDensity;
  const int at = static_cast<int>(index);
  for (int neighbour = std::max(at - 1, 0); neighbour <= at; ++neighbour) {
    if (least > std::fabs(point.parameter - m_chart[neighbour].parameter)) return kStatusOk;
  }
  m_chart.InsertAt(index, point);
  return kStatusOk;
}

bool QvgIntersectionCurve::IsClosed(const double* tol) const {
  const double tolerance = tol ? *tol : QvgMath::ZeroTol();
  QvgInterval interval;
  bool isSplit = false;
  // The ends of one that is shorter than the tolerance are as near, and yet it leads nowhere round.
  return GetParam() && !QvFailed(GetParam()->ConvIntervalToAnalyticHull(GetInterval(), interval,
                                                                        isSplit)) &&
         IsPointChartClosed(interval, tolerance) &&
         std::any_of(m_chart.begin(), m_chart.end(), [&](const QvgChartPoint& point) {
           return point.point.Distance(m_chart[0].point) > tolerance;
         });
}

enum_QvStatus QvgIntersectionCurve::QvCurvatureRadiusApprox(double t, bool, double& radius) const {
  if (!IsComplete()) return QvReported(kStatusNullPointer);
  radius = m_chart[GetChartInterval(ConvParamToAnalyticParam(t))].curvatureRadius /
           GetTransform().GetCanonicalLengthFactor();
  return kStatusOk;
}

enum_QvStatus QvgIntersectionCurve::AnalyticBoundingBox(const QvgInterval& interval,
                                                        QvgOrientedBox& box) const {
  if (!IsComplete()) return QvReported(kStatusNullPointer);
  QvgOrientedBox held;
  // Beyond the chart there is nothing to hold but some samples.
  const bool isBeside = interval.Min() > m_chart[LastIndex()].parameter ||
                        interval.Max() < m_chart[0].parameter;
  const int samples = isBeside ? 5 : 1;
  for (int i = 0; i <= samples; ++i) {
    QvgVector3d point;
    QV_RETURN_IF_FAILED(AnalyticEvaluatePoint(interval.ParameterAt(double(i) / samples),
                                              QvgMath::TolEvalPt(), /*onExtension=*/false, point));
    held.Set(point);
  }
  for (const QvgChartPoint& point : m_chart) {
    if (interval.IsPointIn(point.parameter, /*strict=*/true)) held.Set(point.point);
  }
  held.Enlarge(m_chordTolerance);
  box = held;
  return kStatusOk;
}

enum_QvStatus QvgIntersectionCurve::AnalyticGetBreaks(const QvgInterval& interval, bool kinksOnly,
                                                      QvTArray<double>& breaks) const {
  for (const QvgChartPoint& point : m_chart) {
    if (!kinksOnly && interval.IsPointIn(point.parameter, /*strict=*/false)) {
      breaks.Add(point.parameter);
    }
  }
  return kStatusOk;
}

// ---- What it is made from -----------------------------------------------------------------------

enum_QvStatus QvgIntersectionCurve::GetSubGeometry(QvTArray<const QvgGeometry*>& parts) const {
  for (const QvCstPtr<QvgSurface>& surface : m_surfaces) parts.Add(surface.Value());
  return kStatusOk;
}

enum_QvStatus QvgIntersectionCurve::ConvertToNurbSubGeometry(const QvgApproxParameters& settings,
                                                             double& error) {
  double largest = 0.0;
  for (QvCstPtr<QvgSurface>& shared : m_surfaces) {
    QvgSurface* const surface = MakeQvCstPtrMutable(shared);
    if (!surface) continue;
    double deviation = 0.0;
    QV_RETURN_IF_FAILED(surface->ConvertToNurbSubGeometry(settings, deviation));
    largest = std::max(largest, deviation);
  }
  error = largest;
  m_gap.reset();
  m_memory.last.parameter = kNowhere;
  return kStatusOk;
}

// ---- Derivatives --------------------------------------------------------------------------------

namespace {

// One of the two surfaces at a point of the curve.
struct SurfaceAt {
  QvgVector3d normal;
  QvgVector3d d[QvgDerivatives::Count(2, 2)];

  const QvgVector3d& By(int u, int v) const { return d[QvgDerivatives::Index(u, v, 2)]; }

  enum_QvStatus Evaluate(const QvgSurface& surface, const QvgVector2d& uv, int order, double tol) {
    QvgVector3d first[QvgDerivatives::Count(1, 1)];
    if (order < 2) {
      QV_RETURN_IF_FAILED(surface.Evaluate(uv, 1, tol, /*onExtension=*/true, first));
    } else {
      QV_RETURN_IF_FAILED(surface.Evaluate(uv, 2, tol, /*onExtension=*/true, d));
      first[1] = By(0, 1);
      first[2] = By(1, 0);
    }
    // An apex has none.  There the surface counts as touched, and the chord tells the way.
    if (QvFailed(QvgUnitNormal(surface, uv, tol, normal, first))) normal = QvgVector3d();
    return kStatusOk;
  }

  // How the surface bends under a curve that runs along it with this speed: with u' and v' from
  // C' = u' Su + v' Sv,  what C'' has beside Su and Sv.
  enum_QvStatus BendAlong(const QvgVector3d& speed, QvgVector3d& bend) const {
    const QvgVector3d tangents[] = {{}, By(0, 1), By(1, 0)};
    QvgVector2d uv;
    QV_RETURN_IF_FAILED(QvgGeomProj_VectorOnSurface(tangents, speed, uv));
    bend = uv.x * uv.x * By(2, 0) + 2 * uv.x * uv.y * By(1, 1) + uv.y * uv.y * By(0, 2);
    return kStatusOk;
  }
};

}  // namespace

enum_QvStatus QvgIntersectionCurve::AnalyticEvaluatePoint(double s, double tol, bool onExtension,
                                                          QvgVector3d& point) const {
  return AnalyticEvaluate(s, 0, /*side=*/true, tol, onExtension, &point);
}

// The curve runs along N1 x N2.  How fast follows from the law of s, with the chord c and the step
// h of the segment:
//
//     (C - Pi) . c = (s - si) / h |c|^2,   so   C' . c = |c|^2 / h   and   C'' . c = 0
//
// C'' also has the upright parts of both surfaces' bends M1 and M2:  C'' . Ni = Mi . Ni.
enum_QvStatus QvgIntersectionCurve::AnalyticEvaluate(double s, unsigned int order, bool, double tol,
                                                     bool onExtension, QvgVector3d* out) const {
  if (order > 2) return QvReported(kStatusSevere);
  QvgIntersectionPoint at;
  QV_RETURN_IF_FAILED(EvaluatePointThreeSurfaces(s, onExtension, tol, at));
  if (order == 0) {
    out[0] = at.point;
    return kStatusOk;
  }
  const int segment = std::min(at.chartIndex, LastIndex() - 1);
  if (segment < 0) return QvReported(kStatusSevere);  // a single point has no direction
  const QvgVector3d c = Chord(segment);
  const double h = m_chart[segment + 1].parameter - m_chart[segment].parameter;
  QvgVector3d speed = c / h, bend;

  if (!IsSegmentDegenerated(segment)) {
    SurfaceAt surfaces[2];
    for (int i = 0; i < 2; ++i) {
      QV_RETURN_IF_FAILED(surfaces[i].Evaluate(*m_surfaces[i], at.uv[i], order, tol / 2));
    }
    const QvgVector3d &n1 = surfaces[0].normal, &n2 = surfaces[1].normal, across = n1 * n2;
    QvgVector3d direction = across;
    if (across.length() < kTouchingSine) {
      const QvgChartPoint& from = m_chart[segment];
      from.GuessPointTo(m_chart[segment + 1], (at.parameter - from.parameter) / h, &direction);
      direction -= direction.dot(n1) * n1;
    }
    for (const bool atEnd : {false, true}) {
      const QvgChartPoint& end = m_chart[atEnd ? LastIndex() : 0];
      const QvgIntersectionCurveLimit& limit = atEnd ? m_endLimit : m_startLimit;
      if (limit.IsSingular() && at.parameter == end.parameter) direction = end.tangent;
    }
    QV_RETURN_IF_FAILED(direction.normalize());
    speed = direction * (c.lengthSqr() / (h * c.dot(direction)));
    if (!std::isfinite(speed.lengthSqr())) return QvReported(kStatusSevere);

    // Where the surfaces all but touch, rounding alone would bend the curve.
    if (order == 2 && across.lengthSqr() >= 1e-6) {
      QvgVector3d m1, m2;
      QV_RETURN_IF_FAILED(surfaces[0].BendAlong(speed, m1));
      QV_RETURN_IF_FAILED(surfaces[1].BendAlong(speed, m2));
      bend = (n1.dot(m1) * (n2 * c) + n2.dot(m2) * (c * n1)) / c.dot(across);
    }
  }
  out[0] = at.point;
  out[1] = speed;
  if (order == 2) out[2] = bend;
  return kStatusOk;
}
