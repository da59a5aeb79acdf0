/*
 * Keeps the records of edges and faces in maps keyed by the address of the model's item, and makes
 * new edge records with their ends already rounded as the reader will see them. The packing owns
 * the records; callers get plain pointers, good until a record is replaced or the packing goes.
 */
#include "prc/compact/QvXKPacking.h"

#include "brep/QvFace.h"

template <class Records, class Item, class Record>
static int stSet(Records& records, const Item* item, std::unique_ptr<Record> record) {
  if (!item) return -1;
  // A null record leaves an entry that stGet answers like a missing one; this is how PackIso takes
  // records back.
  records[item] = std::move(record);
  return 0;
}

template <class Records, class Item>
static auto* stGet(const Records& records, const Item* item) {
  const auto found = records.find(item);
  return found == records.end() ? nullptr : found->second.get();
}

int QvXKPacking::XKSetTarget(const QvEdge* edge, std::unique_ptr<QvXKEdge> record) {
  return stSet(m_edges, edge, std::move(record));
}

int QvXKPacking::XKSetTarget(const QvFace* face, std::unique_ptr<QvXKFace> record) {
  return stSet(m_faces, face, std::move(record));
}

QvXKEdge* QvXKPacking::XKGetTarget(const QvEdge* edge) const { return stGet(m_edges, edge); }
QvXKFace* QvXKPacking::XKGetTarget(const QvFace* face) const { return stGet(m_faces, face); }

QvXKEdge& QvXKPacking::AddEdge(const QvCoEdge& creator) {
  auto record = std::make_unique<QvXKEdge>();
  // The reference outlives the move, as the map takes over the same object. The coedge must have
  // an edge, or no map would keep the record.
  QvXKEdge& edge = *record;
  const bool runsAlong = creator.OrientationWithLoop() == QvSense::kSame;
  edge.SetCreator(&creator);
  // With kSame a coedge from A to B gives the ends A, B, otherwise B, A.
  edge.SetEnds(runsAlong ? creator.Start() : creator.End(),
               runsAlong ? creator.End() : creator.Start());
  edge.AsRead()->SetStart(VertexAsRead(edge.Start()));
  edge.AsRead()->SetEnd(VertexAsRead(edge.End()));
  XKSetTarget(creator.Edge(), std::move(record));
  return edge;
}

QvPtr<QvVertex> QvXKPacking::VertexAsRead(const QvPtr<QvVertex>& vertex) {
  if (!vertex) return nullptr;
  QvPtr<QvVertex>& read = m_vertices[vertex];
  // Made once per vertex, so edges that meet in the model share the rounded vertex too.
  if (!read) read = new QvUniqueVertex(GetCompactPt(vertex->Point3d(), XKVertexSerialTol()), 0.0);
  return read;
}
