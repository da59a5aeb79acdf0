/*
 * Builds a body as a tree of connexes, shells and faces and answers questions about it. Faces are
 * found by walking the tree. Vertices, edges and coedges come from the context, which is told the
 * body to look at, so those calls need one, and IsManifold with them. The box is stored apart from
 * the tree, and replacing a connex leaves it as it is.
 */
#include "brep/QvBrepData.h"

#include "brep/QvTopoWalk.h"

enum_QvStatus QvBrepData::Create(QvTopoContext* context, unsigned char behaviour,
                                 QvBrepData*& out) {
  return CreateIn(context, behaviour, out);
}

enum_QvStatus QvBrepData::CreateFromFace(const QvPtr<QvFace>& face, QvSense orientation,
                                         QvTopoContext* context, unsigned char behaviour,
                                         QvBrepData*& out) {
  const QvPtr<QvShell> shell = new QvShell(/*closed=*/false);
  shell->AddFace(face, orientation);
  const QvPtr<QvConnex> connex = new QvConnex;
  connex->AddShell(shell);

  QvPtr<QvTopoContext> joined = context;
  if (!joined) {
    joined = new QvTopoContext(behaviour);
    // Only a new context takes over the tolerance of the face; one that was passed in keeps its
    // own, on which other bodies may depend.
    joined->SetTolerance(face->GetTolerance());
  }
  QvPtr<QvBrepData> body = new QvBrepData;
  body->SetTopoContext(joined);
  body->AddConnex(connex);
  out = body.Release();
  return kStatusOk;
}

enum_QvStatus QvBrepData::SetConnexAt(unsigned int index, const QvPtr<QvConnex>& connex) {
  if (index >= m_connexes.GetSize()) return QvReported(kStatusSevere);
  m_connexes[index] = connex;
  return kStatusOk;
}

// ---- Parts -------------------------------------------------------------------------------------

unsigned int QvBrepData::FaceCount() const {
  unsigned int count = 0;
  for (const QvPtr<QvConnex>& connex : m_connexes) {
    for (const QvPtr<QvShell>& shell : connex->Shells()) count += shell->Faces().GetSize();
  }
  return count;
}

// The index counts through all shells in order and loses the size of each shell passed: with
// shells of 6 and 4 faces, 7 becomes 1, the second face of the second shell. Past the end the
// result is null and the sense kUnknown, but *shell is not written.
QvFace* QvBrepData::GetFace(unsigned int index, QvSense* sense, QvShell** shell) const {
  for (const QvPtr<QvConnex>& connex : m_connexes) {
    for (const QvPtr<QvShell>& visited : connex->Shells()) {
      if (index < visited->Faces().GetSize()) {
        if (sense) *sense = visited->OrientationSurfaceWithShell()[index];
        if (shell) *shell = visited;
        return visited->Faces()[index];
      }
      index -= visited->Faces().GetSize();
    }
  }
  if (sense) *sense = QvSense::kUnknown;
  return nullptr;
}

void QvBrepData::GetFaces(QvSArray<QvPtr<QvFace>>& faces, QvTArray<QvSense>* senses) const {
  faces.SetDataSize(0);
  if (senses) senses->SetDataSize(0);
  ForEachFace(*this, [&](const QvPtr<QvFace>& face, QvSense sense, const QvPtr<QvShell>&) {
    faces.Add(face);
    if (senses) senses->Add(sense);
  });
}

void QvBrepData::GetVertices(QvSArray<QvPtr<QvVertex>>& out, QvTopoContext::Paths* paths) const {
  TopoContext()->GetVertices(out, this, paths);
}
void QvBrepData::GetEdges(QvSArray<QvPtr<QvEdge>>& out, QvTopoContext::Paths* paths) const {
  TopoContext()->GetEdges(out, this, paths);
}
void QvBrepData::GetCoEdges(QvSArray<QvPtr<QvCoEdge>>& out, QvTopoContext::Paths* paths) const {
  TopoContext()->GetCoEdges(out, this, paths);
}

// ---- What the body is --------------------------------------------------------------------------

bool QvBrepData::IsSolid() const { return m_connexes.GetSize() > 0 && m_connexes[0]->IsSolid(); }

// Two things make a body non-manifold: an edge with more than two coedges, or a vertex that
// belongs to more than one connex. With items the search goes on to collect the culprits; without,
// the first shared vertex ends it.
bool QvBrepData::IsManifold(QvSArray<QvCstPtr<QvTopoItem>>* items) const {
  QvSArray<QvPtr<QvCoEdge>> coEdges;
  GetCoEdges(coEdges);
  QvCoEdgeCount count;
  for (const QvPtr<QvCoEdge>& coEdge : coEdges) count.Add(*coEdge);
  bool isManifold = !count.HasMoreThanTwo();
  if (items && !isManifold) {
    for (const QvPtr<QvCoEdge>& coEdge : coEdges) {
      if (count.IsOneOfMoreThanTwo(*coEdge)) items->Add(coEdge);
    }
  }

  QvMapPtrToPtr earlier;
  for (const QvPtr<QvConnex>& connex : m_connexes) {
    QvSArray<QvPtr<QvVertex>> vertices;
    connex->GetVertices(vertices);
    for (const QvPtr<QvVertex>& vertex : vertices) {
      // The entry is null at first, then the vertex itself, then this body as a mark that the
      // vertex is listed. A vertex in three connexes is thus added once, at the second. It relies
      // on each connex giving a vertex only once.
      void*& met = earlier[vertex.Value()];
      if (met == this) continue;  // listed already
      if (met) {
        isManifold = false;
        if (!items) return false;
        items->Add(vertex);
      }
      met = met ? static_cast<void*>(const_cast<QvBrepData*>(this)) : vertex.Value();
    }
  }
  return isManifold;
}

bool QvBrepData::HasAnalyticElements() const {
  bool has = false;
  if (CanHaveAnalyticElement()) {
    ForEachFace(*this, [&](const QvPtr<QvFace>& face, QvSense, const QvPtr<QvShell>&) {
      // The walk visits every face, but once one has been found the others are no longer asked.
      has = has || face->HasAnalyticElements();
    });
  }
  return has;
}

// ---- The box -----------------------------------------------------------------------------------

QvgBoundingBox QvBrepData::StoredBoundingBox() const {
  if (!HaveABoundingBox()) return {};
  return {QvgVector3d(m_box[0], m_box[1], m_box[2]), QvgVector3d(m_box[3], m_box[4], m_box[5])};
}

// The first box stays, except that a given one may replace a calculated one. A box whose lowest x
// is above its highest counts as empty and is refused. Refusals are returned without QvReported,
// unlike in SetConnexAt.
enum_QvStatus QvBrepData::SetBoundingBox(BoxKind kind, const QvgBoundingBox& box) {
  const bool isReplacement = kind == kGivenBox && m_boxKind == kCalculatedBox;
  if (kind == kNoBox || box.Min().x > box.Max().x || (HaveABoundingBox() && !isReplacement)) {
    return kStatusSevere;
  }
  m_boxKind = kind;
  for (int axis = 0; axis < 3; ++axis) {
    m_box[axis] = static_cast<float>(box.Min()[axis]);
    m_box[axis + 3] = static_cast<float>(box.Max()[axis]);
  }
  return kStatusOk;
}

void QvBrepData::SwapBrepData(QvBrepData& other) {
  std::swap(m_connexes, other.m_connexes);
  std::swap(m_box, other.m_box);
  std::swap(m_boxKind, other.m_boxKind);
  std::swap(m_isUnchanged, other.m_isUnchanged);
  std::swap(m_isCompact, other.m_isCompact);
  // Keeps the context alive while this body leaves it. Contexts are exchanged through
  // SetTopoContext rather than swapped, so that each one's list of bodies stays right. The owning
  // items stay with their bodies.
  const QvPtr<QvTopoContext> context = TopoContext();
  SetTopoContext(other.TopoContext());
  other.SetTopoContext(context);
}
