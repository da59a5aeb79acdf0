/*
 * Gives an entity an optional source that it alone owns. Copying duplicates the source, so a
 * change to one entity never shows in another, and naming an entity creates a source when there is
 * none.
 */
#include "prc/model/QvStep.h"

#include "prc/reading/QvDeserialization.h"

static std::unique_ptr<QvSource> stCopy(const QvSource* source) {
  return source ? std::make_unique<QvSource>(*source) : nullptr;
}

QvStep::QvStep(const QvStep& other) : QvKind(other), m_source(stCopy(other.Source())) {}

QvStep& QvStep::operator=(const QvStep& other) {
  if (&other == this) return *this;
  QvPRCAllBase::operator=(other);
  m_source = stCopy(other.Source());
  return *this;
}

QvSource* QvStep::SetSource(QvSource* source) {
  // Resetting to the pointer already held would delete the source and keep its address.
  if (source != m_source.get()) m_source.reset(source);
  return source;
}

void QvStep::SetName(const QvString& name) {
  if (m_source) {
    m_source->SetName(name);
  } else if (!name.IsEmpty()) {
    // An empty name is not worth a source, so the entity stays without one.
    SetSource(new QvSource(0, name, QvGraphics::kNone, QvGraphics::kNone));
  }
}

void QvStep::SetNameVal(const wchar_t* name) {
  if (m_source) {
    m_source->SetNameVal(name);
  } else if (name) {  // an empty one, too, gives the entity a source
    SetSource(new QvSource(0, QvString(name), QvGraphics::kNone, QvGraphics::kNone));
  }
}

int QvStep::Deserialize2(QvDeserialization* reader) {
  if (!QvPRCAllBase::Deserialize2(reader)) return 0;
  // Read into a local first: a failure before the move leaves the entity's former source in place.
  auto source = std::make_unique<QvSource>();
  if (!source->DeserializeConstant2(reader)) return 0;
  if (!source->ModellerData().Deserialize(reader)) return 0;
  if (!reader->CheckSchemaForNewData(kPrcEntityBase)) return reader->Fail();
  if (!reader->get_graphics(source->Graphics())) return 0;
  m_source = std::move(source);
  return reader->CheckSchemaForNewData(kPrcEntityBaseWithGraphics) ? 1 : reader->Fail();
}

enum_QvStatus QvStep::RootBrepModel(QvTArray<const QvBrepModel*>& models) const {
  // Emptied even with nothing to add, so that callers find no models of an earlier call.
  models.ReSet();
  return kStatusOk;
}
