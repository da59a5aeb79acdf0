/*
 * Reads points out of the shared pool, by number or as a box.
 */
#include "tessellation/data/QvTessData.h"

#include "geometry/core/QvgBoundingBox.h"

bool QvTessData::GetNthPoint(unsigned int number, float& x, float& y, float& z) const {
  // Without a pool the count is 0, so this also keeps the next line from using a null pool.
  if (number >= GetNumberOfPoints()) return false;
  const float* const point = m_pool->GetData() + std::size_t{3} * number;
  x = point[0];
  y = point[1];
  z = point[2];
  return true;
}

enum_QvStatus QvTessData::EvaluateBox(QvgBoundingBox& box, const QvMatrix* matrix) const {
  if (!m_pool) return kStatusSevere;
  m_pool->EvaluateBox(box, matrix);
  return kStatusOk;
}
