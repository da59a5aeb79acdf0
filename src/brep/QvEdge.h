#pragma once

#include "brep/QvVertex.h"
#include "brep/QvWireEdge.h"

/// An edge of a body: a piece of a curve, between two vertices, where faces meet.  The coedges of
/// these faces share it.  The pole of a sphere and the tip of a cone are edges without a curve.
class QvEdge : public QvKind<QvEdge, QvWireEdge, kTypeEdge, kPrcEdge> {
 public:
  QvEdge();
  QvEdge(const QvPtr<QvVertex>& start, const QvPtr<QvVertex>& end, QvgCurve* curve,
         const QvgInterval& interval, double tolerance);
  ~QvEdge() override;

  /// The vertices at the minimum and the maximum of the interval, whichever way a face runs along
  /// the edge; null for a missing one, and the same one at both ends of a closed edge.
  const QvPtr<QvVertex>& Start() const { return m_start; }
  const QvPtr<QvVertex>& End() const { return m_end; }
  void SetStart(const QvPtr<QvVertex>& vertex) { m_start = vertex; }
  void SetEnd(const QvPtr<QvVertex>& vertex) { m_end = vertex; }

  /// 0 when the file gives none.
  double GetTolerance() const { return m_tolerance; }
  void SetTolerance(double tolerance) { m_tolerance = tolerance; }

  /// `out` is a new edge, which the caller owns, with a curve of its own.  The vertices are those
  /// that the map has for them.
  enum_QvStatus Copy(SCopyBrepDataMap& map, QvEdge*& out) const;
  /// The same, but the curve too is the one that the map has.
  enum_QvStatus Copy(SCopyBrepDataMap& map, QvWireEdge*& out) const override;

  // See QvTopoItem.
  enum_QvStatus FindOwningElement(unsigned int kind, const QvTopoItem& item,
                                  QvTopoItem*& owner) const;

 private:
  enum_QvStatus CopyWithCurve(SCopyBrepDataMap& map, QvgCurve* curve, QvPtr<QvEdge>& out) const;

  QvPtr<QvVertex> m_start;
  QvPtr<QvVertex> m_end;
  double m_tolerance = 0.0;
};
