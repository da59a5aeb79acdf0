/*
 * Builds edges and tells whether an item is the edge itself or one of its two vertices.
 */
#include "brep/QvEdge.h"

#include "geometry/shape/QvgCurve.h"

QvEdge::QvEdge() = default;
QvEdge::QvEdge(const QvPtr<QvVertex>& start, const QvPtr<QvVertex>& end, QvgCurve* curve,
               const QvgInterval& interval, double tolerance)
    : QvKind(curve, interval), m_start(start), m_end(end), m_tolerance(tolerance) {}
QvEdge::~QvEdge() = default;

enum_QvStatus QvEdge::FindOwningElement(unsigned int kind, const QvTopoItem& item,
                                        QvTopoItem*& owner) const {
  // Cleared first, so it is null after a refused kind too. An item that isn't found still gives
  // kStatusOk, so callers must test `owner`.
  owner = nullptr;
  if (kind != kTypeEdge) return kStatusInvalidInput;
  if (&item == this || &item == m_start || &item == m_end) owner = const_cast<QvEdge*>(this);
  return kStatusOk;
}
