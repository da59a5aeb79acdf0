#pragma once

#include <cfloat>
#include <cmath>

#include "foundation/QvStatus.h"
#include "foundation/QvgVector.h"

/// A vector, measured as those did who wrote the compressed tessellations.  They stored only how
/// far each point and normal is from the expected one, so that one must come out just as theirs.
class PrcPt : public QvgVector3d {
 public:
  using QvgVector3d::QvgVector3d;
  PrcPt(const QvgVector3d& v) : QvgVector3d(v) {}

  /// The root of a sum that was rounded to single precision; -1 for a vector without length, and
  /// for one too long to be measured.
  ///
  /// Writers find it by steps, which end one last bit beside the true root for a quarter of all
  /// values.  Each point is expected from earlier ones, so that this bit grows with the mesh.
  double Length() const {
    const double square = static_cast<float>(lengthSqr());
    // From just above the root it takes a step or two, and ends where theirs do.
    double root = std::sqrt(square) * (1.0 + 1e-8);
    for (int step = 0; step < 100; ++step) {
      const double next = (root + square / root) * 0.5;
      if (next == root) return root;
      root = next;
    }
    return -1.0;
  }

  /// Makes the length 1.  A vector that is too short, or too long to be measured, stays as it is,
  /// and the answer is -1.
  enum_QvStatus Unitize() {
    const double length = Length();
    if (!(length >= FLT_EPSILON && length <= DBL_MAX)) return kStatusSevere;
    *this = *this / length;
    return kStatusOk;
  }
};
