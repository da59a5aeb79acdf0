/*
 * Builds a face's triangles in rounds. Each round starts a fresh FaceMesh, fills the outline, and
 * looks for better places for its points; found ones go to the next round through betterPlaces.
 * The last mesh whose outline could be filled is then refined, joined at its poles and written to
 * the record.
 */
#include "tessellation/brep/DelaunayMesh.h"

#include <memory>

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
  // A record without normals drops both optional outputs here, so stOutputTriangles gets null for
  // the regions and no places are written.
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
    std::unique_ptr<FaceMesh> last;  // the better places that it has found may give no mesh
    for (int round = 1;; ++round) {
      std::unique_ptr<FaceMesh> face(new FaceMesh{surface, record, domain, scales, {}, {}, {}, {},
                                                  divideByStripes, {}, {}});
      if (last) face->betterPlaces = last->betterPlaces;
      // In the first round false means a face with nothing to fill, which counts as success, and a
      // QvDelaunayException leaves this lambda. Later rounds have a mesh to fall back on.
      if (!last && !stFillOutline(*face)) return kStatusOk;
      if (last && !stFillOutlineAgain(*face)) return stFinishFace(*last, places, regions);
      // Another mesh costs as much as if its points were new.
      if (round == kMostRounds || !stFindBetterPlaces(*face) ||
          !theTessellatedPoints.Take(face->mesh.VertexCount())) {
        // Reached in round 4 at the latest. The tests run in order, so the budget is charged only
        // once better places are found and another round may follow.
        return stFinishFace(*face, places, regions);
      }
      last = std::move(face);
    }
  });
}

enum_QvStatus Mesh(const QvgSurface& surface, QvSolidFaceTessData& record) {
  return record.IsShadeAble() ? DelaunayMesh(surface, record) : kStatusOk;
}
