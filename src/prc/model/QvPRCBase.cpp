/*
 * Reads, takes over and compares the name and identifiers that a shared entity keeps itself.
 * Reading follows the record: the base's attributes, the name, then identifiers for the kinds that
 * have them.
 */
#include "prc/model/QvPRCBase.h"

#include "prc/model/QvStep.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"
#include "prc/reading/QvUniqueIdForPdf.h"

int QvPRCBase::Deserialize2(QvDeserialization* reader) {
  if (!QvPRCAllBase::Deserialize2(reader)) return 0;
  if (!reader->get_name(m_name)) return 0;
  if (QvUniqueIdForPdf::EligibleForReference(GetSerializationType2())) {
    if (!m_modellerData.Deserialize(reader)) return 0;
    // Registered as soon as the identifiers are known, before a derived class reads the rest of
    // its record.
    if (reader->Helper()) reader->Helper()->AddEntityByIdentifier(this);
  }
  return reader->CheckSchemaForNewData(kPrcEntityBase) ? 1 : reader->Fail();
}

enum_QvStatus QvPRCBase::SetFromStep(const QvStep& step) {
  // A step without a source leaves the name and identifiers as they were.
  if (const QvSource* source = step.Source()) {
    m_modellerData = source->ModellerData();
    m_name.SetNameVal(source->NameVal());
  }
  if (const QvgArrayOfAdditionalData* data = step.ArrayOfAdditionalData()) {
    SetArrayOfAdditionalData(data->MakeCopy(), /*keepOld=*/false);
  }
  return kStatusOk;
}

bool QvPRCBase::operator==(const QvPRCBase& other) const {
  if (&other == this) return true;
  return !ArrayOfAdditionalData() && !other.ArrayOfAdditionalData() && m_name == other.m_name &&
         m_modellerData == other.m_modellerData;
}
