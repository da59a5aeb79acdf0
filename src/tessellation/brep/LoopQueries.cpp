/*
 * Finds out which way the loops of a face run, and whether a point lies inside a loop, by cutting
 * the loops into stripes. Both queries go through stCutLoop and first put the state of their
 * context into theTessState, for as long as the cutting lasts. The first writes its answer into
 * the loops; the second leaves its cut loop in the caller's settings, so that further points cost
 * no new cutting.
 */
#include "tessellation/brep/LoopQueries.h"

#include <cfloat>

#include "brep/QvFace.h"
#include "brep/QvTopoContext.h"
#include "geometry/shape/QvgListOfIntersect.h"
#include "geometry/shape/QvgSurface.h"
#include "tessellation/brep/LoopTessellation.h"
#include "tessellation/brep/LoopsInUV.h"
#include "tessellation/brep/TessClosedSurface.h"
#include "tessellation/brep/TessState.h"
#include "tessellation/brep/TessellateCoEdge.h"
#include "tessellation/data/QvArrayOfTessData.h"
#include "tessellation/data/QvEdgeTessellationMap.h"
#include "tessellation/data/QvGraphicParameters.h"
#include "tessellation/data/QvSolidFaceTessData.h"

// This may change the context: characteristic values that are not all set get filled in, and they
// stay.
static TessState stStateOf(QvTopoContext& context) {
  if (!context.AreAllCharacteristicSet()) context.SetCharacteristicValuesFromStepSession();
  return TessState(context.GetSmallestFaceThicknessInUnits(), context.GetGranularityInUnits());
}

// Needs theTessState in place. Closure is judged on the surface's own domain, while the cutting
// gets the domain of the caller.
static enum_QvStatus stCutLoop(const QvTopoContext& context, const QvgDomain& domain,
                               const QvLoop& loop, const QvGraphicParameters& settings,
                               QvPoolOfPoints& pool, QvArrayOfStripes& stripes) {
  if (!loop.Surface()) return QvReported(kStatusNullPointer);
  const QvgSurface& surface = *loop.Surface();
  const double tolerance = TessCurrentGranularity();
  const CoEdgeCutting how{loop,
                          settings,
                          domain,
                          TessClosedSurface(surface, surface.GetDomain(), true, tolerance),
                          TessClosedSurface(surface, surface.GetDomain(), false, tolerance),
                          context.GetTolerance()};
  return stTessellateLoopNoGapsNoSense(how, pool, stripes);
}

// When the context does not put the outer loop first, nothing is touched but changed, so
// smallestArea keeps what the caller had in it. It is DBL_MAX if no loop could be cut.
void CalculateLoopsOrientations(QvFace& face, QvTopoContext& context, bool& changed,
                                bool refuseCrossing, double* smallestArea) {
  changed = false;
  const QvScopedValue state(theTessState, stStateOf(context));
  if (!context.IsOuterLoopFirstLoop()) return;
  if (smallestArea) *smallestArea = DBL_MAX;
  QvGraphicParameters settings;
  // A coarse cut is enough to tell a direction: tolerances of 0.001 and 0.01 give a chord height
  // of 1.
  settings.SetChordHeight(100.0 * std::max(context.GetTolerance(), face.GetTolerance()));
  settings.SetAngleToleranceDeg(10.0);
  settings.SetEdgeTessellationMap(new QvEdgeTessellationMap);
  const QvPtr<QvPoolOfPoints> pool = new QvPoolOfPoints;
  const QvgDomain domain = face.GetUVDomain();
  for (unsigned int i = 0; i < face.Loops().GetSize(); ++i) {
    QvLoop& loop = *face.Loops()[i];
    const QvSense former = loop.OrientationWithSurface();
    // A loop that can't be cut keeps this value.
    loop.SetOrientationWithSurface(QvSense::kUnknown);
    QvArrayOfStripes stripes;
    if (QvFailed(stCutLoop(context, domain, loop, settings, *pool, stripes))) continue;
    QvSense sense = QvSense::kUnknown;
    double area = 0.0;
    QvgListOfIntersect edges;
    GetSenseOfStripes(stripes, sense, &area, refuseCrossing ? &edges : nullptr);
    if (refuseCrossing && edges.IsIntersection() != 0) sense = QvSense::kUnknown;
    const bool isOuter = static_cast<int>(i) == face.OuterLoopIndex();
    // Holes are expected to run against the outer loop, so their sense is turned round. A negative
    // OuterLoopIndex matches no loop, and all count as holes.
    loop.SetOrientationWithSurface(isOuter ? sense : Opposite(sense));
    // The area may be signed: of -4 and 0.5 the smallest is 0.5.
    if (smallestArea) *smallestArea = std::min(*smallestArea, std::fabs(area));
    changed = changed || loop.OrientationWithSurface() != former;
  }
}

enum_QvStatus IsPointInLoopWithLoopTessellate(QvTopoContext& context, const QvgDomain& domain,
                                              QvLoop& loop, double chordHeight,
                                              QvPtr<QvGraphicParameters>& settings,
                                              const QvgVector2d& uv, bool& isInside) {
  // Settings that are already there are used as they are, and context, domain, loop and
  // chordHeight are then ignored. For another loop the caller must pass an empty pointer.
  if (!settings) {
    const QvScopedValue state(theTessState, stStateOf(context));
    const QvPtr<QvGraphicParameters> made = new QvGraphicParameters;
    made->SetChordHeight(chordHeight);
    made->SetAngleToleranceDeg(30.0);
    made->SetEdgeTessellationMap(new QvEdgeTessellationMap);
    const QvPtr<QvPoolOfPoints> pool = new QvPoolOfPoints;
    QvArrayOfStripes stripes;
    QV_RETURN_IF_FAILED(stCutLoop(context, domain, loop, *made, *pool, stripes));
    if (loop.OrientationWithSurface() == QvSense::kUnknown) {
      QvSense sense = QvSense::kUnknown;
      GetSenseOfStripes(stripes, sense);
      loop.SetOrientationWithSurface(sense);
    }
    const QvPtr<QvSolidFaceTessData> record = new QvSolidFaceTessData(pool);
    record->AddLoop(stripes, /*orientation=*/true);
    record->SetIndexOuterLoop(0);
    made->ArrayOfTessData() = new QvArrayOfTessData;
    made->ArrayOfTessData()->SetPoolOfPoints(pool);
    made->ArrayOfTessData()->AddTessData(record);
    // Assigned last, so a failed cut leaves the pointer empty and the next call tries again.
    settings = made;
  }
  // Reached with settings the caller brought without a cut loop in them; isInside is then left
  // unset.
  if (!settings->ArrayOfTessData() || settings->GetNumberOfTessData() == 0) {
    return QvReported(kStatusSevere);
  }
  isInside = IsPoint2dInLoop(*(*settings->ArrayOfTessData())[0], 0, uv);
  return kStatusOk;
}
