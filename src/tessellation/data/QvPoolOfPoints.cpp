/*
 * Moves, scales and measures the floats of point pools in place, three at a time. The pool with
 * normals lets its base class handle the points first and then treats its normals likewise, so
 * that emptying, trimming, moving and lending reach both lists. Transform leaves lent numbers as
 * they are.
 */
#include "tessellation/data/QvPoolOfPoints.h"

#include "foundation/QvMatrix.h"
#include "geometry/core/QvgBoundingBox.h"

QvPoolNumbers& QvPoolNumbers::operator=(const QvPoolNumbers& other) {
  if (&other == this) return *this;
  // Lent storage is let go before the copy, which could otherwise be written into the lender's
  // memory. The flag is cleared because the numbers that follow are the list's own.
  if (std::exchange(isLent, false)) Release();
  QvTArray::operator=(other);
  return *this;
}

static void stTransform(QvTArray<float>& list, const QvMatrix& matrix, bool withTranslation) {
  // One or two floats at the end that make no whole point are left out: of 7 floats, 6 are moved.
  float* const end = list.begin() + list.GetSize() / 3 * 3;
  for (float* p = list.begin(); p != end; p += 3) {
    QvgVector3d moved;
    matrix.TransformScaled(QvgVector3d(p[0], p[1], p[2]), moved, withTranslation);
    for (int i = 0; i < 3; ++i) p[i] = static_cast<float>(moved[i]);
  }
}

void QvPoolOfPoints::Transform(const QvMatrix& matrix) {
  if (!IsMapped()) stTransform(m_coords, matrix, /*withTranslation=*/true);
}

void QvPoolOfPoints::Scale(double factor) {
  for (float& coordinate : m_coords) coordinate *= static_cast<float>(factor);
}

void QvPoolOfPoints::EvaluateBox(QvgBoundingBox& box, const QvMatrix* matrix) const {
  box.Destroy();
  for (unsigned int i = 0; i < GetNumberOfPoints(); ++i) {
    QvgVector3d point = Point3d(static_cast<int>(3 * i));
    if (matrix) matrix->TransformScaled(point, point, /*withTranslation=*/true);
    box.Set(point, /*extend=*/true);
  }
}

void QvNormalizedPoolOfPoints::ReverseNormal(unsigned int index) {
  // The index is the place of the normal's x, not its number: the second normal has index 3.
  float* const normal = GetNormalAt(static_cast<int>(index));
  for (int i = 0; i < 3; ++i) normal[i] = -normal[i];
}

unsigned int QvNormalizedPoolOfPoints::SynchronizeNormalsArray() {
  m_normals.SetDataSize(Coord().GetSize());
  return Coord().GetSize();
}

void QvNormalizedPoolOfPoints::ReSet() {
  QvPoolOfPoints::ReSet();
  m_normals.ReSet();
}

void QvNormalizedPoolOfPoints::AdjustSize() {
  QvPoolOfPoints::AdjustSize();
  m_normals.FreeExtra();
}

void QvNormalizedPoolOfPoints::Transform(const QvMatrix& matrix) {
  QvPoolOfPoints::Transform(matrix);
  if (!IsMapped()) stTransform(m_normals, matrix, /*withTranslation=*/false);
}

void QvNormalizedPoolOfPoints::SetMapped(bool mapped) {
  QvPoolOfPoints::SetMapped(mapped);
  m_normals.isLent = mapped;
}
