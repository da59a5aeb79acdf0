#include "prc/model/QvSet.h"

#include "foundation/QvStrongAssertFailed.h"
#include "prc/reading/QvDeserialization.h"

enum_QvStatus QvSet::PopulateProductTessellation(bool force, QvProductTessellation& tessellation) {
  for (const QvPtr<QvRepresentationItem>& item : m_items) {
    item->PopulateProductTessellation(force, tessellation);
  }
  return kStatusOk;
}

enum_QvStatus QvSet::RootBrepModel(QvTArray<const QvBrepModel*>& models) const {
  models.ReSet();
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
    if (item) {
      m_items.Add(item);
      m_nodeCount = UIntSaturatedAddition(m_nodeCount, item->NodeCount());
    }
    return 1;
  };
  if (!reader->ReadList(readItem)) return 0;
  return reader->EndRecord(kPrcSet, QvDeserialization::kUserDataTolerated);
}
