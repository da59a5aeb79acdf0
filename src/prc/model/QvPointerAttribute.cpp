#include "prc/model/QvPointerAttribute.h"

#include "prc/model/QvRepresentationItem.h"
#include "prc/reading/QvDeserialization.h"

int QvPointerAttribute::Deserialize(QvDeserialization* reader) {
  if (!QvgAdditionalData::Deserialize(reader)) return 0;
  bool isPresent = false;
  if (!reader->get_boolean(&isPresent)) return reader->Fail();
  if (!isPresent) return 1;
  QvPtr<QvRepresentationItem> item;
  if (!reader->DeserializeRepresentationItem(item)) return 0;
  m_object = item;
  return 1;
}
