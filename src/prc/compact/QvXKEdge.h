#pragma once

#include <memory>

#include "brep/QvEdge.h"
#include "brep/QvVertex.h"
#include "prc/compact/QvXKCurve.h"

class QvCoEdge;

/// What is packed of an edge.  The first coedge that uses it, in the order of the records,
/// describes it, and all others name its number.  It runs as the loop of that coedge does, which
/// may be against the edge of the model.
class QvXKEdge {
 public:
  int Index() const { return m_index; }
  void SetIndex(int index) { m_index = index; }

  /// The coedge that describes the edge, or null.  Only the first one counts: 1, or 0 for others.
  const QvCoEdge* Creator() const { return m_creator; }
  int SetCreator(const QvCoEdge* creator) {
    if (m_creator) return 0;
    m_creator = creator;
    return 1;
  }

  // The vertices that stand in front of the curve, which runs from the first to the second.
  const QvPtr<QvVertex>& Start() const { return m_start; }
  const QvPtr<QvVertex>& End() const { return m_end; }
  void SetEnds(const QvPtr<QvVertex>& start, const QvPtr<QvVertex>& end) {
    m_start = start;
    m_end = end;
  }

  /// Null for a side that an iso face makes by itself: see QvXKUnstoredEdges.h.
  const QvXKCurve* GetXKCurve() const { return m_curve.get(); }
  void SetQvXKCurve(std::unique_ptr<QvXKCurve> curve) { m_curve = std::move(curve); }

  /// The edge as the reader will have it.  Its curve comes when it is packed, or when the iso face
  /// that makes it is.
  const QvPtr<QvEdge>& AsRead() const { return m_read; }

 private:
  int m_index = -1;
  const QvCoEdge* m_creator = nullptr;
  QvPtr<QvVertex> m_start, m_end;
  std::unique_ptr<QvXKCurve> m_curve;
  QvPtr<QvEdge> m_read = new QvEdge;
};
