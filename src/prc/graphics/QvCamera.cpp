#include "prc/graphics/QvCamera.h"

#include "geometry/core/QvgAxis2Placement.h"
#include "prc/reading/QvDeserialization.h"

int QvCamera::CalculateAxisPlacement(QvgAxis2Placement& placement) const {
  QvgVector3d direction = m_lookAt - m_location;
  if (direction.normalize() != 0) return -1;
  return placement.Init(m_location, direction * m_up, m_up, /*fromZ=*/false) == 0 ? 0 : -1;
}

int QvCamera::Deserialize2(QvDeserialization* reader) {
  if (!QvPRCBase::Deserialize2(reader)) return 0;
  if (!reader->get_boolean(&m_isOrthographic)) return reader->Fail();
  for (QvgVector3d* vector : {&m_location, &m_lookAt, &m_up}) {
    if (!vector->Deserialize(reader)) return 0;
  }
  for (double* value : {&m_xFov, &m_yFov, &m_aspectRatio, &m_zNear, &m_zFar, &m_zoomFactor}) {
    if (!reader->get_double(value)) return reader->Fail();
  }
  return reader->CheckSchemaForNewData(kPrcCamera);
}
