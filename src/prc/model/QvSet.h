#pragma once

#include "foundation/QvStatus.h"
#include "geometry/core/QvgBoundingBox.h"
#include "prc/model/QvRepresentationItem.h"

/// A group of items, which may hold further groups.
class QvSet : public QvKind<QvSet, QvRepresentationItem, kTypeSet, kPrcSet> {
 public:
  QvSArray<QvPtr<QvRepresentationItem>>& RepresentationItems() { return m_items; }
  const QvSArray<QvPtr<QvRepresentationItem>>& RepresentationItems() const { return m_items; }

  // See QvRepresentationItem and QvStep.  Copies share the items.  The items of a set are cut as
  // finely as its whole box asks for.
  unsigned int EstimatedSize() const override { return m_items.GetSize(); }
  unsigned int TotalRepresentationItemsCount() const override { return m_items.GetSize(); }
  unsigned int NodeCount() const override { return m_nodeCount; }
  enum_QvStatus GetOrCalculateBoundingBox(QvgBoundingBox& box, bool edgesSuffice) override;
  enum_QvStatus PopulateProductTessellation(bool force,
                                            QvProductTessellation& tessellation) override;
  enum_QvStatus RootBrepModel(QvTArray<const QvBrepModel*>& models) const override;
  QvSet* Clone() const override { return new QvSet(*this); }

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

 private:
  QvSArray<QvPtr<QvRepresentationItem>> m_items;
  unsigned int m_nodeCount = 1;
  QvgBoundingBox m_box;  // empty until it is known
};
