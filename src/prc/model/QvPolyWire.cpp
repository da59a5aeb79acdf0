#include "prc/model/QvPolyWire.h"

#include "prc/reading/QvDeserialization.h"

int QvPolyWire::Deserialize2(QvDeserialization* reader) {
  if (!QvRepresentationItem::Deserialize2(reader)) return 0;
  return reader->EndRecord(kPrcPolyWire, QvDeserialization::kUserDataRequired);
}
