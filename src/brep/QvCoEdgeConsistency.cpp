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

// The neighbour in the shell, if there is just one.  Where hundreds of faces meet at an edge, there
// is no surface that could be turned right, and nobody waits until all are looked up.
static const QvCoEdge* stOnlyNeighbour(const QvCoEdge& coEdge, const QvShell& shell,
                                       const QvMapPtrToPtr* faceOfCoEdge, bool& hasSeveral) {
  constexpr int kMostNeighbours = 200;
  const QvCoEdge* only = nullptr;
  int count = 0;
  for (const QvCoEdge* next = coEdge.GetNeigh(); next && next != &coEdge; next = next->GetNeigh()) {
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

enum_QvStatus QvCoEdge::CheckConsistency(const QvTopoContext& context, const QvShell* shell,
                                         const QvMapPtrToPtr* faceOfCoEdge, unsigned char flags,
                                         QvSArray<QvCheckConsistencyOutputData>* reports) {
  const auto found = [&](enum_QvStatus status) {
    return QvCheckConsistencyAddError(reports, status);
  };
  if (!m_loop) return kStatusSevere;
  bool hasSeveral = false;
  const QvCoEdge* neighbour =
      shell ? stOnlyNeighbour(*this, *shell, faceOfCoEdge, hasSeveral) : nullptr;
  const bool isDirectionChecked = (flags & kCheckDirection) && !hasSeveral;
  if (!m_edge) {
    found(kStatusSevere);
    return kStatusNullPointer;
  }
  if (!m_edge->Curve() && !m_curveUV) {
    if (Start() != End()) return found(kStatusSevere);
    if (m_loop->CoEdges().GetSize() != 1) return found(kStatusGeometryMissing);
  }

  // The direction.
  bool runsWrong = false;
  if (isDirectionChecked && neighbour) {
    if (!neighbour->m_loop) {
      found(kStatusSevere);
      return kStatusNullPointer;
    }
    const bool sameSense = stSenseOfFace(*this, *shell, faceOfCoEdge) ==
                           stSenseOfFace(*neighbour, *shell, faceOfCoEdge);
    runsWrong = sameSense != MustFacesHaveSameSense(*neighbour);
  } else if (isDirectionChecked && (flags & kEachNeedsNeighbour) && !IsPoint()) {
    return found(kStatusSevere);
  }
  if (runsWrong && (flags & kCheckOnly)) return found(kStatusCoedgeOrientation);
  if ((m_curveUV && m_senseUV == QvSense::kUnknown) || m_sense == QvSense::kUnknown) {
    return found(kStatusCoedgeOrientation);
  }
  if (!(Start() && End()) && !(flags & kVerticesMayMiss)) return found(kStatusVerticesMissing);
  if (flags & kCheckOnly) return kStatusOk;

  const auto toleranceOf = [&](const QvVertex& vertex) {
    return context.GetElemTolerance(vertex.GetTolerance());
  };
  if (runsWrong && (flags & kRepair) && Start() && End()) {
    // An edge that is closed within its tolerance fits either way.
    const double distance = Start()->Point3d().Distance(End()->Point3d());
    if (distance < toleranceOf(*Start()) || distance < toleranceOf(*End())) {
      m_sense = Opposite(m_sense);
      if (Start() != End() && QvFailed(stMergeEndVertexIntoStart(context, *shell, *this))) {
        return kStatusCoedgeOrientation;
      }
      runsWrong = false;
    }
  }
  if (runsWrong) return found(kStatusCoedgeOrientation);

  // Whether a curve ends at the vertices.  A failed evaluation proves nothing.
  const auto fits = [&](const auto& evaluate) {
    for (const bool atEnd : {false, true}) {
      const QvPtr<QvVertex> vertex = atEnd ? End() : Start();
      QvgVector3d point;
      if (vertex && !QvFailed(evaluate(atEnd, point)) &&
          vertex->Point3d().Distance(point) >= toleranceOf(*vertex)) {
        return false;
      }
    }
    return true;
  };
  const QvgCurve* curve = m_edge->Curve();
  const bool fits3d = !curve || fits([&](bool atEnd, QvgVector3d& point) {
    const QvgInterval interval = m_edge->GetInterval();
    return curve->Evaluate(atEnd ? interval.Max() : interval.Min(), 0, QvgMath::TolEvalPt(),
                           /*onExtension=*/false, &point);
  });
  const QvgSurface* surface = m_loop->Surface();
  const double tolerance = context.GetElemTolerance(GetTolerance());
  const bool fitsUV = !m_curveUV || !surface || fits([&](bool atEnd, QvgVector3d& point) {
    QvgVector2d uv;
    const enum_QvStatus status = EvaluateUVAtEdgeEnd(atEnd, uv);
    return QvFailed(status)
               ? status
               : surface->Evaluate(uv, 0, tolerance / 10, /*onExtension=*/true, &point);
  });

  // A curve that misses is dropped where the other one will do, in the next face too.
  if (!fits3d && fitsUV && m_curveUV && (flags & kRepair)) {
    if (!neighbour || !neighbour->m_curveUV) return found(kStatusWrongTolerances);
    m_edge->SetCurve(nullptr);
    return kStatusOk;
  }
  if (fitsUV) return kStatusOk;
  if (!(flags & kRepair) || !curve || !fits3d) return found(kStatusWrongTolerances);
  m_curveUV = nullptr;
  return kStatusOk;
}
