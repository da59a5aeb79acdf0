/*
 * Keeps the records of the faces of a body and derives boxes, an order by size and bounding
 * spheres from them. All of these go back to the EvaluateBox of each record, but they differ in
 * how they treat a face that is null or has no box.
 */
#include "tessellation/data/QvArrayOfTessData.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "geometry/core/QvgBoundingBox.h"
#include "tessellation/data/QvSolidFaceTessData.h"

QvArrayOfTessData::QvArrayOfTessData() = default;
QvArrayOfTessData::~QvArrayOfTessData() = default;

unsigned int QvArrayOfTessData::AddTessData(const QvPtr<QvSolidFaceTessData>& record) {
  return m_tessData.Add(record);
}

// The pool stays; only the records and the sphere go.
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
    // The first failure ends the search, and `box` then holds just the faces before it.
    QV_RETURN_IF_FAILED(record->EvaluateBox(part, matrix));
    box.Union(part);
  }
  return kStatusOk;
}

void QvArrayOfTessData::EvaluateBoxes(QvSArray<QvgBoundingBox>& boxes,
                                      const QvMatrix* matrix) const {
  boxes.SetSize(m_tessData.GetSize());
  for (unsigned int i = 0; i < m_tessData.GetSize(); ++i) {
    boxes[i].Destroy();
    // A failure is passed over here, so that boxes and faces keep the same indexes.
    if (m_tessData[i]) m_tessData[i]->EvaluateBox(boxes[i], matrix);
  }
}

// Smallest first, and equal sizes keep their order. `entries` needs at least as many elements as
// there are faces. A face without a valid box counts as size 0: diagonals of 5, none and 2 turn
// the entries 0, 1, 2 into 1, 2, 0.
void QvArrayOfTessData::SortBoxesBySize(QvTArray<int>& entries) const {
  QvSArray<QvgBoundingBox> boxes;
  EvaluateBoxes(boxes, nullptr);
  std::vector<std::pair<double, int>> sizes;
  for (unsigned int i = 0; i < boxes.GetSize(); ++i) {
    sizes.emplace_back(boxes[i].IsValid() ? boxes[i].Diagonal().length() : 0.0, entries[i]);
  }
  std::stable_sort(sizes.begin(), sizes.end(),
                   [](const auto& a, const auto& b) { return a.first < b.first; });
  for (unsigned int i = 0; i < sizes.size(); ++i) entries[i] = sizes[i].second;
}

enum_QvStatus QvArrayOfTessData::CalculateBSphere(bool force) {
  if (!force && m_sphere.GetRadius() > 0.0) return kStatusOk;
  if (m_tessData.GetSize() == 1) {
    const QvPtr<QvSolidFaceTessData>& record = m_tessData[0];
    if (!record) return kStatusSevere;
    // A negative radius marks a sphere that is not calculated yet.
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
    // The common sphere is made from the united boxes, not from the spheres of the faces.
    all.Union(box);
  }
  m_sphere.Initialise(all);
  return kStatusOk;
}
