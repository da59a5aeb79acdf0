/*
 * Edits, copies and turns runs of points, and carries copies, counts and boxes of a loop over its
 * stripes. Point i is m_indexes[i] together with m_points2d[i], so both arrays have to change in
 * step; IsShadeAble compares their sizes to find points without a place in the parameter plane.
 * Coordinates stay in the pool, which the caller passes in.
 */
#include "tessellation/data/QvStripe.h"

#include <algorithm>

#include "foundation/QvMatrix.h"
#include "geometry/core/QvgBoundingBox.h"

QvStripe* QvStripe::Clone() const {
  QvStripe* const copy = new QvStripe;
  copy->m_indexes = m_indexes;
  copy->m_points2d = m_points2d;
  copy->m_closureBefore = m_closureBefore;
  copy->m_closureAfter = m_closureAfter;
  copy->m_drawn = m_drawn;
  return copy;
}

void QvStripe::GetNthPoint(int i, float out[5], const QvPoolOfPoints& pool) const {
  // Neither array is checked here, so i must be below the size of both.
  out[0] = m_points2d[i].u;
  out[1] = m_points2d[i].v;
  std::copy_n(pool.GetRealAt(m_indexes[i]), 3, out + 2);
}

int QvStripe::AddPoint(int index, const QvPoint2dTess& uv) {
  m_indexes.Add(index);
  m_points2d.Add(uv);
  return index;
}

int QvStripe::AddPoint(const QvgVector3d& point, QvPoolOfPoints& pool) {
  const int index = pool.Add(point);
  // m_points2d gets no filler: if a point with a place follows, that place lands at the position
  // of this one.
  m_indexes.Add(index);
  return index;
}

int QvStripe::ReplacePoint(int i, int index, const QvPoint2dTess& uv) {
  m_indexes[i] = index;
  m_points2d[i] = uv;
  return index;
}

int QvStripe::InsertPointAt(unsigned int i, int index, const QvPoint2dTess& uv) {
  m_indexes.InsertAt(i, index);
  m_points2d.InsertAt(i, uv);
  return index;
}

bool QvStripe::SetPoint2d(unsigned int i, float u, float v) {
  if (i >= m_points2d.GetSize()) return false;
  m_points2d[i] = QvPoint2dTess(u, v);
  return true;
}

void QvStripe::Allocate(unsigned int count) {
  m_indexes.Allocate(count);
  m_points2d.Allocate(count);
}

void QvStripe::SetDataSize(unsigned int count) {
  m_indexes.SetDataSize(count);
  m_points2d.SetDataSize(count);
}

void QvStripe::Reverse() {
  std::reverse(m_indexes.begin(), m_indexes.end());
  // What came after the stripe now comes before it, and each list is turned as well: before {a, b}
  // and after {c} become before {c} and after {b, a}.
  std::swap(m_closureBefore, m_closureAfter);
  for (auto* points : {&m_points2d, &m_closureBefore, &m_closureAfter}) {
    std::reverse(points->begin(), points->end());
  }
}

void QvStripe::EvaluateBox(QvgBoundingBox& box, const QvPoolOfPoints& pool,
                           const QvMatrix* matrix) const {
  box.Destroy();
  for (const int index : m_indexes) {
    QvgVector3d point = pool.Point3d(index);
    if (matrix) matrix->TransformScaled(point, point, /*withTranslation=*/true);
    box.Set(point, /*extend=*/true);
  }
}

QvArrayOfStripes QvArrayOfStripes::DeepCopy() const {
  QvArrayOfStripes copy;
  copy.m_stripes.Allocate(m_stripes.GetSize());
  // Adding the pointer itself would share the stripe with the source.
  for (const QvPtr<QvStripe>& stripe : m_stripes) copy.AddStripe(stripe->Clone());
  return copy;
}

unsigned int QvArrayOfStripes::GetNumberOfPoints() const {
  unsigned int count = 0;
  for (const QvPtr<QvStripe>& stripe : m_stripes) count += stripe->GetNumberOfPoints();
  return count;
}

bool QvArrayOfStripes::IsShadeAble() const {
  const auto isShadeAble = [](const QvPtr<QvStripe>& stripe) { return stripe->IsShadeAble(); };
  return Size() > 0 && std::all_of(m_stripes.begin(), m_stripes.end(), isShadeAble);
}

void QvArrayOfStripes::EvaluateBox(QvgBoundingBox& box, const QvPoolOfPoints& pool,
                                   const QvMatrix* matrix) const {
  box.Destroy();
  for (const QvPtr<QvStripe>& stripe : m_stripes) {
    // A stripe empties the box it is given, so each gets one of its own; filling `box` directly
    // would keep the last stripe alone.
    QvgBoundingBox part;
    stripe->EvaluateBox(part, pool, matrix);
    box.Union(part);
  }
}
