// The vertices of a coedge: making those that its file left out, and widening those that don't
// cover the ends of its curves.
#include <cfloat>
#include <vector>

#include "brep/QvLoop.h"
#include "foundation/QvMapPtrToPtr.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgSurface.h"

// ---- Missing vertices --------------------------------------------------------------------------
//
// An edge without a vertex shares that of the other edges that end there.  To find them, turn about
// the corner: from a coedge to the next one in its loop, from there to the neighbour in the next
// face, and so on, until one has a vertex or the turn is complete.

namespace {

// One end of a coedge's edge.
struct EdgeEnd {
  const QvCoEdge* coEdge;
  bool atEnd;

  QvPtr<QvVertex> Vertex() const { return atEnd ? coEdge->End() : coEdge->Start(); }
  void SetVertex(const QvPtr<QvVertex>& vertex) const {
    if (!coEdge->Edge()) return;
    atEnd ? coEdge->Edge()->SetEnd(vertex) : coEdge->Edge()->SetStart(vertex);
  }

  // The end that meets this one in the loop; without a coedge when a sense is unknown.
  EdgeEnd NextInLoop() const {
    const QvSense sense = coEdge->OrientationWithLoop();
    if (sense == QvSense::kUnknown) return {nullptr, false};
    const bool isAhead = (sense == QvSense::kSame) == atEnd;
    const QvCoEdge* met = isAhead ? coEdge->GetNextInLoop() : coEdge->GetPreviousInLoop();
    if (!met || met->OrientationWithLoop() == QvSense::kUnknown) return {nullptr, false};
    return {met, (met->OrientationWithLoop() == sense) != atEnd};
  }
};

// Turns about the corner.  `passed` receives the ends that lack a vertex.
QvPtr<QvVertex> TurnAboutCorner(const EdgeEnd& from, QvMapPtrToPtr& visited,
                                std::vector<EdgeEnd>& passed) {
  for (EdgeEnd at = from;;) {
    at = at.NextInLoop();
    if (!at.coEdge) return nullptr;
    if (const QvPtr<QvVertex> vertex = at.Vertex()) return vertex;
    passed.push_back(at);
    at.coEdge = at.coEdge->GetNeigh();
    if (!at.coEdge || visited.GetValueAt(at.coEdge)) return nullptr;
    visited.SetAt(at.coEdge, const_cast<QvCoEdge*>(at.coEdge));
  }
}

}  // namespace

QvPtr<QvVertex> QvCoEdge::CompleteVertex(bool atEnd) {
  const EdgeEnd mine{this, atEnd};
  if (const QvPtr<QvVertex> known = mine.Vertex()) return known;
  // All ends on the way get the vertex too, so that each is passed once, however many faces meet at
  // the corner.
  QvMapPtrToPtr visited;
  std::vector<EdgeEnd> passed = {mine};
  QvPtr<QvVertex> vertex;
  const QvCoEdge* side = this;
  do {
    vertex = TurnAboutCorner({side, atEnd}, visited, passed);
    side = side->m_next;
  } while (!vertex && side && side != this);
  if (!vertex) vertex = new QvMultipleVertex;
  for (const EdgeEnd& end : passed) end.SetVertex(vertex);
  return mine.Vertex();
}

// ---- Tolerances --------------------------------------------------------------------------------

enum_QvStatus QvCoEdge::EvaluateUVAtEdgeEnd(bool atEnd, QvgVector2d& uv) const {
  if (!m_curveUV) return kStatusNullPointer;
  const QvgInterval interval = m_curveUV->GetInterval();
  const bool atMaximum = (m_senseUV == m_sense) == atEnd;
  QvgVector3d point;
  QV_RETURN_IF_FAILED(m_curveUV->EvaluatePoint(atMaximum ? interval.Max() : interval.Min(),
                                               QvgMath::TolEvalPt(), /*onExtension=*/false, point));
  uv.set(point.x, point.y);
  return kStatusOk;
}

// Lets the vertex reach `point`, when it lies at least `tolerance` away.
static bool stCover(QvVertex& vertex, const QvgVector3d& point, double tolerance) {
  const double distance = vertex.Point3d().Distance(point);
  if (!(distance >= tolerance)) return false;
  if (auto* unique = QvCast<QvUniqueVertex>(&vertex)) {
    unique->SetTolerance(std::max(unique->GetTolerance(), 1.1 * distance));
  } else {
    vertex.Positions().Add(point);
  }
  return true;
}

enum_QvStatus QvCoEdge::UpdateTolerance(double minimum) {
  const QvgCurve* curve = Curve3d();
  const QvgSurface* surface = m_loop ? m_loop->Surface() : nullptr;
  const QvPtr<QvVertex> vertices[] = {Start(), End()};
  // Those from before, also where an end has widened its vertex already.
  double tolerances[2] = {DBL_MAX, DBL_MAX};
  for (int i = 0; i < 2; ++i) {
    if (vertices[i]) tolerances[i] = std::max(vertices[i]->GetTolerance(), minimum);
  }

  bool isChanged = false;
  for (int i = 0; i < 2; ++i) {
    if (!vertices[i] || !curve) continue;
    const QvgInterval interval = m_edge->GetInterval();
    QvgVector3d point;
    if (!QvFailed(curve->EvaluatePoint(i == 0 ? interval.Min() : interval.Max(), tolerances[i] / 10,
                                       /*onExtension=*/false, point))) {
      isChanged |= stCover(*vertices[i], point, tolerances[i]);
    }
  }
  for (int i = 0; i < 2; ++i) {
    QvgVector2d uv;
    QvgVector3d point;
    if (vertices[i] && surface && !QvFailed(EvaluateUVAtEdgeEnd(/*atEnd=*/i == 1, uv)) &&
        !QvFailed(surface->Evaluate(uv, 0, tolerances[i] / 10, /*onExtension=*/true, &point))) {
      isChanged |= stCover(*vertices[i], point, tolerances[i]);
    }
  }
  return isChanged ? kStatusUpdate : kStatusOk;
}
