#pragma once

#include <memory>
#include <unordered_map>

#include "prc/compact/QvXKEdge.h"
#include "prc/compact/QvXKFace.h"
#include "prc/compact/QvXKGrid.h"

/// What is known of one body while it is packed: the settings, and the records that edges and faces
/// have so far.  Nothing is hung on the model itself.
class QvXKPacking : public QvXKGrid {
 public:
  /// `fromPrc` tells that the shapes come from a PRC file, where what is a line or a circle was
  /// stored as such: nobody looks for others then.
  explicit QvXKPacking(double tolerance, bool fromPrc = false)
      : QvXKGrid(tolerance), m_fromPrc(fromPrc) {}

  bool FromPrc() const { return m_fromPrc; }

  // The record of an item; an earlier one goes.  -1 without an item.
  int XKSetTarget(const QvEdge* edge, std::unique_ptr<QvXKEdge> record);
  int XKSetTarget(const QvFace* face, std::unique_ptr<QvXKFace> record);
  // Null for an item without one.
  QvXKEdge* XKGetTarget(const QvEdge* edge) const;
  QvXKFace* XKGetTarget(const QvFace* face) const;

  /// Gives the coedge's edge a record without a curve, with the coedge as its creator.
  QvXKEdge& AddEdge(const QvCoEdge& creator);
  /// The vertex as the reader will have it; null for null.
  QvPtr<QvVertex> VertexAsRead(const QvPtr<QvVertex>& vertex);

 private:
  bool m_fromPrc;
  std::unordered_map<const QvEdge*, std::unique_ptr<QvXKEdge>> m_edges;
  std::unordered_map<const QvFace*, std::unique_ptr<QvXKFace>> m_faces;
  std::unordered_map<const QvVertex*, QvPtr<QvVertex>> m_vertices;
};
