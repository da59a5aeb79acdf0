// The Copy of bodies and of their parts.
#include <unordered_map>

#include "brep/QvBrepData.h"
#include "brep/QvOuterLoop.h"
#include "brep/QvWireBody.h"
#include "brep/SCopyBrepDataMap.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgSurface.h"

// Name, looks and identifiers.
static void stCopySource(const QvTopoItem& from, QvTopoItem& to) {
  // The copy gets a QvSource object of its own, and none if the original has none.
  if (from.Source()) to.SetSource(new QvSource(*from.Source()));
}

enum_QvStatus SCopyBrepDataMap::CopyCurve(const QvPtr<QvgCurve>& curve, QvPtr<QvgCurve>& copy) {
  // Once makes a copy at the first request and hands out the same one later, so what shared a
  // curve before shares its copy afterwards, as long as one map is used.
  return Once(curve, copy, [&](QvPtr<QvgCurve>& made) { return curve->Copy(QvOut(made)); });
}

enum_QvStatus SCopyBrepDataMap::CopyVertex(const QvPtr<QvVertex>& vertex, QvPtr<QvVertex>& copy) {
  return Once(vertex, copy, [&](QvPtr<QvVertex>& made) {
    QV_RETURN_IF_FAILED(vertex->Copy(QvOut(made)));
    stCopySource(*vertex, *made);
    return kStatusOk;
  });
}

// ---- Edges and loops, each by itself -----------------------------------------------------------

enum_QvStatus QvWireEdge::Copy(SCopyBrepDataMap& map, QvWireEdge*& out) const {
  QvPtr<QvgCurve> curve;
  QV_RETURN_IF_FAILED(map.CopyCurve(m_curve, curve));
  QvPtr<QvWireEdge> edge = new QvWireEdge(curve, m_interval);
  stCopySource(*this, *edge);
  // Until here the pointer owns the new edge. An earlier return on failure frees it and leaves
  // `out` as it was; the other copies below end in the same way.
  out = edge.Release();
  return kStatusOk;
}

enum_QvStatus QvEdge::CopyWithCurve(SCopyBrepDataMap& map, QvgCurve* curve,
                                    QvPtr<QvEdge>& out) const {
  QvPtr<QvVertex> start, end;
  QV_RETURN_IF_FAILED(map.CopyVertex(m_start, start));
  QV_RETURN_IF_FAILED(map.CopyVertex(m_end, end));
  // The caller chooses the curve, a copy of its own or one from the map. The vertices come from
  // the map either way, so edges that met at a vertex still do.
  out = new QvEdge(start, end, curve, GetInternalInterval(), m_tolerance);
  stCopySource(*this, *out);
  return kStatusOk;
}

enum_QvStatus QvEdge::Copy(SCopyBrepDataMap& map, QvEdge*& out) const {
  QvPtr<QvgCurve> curve;
  QvPtr<QvEdge> edge;
  // Copied directly and not through the map: two edges with the same curve get one each.
  if (Curve()) QV_RETURN_IF_FAILED(Curve()->Copy(QvOut(curve)));
  QV_RETURN_IF_FAILED(CopyWithCurve(map, curve, edge));
  out = edge.Release();
  return kStatusOk;
}

enum_QvStatus QvEdge::Copy(SCopyBrepDataMap& map, QvWireEdge*& out) const {
  QvPtr<QvgCurve> curve;
  QvPtr<QvEdge> edge;
  // Here the curve does come from the map, so wire edges that share one still share it. What comes
  // out is a full QvEdge with its vertices, though it is handed over as a QvWireEdge.
  QV_RETURN_IF_FAILED(map.CopyCurve(Curve(), curve));
  QV_RETURN_IF_FAILED(CopyWithCurve(map, curve, edge));
  out = edge.Release();
  return kStatusOk;
}

enum_QvStatus QvCoEdge::Copy(SCopyBrepDataMap& map, QvCoEdge*& out) const {
  QvPtr<QvEdge> edge;
  QvPtr<QvgCurve> curveUV;
  // The edge is copied anew for each coedge, and no neighbours are joined. Two coedges of one
  // edge, as along a seam, end up with an edge each; LoopsCopy keeps them together.
  if (m_edge) QV_RETURN_IF_FAILED(m_edge->Copy(map, QvOut(edge)));
  if (m_curveUV) QV_RETURN_IF_FAILED(m_curveUV->Copy(QvOut(curveUV)));
  QvPtr<QvCoEdge> coEdge = new QvCoEdge;
  coEdge->m_edge = edge;
  coEdge->m_curveUV = static_cast<QvgBSplineCurve*>(curveUV.Value());
  coEdge->m_sense = m_sense;
  coEdge->m_senseUV = m_senseUV;
  stCopySource(*this, *coEdge);
  out = coEdge.Release();
  return kStatusOk;
}

enum_QvStatus QvLoop::Copy(SCopyBrepDataMap& map, QvLoop*& out) const {
  QvPtr<QvLoop> loop = new QvLoop(m_sense);
  stCopySource(*this, *loop);
  for (const QvPtr<QvCoEdge>& coEdge : m_coEdges) {
    QvPtr<QvCoEdge> copy;
    // The common map makes successive edges meet at the same copied vertex.
    QV_RETURN_IF_FAILED(coEdge->Copy(map, QvOut(copy)));
    loop->AddCoEdge(copy);
  }
  out = loop.Release();
  return kStatusOk;
}

// ---- Faces -------------------------------------------------------------------------------------

namespace {

// Copies the loops of one face or body, with what they have in common: also their edges.
class LoopsCopy {
 public:
  /// With `asPlainLoops`, loops that the importer made come out like read ones.
  enum_QvStatus CopyLoops(const QvFace& from, QvFace& to, bool asPlainLoops) {
    for (const QvPtr<QvLoop>& loop : from.Loops()) {
      QvPtr<QvLoop> copy;
      QV_RETURN_IF_FAILED(m_map.Once(loop, copy, [&](QvPtr<QvLoop>& made) {
        const bool isOuterLoop = !asPlainLoops && QvCast<QvOuterLoop>(loop.Value());
        made = isOuterLoop ? new QvOuterLoop : new QvLoop;
        // Set afterwards because the outer loop is made without a sense.
        made->SetOrientationWithSurface(loop->OrientationWithSurface());
        stCopySource(*loop, *made);
        for (const QvPtr<QvCoEdge>& coEdge : loop->CoEdges()) {
          QvPtr<QvCoEdge> copiedCoEdge;
          QV_RETURN_IF_FAILED(CopyCoEdge(coEdge, copiedCoEdge));
          made->AddCoEdge(copiedCoEdge);
        }
        return kStatusOk;
      }));
      // The order of the loops stays, so the index of the outer loop that the new face was given
      // still fits.
      to.AddLoop(copy);
    }
    return kStatusOk;
  }

 private:
  enum_QvStatus CopyEdge(const QvPtr<QvEdge>& edge, QvPtr<QvEdge>& copy) {
    // All coedges of an edge get the same copy here. A box with 24 coedges comes out with 12
    // edges, not 24.
    return m_map.Once(edge, copy, [&](QvPtr<QvEdge>& made) {
      QvPtr<QvVertex> start, end;
      QvPtr<QvgCurve> curve;
      QV_RETURN_IF_FAILED(m_map.CopyVertex(edge->Start(), start));
      QV_RETURN_IF_FAILED(m_map.CopyVertex(edge->End(), end));
      QV_RETURN_IF_FAILED(m_map.CopyCurve(edge->Curve(), curve));
      made = new QvEdge(start, end, curve, edge->GetInterval(), edge->GetTolerance());
      stCopySource(*edge, *made);
      return kStatusOk;
    });
  }

  enum_QvStatus CopyCoEdge(const QvPtr<QvCoEdge>& coEdge, QvPtr<QvCoEdge>& copy) {
    return m_map.Once(coEdge, copy, [&](QvPtr<QvCoEdge>& made) {
      QvPtr<QvEdge> edge;
      QvPtr<QvgCurve> curveUV;
      QV_RETURN_IF_FAILED(CopyEdge(coEdge->Edge(), edge));
      QV_RETURN_IF_FAILED(m_map.CopyCurve(coEdge->CurveUV(), curveUV));
      made = new QvCoEdge;
      made->SetEdge(edge);
      // The cast relies on the copy of a B-spline curve being one as well.
      made->SetCurveUV(static_cast<QvgBSplineCurve*>(curveUV.Value()));
      made->SetOrientationWithLoop(coEdge->OrientationWithLoop());
      made->SetOrientationUVWithLoop(coEdge->OrientationUVWithLoop());
      stCopySource(*coEdge, *made);
      // Each copy joins that of the first one in the ring.
      if (coEdge->RingId())
        m_firstInRing.emplace(coEdge->RingId(), made).first->second->AddNeigh(made);
      return kStatusOk;
    });
  }

  SCopyBrepDataMap m_map;
  // From the ring of the originals to the first copy made of it. With A, B and C in a ring, A's
  // copy is entered, and those of B and C join it. Neighbours outside the copied face or body are
  // not met and so are missing from the new ring.
  std::unordered_map<const void*, QvCoEdge*> m_firstInRing;
};

}  // namespace

static void stCopySourceAndAttributes(const QvFace& from, QvFace& to) {
  stCopySource(from, to);
  if (from.ArrayOfAdditionalData()) {
    // MakeCopy gives the new face data of its own, so that a change to one face does not show in
    // the other.
    to.SetArrayOfAdditionalData(from.ArrayOfAdditionalData()->MakeCopy(), /*keepOld=*/false);
  }
}

enum_QvStatus QvFace::Copy(QvFace*& out) const {
  QvPtr<QvgSurface> surface;
  if (m_surface) QV_RETURN_IF_FAILED(m_surface->Copy(QvOut(surface)));
  QvPtr<QvFace> face = new QvFace(surface, m_outerLoopIndex, GetUVDomain(), m_tolerance);
  // Used for this face alone: a seam inside it stays joined, but the ties to neighbouring faces
  // are not carried over.
  LoopsCopy parts;
  stCopySourceAndAttributes(*this, *face);
  QV_RETURN_IF_FAILED(parts.CopyLoops(*this, *face, /*asPlainLoops=*/true));
  out = face.Release();
  return kStatusOk;
}

// ---- Bodies ------------------------------------------------------------------------------------

// An empty body of the same kind, in a context of its own with the same values.
template <class Body>
static QvPtr<Body> stMakeBodyLike(const Body& from) {
  QvPtr<QvTopoContext> context;
  // With a context of its own, the copy can change tolerance or flags without affecting the bodies
  // beside the original.
  QvTopoContext::CreateWithSameParams(from.TopoContext(), context);
  const QvPtr<Body> body = new Body;
  body->SetTopoContext(context);
  if (from.IsCompact()) body->SetCompact(true);
  return body;
}

enum_QvStatus QvBrepData::Copy(QvBrepData*& out) const {
  QvPtr<QvBrepData> body = stMakeBodyLike(*this);
  body->m_boxKind = m_boxKind;
  // The box is taken over and not computed, as the copy has the same shape.
  std::copy(std::begin(m_box), std::end(m_box), body->m_box);

  // One for the whole body. Edges between faces stay common to both, and coedges find their
  // neighbours across faces and shells; one per face would make the shell fall apart into loose
  // faces.
  LoopsCopy parts;
  for (const QvPtr<QvConnex>& connex : m_connexes) {
    const QvPtr<QvConnex> copiedConnex = new QvConnex;
    // Added while still empty. The body then owns whatever has been made, and a failure further
    // down frees it all.
    body->AddConnex(copiedConnex);
    for (const QvPtr<QvShell>& shell : connex->Shells()) {
      // The closed flag is carried over, not found out again.
      const QvPtr<QvShell> copiedShell = new QvShell(shell->IsClosed());
      copiedConnex->AddShell(copiedShell);
      for (unsigned int i = 0; i < shell->Faces().GetSize(); ++i) {
        const QvFace& face = *shell->Faces()[i];
        const QvPtr<QvFace> copiedFace = new QvFace(
            face.Surface(), face.OuterLoopIndex(), face.GetInternalUVDomain(), face.GetTolerance());
        stCopySourceAndAttributes(face, *copiedFace);
        QV_RETURN_IF_FAILED(parts.CopyLoops(face, *copiedFace, /*asPlainLoops=*/false));
        // Faces and senses are parallel lists, so the same index belongs to both. The face joins
        // the shell once its loops are complete.
        copiedShell->AddFace(copiedFace, shell->OrientationSurfaceWithShell()[i]);
      }
    }
  }
  out = body.Release();
  return kStatusOk;
}

enum_QvStatus QvSingleWireBody::Copy(QvSingleWireBody*& out) const {
  QvPtr<QvSingleWireBody> body = stMakeBodyLike(*this);
  // A body without an edge gives an empty copy and no error.
  if (m_wireEdge) {
    SCopyBrepDataMap map;
    QV_RETURN_IF_FAILED(m_wireEdge->Copy(map, QvOut(body->m_wireEdge)));
  }
  out = body.Release();
  return kStatusOk;
}

enum_QvStatus QvWireBody::Copy(QvWireBody*& out) const {
  QvPtr<QvWireBody> body = stMakeBodyLike(*this);
  // Common to all edges of the wire, so that they still share curves and vertices. The edges
  // themselves are not looked up in it: one that is listed twice is copied twice.
  SCopyBrepDataMap map;
  for (const QvPtr<QvWireEdge>& wireEdge : m_wireEdges) {
    QvPtr<QvWireEdge> copy;
    QV_RETURN_IF_FAILED(wireEdge->Copy(map, QvOut(copy)));
    body->AddWireEdge(copy);
  }
  out = body.Release();
  return kStatusOk;
}
