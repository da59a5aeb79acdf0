#pragma once

#include <cstdint>
#include <unordered_set>

#include "brep/QvBrepData.h"

// The walks over the parts of a body, in the order in which files number them.  Missing parts are
// passed over.

/// Calls visit(face, sense, shell) for each face of each shell.
template <class Visit>
void ForEachFace(const QvBrepData& body, const Visit& visit) {
  for (const QvPtr<QvConnex>& connex : body.Connexes()) {
    if (!connex) continue;
    for (const QvPtr<QvShell>& shell : connex->Shells()) {
      if (!shell) continue;
      for (unsigned int i = 0; i < shell->Faces().GetSize(); ++i) {
        if (shell->Faces()[i]) {
          visit(shell->Faces()[i], shell->OrientationSurfaceWithShell()[i], shell);
        }
      }
    }
  }
}

/// Where a shell has a coedge: the indexes of the face, the loop and the coedge.
struct QvTopoPlace {
  unsigned int face = 0;
  unsigned int loop = 0;
  unsigned int coEdge = 0;
};

/// Calls visit(coEdge, place) for each coedge of each loop of each face.
template <class Visit>
void ForEachCoEdge(const QvShell& shell, const Visit& visit) {
  QvTopoPlace place;
  for (place.face = 0; place.face < shell.Faces().GetSize(); ++place.face) {
    const QvFace* face = shell.Faces()[place.face];
    if (!face) continue;
    for (place.loop = 0; place.loop < face->Loops().GetSize(); ++place.loop) {
      const QvLoop* loop = face->Loops()[place.loop];
      if (!loop) continue;
      for (place.coEdge = 0; place.coEdge < loop->CoEdges().GetSize(); ++place.coEdge) {
        const QvPtr<QvCoEdge>& coEdge = loop->CoEdges()[place.coEdge];
        if (coEdge) visit(coEdge, place);
      }
    }
  }
}
template <class Visit>
void ForEachCoEdge(const QvConnex& connex, const Visit& visit) {
  for (const QvPtr<QvShell>& shell : connex.Shells()) {
    if (shell) ForEachCoEdge(*shell, visit);
  }
}
template <class Visit>
void ForEachCoEdge(const QvBrepData& body, const Visit& visit) {
  for (const QvPtr<QvConnex>& connex : body.Connexes()) {
    if (connex) ForEachCoEdge(*connex, visit);
  }
}

/// The items of a walk, each once, in the order in which they were met.
template <class Item>
class QvTopoCollector {
 public:
  explicit QvTopoCollector(QvSArray<QvPtr<Item>>& out) : m_out(out) { out.SetDataSize(0); }

  /// False for one that was there, or is missing.
  bool Add(const QvPtr<Item>& item) {
    if (!item || !m_known.insert(item.Value()).second) return false;
    m_out.Add(item);
    return true;
  }

 private:
  QvSArray<QvPtr<Item>>& m_out;
  std::unordered_set<const Item*> m_known;
};

/// Counts how many coedges use each edge.  More than two are no surface any more.
class QvCoEdgeCount {
 public:
  void Add(const QvCoEdge& coEdge) {
    std::uintptr_t count = reinterpret_cast<std::uintptr_t>(m_counts.GetValueAt(Key(coEdge))) + 1;
    m_counts.SetAt(Key(coEdge), reinterpret_cast<void*>(count));
    m_hasMoreThanTwo = m_hasMoreThanTwo || count > 2;
  }
  bool HasMoreThanTwo() const { return m_hasMoreThanTwo; }
  bool IsOneOfMoreThanTwo(const QvCoEdge& coEdge) const {
    return reinterpret_cast<std::uintptr_t>(m_counts.GetValueAt(Key(coEdge))) > 2;
  }

 private:
  static const void* Key(const QvCoEdge& coEdge) {
    return coEdge.RingId() ? coEdge.RingId() : &coEdge;
  }

  QvMapPtrToPtr m_counts;
  bool m_hasMoreThanTwo = false;
};
