// The Copy of faces and bodies.
#include <unordered_map>

#include "brep/QvBrepData.h"
#include "brep/QvOuterLoop.h"
#include "brep/QvWireBody.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgSurface.h"

namespace {

// Copies the parts of one face or body.  What the input shares is copied once, and shared in the
// copy too.  The copies are held here, so that a failure leaves nothing behind.
class SCopyBrepDataMap {
 public:
  enum_QvStatus CopyWireEdge(const QvWireEdge& from, QvPtr<QvWireEdge>& copy) {
    QvPtr<QvgCurve> curve;
    QV_RETURN_IF_FAILED(CopyCurve(from.Curve(), curve));
    copy = new QvWireEdge(curve, from.GetInternalInterval());
    CopySource(from, *copy);
    return kStatusOk;
  }

  /// With `asPlainLoops`, loops that the importer made come out like read ones.
  enum_QvStatus CopyLoops(const QvFace& from, QvFace& to, bool asPlainLoops) {
    for (const QvPtr<QvLoop>& loop : from.Loops()) {
      QvPtr<QvLoop> copy;
      QV_RETURN_IF_FAILED(Once(loop, copy, [&](QvPtr<QvLoop>& made) {
        const bool isOuterLoop = !asPlainLoops && QvCast<QvOuterLoop>(loop.Value());
        made = isOuterLoop ? new QvOuterLoop : new QvLoop;
        made->SetOrientationWithSurface(loop->OrientationWithSurface());
        CopySource(*loop, *made);
        for (const QvPtr<QvCoEdge>& coEdge : loop->CoEdges()) {
          QvPtr<QvCoEdge> copiedCoEdge;
          QV_RETURN_IF_FAILED(CopyCoEdge(coEdge, copiedCoEdge));
          made->AddCoEdge(copiedCoEdge);
        }
        return kStatusOk;
      }));
      to.AddLoop(copy);
    }
    return kStatusOk;
  }

  /// Name, looks and identifiers.
  static void CopySource(const QvTopoItem& from, QvTopoItem& to) {
    if (from.Source()) to.SetSource(new QvSource(*from.Source()));
  }
  static void CopySourceAndAttributes(const QvFace& from, QvFace& to) {
    CopySource(from, to);
    if (from.ArrayOfAdditionalData()) {
      to.SetArrayOfAdditionalData(from.ArrayOfAdditionalData()->MakeCopy(), /*keepOld=*/false);
    }
  }

 private:
  // `copy` is the earlier copy of `object`, or what make(copy) makes; null without an object.
  template <class T, class Make>
  enum_QvStatus Once(const QvPtr<T>& object, QvPtr<T>& copy, const Make& make) {
    if (!object) return kStatusOk;
    const auto known = m_copies.find(object.Value());
    if (known != m_copies.end()) {
      copy = static_cast<T*>(known->second.Value());
      return kStatusOk;
    }
    QV_RETURN_IF_FAILED(make(copy));
    m_copies.emplace(object.Value(), copy);
    return kStatusOk;
  }

  enum_QvStatus CopyCurve(const QvPtr<QvgCurve>& curve, QvPtr<QvgCurve>& copy) {
    return Once(curve, copy, [&](QvPtr<QvgCurve>& made) { return curve->Copy(QvOut(made)); });
  }

  enum_QvStatus CopyVertex(const QvPtr<QvVertex>& vertex, QvPtr<QvVertex>& copy) {
    return Once(vertex, copy, [&](QvPtr<QvVertex>& made) {
      QV_RETURN_IF_FAILED(vertex->Copy(QvOut(made)));
      CopySource(*vertex, *made);
      return kStatusOk;
    });
  }

  enum_QvStatus CopyEdge(const QvPtr<QvEdge>& edge, QvPtr<QvEdge>& copy) {
    return Once(edge, copy, [&](QvPtr<QvEdge>& made) {
      QvPtr<QvVertex> start, end;
      QvPtr<QvgCurve> curve;
      QV_RETURN_IF_FAILED(CopyVertex(edge->Start(), start));
      QV_RETURN_IF_FAILED(CopyVertex(edge->End(), end));
      QV_RETURN_IF_FAILED(CopyCurve(edge->Curve(), curve));
      made = new QvEdge(start, end, curve, edge->GetInterval(), edge->GetTolerance());
      CopySource(*edge, *made);
      return kStatusOk;
    });
  }

  enum_QvStatus CopyCoEdge(const QvPtr<QvCoEdge>& coEdge, QvPtr<QvCoEdge>& copy) {
    return Once(coEdge, copy, [&](QvPtr<QvCoEdge>& made) {
      QvPtr<QvEdge> edge;
      QvPtr<QvgCurve> curveUV;
      QV_RETURN_IF_FAILED(CopyEdge(coEdge->Edge(), edge));
      QV_RETURN_IF_FAILED(CopyCurve(coEdge->CurveUV(), curveUV));
      made = new QvCoEdge;
      made->SetEdge(edge);
      made->SetCurveUV(static_cast<QvgBSplineCurve*>(curveUV.Value()));
      made->SetOrientationWithLoop(coEdge->OrientationWithLoop());
      made->SetOrientationUVWithLoop(coEdge->OrientationUVWithLoop());
      CopySource(*coEdge, *made);
      // Each copy joins that of the first one in the ring.
      if (coEdge->RingId())
        m_firstInRing.emplace(coEdge->RingId(), made).first->second->AddNeigh(made);
      return kStatusOk;
    });
  }

  std::unordered_map<const void*, QvPtr<QvgCountedObject>> m_copies;
  std::unordered_map<const void*, QvCoEdge*> m_firstInRing;
};

}  // namespace

// ---- Faces -------------------------------------------------------------------------------------

enum_QvStatus QvFace::Copy(QvFace*& out) const {
  QvPtr<QvgSurface> surface;
  if (m_surface) QV_RETURN_IF_FAILED(m_surface->Copy(QvOut(surface)));
  QvPtr<QvFace> face = new QvFace(surface, m_outerLoopIndex, GetUVDomain(), m_tolerance);
  SCopyBrepDataMap map;
  map.CopySourceAndAttributes(*this, *face);
  QV_RETURN_IF_FAILED(map.CopyLoops(*this, *face, /*asPlainLoops=*/true));
  out = face.Release();
  return kStatusOk;
}

// ---- Bodies ------------------------------------------------------------------------------------

// An empty body of the same kind, in a context of its own with the same values.
template <class Body>
static QvPtr<Body> stMakeBodyLike(const Body& from) {
  QvPtr<QvTopoContext> context;
  QvTopoContext::CreateWithSameParams(from.TopoContext(), context);
  const QvPtr<Body> body = new Body;
  body->SetTopoContext(context);
  return body;
}

enum_QvStatus QvBrepData::Copy(QvBrepData*& out) const {
  QvPtr<QvBrepData> body = stMakeBodyLike(*this);
  body->m_boxKind = m_boxKind;
  std::copy(std::begin(m_box), std::end(m_box), body->m_box);

  SCopyBrepDataMap map;
  for (const QvPtr<QvConnex>& connex : m_connexes) {
    const QvPtr<QvConnex> copiedConnex = new QvConnex;
    body->AddConnex(copiedConnex);
    for (const QvPtr<QvShell>& shell : connex->Shells()) {
      const QvPtr<QvShell> copiedShell = new QvShell(shell->IsClosed());
      copiedConnex->AddShell(copiedShell);
      for (unsigned int i = 0; i < shell->Faces().GetSize(); ++i) {
        const QvFace& face = *shell->Faces()[i];
        const QvPtr<QvFace> copiedFace = new QvFace(
            face.Surface(), face.OuterLoopIndex(), face.GetInternalUVDomain(), face.GetTolerance());
        map.CopySourceAndAttributes(face, *copiedFace);
        QV_RETURN_IF_FAILED(map.CopyLoops(face, *copiedFace, /*asPlainLoops=*/false));
        copiedShell->AddFace(copiedFace, shell->OrientationSurfaceWithShell()[i]);
      }
    }
  }
  out = body.Release();
  return kStatusOk;
}

enum_QvStatus QvSingleWireBody::Copy(QvSingleWireBody*& out) const {
  QvPtr<QvSingleWireBody> body = stMakeBodyLike(*this);
  if (m_wireEdge) {
    QV_RETURN_IF_FAILED(SCopyBrepDataMap().CopyWireEdge(*m_wireEdge, body->m_wireEdge));
  }
  out = body.Release();
  return kStatusOk;
}

enum_QvStatus QvWireBody::Copy(QvWireBody*& out) const {
  QvPtr<QvWireBody> body = stMakeBodyLike(*this);
  SCopyBrepDataMap map;
  for (const QvPtr<QvWireEdge>& wireEdge : m_wireEdges) {
    QvPtr<QvWireEdge> copy;
    QV_RETURN_IF_FAILED(map.CopyWireEdge(*wireEdge, copy));
    body->AddWireEdge(copy);
  }
  out = body.Release();
  return kStatusOk;
}
