#include "tessellation/brep/LoopTessellation.h"

#include "brep/QvFace.h"
#include "brep/QvTopoContext.h"
#include "geometry/shape/QvgSurface.h"
#include "tessellation/brep/LoopsInUV.h"
#include "tessellation/brep/STess3dClosedLoop.h"
#include "tessellation/brep/TessClosedSurface.h"
#include "tessellation/brep/TessState.h"
#include "tessellation/data/QvSolidFaceTessData.h"

// Finds out how the loops run of which it is not known.  The face lies to the left of its outer loop
// when that runs anticlockwise, and to the left of a hole that runs clockwise.
static void stFindSenses(const QvTArray<QvLoop*>& loops, unsigned int outerLoop,
                         QvSolidFaceTessData& record) {
  for (unsigned int i = 0; i < loops.GetSize(); ++i) {
    QvSense sense = loops[i]->OrientationWithSurface();
    if (sense == QvSense::kUnknown && !QvFailed(GetSenseOfStripes(record.Loops()[i], sense))) {
      if (i != outerLoop) sense = Opposite(sense);
      loops[i]->SetOrientationWithSurface(sense);
    }
    record.LoopsOrientations()[i] = sense == QvSense::kSame;
  }
}

// The index in the record of the loop that the face knows as its outer one, or of the one that is
// found to be it; the face learns that.
static enum_QvStatus stFindOuterLoop(const QvTArray<QvLoop*>& loops, QvFace& face,
                                     QvSolidFaceTessData& record) {
  const int known = face.OuterLoopIndex();
  if (static_cast<unsigned int>(known) < face.Loops().GetSize()) {
    record.SetIndexOuterLoop(loops.FindElement(face.Loops()[known].Value()));
  }
  if (record.IndexOuterLoop() >= 0) return kStatusOk;
  QV_RETURN_IF_FAILED(FindOuterLoop(record));
  int index = 0;
  while (face.Loops()[index] != loops[record.IndexOuterLoop()]) ++index;
  face.SetOuterLoopIndex(index);
  return kStatusOk;
}

// For loops that are closed in the parameter plane.
static enum_QvStatus stTessellateLoopsNoGapsNoSense(QvFace& face, const QvTopoContext& context,
                                                    const QvGraphicParameters& settings,
                                                    QvSolidFaceTessData& record) {
  const QvgSurface& surface = *face.Surface();
  const double tolerance = TessFromPrc() ? context.GetTolerance() : TessCurrentGranularity();
  const bool closedU = TessClosedSurface(surface, surface.GetDomain(), true, tolerance);
  const bool closedV = TessClosedSurface(surface, surface.GetDomain(), false, tolerance);
  const QvgDomain domain = face.GetUVDomain();

  QvTArray<QvLoop*> loops;
  for (const QvPtr<QvLoop>& loop : face.Loops()) {
    if (loop->IsSingleVertexLoop()) continue;
    CoEdgeCutting how{*loop, settings, domain, closedU, closedV, context.GetTolerance()};
    how.intoDomain = !context.IsOuterLoopFirstLoop();
    QvArrayOfStripes stripes;
    QV_RETURN_IF_FAILED(stTessellateLoopNoGapsNoSense(how, *record.PoolOfPoints(), stripes));
    record.AddLoop(stripes, loop->OrientationWithSurface() == QvSense::kSame);
    loops.Add(loop.Value());
  }
  QV_RETURN_IF_FAILED(stFindOuterLoop(loops, face, record));
  // Where contexts promise the outer loop first, its index need not be right.
  stFindSenses(loops, context.IsOuterLoopFirstLoop() ? 0 : record.IndexOuterLoop(), record);
  return kStatusOk;
}

enum_QvStatus stTessellateLoopNoGapsNoSense(const CoEdgeCutting& how, QvPoolOfPoints& pool,
                                            QvArrayOfStripes& stripes) {
  stripes.RemoveAll();
  if (how.loop.HasAllUVCurve()) {
    if (!QvFailed(stMakeStripesFromCoEdgeTessellation(how, pool, stripes))) return kStatusOk;
    stripes.RemoveAll();
  }
  return STess3dClosedLoop(how, pool).GetTessellation(stripes);
}

enum_QvStatus TessellateLoops(QvFace& face, const QvTopoContext& context,
                              const QvGraphicParameters& settings, QvSolidFaceTessData& record) {
  const QvgSurface& surface = *face.Surface();
  const double tolerance = context.GetTolerance();
  if (!context.IsOuterLoopFirstLoop() &&
      (TessClosedSurface(surface, face.GetUVDomain(), true, tolerance) ||
       TessClosedSurface(surface, face.GetUVDomain(), false, tolerance))) {
    return QvReported(kStatusUndefinedFunction);
  }
  return stTessellateLoopsNoGapsNoSense(face, context, settings, record);
}
