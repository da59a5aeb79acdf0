// QvCoEdge::CheckConsistency.
#include <cstdint>

#include "brep/QvCheckConsistency.h"
#include "brep/QvShell.h"
#include "brep/QvTopoContext.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgSurface.h"

bool QvCoEdge::MustFacesHaveSameSense(const QvCoEdge& neighbour) const {
  // Seen from outside, each face lies to the left of its own boundary, so two faces of one shell
  // run against each other along the edge between them.  Each of these turns one of the two round:
  // an opposite sense of the face, of the loop on the surface, or of the coedge in the loop.
  const bool sameWay = m_sense == neighbour.m_sense;
  const bool sameSide =
      m_loop->OrientationWithSurface() == neighbour.m_loop->OrientationWithSurface();
  return sameWay != sameSide;
}

// The sense of the face that has the coedge; unknown for one outside the shell.
static QvSense stSenseOfFace(const QvCoEdge& coEdge, const QvShell& shell,
                             const QvMapPtrToPtr* faceOfCoEdge) {
  void* index = nullptr;
  if (faceOfCoEdge && faceOfCoEdge->Lookup(&coEdge, index)) {
    return shell.OrientationSurfaceWithShell()[int(reinterpret_cast<std::intptr_t>(index))];
  }
  QvTopoItem* face = nullptr;
  QvTArray<unsigned int> path;
  shell.FindOwningElement(kTypeFace, coEdge, face, &path);
  return face ? shell.OrientationSurfaceWithShell()[int(path[0])] : QvSense::kUnknown;
}

// Where hundreds of faces meet at an edge, there is no surface that could be turned right, and
// nobody waits until all are looked up.
const QvCoEdge* QvCoEdge::FindOnlyNeighInShell(const QvShell& shell,
                                               const QvMapPtrToPtr* faceOfCoEdge,
                                               bool& hasSeveral) const {
  constexpr int kMostNeighbours = 200;
  const QvCoEdge* only = nullptr;
  int count = 0;
  hasSeveral = false;
  for (const QvCoEdge* next = m_next; next && next != this; next = next->m_next) {
    void* index = nullptr;
    QvTopoItem* face = nullptr;
    const bool isInShell = faceOfCoEdge
                               ? faceOfCoEdge->Lookup(next, index)
                               : !QvFailed(shell.FindOwningElement(kTypeFace, *next, face)) && face;
    if ((isInShell && only) || ++count > kMostNeighbours) {
      hasSeveral = true;
      return nullptr;
    }
    if (isInShell) only = next;
  }
  return only;
}

// Makes the edge closed: whatever ends at its end vertex ends at its start vertex from now on,
// which grows to cover both.
static enum_QvStatus stMergeEndVertexIntoStart(const QvTopoContext& context, const QvShell& shell,
                                               const QvCoEdge& coEdge) {
  const QvPtr<QvVertex> start = coEdge.Start(), end = coEdge.End();
  QvTArray<QvCoEdge*> incident;
  QV_RETURN_IF_FAILED(shell.CollectIncidentCoEdge(end, incident));
  const QvgVector3d way = end->Point3d() - start->Point3d();
  const double distance = way.length();
  for (QvCoEdge* met : incident) {
    if (met->Start() == end) met->SetStart(start);
    if (met->End() == end) met->SetEnd(start);
  }

  const double reach = distance + context.GetElemTolerance(end->GetTolerance());
  if (auto* unique = QvCast<QvUniqueVertex>(start.Value())) {
    if (reach > context.GetElemTolerance(unique->GetTolerance())) unique->SetTolerance(reach);
  } else if (const auto* multiple = QvCast<QvMultipleVertex>(end.Value())) {
    start->Positions().Append(multiple->GetPositions());
  } else if (distance > QvgMath::ZeroTol()) {
    start->Positions().Add(start->Point3d() + way * (reach / distance));
  }
  return kStatusOk;
}

// Whether the coedge and its neighbour contradict the senses of their faces.
static bool stRunsWrong(const QvCoEdge& coEdge, const QvCoEdge& neighbour, const QvShell& shell,
                        const QvMapPtrToPtr* faceOfCoEdge) {
  const bool sameSense = stSenseOfFace(coEdge, shell, faceOfCoEdge) ==
                         stSenseOfFace(neighbour, shell, faceOfCoEdge);
  return sameSense != coEdge.MustFacesHaveSameSense(neighbour);
}

// Turns the coedge round if its edge is closed within its tolerance: that fits either way.
static bool stTurnIfClosed(const QvTopoContext& context, const QvShell& shell, QvCoEdge& coEdge) {
  const QvPtr<QvVertex> start = coEdge.Start(), end = coEdge.End();
  if (!start || !end) return false;
  const double distance = start->Point3d().Distance(end->Point3d());
  if (!(distance < context.GetElemTolerance(start->GetTolerance())) &&
      !(distance < context.GetElemTolerance(end->GetTolerance()))) {
    return false;
  }
  coEdge.SetOrientationWithLoop(Opposite(coEdge.OrientationWithLoop()));
  return start == end || !QvFailed(stMergeEndVertexIntoStart(context, shell, coEdge));
}

// Whether a curve ends at the vertices.  A failed evaluation proves nothing.
template <class Evaluate>
static bool stEndsAtVertices(const QvTopoContext& context, const QvCoEdge& coEdge,
                             Evaluate evaluate) {
  for (const bool atEnd : {false, true}) {
    const QvPtr<QvVertex> vertex = atEnd ? coEdge.End() : coEdge.Start();
    QvgVector3d point;
    if (vertex && !QvFailed(evaluate(atEnd, point)) &&
        vertex->Point3d().Distance(point) >= context.GetElemTolerance(vertex->GetTolerance())) {
      return false;
    }
  }
  return true;
}

static bool stFitsInSpace(const QvTopoContext& context, const QvCoEdge& coEdge) {
  const QvgCurve* curve = coEdge.Edge()->Curve();
  return !curve || stEndsAtVertices(context, coEdge, [&](bool atEnd, QvgVector3d& point) {
    const QvgInterval interval = coEdge.Edge()->GetInterval();
    return curve->Evaluate(atEnd ? interval.Max() : interval.Min(), 0, QvgMath::TolEvalPt(),
                           /*onExtension=*/false, &point);
  });
}

static bool stFitsOnSurface(const QvTopoContext& context, const QvCoEdge& coEdge) {
  const QvgSurface* surface = coEdge.GetOwningLoop()->Surface();
  if (!coEdge.CurveUV() || !surface) return true;
  const double tolerance = context.GetElemTolerance(coEdge.GetTolerance());
  return stEndsAtVertices(context, coEdge, [&](bool atEnd, QvgVector3d& point) {
    QvgVector2d uv;
    const enum_QvStatus status = coEdge.EvaluateUVAtEdgeEnd(atEnd, uv);
    return QvFailed(status)
               ? status
               : surface->Evaluate(uv, 0, tolerance / 10, /*onExtension=*/true, &point);
  });
}

// Compares the curves with the vertices.  One that misses them is dropped where the other one will
// do, in the next face too.
static enum_QvStatus stCheckCurves(const QvTopoContext& context, const QvCoEdge* neighbour,
                                   bool repairs, QvCoEdge& coEdge) {
  const bool fitsInSpace = stFitsInSpace(context, coEdge);
  const bool fitsOnSurface = stFitsOnSurface(context, coEdge);
  if (!fitsInSpace && fitsOnSurface && coEdge.CurveUV() && repairs) {
    if (!neighbour || !neighbour->CurveUV()) return kStatusWrongTolerances;
    coEdge.Edge()->SetCurve(nullptr);
    return kStatusOk;
  }
  if (fitsOnSurface) return kStatusOk;
  if (!repairs || !coEdge.Edge()->Curve() || !fitsInSpace) return kStatusWrongTolerances;
  coEdge.SetCurveUV(nullptr);
  return kStatusOk;
}

enum_QvStatus QvCoEdge::CheckConsistency(const QvTopoContext& context, const QvShell* shell,
                                         const QvMapPtrToPtr* faceOfCoEdge, unsigned char flags,
                                         QvSArray<QvCheckConsistencyOutputData>* reports) {
  const auto found = [&](enum_QvStatus status) {
    return QvCheckConsistencyAddError(reports, status);
  };
  if (!m_loop) return kStatusSevere;
  bool hasSeveral = false;
  const QvCoEdge* neighbour =
      shell ? FindOnlyNeighInShell(*shell, faceOfCoEdge, hasSeveral) : nullptr;
  const bool isDirectionChecked = (flags & kCheckDirection) && !hasSeveral;
  if (!m_edge) {
    found(kStatusSevere);
    return kStatusNullPointer;
  }
  if (!m_edge->Curve() && !m_curveUV) {
    if (Start() != End()) return found(kStatusSevere);
    if (m_loop->CoEdges().GetSize() != 1) return found(kStatusGeometryMissing);
  }

  if (isDirectionChecked && neighbour && !neighbour->m_loop) {
    found(kStatusSevere);
    return kStatusNullPointer;
  }
  const bool runsWrong = isDirectionChecked && neighbour &&
                         stRunsWrong(*this, *neighbour, *shell, faceOfCoEdge);
  if (isDirectionChecked && !neighbour && (flags & kEachNeedsNeighbour) && !IsPoint()) {
    return found(kStatusSevere);
  }
  if ((runsWrong && (flags & kCheckOnly)) || m_sense == QvSense::kUnknown ||
      (m_curveUV && m_senseUV == QvSense::kUnknown)) {
    return found(kStatusCoedgeOrientation);
  }
  if (!(Start() && End()) && !(flags & kVerticesMayMiss)) return found(kStatusVerticesMissing);
  if (flags & kCheckOnly) return kStatusOk;

  if (runsWrong && !((flags & kRepair) && stTurnIfClosed(context, *shell, *this))) {
    return found(kStatusCoedgeOrientation);
  }
  const enum_QvStatus status = stCheckCurves(context, neighbour, flags & kRepair, *this);
  return QvFailed(status) ? found(status) : kStatusOk;
}
