#pragma once

#include "foundation/QvgVector.h"

/// Makes x a unit vector, and y one at a right angle to it, in the plane of both; any one when y
/// has the direction of x.  Answers -1 when x has no direction.
inline enum_QvStatus QvgMakeOrthonormal(QvgVector3d& x, QvgVector3d& y) {
  const enum_QvStatus status = x.normalize();
  if (QvFailed(status)) return QvReported(status);
  QvgVector3d z = x * y;
  for (const QvgVector3d& other : {QvgVector3d(0, 1, 0), QvgVector3d(0, 0, 1)}) {
    if (z.lengthSqr() <= QvgMath::ZeroTolSq()) z = x * other;
  }
  z.normalize();
  y = z * x;
  return kStatusOk;
}
