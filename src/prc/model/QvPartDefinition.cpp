/*
 * Fills a part from callers or from a file, keeps a node count beside its items, and builds the
 * tessellation that displays it. Both ways in, AddRepresentationItem and Deserialize2, end in
 * AddItem, which keeps the count in step with the list. The items must be there before
 * ReadingPostTreatment, which populates a tessellation from the part. CalculateTessellation later
 * fills that same object again.
 */
#include "prc/model/QvPartDefinition.h"

#include "foundation/QvStrongAssertFailed.h"
#include "markup/QvAnnotationEntity.h"
#include "markup/QvProductMarkupSerializationHelper.h"
#include "prc/graphics/QvView.h"
#include "prc/model/QvRepresentationItem.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"
#include "prc/reading/QvReadParameters.h"
#include "tessellation/data/QvProductTessellation.h"

QvPartDefinition::QvPartDefinition() = default;
QvPartDefinition::~QvPartDefinition() = default;

void QvPartDefinition::AddItem(const QvPtr<QvRepresentationItem>& item) {
  m_items.Add(item);
  // Taken once, on adding: nodes that the item gains later are not counted. The item must not be
  // null here, so both callers check it.
  m_itemCount = UIntSaturatedAddition(m_itemCount, item->NodeCount());
}

void QvPartDefinition::AddRepresentationItem(const QvPtr<QvRepresentationItem>& item,
                                             bool markShared) {
  if (!item) return;
  // The shared mark lies in the source's graphics, so there must be a source before it is read or
  // set.
  if (!item->Source()) item->SetSource(new QvSource);
  QvPtr<QvRepresentationItem> added = item;
  if (markShared) {
    // The first marked call adds the item itself and marks it; a second call with the same item
    // finds the mark and adds a copy.
    if (item->Source()->Graphics().Reserved1()) added = item->Clone();
    added->Source()->Graphics().SetReserved1(true);
  }
  AddItem(added);
}

unsigned int QvPartDefinition::EstimatedSize() const {
  unsigned int size = 0;
  for (const QvPtr<QvRepresentationItem>& item : m_items) size += item->EstimatedSize();
  return size;
}

unsigned int QvPartDefinition::TotalRepresentationItemsCount() const {
  unsigned int count = 0;
  for (const auto& item : m_items) count += item->TotalRepresentationItemsCount();
  return count;
}

enum_QvStatus QvPartDefinition::ReadingPostTreatment(const QvReadParameters& readParameters) {
  const QvReadGraphicParameters& graphics = readParameters.GraphicParameters();
  if (!graphics.TessellateAtReading()) return kStatusOk;
  const QvPtr<QvProductTessellation> tessellation = new QvProductTessellation(graphics);
  // Held locally until it is filled, so that a failure leaves the former tessellation in place.
  QV_RETURN_IF_FAILED(tessellation->Populate(*this));
  m_productTessellation = tessellation;
  return kStatusOk;
}

enum_QvStatus QvPartDefinition::CalculateTessellation() {
  return m_productTessellation ? m_productTessellation->Populate(*this) : kStatusSevere;
}

QvProductTessellation* QvPartDefinition::ProductTessellation() const {
  return m_productTessellation;
}

int QvPartDefinition::Deserialize2(QvDeserialization* reader) {
  if (!reader->ModelFile()) return reader->Fail();
  if (!QvStep::Deserialize2(reader)) return 0;
  // Done before the items are read, so the helper already knows the part while they are.
  reader->Helper()->AddEntityByIdentifier(this);
  if (!m_box.Deserialize(reader)) return reader->Fail();
  const auto readItem = [&] {
    QvPtr<QvRepresentationItem> item;
    if (!reader->DeserializeRepresentationItem(item)) return 0;
    // A read can succeed without giving an item; such an entry is skipped and the list goes on.
    if (item) AddItem(item);
    return 1;
  };
  if (!reader->ReadList(readItem)) return 0;
  if (!QvProductMarkupSerializationHelper(m_annotationEntities).Deserialize2(reader)) return 0;
  if (!reader->ReadRecords(kPrcView, m_views)) return 0;
  return reader->EndRecord(kPrcPartDefinition, QvDeserialization::kUserDataTolerated);
}
