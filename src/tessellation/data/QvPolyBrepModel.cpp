#include "tessellation/data/QvPolyBrepModel.h"

#include "prc/reading/QvDeserialization.h"

int QvPolyBrepModel::Deserialize2(QvDeserialization* reader) {
  if (!QvRepresentationItem::Deserialize2(reader)) return 0;
  bool isClosed = false;
  if (!reader->get_boolean(&isClosed)) return reader->Fail();
  m_oldType = isClosed ? kClosedBody : kOpenBody;
  return reader->EndRecord(kPrcPolyBrepModel, QvDeserialization::kUserDataTolerated);
}
