/*
 * Treats a group of items as one: unites their boxes, cuts them, gathers their models and reads
 * them from a record. Nested sets need no case of their own, as the work is passed on through the
 * items' virtual methods. The box is worked out on request and then kept.
 */
#include "prc/model/QvSet.h"

#include "foundation/QvScopedValue.h"
#include "foundation/QvStrongAssertFailed.h"
#include "prc/reading/QvDeserialization.h"
#include "tessellation/data/QvProductTessellation.h"

enum_QvStatus QvSet::GetOrCalculateBoundingBox(QvgBoundingBox& box, bool edgesSuffice) {
  if (!m_box.IsValid()) {
    for (const QvPtr<QvRepresentationItem>& item : m_items) {
      QvgBoundingBox ofItem;
      // Items without a box are passed over; the set fails only if none has one.
      if (!QvFailed(item->GetOrCalculateBoundingBox(ofItem, edgesSuffice))) m_box.Union(ofItem);
    }
  }
  if (!m_box.IsValid()) return kStatusSevere;
  box = m_box;
  return kStatusOk;
}

enum_QvStatus QvSet::PopulateProductTessellation(bool force, QvProductTessellation& tessellation) {
  QvReadGraphicParameters parameters = tessellation.ReadGraphicParameters();
  QvgBoundingBox box;
  if (!QvFailed(GetOrCalculateBoundingBox(box, /*edgesSuffice=*/true))) {
    parameters.SetBoxAndChordHeight(box);
  }
  // In force for this loop only. A nested set puts its own settings in their place, and these
  // return when it is done.
  const QvScopedValue current(tessellation.ReadGraphicParameters(), parameters);
  for (const QvPtr<QvRepresentationItem>& item : m_items) tessellation.PopulateItem(*item, force);
  return kStatusOk;
}

enum_QvStatus QvSet::RootBrepModel(QvTArray<const QvBrepModel*>& models) const {
  models.ReSet();
  // A list of its own is needed, because RootBrepModel empties the one it gets.
  QvTArray<const QvBrepModel*> found;
  for (const QvPtr<QvRepresentationItem>& item : m_items) {
    item->RootBrepModel(found);
    models.Append(found);
  }
  return kStatusOk;
}

int QvSet::Deserialize2(QvDeserialization* reader) {
  if (!QvRepresentationItem::Deserialize2(reader)) return 0;
  const auto readItem = [&] {
    QvPtr<QvRepresentationItem> item;
    if (!reader->DeserializeRepresentationItem(item)) return 0;
    // An empty place in the list is no failure.
    if (item) {
      m_items.Add(item);
      // Saturates instead of wrapping. A set holding a set of two plain items counts 1 + 3 = 4.
      m_nodeCount = UIntSaturatedAddition(m_nodeCount, item->NodeCount());
    }
    return 1;
  };
  if (!reader->ReadList(readItem)) return 0;
  return reader->EndRecord(kPrcSet, QvDeserialization::kUserDataTolerated);
}
