#include "prc/model/QvPointSet.h"

#include "prc/reading/QvDeserialization.h"

int QvPointSet::Deserialize2(QvDeserialization* reader) {
  if (!QvRepresentationItem::Deserialize2(reader)) return 0;
  const auto readPoint = [&] {
    QvgVector3d point;
    if (!point.Deserialize(reader)) return 0;
    m_points.Add(point);
    return 1;
  };
  if (!reader->ReadList(readPoint)) return 0;
  return reader->EndRecord(kPrcPointSet, QvDeserialization::kUserDataRequired);
}
