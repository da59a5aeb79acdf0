#include "prc/model/QvCurve.h"

#include "prc/reading/QvDeserialization.h"

int QvCurve::Deserialize2(QvDeserialization* reader) {
  if (!QvRepresentationItem::Deserialize2(reader) || !ReadBodyReference(reader)) return 0;
  return reader->EndRecord(kPrcCurve, QvDeserialization::kUserDataTolerated);
}

int QvDirection::Deserialize2(QvDeserialization* reader) {
  if (!QvCurve::Deserialize2(reader)) return 0;  // a whole record, down to its user data
  if (!reader->Read(m_hasOrigin)) return 0;
  if (m_hasOrigin && !m_origin.Deserialize(reader)) return reader->Fail();
  if (!m_direction.Deserialize(reader)) return reader->Fail();
  return reader->EndRecord(kPrcDirection, QvDeserialization::kUserDataRequired);
}
