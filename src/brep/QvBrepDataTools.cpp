/*
 * Turns a bare surface into topology, and walks round a corner of topology that exists. The makers
 * build on each other: a body is made from a new face, and a new face is put on a copy of the
 * surface and passed to the version that borders an existing face. That one checks the domain, has
 * the sides laid into a loop, gives their edges intervals and, if asked, vertices, and touches the
 * face only once all this has succeeded. The corner walk stands apart and shares no state with the
 * makers.
 */
#include "brep/QvBrepDataTools.h"

#include <vector>

#include "brep/QvOuterLoop.h"
#include "brep/QvTopoWalk.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgSurface.h"

// Gives each edge its vertices, where consecutive coedges of the loop meet.
static enum_QvStatus stAddVertices(const QvgSurface& surface, const QvLoop& loop) {
  const QvSArray<QvPtr<QvCoEdge>>& sides = loop.CoEdges();
  QvPtr<QvVertex> first, last;
  for (unsigned int i = 0; i < sides.GetSize(); ++i) {
    QvEdge& edge = *sides[i]->Edge();
    if (edge.Start()) continue;  // a seam that the loop has met before
    QvgVector3d point;
    if (!first) {
      QV_RETURN_IF_FAILED(sides[i]->EvaluateStart3d(surface, point));
      first = last = new QvUniqueVertex(point, 0);
    }
    edge.SetStart(last);
    // The last side ends on the very vertex the loop began with, so four sides get four vertices,
    // not five.
    if (i + 1 == sides.GetSize()) {
      last = first;
    } else {
      QV_RETURN_IF_FAILED(sides[i + 1]->EvaluateStart3d(surface, point));
      last = new QvUniqueVertex(point, 0);
    }
    edge.SetEnd(last);
  }
  return kStatusOk;
}

enum_QvStatus QvBrepDataTools::MakeFaceWithSurface(const QvgSurface& surface, double tolerance,
                                                   bool withVertices, QvFace& face) {
  const QvgDomain whole = surface.GetDomain();
  const QvgDomain domain = face.SameUVDomainAsSurface() ? whole : face.GetInternalUVDomain();
  if (!whole.IncludesTol(domain, /*strict=*/false)) return QvReported(kStatusInvalidInput);
  // Inclusion both ways means equal domains. Only then can two opposite sides fall together in a
  // seam, so a part of a periodic surface counts as open.
  const bool isWhole = domain.IncludesTol(whole, /*strict=*/false);
  const bool isPeriodic[] = {isWhole && surface.IsPeriodic(/*inU=*/true, &tolerance),
                             isWhole && surface.IsPeriodic(/*inU=*/false, &tolerance)};
  const QvPtr<QvLoop> loop = new QvLoop;
  QV_RETURN_IF_FAILED(
      QvOuterLoop::AddSidesOfDomain(surface, domain, isPeriodic, tolerance, *loop));
  for (const QvPtr<QvCoEdge>& side : loop->CoEdges()) {
    side->Edge()->SetInterval(side->CurveUV()->GetInterval());
  }
  if (withVertices) QV_RETURN_IF_FAILED(stAddVertices(surface, *loop));

  // Read before the loop is added, so it is the number that loop is about to get: 0 on a face
  // without loops.
  face.SetOuterLoopIndex(static_cast<int>(face.Loops().GetSize()));
  face.AddLoop(loop);
  face.SetUVDomain(whole);  // from now on the loop says where the face ends
  face.SetTolerance(tolerance);
  return kStatusOk;
}

enum_QvStatus QvBrepDataTools::MakeFaceWithSurface(const QvgSurface& surface, double tolerance,
                                                   bool withVertices, QvFace*& out) {
  QvPtr<QvgSurface> copy;
  QV_RETURN_IF_FAILED(surface.Copy(QvOut(copy)));
  QvPtr<QvFace> face = new QvFace(copy, /*outerLoopIndex=*/0, copy->GetDomain(), tolerance);
  QV_RETURN_IF_FAILED(MakeFaceWithSurface(*copy, tolerance, withVertices, *face));
  // Gives up the local hold on the face; on the failing paths above, `out` is left as it was.
  out = face.Release();
  return kStatusOk;
}

enum_QvStatus QvBrepDataTools::MakeBrepDataWithSurface(const QvgSurface& surface, double tolerance,
                                                       bool withVertices, QvBrepData*& out) {
  out = nullptr;
  QvPtr<QvFace> face;
  QV_RETURN_IF_FAILED(MakeFaceWithSurface(surface, tolerance, withVertices, QvOut(face)));
  QvTopoContext behaviour;
  behaviour.SetNotSplit(true);
  behaviour.SetCanHaveAnalyticElement(true);
  return QvBrepData::CreateFromFace(face, QvSense::kSame, nullptr, behaviour.Behaviour(), out);
}

void QvBrepDataTools::GetCoEdgesTouchingAnEdgeExtrema(const QvPtr<QvCoEdge>& coEdge, bool atEdgeEnd,
                                                      QvSArray<QvPtr<QvCoEdge>>& coEdges,
                                                      QvTArray<bool>& isAtEnd) {
  QvTopoCollector<QvCoEdge> found(coEdges);
  isAtEnd.ReSet();
  // Edges whose faces are to be visited, one within the other: from a coedge to its neighbours,
  // from each of these to the one that meets it in its loop, and on to the neighbours of that one.
  struct Ring {
    // The coedge the ring was opened from. It is handled last, so the neighbours must lead back to
    // it.
    QvCoEdge* last;
    QvCoEdge* next;
    bool atEdgeEnd;
  };
  std::vector<Ring> rings;
  const auto visit = [&](QvCoEdge* of, bool atEnd) {
    // A coedge without neighbours makes a ring of one, itself.
    rings.push_back({of, of->GetNeigh() ? of->GetNeigh() : of, atEnd});
  };
  visit(coEdge, atEdgeEnd);
  while (!rings.empty()) {
    Ring& ring = rings.back();
    QvCoEdge* here = ring.next;
    const bool runsAlong = here->OrientationWithLoop() == QvSense::kSame;
    // A coedge ends at the corner if it runs along its edge and the corner is the edge's end, or
    // if it runs against it and the corner is the start.
    const bool endsHere = ring.atEdgeEnd == runsAlong;
    if (here == ring.last) {
      // `ring` dangles after this, and may do so after `visit` grows the vector, so all that is
      // needed of it has been read before.
      rings.pop_back();
    } else {
      ring.next = here->GetNeigh();
    }
    if (!found.Add(here)) continue;
    isAtEnd.Add(endsHere);
    QvCoEdge* met = endsHere ? here->GetNextInLoop() : here->GetPreviousInLoop();
    // Each new ring needs a coedge not found before, which bounds the walk even where the faces
    // close round the corner.
    if (!met || !found.Add(met)) continue;
    isAtEnd.Add(!endsHere);
    visit(met, !endsHere == (met->OrientationWithLoop() == QvSense::kSame));
  }
}
