#include "prc/reading/QvSerializationConfig.h"

#include "prc/model/QvArrayOfModellerAttributes.h"
#include "prc/model/QvPRCAllBase.h"

void FillVersionWithAttributes(QvPRCAllBase& entity, QvSerializationConfig& config) {
  QvArrayOfModellerAttributes* array = entity.GetModellerAttributes();
  if (!array) return;
  QvSArray<QvModellerAttribute>& attributes = array->ModellerAttributes();
  for (unsigned int i = 0; i < attributes.GetSize();) {
    const QvModellerAttribute& attribute = attributes[i];
    if (attribute.GetAttributeTitle() != L"__PRC_RESERVED_ATTRIBUTE_PRCInternalVersion") {
      ++i;
      continue;
    }
    for (const QvSingleModellerAttribute& value : attribute.SingleModellerAttributes()) {
      if (value.AttributeType() != kAttributeInteger) continue;
      config.SetUserDataFileVersion(static_cast<unsigned int>(value.Integer()));
    }
    attributes.RemoveAt(i);
  }
  if (attributes.GetSize() == 0) {
    entity.RemoveAdditionalData(QvArrayOfModellerAttributes::kIdentifier);
  }
}
