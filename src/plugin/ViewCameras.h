#pragma once

#include "foundation/QvgVector.h"

struct MATRIX3D;

// Cameras for callers.  Those of views are placed by points (QvPMITessellationBuilder::BuildPMIView),
// and where their top is, the file says.

/// The upward direction of an eye that looks at `target`, in a world where +y is up.  Zero where it
/// looks straight up or down.
void s_GetVup(const QvgVector3d& eye, const QvgVector3d& target, QvgVector3d& up);

/// From view coordinates to the world: x to the right, y up, z to the target.  It mirrors, since
/// these are left-handed.
void s_ProcessCameraMatrix(MATRIX3D& result, const QvgVector3d& eye, const QvgVector3d& target,
                           const QvgVector3d& up);
