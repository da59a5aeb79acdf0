#include "prc/compact/QvXKPacking.h"

#include "brep/QvEdge.h"
#include "brep/QvFace.h"

template <class Records, class Item, class Record>
static int stSet(Records& records, const Item* item, std::unique_ptr<Record> record) {
  if (!item) return -1;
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
