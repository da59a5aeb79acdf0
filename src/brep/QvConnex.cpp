/*
 * Answers questions about a connected piece by passing them to its shells in list order and
 * joining the results. Faces are simply strung together, while edges and vertices go through a
 * collector that keeps each one once. The first shell has a special part, since it alone decides
 * whether the piece is solid.
 */
#include "brep/QvConnex.h"

#include "brep/QvFindOwner.h"
#include "brep/QvTopoWalk.h"

// Only replaces: an index equal to the number of shells is refused too, so the list never grows
// here.
enum_QvStatus QvConnex::SetShellAt(unsigned int index, const QvPtr<QvShell>& shell) {
  if (index >= m_shells.GetSize()) return QvReported(kStatusSevere);
  m_shells[index] = shell;
  return kStatusOk;
}

bool QvConnex::IsSolid() const { return m_shells.GetSize() > 0 && m_shells[0]->IsClosed(); }

void QvConnex::GetFaces(QvSArray<QvPtr<QvFace>>& faces, QvTArray<QvSense>* senses) const {
  faces.SetDataSize(0);
  if (senses) senses->SetDataSize(0);
  for (const QvPtr<QvShell>& shell : m_shells) {
    faces.Append(shell->Faces());
    // Appended shell by shell along with the faces, so that senses[i] belongs to faces[i].
    if (senses) senses->Append(shell->OrientationSurfaceWithShell());
  }
}

void QvConnex::GetEdges(QvSArray<QvPtr<QvEdge>>& out) const {
  QvTopoCollector<QvEdge> edges(out);
  ForEachCoEdge(
      *this, [&](const QvPtr<QvCoEdge>& coEdge, const QvTopoPlace&) { edges.Add(coEdge->Edge()); });
}

void QvConnex::GetVertices(QvSArray<QvPtr<QvVertex>>& out) const {
  QvTopoCollector<QvVertex> vertices(out);
  ForEachCoEdge(*this, [&](const QvPtr<QvCoEdge>& coEdge, const QvTopoPlace&) {
    vertices.Add(coEdge->Start());
    vertices.Add(coEdge->End());
  });
}

enum_QvStatus QvConnex::CalculateAllVertices(const QvTopoContext& context) {
  enum_QvStatus result = kStatusOk;
  for (const QvPtr<QvShell>& shell : m_shells) {
    const enum_QvStatus status = shell->CalculateAllVertices(context);
    // A failure doesn't stop the loop, so the remaining shells still get their vertices.
    // kStatusSevere sticks once met; among other failures the last one wins.
    if (QvFailed(status) && result != kStatusSevere) result = status;
  }
  return result;
}

enum_QvStatus QvConnex::FindOwningElement(unsigned int kind, const QvTopoItem& item,
                                          QvTopoItem*& owner, QvTArray<unsigned int>* path) const {
  // The lambda carries the search down into a shell, with the same `path` array for both levels.
  return QvFindOwner(*this, m_shells, kTypeShell, kind, &item == this, owner, path,
                     [&](const QvShell& shell, unsigned int childKind, QvTopoItem*& found) {
                       return shell.FindOwningElement(childKind, item, found, path);
                     });
}
