/*
 * Reads point records and turns a set of exactly one point into a single point item.
 */
#include "prc/model/QvPointSet.h"

#include "prc/reading/QvDeserialization.h"

int QvPoint::Deserialize2(QvDeserialization* reader) {
  return reader->FileVersion() <= 6299 ? 1 : reader->Fail();
}

enum_QvStatus QvPointSet::ConvertToQvPoint(const QvPointSet& set, QvPtr<QvPoint>& point) {
  // Cleared before the size check, so a refused set, with 0 or 2 points for example, cannot leave
  // the caller with an earlier result.
  point = nullptr;
  if (set.m_points.GetSize() != 1) return kStatusInvalidInput;
  point = new QvPoint(set.m_points[0]);
  point->ShallowDataCopy(set);
  return kStatusOk;
}

int QvPointSet::Deserialize2(QvDeserialization* reader) {
  if (!QvRepresentationItem::Deserialize2(reader)) return 0;
  const auto readPoint = [reader](QvgVector3d& point) { return point.Deserialize(reader); };
  if (!reader->ReadValues(m_points, readPoint)) return 0;
  return reader->EndRecord(kPrcPointSet, QvDeserialization::kUserDataRequired);
}
