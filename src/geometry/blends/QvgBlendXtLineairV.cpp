/*
 * Makes the whole tube from a fillet, and turns a place on it back into a share of the arc by
 * dividing its angle from contact 0 by the angle between both contacts.
 */
#include "geometry/blends/QvgBlendXtLineairV.h"

#include "geometry/core/QvgAngleParam1d.h"
#include "geometry/shape/QvgCurve.h"

QvgBlendXtLineairV::QvgBlendXtLineairV(const QvgBlendXt& blend) {
  TakeOver(blend);
  const QvgParam1d* const u = blend.GetParam()->GetUParam(/*analyticOrder=*/true);
  if (u) GetParam()->SetParam(*u, QvgAngleRadParam1d());
}

bool QvgBlendXtLineairV::IsClosed(bool inU, const double* tol) const {
  // Across the path means u when u and v are exchanged, and v when not.
  return inU == IsSwapUV() ? QvgSurface::IsClosed(inU, tol) : QvgBlendXt::IsClosed(inU, tol);
}

enum_QvStatus QvgBlendXtLineairV::myComputeLastVFromLinearV(const QvgVector2d& uv,
                                                            double& fraction) const {
  const QvgVector2d auv = ConvParamToAnalyticParam(uv, /*analyticOrder=*/true);
  Contacts at;
  double angle = 0.0;
  QV_RETURN_IF_FAILED(EvaluatePointOnBounds(auv.x, /*order=*/0, QvgMath::TolEvalPt(),
                                            /*onExtension=*/true, at));
  QV_RETURN_IF_FAILED(
      (at.points[0] - at.centre).d[0].Angle((at.points[1] - at.centre).d[0], angle));
  // With contacts pi / 2 apart, an angle of pi / 4 gives 0.5 and pi gives 2.
  fraction = angle > 0.0 ? auv.y / angle : 0.0;
  return kStatusOk;
}
