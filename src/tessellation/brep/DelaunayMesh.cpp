#include "tessellation/brep/DelaunayMesh.h"

#include <map>
#include <utility>

#include "foundation/QvBudget.h"
#include "tessellation/brep/FaceMesh.h"
#include "tessellation/brep/TessState.h"
#include "tessellation/delaunay/DlDelaunay.h"

bool stFillOutline(FaceMesh& face) {
  stAddVertices(face);
  stUntieOutline(face);
  stDelaunay(face.mesh);
  if (face.mesh.FirstTriangle().IsOuter()) return false;
  stInsertLoopSegments(face);
  if (!stHoldsArea(face)) return false;
  stCarveOutside(face);
  if (GetQvRefinementMeshFaceTessellated()) theTessState.refinement.updateSharedEdges(face);
  return true;
}

// Whether better places give a mesh, too.
static bool stFillOutlineAgain(FaceMesh& face) {
  try {
    return stFillOutline(face);
  } catch (const QvDelaunayException&) {
    return false;
  }
}

static enum_QvStatus stFinishFace(FaceMesh& face, QvTStructArray<QvgVector2d>* places,
                                  QvTArray<unsigned int>* regions) {
  if (face.record.TessellationType() & face.record.kWithoutNormals) {
    places = nullptr;
    regions = nullptr;
  }
  stInsertStripeSegments(face);
  stRefine(face);
  stJoinPoles(face);
  QV_RETURN_IF_FAILED(stOutputTriangles(face, regions));
  if (places) stOutputPlaces(face, *places);
  return kStatusOk;
}

enum_QvStatus DelaunayMesh(const QvgSurface& surface, QvSolidFaceTessData& record,
                           QvTStructArray<QvgVector2d>* places, bool divideByStripes,
                           QvTArray<unsigned int>* regions) {
  return stWithScales(surface, record, [&](const FaceDomain& domain, const MeshScales& scales) {
    constexpr int kMostRounds = 4;
    std::map<unsigned int, QvgVector2d> betterPlaces, lastPlaces;
    for (int round = 1;; ++round) {
      FaceMesh face = {surface, record, domain, scales, {}, {}, {}, {}, divideByStripes, {},
                       betterPlaces};
      if (round == 1 || round > kMostRounds) {
        if (!stFillOutline(face)) return kStatusOk;
      } else if (!stFillOutlineAgain(face)) {
        betterPlaces = lastPlaces;  // those had given a mesh, and do so once more
        round = kMostRounds;
        continue;
      }
      // Another mesh costs as much as if its points were new.
      if (round >= kMostRounds || !stFindBetterPlaces(face) ||
          !theTessellatedPoints.Take(face.mesh.VertexCount())) {
        return stFinishFace(face, places, regions);
      }
      lastPlaces = std::move(betterPlaces);
      betterPlaces = std::move(face.betterPlaces);
    }
  });
}

enum_QvStatus Mesh(const QvgSurface& surface, QvSolidFaceTessData& record) {
  return record.IsShadeAble() ? DelaunayMesh(surface, record) : kStatusOk;
}
