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

  /// The root of a sum that was rounded to single precision.
  double Length() const { return std::sqrt(static_cast<double>(static_cast<float>(lengthSqr()))); }

  /// Makes the length 1.  A vector that is too short, or too long to be measured, stays as it is,
  /// and the answer is -1.
  enum_QvStatus Unitize() {
    const double length = Length();
    if (!(length >= FLT_EPSILON && length <= DBL_MAX)) return kStatusSevere;
    *this = *this / length;
    return kStatusOk;
  }
};
