#include "tessellation/brep/TessClosedSurface.h"

#include "brep/QvFace.h"
#include "geometry/shape/QvgSurface.h"

// Whether it is a whole turn.  Files round angles: the ends of a cone without bounds are then far
// apart where they are compared, since that is a long way from the part.
static bool stIsWholeTurn(const QvgSurface& surface, int axis, double length) {
  const double turn = surface.GetParam()->Turn(axis);
  return turn > 0.0 && std::fabs(turn - length) <= QvgMath::ZeroTolSqrt() * length;
}

bool TessClosedSurface(const QvgSurface& surface, const QvgDomain& domain, bool alongU,
                       double tolerance) {
  const int axis = alongU ? 0 : 1;
  const QvgInterval covered = domain.Range(axis), whole = surface.GetDomain().Range(axis);
  return std::fabs(covered.Min() - whole.Min()) <= QvgMath::ZeroTol() &&
         std::fabs(covered.Max() - whole.Max()) <= QvgMath::ZeroTol() &&
         (stIsWholeTurn(surface, axis, whole.Length()) || surface.IsClosed(alongU, &tolerance));
}

QvgDomain TessDomainOf(const QvFace& face, const bool closed[2]) {
  const QvgDomain used = face.GetUVDomain(), whole = face.Surface()->GetDomain();
  QvgVector2d min = used.Min(), max = used.Max();
  for (int axis = 0; axis < 2; ++axis) {
    // Files round the bounds: then poles would lie outside.
    const double rounding =
        closed[axis] ? HUGE_VAL : QvgMath::ZeroTolSqrt() * whole.Range(axis).Length();
    if (std::fabs(min[axis] - whole.Min()[axis]) <= rounding) min[axis] = whole.Min()[axis];
    if (std::fabs(max[axis] - whole.Max()[axis]) <= rounding) max[axis] = whole.Max()[axis];
  }
  return {min, max};
}
