#include "prc/model/QvBrepModel.h"

#include "prc/reading/QvDeserialization.h"

enum_QvStatus QvBrepModel::RootBrepModel(QvTArray<const QvBrepModel*>& models) const {
  models.ReSet();
  models.Add(this);
  return kStatusOk;
}

int QvBrepModel::Deserialize2(QvDeserialization* reader) {
  if (!QvRepresentationItem::Deserialize2(reader) || !ReadBodyReference(reader)) return 0;
  bool isClosed = false;
  if (!reader->Read(isClosed)) return 0;
  m_oldType = isClosed ? kClosedBody : kOpenBody;
  return reader->EndRecord(kPrcBrepModel, QvDeserialization::kUserDataTolerated);
}

int QvPlane::Deserialize2(QvDeserialization* reader) {
  if (!QvRepresentationItem::Deserialize2(reader) || !ReadBodyReference(reader)) return 0;
  return reader->EndRecord(kPrcPlane, QvDeserialization::kUserDataTolerated);
}
