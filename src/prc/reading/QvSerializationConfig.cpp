/*
 * Moves the user data version between an entity's attributes and the configuration. Writing first
 * runs the reading function to clear earlier version attributes, so that they do not pile up.
 */
#include "prc/reading/QvSerializationConfig.h"

#include "prc/model/QvArrayOfModellerAttributes.h"
#include "prc/model/QvPRCAllBase.h"

static constexpr wchar_t kVersionTitle[] = L"__PRC_RESERVED_ATTRIBUTE_PRCInternalVersion";

void FillVersionWithAttributes(QvPRCAllBase& entity, QvSerializationConfig& config) {
  QvArrayOfModellerAttributes* array = entity.GetModellerAttributes();
  if (!array) return;
  QvSArray<QvModellerAttribute>& attributes = array->ModellerAttributes();
  for (unsigned int i = 0; i < attributes.GetSize();) {
    const QvModellerAttribute& attribute = attributes[i];
    // The index advances only past attributes that stay; after a removal the next one has moved to
    // `i`.
    if (attribute.GetAttributeTitle() != kVersionTitle) {
      ++i;
      continue;
    }
    for (const QvSingleModellerAttribute& value : attribute.SingleModellerAttributes()) {
      if (value.AttributeType() != kAttributeInteger) continue;
      // With several integers the last one wins.
      config.SetUserDataFileVersion(static_cast<unsigned int>(value.Integer()));
    }
    attributes.RemoveAt(i);
  }
  if (attributes.GetSize() == 0) {
    entity.RemoveAdditionalData(QvArrayOfModellerAttributes::kIdentifier);
  }
}

void FillAttributesWithVersion(const QvSerializationConfig& config, QvPRCAllBase& entity) {
  // Receives the versions that are taken out, so that `config` keeps the one to be written.
  QvSerializationConfig old;
  FillVersionWithAttributes(entity, old);
  QvModellerAttribute version(static_cast<int>(config.UserDataFileVersion()));
  version.SetAttributeTitle(kVersionTitle);
  entity.AddModellerAttribute(version);
}
