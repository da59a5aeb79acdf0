/*
 * Owns the session's two managers, one for curves and one for surfaces; the getters lend plain
 * pointers, which Destroy or a second Init leaves dangling.
 */
#include "geometry/solvers/QvgProjectPointManager.h"

#include <memory>

#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/nurbs/QvgBSplineSurface.h"

using CurveManager = QvgProjectPointManager<QvgProjectPointOnBCurve, QvgBSplineCurve>;
using SurfaceManager = QvgProjectPointManager<QvgProjectPointOnBSurface, QvgBSplineSurface>;

static std::unique_ptr<CurveManager> stCurves;
static std::unique_ptr<SurfaceManager> stSurfaces;

CurveManager* ProjectPointManagerOnBCurve() { return stCurves.get(); }
SurfaceManager* ProjectPointManagerOnBSurface() { return stSurfaces.get(); }

void QvgProjectPointManager_Init() {
  stCurves = std::make_unique<CurveManager>();
  stSurfaces = std::make_unique<SurfaceManager>();
}

void QvgProjectPointManager_Destroy() {
  // Each manager writes -1 into the owners that still have an entry.
  stCurves.reset();
  stSurfaces.reset();
}
