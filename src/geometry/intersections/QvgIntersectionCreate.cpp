#include <algorithm>

#include "geometry/blends/QvgBlendXtLineairV.h"
#include "geometry/core/QvgGuarded.h"
#include "geometry/intersections/QvgChartEnd.h"
#include "geometry/intersections/QvgDropOnExtendedSurface.h"
#include "geometry/intersections/QvgIntersectionCurve.h"
#include "geometry/intersections/QvgThreeSurfaceSolve.h"
#include "geometry/shape/QvgSurface.h"

// How an intersection curve is made from points that are meant to lie on both surfaces.

// ---- The points on both surfaces ----------------------------------------------------------------

static bool stIsOn(const QvgChartPoint& point, int surface) {
  return surface == 0 ? point.OnSurface1() : point.OnSurface2();
}

// The place of a neighbour, if given, tells where to search.  It does not on fillets, whose v may
// belong to the other side of the ball.
static void stDrop(const QvgSurface& surface, int index, const QvgChartPoint* neighbour,
                   QvgChartPoint& point) {
  constexpr double sChartDropTolerance = 1e-10;
  const bool isGuess =
      neighbour && stIsOn(*neighbour, index) && !surface.IsKindOf(kTypeGeomBlendXt);
  QvgVector2d other;
  bool found = false;
  const bool isOn = !QvFailed(QvgDropOnExtendedSurface(
                        surface, point.point, &sChartDropTolerance, point.uv[index], other, found,
                        /*requireOnSurface=*/true, /*tryExtensions=*/true,
                        isGuess ? &neighbour->uv[index] : nullptr)) &&
                    found;
  index == 0 ? point.SetOnSurface1(isOn) : point.SetOnSurface2(isOn);
}

// Given parameters stay valid when all points count but some last ones.  `endsBefore` tells that
// there are such: then nobody asks where the curve would have gone on.
void QvgIntersectionCurve::DropPoints(const QvTStructArray<QvgVector3d>& points, bool& endsBefore) {
  const bool isGiven = m_givenParametrisation;
  endsBefore = false;
  m_chart.Allocate(points.GetSize());
  for (const QvgVector3d& point : points) {
    QvgChartPoint next;
    next.point = point;
    const QvgChartPoint* const before = m_chart.GetSize() > 0 ? m_chart.end() - 1 : nullptr;
    for (int i = 0; i < 2; ++i) stDrop(*m_surfaces[i], i, before, next);
    if (next.OnTwoSurfaces()) {
      endsBefore = false;
    } else {
      endsBefore = endsBefore || m_givenParametrisation;
      m_givenParametrisation = false;
    }
    m_chart.Add(next);
  }
  if (m_givenParametrisation) return;

  // The first points had no neighbour to start from.
  const auto isOnBoth = [](const QvgChartPoint& point) { return point.OnTwoSurfaces(); };
  const int first = static_cast<int>(
      std::find_if(m_chart.begin(), m_chart.end(), isOnBoth) - m_chart.begin());
  for (int i = std::min(first, LastIndex()) - 1; i >= 0; --i) {
    for (int k = 0; k < 2; ++k) {
      if (!stIsOn(m_chart[i], k) && !m_surfaces[k]->IsKindOf(kTypeGeomBlendXt)) {
        stDrop(*m_surfaces[k], k, &m_chart[i + 1], m_chart[i]);
      }
    }
    if (!m_chart[i].OnTwoSurfaces()) break;
  }
  m_givenParametrisation =
      isGiven && (endsBefore || std::all_of(m_chart.begin(), m_chart.end(), isOnBoth));
}

// Leaves the points that lie on both surfaces.  Where the list goes on beyond them, the curve runs
// up to the edge over which it leaves the first surface.
enum_QvStatus QvgIntersectionCurve::KeepPointsOnBoth(bool endsBefore) {
  const auto isOff = [](const QvgChartPoint& point) { return !point.OnTwoSurfaces(); };
  const QvgChartPoint* const first = std::find_if_not(m_chart.begin(), m_chart.end(), isOff);
  if (first == m_chart.end()) return QvReported(kStatusInvalidInput);
  const QvgChartPoint* last = m_chart.end() - 1;
  while (isOff(*last)) --last;

  const QvgSurface* const surfaces[] = {m_surfaces[0], m_surfaces[1]};
  QvgChartPoint start, end;
  bool hasStart = false, hasEnd = false;
  if (!endsBefore && first != m_chart.begin()) {
    QV_RETURN_IF_FAILED(QvgFindChartEnd(surfaces, *first, first[-1], hasStart, start));
  }
  if (!endsBefore && last + 1 != m_chart.end()) {
    QV_RETURN_IF_FAILED(QvgFindChartEnd(surfaces, *last, last[1], hasEnd, end));
  }
  m_chart.SetSize(
      static_cast<int>(std::remove_if(m_chart.begin(), m_chart.end(), isOff) - m_chart.begin()));
  if (hasStart) AddEnd(start, /*atStart=*/true);
  if (hasEnd) AddEnd(end, /*atStart=*/false);
  return kStatusOk;
}

void QvgIntersectionCurve::AddEnd(const QvgChartPoint& end, bool atStart) {
  QvgChartPoint& present = m_chart[atStart ? 0 : LastIndex()];
  if (end.point.Distance(present.point) < QvgMath::TolEvalPt()) {
    present = end;
  } else {
    m_chart.InsertAt(atStart ? 0 : LastIndex() + 1, end);
  }
}

// Points that come from elsewhere may lie a little beside the surfaces, where all others lie.
void QvgIntersectionCurve::MoveOntoBoth(QvgChartPoint& point) const {
  constexpr double kReach = 1e-4;  // twice of what a drop allows
  QvgThreeSurfaces what;
  QvgThreeSurfacePoint found = {point.point, {point.uv[0], point.uv[1]}, {}};
  double off = 0.0;
  for (int i = 0; i < 2; ++i) {
    QvgVector3d foot = point.point;
    m_surfaces[i]->Evaluate(point.uv[i], /*order=*/0, QvgMath::TolEvalPt(), /*onExtension=*/true,
                            &foot);
    off = std::max(off, foot.Distance(point.point));
    what.surfaces[i] = m_surfaces[i];
  }
  if (off < QvgMath::TolEvalPt()) return;
  what.planePoint = point.point;
  what.planeNormal = point.tangent;
  what.reach = kReach;
  if (QvFailed(QvgSolveThreeSurfaces(what, QvgMath::TolEvalPt(), found))) return;
  point.point = found.point;
  std::copy_n(found.uv, 2, point.uv);
}

// ---- Parameters ---------------------------------------------------------------------------------

// Where the curve crosses a chart point with the tangent T, its speed follows from the chord c and
// the step h of a segment as  |c|^2 / (h T . c).  For the same speed on both sides the parameter of
// a length, h / |c|, changes there by the cosines that T has with the two chords.  Where the list
// runs back on itself one of them is negative.
enum_QvStatus QvgIntersectionCurve::SetParameters(double t0, double k0) {
  const int last = LastIndex();
  const bool isGiven = m_givenParametrisation;
  double perLength = isGiven ? k0 : 1.0;
  // A singular start lies before t0.
  const int start = isGiven && m_startLimit.IsSingular() && last > 0 ? 1 : 0;
  if (start == 1) m_chart[0].parameter = t0 - Chord(0).length() * k0;
  m_chart[start].parameter = isGiven ? t0 : 0.0;
  for (int i = 1; i <= last; ++i) {
    const QvgVector3d &tangent = m_chart[i].tangent, in = Chord(i - 1);
    if (i > start) {
      m_chart[i].parameter = m_chart[i - 1].parameter + in.length() * perLength;
    }
    if (i == last) break;
    const QvgVector3d out = Chord(i);
    const double ratio = tangent.dot(in) / in.length() / (tangent.dot(out) / out.length());
    if (!(ratio > 0.0)) return QvReported(kStatusInvalidInput);
    if (isGiven && i > start) perLength *= ratio;
  }

  const double length = m_chart[last].parameter;
  double before = -DBL_MAX;
  for (QvgChartPoint& point : m_chart) {
    if (!isGiven && last > 0) point.parameter /= length;
    if (!std::isfinite(point.parameter) || !(point.parameter > before)) {
      return QvReported(kStatusInvalidInput);
    }
    before = point.parameter;
  }
  return kStatusOk;
}

// ---- The curve ----------------------------------------------------------------------------------

// On the whole tube a fillet goes on beyond its edges.  With two radii it is no part of one.
static QvCstPtr<QvgSurface> stWithWholeTube(const QvCstPtr<QvgSurface>& surface) {
  const auto* const blend = QvCast<QvgBlendXt>(surface.Value());
  const bool isTube = blend && std::fabs(blend->GetRadius(0)) == std::fabs(blend->GetRadius(1));
  return isTube ? QvCstPtr<QvgSurface>(new QvgBlendXtLineairV(*blend)) : surface;
}

enum_QvStatus QvgIntersectionCurve::Create(
    const QvCstPtr<QvgSurface>& surface1, const QvCstPtr<QvgSurface>& surface2, bool sense1,
    bool sense2, const QvTStructArray<QvgVector3d>& points, double t0, double k0,
    const QvgIntersectionCurveLimit& start, const QvgIntersectionCurveLimit& end,
    QvgIntersectionCurve*& out) {
  if (!surface1 || !surface2) return QvReported(kStatusNullPointer);
  for (const QvgVector3d& point : points) {
    if (!std::isfinite(point.x + point.y + point.z)) return QvReported(kStatusInvalidInput);
  }
  QvPtr<QvgIntersectionCurve> curve;
  QV_RETURN_IF_FAILED(QvgGuarded([&] {
    curve = new QvgIntersectionCurve(stWithWholeTube(surface1), stWithWholeTube(surface2), sense1,
                                     sense2);
  }));
  curve->SetLimits(start, end);
  curve->SetGivenParametrisation(k0 != 0.0);

  bool endsBefore = false;
  curve->DropPoints(points, endsBefore);
  QV_RETURN_IF_FAILED(curve->KeepPointsOnBoth(endsBefore));
  const int last = curve->LastIndex();
  for (int i = 0; i <= last; ++i) QV_RETURN_IF_FAILED(curve->ComputeTangent(i));
  // A singular end is known by its exact point.
  const int first = start.IsSingular() ? 1 : 0, behind = end.IsSingular() ? last : last + 1;
  for (int i = first; i < behind; ++i) curve->MoveOntoBoth(curve->m_chart[i]);
  QV_RETURN_IF_FAILED(curve->SetParameters(t0, k0));

  QvSArray<QvgChartPoint>& chart = curve->m_chart;
  const QvgInterval whole(chart[0].parameter, chart[last].parameter);
  if (curve->IsPointChartClosed(whole, /*tol=*/0.0)) {
    std::copy_n(chart[0].uv, 2, chart[last].uv);
    chart[last].tangent = chart[0].tangent;
  }
  QV_RETURN_IF_FAILED(curve->SetChartParam(QvgParam1d(whole, 1.0, 0.0)));
  out = curve.Release();
  return kStatusOk;
}
