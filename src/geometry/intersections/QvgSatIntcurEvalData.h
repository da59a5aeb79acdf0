#pragma once

#include <cfloat>

#include "foundation/QvgVector.h"

/// What a caller may note about a point of a curve on surfaces (QvgSatIntCur): its parameter, and
/// where it lies on either surface.  The curve only keeps it.
class QvgSatIntcurEvalData {
 public:
  /// Forgets all but parameter, places and vectors.
  void Init() {
    lastValue = DBL_MAX;
    counters[0] = counters[1] = 0;
    validBits = 0;
  }
  void SetParam(double s) {
    Init();
    parameter = s;
  }
  /// What was derived from the old places does not count any more.
  void SetUV(unsigned int surface, double u, double v) {
    constexpr unsigned int kHasUV = 0x2, kDerived = 0x1FFF830;  // the bits 4, 5 and 11 to 24
    uv[surface].set(u, v);
    validBits = (validBits | kHasUV) & ~kDerived;
  }

  QvgVector2d uv[2];
  double parameter = 0.0;
  double lastValue = DBL_MAX;
  int counters[2] = {0, 0};
  unsigned int validBits = 0;
  QvgVector3d vectorsA[4], vectorsB[3], vectorsC[16], vectorsD[16], vectorsE[9], vectorsF[9];
};
