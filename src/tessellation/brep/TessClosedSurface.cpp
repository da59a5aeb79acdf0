#include "tessellation/brep/TessClosedSurface.h"

#include "geometry/shape/QvgSurface.h"

bool TessClosedSurface(const QvgSurface& surface, const QvgDomain& domain, bool alongU,
                       double tolerance) {
  const int axis = alongU ? 0 : 1;
  const QvgInterval covered = domain.Range(axis), whole = surface.GetDomain().Range(axis);
  return std::fabs(covered.Min() - whole.Min()) <= QvgMath::ZeroTol() &&
         std::fabs(covered.Max() - whole.Max()) <= QvgMath::ZeroTol() &&
         surface.IsClosed(alongU, &tolerance);
}
