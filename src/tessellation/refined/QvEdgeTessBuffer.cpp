#include "tessellation/refined/QvEdgeTessBuffer.h"

#include <algorithm>

#include "brep/QvLoop.h"
#include "geometry/intersections/QvgSatCrvOnSurf.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/shape/QvgSurface.h"
#include "tessellation/brep/TessellateCoEdge.h"

static constexpr unsigned int kMostPoints = 5000;

void QvEdgeTessBuffer::Reset(const QvPtr<QvBrepData>& body, double squaredChordalTolerance,
                             double angleCosine) {
  m_body = body;
  m_settings.SetChordHeight(std::sqrt(squaredChordalTolerance));
  // With a smaller angle, even half a circle would have more points than an edge may have.
  m_settings.SetAngleToleranceDeg(std::max(0.01, std::acos(angleCosine) * 180.0 / QvgMath::Pi()));
  m_corners.clear();
  m_coEdge = nullptr;
  m_curve = nullptr;
  m_points.ReSet();
}

// ---- The edge and its ends ----------------------------------------------------------------------

// The curve in space, run through from the edge's start to its end; that in the parameter plane
// where there is no other.  Null for a pole, which has none.
static QvPtr<QvgCurve> stCurveOf(const QvCoEdge& coEdge, QvgInterval& interval) {
  if (const QvPtr<QvgCurve> curve = coEdge.Curve3d()) {
    interval = coEdge.Edge()->GetInterval();
    return curve;
  }
  const QvLoop* const loop = coEdge.GetOwningLoop();
  QvPtr<QvgSatCrvOnSurf> onSurface;
  if (!coEdge.CurveUV() || !loop || !loop->Surface() ||
      QvFailed(
          QvgSatCrvOnSurf::CreateSimple(loop->Surface(), coEdge.CurveUV(), QvOut(onSurface)))) {
    return nullptr;
  }
  interval = coEdge.CurveUV()->GetInterval();
  if (coEdge.OrientationWithLoop() != coEdge.OrientationUVWithLoop()) {
    interval = QvgInterval(interval.Max(), interval.Min());
  }
  return onSurface;
}

// What a curve's points say about its size.
static double stExtentOf(const QvgCurve& curve, const QvgInterval& interval) {
  QvgBoundingBox box;
  for (const double part : {0.0, 0.2, 0.4, 0.6, 0.8, 1.0}) {
    QvgVector3d point;
    if (!QvFailed(curve.EvaluatePoint(interval.ParameterAt(part), QvgMath::TolEvalPt(),
                                      /*onExtension=*/false, point))) {
      box.Set(point, /*extend=*/true);
    }
  }
  return box.IsValid() ? box.Diagonal().length() : 0.0;
}

bool stIsPole(const QvgSurface& surface, const QvgVector2d& uv) {
  bool alongU = false, isPole = false;
  return !QvFailed(surface.IsSingularity(uv, QvgMath::TolEvalPt(), alongU, isPole)) && isPole;
}

bool QvEdgeTessBuffer::GetEdgeUVTessellationSettings(const QvCoEdge& coEdge) {
  m_coEdge = &coEdge;
  m_points.ReSet();
  m_curve = stCurveOf(coEdge, m_interval);
  m_extent = m_curve ? stExtentOf(*m_curve, m_interval) : 0.0;
  // A pole may have a curve in the parameter plane, about as precise as the body.  Each face runs
  // along it as it must.  Edges with a curve in space may be as short as that.
  return m_extent > (coEdge.Curve3d() ? 0.1 : 1.0) * m_body->GetTolerance();
}

// A file may have several vertices for one corner, or round its place in several ways.  All edges
// that meet there get that of the first.
const QvgVector3d& QvEdgeTessBuffer::PlaceOf(const QvVertex& vertex) {
  // What single precision can't tell apart.  Tolerances would be too much: contexts state 0.001,
  // and bodies have steps as low as that.
  const double same = std::min(1e-7 * m_extent, m_body->GetTolerance());
  const QvgVector3d own = vertex.Point3d();
  for (auto at = m_corners.lower_bound(own.x - same);
       at != m_corners.end() && at->first <= own.x + same; ++at) {
    if (at->second.Distance(own) <= same) return at->second;
  }
  return m_corners.emplace(own.x, own)->second;
}

QvgVector3d QvEdgeTessBuffer::GetEdgeExtremaPoint(bool atStart) {
  const QvPtr<QvVertex> start = m_coEdge->Start(), end = m_coEdge->End();
  if (start && end) return PlaceOf(atStart ? *start : *end);
  QvgVector3d point;
  m_curve->EvaluatePoint(atStart ? m_interval.Min() : m_interval.Max(), QvgMath::TolEvalPt(),
                         /*onExtension=*/false, point);
  return point;
}

void QvEdgeTessBuffer::Init(const QvgVector3d& start, const QvgVector3d& end) {
  m_start = start;
  m_end = end;
  m_points.ReSet();
}

// ---- Points between them ------------------------------------------------------------------------

// Leaves so many points, in equal steps, and both ends.
static void stThinOut(unsigned int most, QvTStructArray<QvTessellatedPoint>& points) {
  const unsigned long long last = points.GetSize() - 1;
  for (unsigned int i = 1; i < most; ++i) {
    points[i] = points[static_cast<unsigned int>(i * last / (most - 1))];
  }
  points.SetSize(most);
}

enum_QvStatus QvEdgeTessBuffer::Cut(double degrees) {
  // Still finer, and even a circle would have more points than an edge may have.
  QvGraphicParameters settings = m_settings;
  settings.SetChordHeight(std::max(m_settings.ChordHeight(), 1e-7 * m_extent));
  settings.SetAngleToleranceDeg(degrees);
  enum_QvStatus result = kStatusOk;
  for (;;) {
    if (QvFailed(
            TessellateCurve(m_curve, &m_interval, settings, m_points, GetTurnAxes(*m_coEdge)))) {
      m_points.ReSet();
      return kStatusSevere;
    }
    if (m_points.GetSize() <= kMostPoints) break;
    result = kStatusSevere;
    if (settings.ChordHeight() > m_extent) {  // every kink has a point, whatever the height
      stThinOut(kMostPoints, m_points);
      break;
    }
    const double times = 2.0 * m_points.GetSize() / kMostPoints;
    settings.SetChordHeight(settings.ChordHeight() * times * times);
    const double coarser = std::min(settings.AngleToleranceDeg() * times, 45.0);
    settings.SetAngleToleranceDeg(std::max(degrees, coarser));
  }
  m_points.begin()->SetPoint3d(m_start);
  m_points.end()[-1].SetPoint3d(m_end);
  DropFoldsAtEnds(settings.ChordHeight(), m_points);
  TakePoles();
  return result;
}

// Gives the edge a point of its own curve, if it has none there.
void QvEdgeTessBuffer::TakePoint(const QvgVector3d& point) {
  const double tolerance = m_body->GetTolerance();
  const double start = m_points[0].Param(), end = m_points.end()[-1].Param();
  QvTStructArray<QvgProjPtOnCrv> feet;
  if (QvFailed(m_curve->ProjectPoint({std::min(start, end), std::max(start, end)}, point,
                                     /*closestOnly=*/true, /*distance=*/nullptr,
                                     QvgMath::TolEvalPt(), /*onExtension=*/false, feet)) ||
      feet.GetSize() == 0 || feet[0].distance > tolerance) {
    return;
  }
  const double place = feet[0].parameter;
  unsigned int i = 1;
  while (i + 1 < m_points.GetSize() && (m_points[i].Param() < place) == (start < end)) ++i;
  if (m_points[i - 1].Point3d().Distance(point) > tolerance &&
      m_points[i].Point3d().Distance(point) > tolerance) {
    m_points.InsertAt(i, QvTessellatedPoint(place, point));
  }
}

// Where an edge leads over a pole of a face beside it, it has a point there.  Else the outline
// would pass the pole closely, and triangles would crowd between both.
void QvEdgeTessBuffer::TakePoles() {
  const QvCoEdge* side = m_coEdge;
  do {
    const QvLoop* const loop = side->GetOwningLoop();
    side = side->GetNeigh();
    if (!loop || !loop->Surface()) continue;
    const QvgSurface& surface = *loop->Surface();
    const QvgDomain domain = surface.GetDomain();
    for (const QvgVector2d& uv : {domain.Min(), domain.Max()}) {
      QvgVector3d pole;
      if (stIsPole(surface, uv) && !QvFailed(surface.EvaluatePoint(uv, pole))) TakePoint(pole);
    }
  } while (side && side != m_coEdge);
}

std::unique_ptr<QvEdgeTess> QvEdgeTessBuffer::GetEdgeTess() const {
  auto edge = std::make_unique<QvEdgeTess>();
  edge->curve = m_curve;
  return edge;
}
