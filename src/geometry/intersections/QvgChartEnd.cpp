#include "geometry/intersections/QvgChartEnd.h"

#include "geometry/core/QvgDomain.h"
#include "geometry/shape/QvgDerivatives.h"
#include "geometry/shape/QvgGeom.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/shape/QvgSurface.h"
#include "geometry/solvers/QvgFindGuessPoint.h"
#include "geometry/solvers/QvgTimeControl.h"

namespace {

// An edge of a surface in its parameter plane, along which u or v keeps its value.
struct Edge {
  bool Exists() const { return axis >= 0; }
  QvgVector2d MovedThere(QvgVector2d uv) const {
    uv[axis] = value;
    return uv;
  }

  int axis = -1;  // 0 where u keeps its value
  double value = 0.0;
};

// The place where the border of one surface meets the other one.
class EdgeSearch {
 public:
  EdgeSearch(const QvgSurface& bounded, const QvgSurface& other);
  enum_QvStatus GoToEdge(const QvgVector2d& from, const QvgVector3d& target);
  bool MeetOther();

  const QvgVector3d& Point() const { return m_point; }
  const QvgVector2d& UV() const { return m_uv; }
  const QvgVector2d& OtherUV() const { return m_otherUV; }

 private:
  Edge FindEdge(const QvgVector2d& uv) const;
  enum_QvStatus GoTo(const QvgVector2d& uv);
  enum_QvStatus GoToEdgeBeside(const QvgVector2d& from, const QvgVector3d& start,
                               const QvgVector3d& target, const QvgVector3d& way);
  enum_QvStatus Step();

  const QvgSurface &m_bounded, &m_other;
  const QvgDomain m_domain;
  QvgDomain m_edges;
  bool m_isClosed[2];
  Edge m_edge;
  QvgVector2d m_uv, m_otherUV;
  QvgVector3d m_point;
};

// Over a seam the surface goes on, and a bound at infinity is none.
EdgeSearch::EdgeSearch(const QvgSurface& bounded, const QvgSurface& other)
    : m_bounded(bounded), m_other(other), m_domain(bounded.GetDomain()), m_edges(m_domain) {
  QvgVector2d min = m_domain.Min(), max = m_domain.Max();
  for (const int axis : {0, 1}) {
    m_isClosed[axis] = bounded.IsClosed(/*inU=*/axis == 0);
    if (!m_isClosed[axis]) continue;
    min[axis] = -QvgMath::Infinite();
    max[axis] = QvgMath::Infinite();
  }
  m_edges = QvgDomain(min, max);
}

// Within a thousandth of the domain.  In a corner an edge of u counts.
Edge EdgeSearch::FindEdge(const QvgVector2d& uv) const {
  for (const int axis : {0, 1}) {
    const QvgInterval range = m_edges.Range(axis);
    for (const double value : {range.Min(), range.Max()}) {
      if (std::fabs(value) < QvgMath::Infinite() &&
          std::fabs(uv[axis] - value) < range.Length() / 1000) {
        return {axis, value};
      }
    }
  }
  return {};
}

enum_QvStatus EdgeSearch::GoTo(const QvgVector2d& uv) {
  m_uv = m_edges.ClosestPoint(uv);
  for (const int axis : {0, 1}) {
    const QvgInterval range = m_domain.Range(axis);
    if (!m_isClosed[axis] || range.IsPointIn(m_uv[axis], /*strict=*/false)) continue;
    m_uv[axis] -= std::floor((m_uv[axis] - range.Min()) / range.Length()) * range.Length();
  }
  return m_bounded.Evaluate(m_uv, /*order=*/0, QvgMath::TolEvalPt(), /*onExtension=*/false,
                            &m_point);
}

// Straight on in the parameter plane, along the tangent that leads towards the target.
enum_QvStatus EdgeSearch::GoToEdge(const QvgVector2d& from, const QvgVector3d& target) {
  constexpr double kCosOf10Degrees = 0.984807753012208;
  QvgVector3d d[QvgDerivatives::Count(1, 1)];
  QV_RETURN_IF_FAILED(m_bounded.Evaluate(from, /*order=*/1, QvgMath::TolEvalPt(),
                                         /*onExtension=*/false, d));
  QvgVector3d way = target - d[0];
  QvgVector2d along;
  QV_RETURN_IF_FAILED(way.normalize());
  QV_RETURN_IF_FAILED(QvgGeomProj_VectorOnSurface(d, way, along));
  QV_RETURN_IF_FAILED(along.normalize());
  double leaves = 0.0;
  if (!m_edges.Intersection(from, along, nullptr, &leaves)) leaves = 0.0;
  const QvgVector2d exit = from + leaves * along;
  m_edge = FindEdge(exit);
  QV_RETURN_IF_FAILED(GoTo(exit));

  QvgVector3d moved = m_point - d[0];
  if (moved.length() > 2 * QvgMath::TolEvalPt()) {
    QV_RETURN_IF_FAILED(moved.normalize());
    if (moved.dot(way) < kCosOf10Degrees) {
      QV_RETURN_IF_FAILED(GoToEdgeBeside(from, d[0], target, way));
    }
  }
  return m_edge.Exists() ? kStatusOk : kStatusSevere;
}

// On a bent surface the straight way may lead elsewhere.  The edge next to the target is meant.
enum_QvStatus EdgeSearch::GoToEdgeBeside(const QvgVector2d& from, const QvgVector3d& start,
                                         const QvgVector3d& target, const QvgVector3d& way) {
  QvTStructArray<QvgProjPtOnSurf> feet;
  QV_RETURN_IF_FAILED(m_bounded.ProjectPoint(target, /*nearestOnly=*/true, nullptr,
                                             2 * QvgMath::TolEvalPt(), /*onExtension=*/false,
                                             feet));
  if (feet.GetSize() == 0) return kStatusOk;
  m_edge = FindEdge(feet[0].uv);
  if (!m_edge.Exists()) return kStatusSevere;
  const QvgVector2d between = QvgFindGuessPoint(m_domain, from, feet[0].uv, 0.5, m_bounded);
  QV_RETURN_IF_FAILED(GoTo(m_edge.MovedThere(between)));
  return (m_point - start).dot(way) < 0.0 ? kStatusSevere : kStatusOk;
}

// Along the edge, to where its tangent meets the tangent plane of the other surface.
enum_QvStatus EdgeSearch::Step() {
  QvgVector3d foot, normal, d[QvgDerivatives::Count(1, 1)];
  QV_RETURN_IF_FAILED(m_other.Evaluate(m_otherUV, /*order=*/0, QvgMath::TolEvalPt(),
                                       /*onExtension=*/true, &foot));
  QV_RETURN_IF_FAILED(m_other.EvaluateNormal(m_otherUV, QvgMath::TolEvalPt(),
                                             /*onExtension=*/true, normal));
  QV_RETURN_IF_FAILED(m_bounded.Evaluate(m_uv, /*order=*/1, QvgMath::TolEvalPt(),
                                         /*onExtension=*/false, d));
  double step = 0.0;
  QV_RETURN_IF_FAILED(QvgGeomIntersect_LinePlane(d[0], m_edge.axis == 0 ? d[1] : d[2], foot,
                                                 normal, step));
  QvgVector2d next = m_uv;
  next[1 - m_edge.axis] += step;
  return GoTo(next);
}

bool EdgeSearch::MeetOther() {
  constexpr int sMaxBoundaryIterations = 50;
  constexpr double kOnSurface = 5e-5;  // as for all chart points
  double distance = 0.0;
  for (int i = 0;; ++i) {
    if (QvFailed(QvgDropPointOnSurface(m_other, m_point, m_otherUV, &distance))) return false;
    if (distance < QvgMath::TolEvalPt()) return true;
    if (i == sMaxBoundaryIterations || QvgIsOutOfTime() || QvFailed(Step())) break;
  }
  return distance < kOnSurface;
}

// Whether the curve may run from one point to the other without turning far away from its tangent.
bool LeadsTo(const QvgSurface* const (&surfaces)[2], const QvgChartPoint& on,
             const QvgVector3d& point) {
  constexpr double kCosOf60Degrees = 0.5;
  const QvgVector3d way = point - on.point;
  QvgVector3d normals[2];
  for (int i = 0; i < 2; ++i) {
    surfaces[i]->EvaluateNormal(on.uv[i], QvgMath::TolEvalPt(), /*onExtension=*/true, normals[i]);
  }
  QvgVector3d tangent = normals[0] * normals[1];
  return way.length() < QvgMath::TolEvalPt() || QvFailed(tangent.normalize()) ||
         std::fabs(tangent.dot(way)) > kCosOf60Degrees * way.length();
}

}  // namespace

// The other surface goes on where the curve ends.  When it does not, the curve has left that one
// before.
enum_QvStatus QvgFindChartEnd(const QvgSurface* const (&surfaces)[2], const QvgChartPoint& on,
                              const QvgChartPoint& off, bool& found, QvgChartPoint& end) {
  constexpr double kInDomain = 1e-6;
  found = false;
  EdgeSearch searches[] = {{*surfaces[0], *surfaces[1]}, {*surfaces[1], *surfaces[0]}};
  bool reaches[2];
  for (int i = 0; i < 2; ++i) {
    if (!surfaces[i]->GetDomain().IsPointInWithTol(on.uv[i], kInDomain)) return kStatusOk;
    reaches[i] = !QvFailed(searches[i].GoToEdge(on.uv[i], off.point));
  }
  int left = off.OnSurface1() ? 1 : 0;
  if (!off.OnSurface1() && !off.OnSurface2()) {
    if (!reaches[0] && !reaches[1]) return QvReported(kStatusSevere);
    const double ways[] = {searches[0].Point().Distance(on.point),
                           searches[1].Point().Distance(on.point)};
    left = !reaches[0] || (reaches[1] && ways[1] < ways[0]) ? 1 : 0;
  }
  for (const int i : {left, 1 - left}) {
    EdgeSearch& search = searches[i];
    if (!reaches[i] || !search.MeetOther() ||
        !surfaces[1 - i]->GetDomain().IsPointInWithTol(search.OtherUV(), kInDomain) ||
        !LeadsTo(surfaces, on, search.Point())) {
      continue;
    }
    end = QvgChartPoint();
    end.point = search.Point();
    end.uv[i] = search.UV();
    end.uv[1 - i] = search.OtherUV();
    end.SetOnSurface1(true);
    end.SetOnSurface2(true);
    found = true;
    return kStatusOk;
  }
  return kStatusOk;
}
