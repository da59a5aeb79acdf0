#pragma once

#include "foundation/QvgVector.h"

/// A point, vector or direction of OpenCASCADE as ours.
template <class OccTriple>
QvgVector3d QvgFromOcc(const OccTriple& p) {
  return {p.X(), p.Y(), p.Z()};
}
