#include "tessellation/data/QvArrayOfTessData.h"

#include "geometry/core/QvgBoundingBox.h"
#include "tessellation/data/QvSolidFaceTessData.h"

QvArrayOfTessData::QvArrayOfTessData() = default;
QvArrayOfTessData::~QvArrayOfTessData() = default;

unsigned int QvArrayOfTessData::AddTessData(const QvPtr<QvSolidFaceTessData>& record) {
  return m_tessData.Add(record);
}

void QvArrayOfTessData::ReSet() {
  m_tessData = {};
  m_sphere.ReSet();
}

void QvArrayOfTessData::SetPoolOfPoints(const QvPtr<QvPoolOfPoints>& pool) { m_pool = pool; }

enum_QvStatus QvArrayOfTessData::EvaluateBox(QvgBoundingBox& box, const QvMatrix* matrix) const {
  box.Destroy();
  for (const QvPtr<QvSolidFaceTessData>& record : m_tessData) {
    if (!record) continue;
    QvgBoundingBox part;
    QV_RETURN_IF_FAILED(record->EvaluateBox(part, matrix));
    box.Union(part);
  }
  return kStatusOk;
}

enum_QvStatus QvArrayOfTessData::CalculateBSphere(bool force) {
  if (!force && m_sphere.GetRadius() > 0.0) return kStatusOk;
  if (m_tessData.GetSize() == 1) {
    const QvPtr<QvSolidFaceTessData>& record = m_tessData[0];
    if (!record) return kStatusSevere;
    if (force || record->GetBSphere().GetRadius() < 0.0) {
      QvgBoundingBox box;
      QV_RETURN_IF_FAILED(record->EvaluateBox(box, nullptr));
      record->GetBSphere().Initialise(box);
    }
    m_sphere = record->GetBSphere();
    return kStatusOk;
  }
  QvgBoundingBox all;
  for (const QvPtr<QvSolidFaceTessData>& record : m_tessData) {
    QvgBoundingBox box;
    if (!record || QvFailed(record->EvaluateBox(box, nullptr))) continue;
    record->GetBSphere().Initialise(box);
    all.Union(box);
  }
  m_sphere.Initialise(all);
  return kStatusOk;
}
