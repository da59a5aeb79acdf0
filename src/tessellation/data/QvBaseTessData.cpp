/*
 * Reads the part of the record that all tessellations share, a flag and the coordinates, and
 * computes the box of the points.
 */
#include "tessellation/data/QvBaseTessData.h"

#include "foundation/QvMatrix.h"
#include "geometry/core/QvgBoundingBox.h"
#include "prc/reading/QvDeserialization.h"

int QvBaseTessData::Deserialize2(QvDeserialization* reader) {
  bool calculated = false;
  if (!reader->Read(calculated)) return 0;
  SetTessIsCalculated(calculated);
  if (!reader->ReadValues(m_coords)) return 0;
  // The check for data of newer schemas belongs behind the last known field.
  return reader->CheckSchemaForNewData(kPrcTessBase) ? 1 : reader->Fail();
}

enum_QvStatus QvBaseTessData::EvaluateBox(QvgBoundingBox& box, const QvMatrix* matrix) const {
  box.Destroy();
  const float* point = m_coords.begin();
  // The division leaves out an incomplete last point: 7 coordinates give two points.
  for (unsigned int left = m_coords.GetSize() / 3; left > 0; --left, point += 3) {
    const QvgVector3d placed(point[0], point[1], point[2]);
    box.Set(matrix ? *matrix * placed : placed, /*extend=*/true);
  }
  return m_coords.GetSize() == 0 ? kStatusSevere : kStatusOk;
}
