#include "tessellation/data/QvTessData.h"

#include "geometry/core/QvgBoundingBox.h"

enum_QvStatus QvTessData::EvaluateBox(QvgBoundingBox& box, const QvMatrix* matrix) const {
  if (!m_pool) return kStatusSevere;
  m_pool->EvaluateBox(box, matrix);
  return kStatusOk;
}
