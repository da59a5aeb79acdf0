/*
 * Turns a camera's eye, target and up vector into a coordinate frame, and reads a camera's fields
 * from a record in their fixed order.
 */
#include "prc/graphics/QvCamera.h"

#include "geometry/core/QvgAxis2Placement.h"
#include "prc/reading/QvDeserialization.h"

enum_QvStatus QvCamera::CalculateAxisPlacement(QvgAxis2Placement& placement) const {
  QvgVector3d direction = m_lookAt - m_location;
  QV_RETURN_IF_FAILED(direction.normalize());
  // A view along (0, 0, -1) with up (0, 1, 0) gives x = (1, 0, 0). A view parallel to up gives a
  // zero x, from which no frame can be made.
  const QvgVector3d x = direction * m_up;
  return QvFailed(placement.Init(m_location, x, m_up, /*fromZ=*/false)) ? kStatusSevere : kStatusOk;
}

int QvCamera::Deserialize2(QvDeserialization* reader) {
  if (!QvPRCBase::Deserialize2(reader)) return 0;
  if (!reader->Read(m_isOrthographic, m_location, m_lookAt, m_up)) return 0;
  if (!reader->Read(m_xFov, m_yFov, m_aspectRatio, m_zNear, m_zFar, m_zoomFactor)) return 0;
  return reader->CheckSchemaForNewData(kPrcCamera);
}
