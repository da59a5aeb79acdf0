#pragma once

#include "foundation/QvStatus.h"

class QvFace;
class QvTopoContext;
class QvgDomain;

/// Estimates for faces whose boundary has no curves in the parameter plane.
class QvTrimmingTools {
 public:
  /// The part of a thin torus, a bent pipe or a small fillet, that a face covers when its edges
  /// span only a small arc.  7 with the domain written; 0 when the estimate does not apply.
  static enum_QvStatus ComputeApproxShrinkMajorCircleIntervalForTorus(const QvTopoContext& context,
                                                                      const QvFace& face,
                                                                      QvgDomain& domain);
};
