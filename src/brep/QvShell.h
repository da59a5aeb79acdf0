#pragma once

#include <vector>

#include "brep/QvFace.h"
#include "foundation/QvMapPtrToPtr.h"

class QvTopoContext;

/// Faces that are joined along their edges: the skin of a solid when it is closed, else a sheet.
class QvShell : public QvKind<QvShell, QvTopoItem, kTypeShell, kPrcShell> {
 public:
  explicit QvShell(bool closed = true) : m_closed(closed) {}

  /// A face may be listed twice.
  const QvSArray<QvPtr<QvFace>>& Faces() const { return m_faces; }
  /// For each face, whether its surface's normal points out of the shell.  An unknown sense counts
  /// as the same one where a normal is needed.
  const QvTArray<QvSense>& OrientationSurfaceWithShell() const { return m_senses; }
  void AddFace(const QvPtr<QvFace>& face, QvSense orientation);
  /// -1 for an index outside the list.
  enum_QvStatus SetFaceAt(unsigned int index, const QvPtr<QvFace>& face, QvSense orientation);
  enum_QvStatus RemoveFaceAt(unsigned int index);

  bool IsClosed() const { return m_closed; }
  void SetClosed(bool closed) { m_closed = closed; }
  /// Finds out whether the shell is closed: whether each edge has a face on both sides.  An edge
  /// without length, as at a pole, needs no second one.
  void CheckIfClosed();

  /// Whether no edge joins more than two coedges of the shell.  `items`, if given, receives all
  /// coedges of those that do.
  bool IsManifold(QvSArray<QvTopoItem*>* items = nullptr) const;

  /// The coedges of the shell that start or end at the vertex.  20 without a vertex.
  enum_QvStatus CollectIncidentCoEdge(const QvVertex* vertex, QvTArray<QvCoEdge*>& out) const;

  // ---- What files leave open -----------------------------------------------------------------

  /// Gives every face the sense that fits its neighbours, beginning with the first one whose sense
  /// is known.  -1 when they fit nowhere, as on a strip that is twisted once and closed, or when a
  /// coedge or a loop has no sense.
  ///
  /// More than two faces at an edge, as where a solid touches itself, tell nothing of each other.
  /// `guessed`, if given, receives the faces of each part that has no other edges in common with
  /// the rest, and no face whose sense was known: all of them may be inside out.
  enum_QvStatus CalculateFacesOrientations(
      const QvTopoContext& context, std::vector<std::vector<unsigned int>>* guessed = nullptr);
  /// The same for the loops of one face.
  enum_QvStatus ComputeLoopsOrientationWithNeightFace(unsigned int index);
  /// Makes the vertices that edges lack, where the ends of their curves meet.  2 when the sense of
  /// a UV curve is unknown, -1 when one could not be evaluated.
  enum_QvStatus CalculateAllVertices(const QvTopoContext& context);

  // See QvTopoItem.
  enum_QvStatus FindOwningElement(unsigned int kind, const QvTopoItem& item, QvTopoItem*& owner,
                                  QvTArray<unsigned int>* path = nullptr) const;

 private:
  QvSArray<QvPtr<QvFace>> m_faces;
  QvTArray<QvSense> m_senses;
  bool m_closed;
};

/// Enters for each coedge of the shell the index of its face, the last one of a face that is listed
/// twice.  Returns the number of faces.
unsigned int BuildCoEdgeFaceMap(const QvShell& shell, QvMapPtrToPtr& faceOfCoEdge);
