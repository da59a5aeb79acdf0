#pragma once

#include "foundation/QvgVector.h"

class QvgCurve;

/// The parameter where a curve meets the plane through `origin`, by steps from `start`.
enum_QvStatus QvgLocalPlaneIntersect(const QvgCurve* curve, const QvgVector3d& origin,
                                     QvgVector3d normal, double start, double tolerance,
                                     bool extend, double& t);
