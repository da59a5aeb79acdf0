/*
 * Measures, grows and maps a box stored as its corners min and max, and finds where a line crosses
 * it. A box is empty when max lies below min on some axis, so the measures and GetCorners test for
 * that before they trust the numbers. Transform builds on GetCorners and gathers the mapped
 * corners into a fresh box.
 */
#include "geometry/core/QvgBoundingBox.h"

#include <cfloat>

#include "geometry/core/QvgAxis2Placement.h"

double QvgBoundingBox::Volume() const {
  const QvgVector3d d = Diagonal();
  // Each side is tested by itself, since two negative sides would multiply to a positive volume.
  return d.x > 0.0 && d.y > 0.0 && d.z > 0.0 ? d.x * d.y * d.z : 0.0;
}

double QvgBoundingBox::Area() const {
  const QvgVector3d d = Diagonal();
  return IsValid() ? 2.0 * (d.x * d.y + d.y * d.z + d.x * d.z) : 0.0;
}

QvgBoundingBox& QvgBoundingBox::Enlarge(double d) {
  const QvgVector3d out(d, d, d);
  m_min -= out;
  m_max += out;
  return *this;
}

enum_QvStatus QvgBoundingBox::GetCorners(QvgVector3d out[8]) const {
  if (!IsValid()) return kStatusSevere;
  // i % 4 walks round a face in x and y: (min, min), (max, min), (max, max), (min, max). So i = 6
  // gives max itself.
  for (int i = 0; i < 8; ++i) out[i] = Corner(i % 4 == 1 || i % 4 == 2, i % 4 >= 2, i >= 4);
  return kStatusOk;
}

bool QvgBoundingBox::IncludesStrict(const QvgBoundingBox& other, bool strict) const {
  for (int i = 0; i < 3; ++i) {
    if (!Range(i).IncludesStrict(other.Range(i), false)) return false;
  }
  return !strict || DiffersFrom(other);
}

enum_QvStatus QvgBoundingBox::Transform(const QvgAxis2Placement& placement,
                                        const QvgVector3d* scale) {
  QvgVector3d corners[8];
  // The numbers that stand for an empty box would be mapped to a real one.
  if (QvFailed(GetCorners(corners))) return kStatusOk;
  // Emptied only now that the corners are copied out; without this the first Set would extend the
  // old box instead of starting a new one.
  Destroy();
  for (QvgVector3d& corner : corners) {
    if (scale) corner = corner.Scale(*scale);
    placement.TransformPoint(corner, corner);
    Set(corner, true);
  }
  return kStatusOk;
}

enum_QvStatus QvgBoundingBox::Intersection(const QvgVector3d& point, const QvgVector3d& direction,
                                           bool& hit, double* tMin, double* tMax) const {
  hit = false;
  if (!(direction.lengthSqr() >= QvgMath::ZeroTolSqrt())) {
    QvReported(kStatusNullPointer);
    return kStatusInvalidInput;
  }
  double tNear = -DBL_MAX, tFar = DBL_MAX;
  for (int i = 0; i < 3; ++i) {
    if (std::fabs(direction[i]) <= QvgMath::ZeroTol()) continue;
    const double t1 = (m_min[i] - point[i]) / direction[i];
    const double t2 = (m_max[i] - point[i]) / direction[i];
    // A line that runs backwards meets the max side first, so t1 and t2 swap roles: from 2 along
    // -1, the range 0 to 1 is entered at 1 and left at 2.
    tNear = std::max(tNear, direction[i] > 0.0 ? t1 : t2);
    tFar = std::min(tFar, direction[i] > 0.0 ? t2 : t1);
  }
  // Along an axis that the line doesn't follow, its own coordinate decides: the point in the
  // middle of the stretch shows it.
  const QvgVector3d middle = point + (tNear + tFar) / 2.0 * direction;
  const double size =
      std::max({std::fabs(middle.x), std::fabs(middle.y), std::fabs(middle.z)});
  hit = IsPointIn(middle, QvgMath::ToleranceZero(size), false) &&
        (tFar > tNear || QvgMath::IsZero(tNear - tFar));
  if (tMin) *tMin = hit ? tNear : -DBL_MAX;
  if (tMax) *tMax = hit ? tFar : DBL_MAX;
  return kStatusOk;
}
