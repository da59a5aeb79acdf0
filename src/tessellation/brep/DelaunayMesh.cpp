#include "tessellation/brep/DelaunayMesh.h"

#include "tessellation/brep/FaceMesh.h"
#include "tessellation/delaunay/DlDelaunay.h"

bool stFillOutline(FaceMesh& face) {
  stAddVertices(face);
  stUntieOutline(face);
  stDelaunay(face.mesh);
  if (face.mesh.FirstTriangle().IsOuter()) return false;
  stInsertLoopSegments(face);
  stCarveOutside(face);
  return true;
}

static enum_QvStatus stMeshFace(FaceMesh& face, QvTStructArray<QvgVector2d>* places,
                                QvTArray<unsigned int>* regions) {
  if (!stFillOutline(face)) return kStatusOk;
  if (face.record.TessellationType() & face.record.kWithoutNormals) {
    places = nullptr;
    regions = nullptr;
  }
  stInsertStripeSegments(face);
  stRefine(face);
  QV_RETURN_IF_FAILED(stOutputTriangles(face, regions));
  if (places) stOutputPlaces(face, *places);
  return kStatusOk;
}

enum_QvStatus DelaunayMesh(const QvgSurface& surface, QvSolidFaceTessData& record,
                           QvTStructArray<QvgVector2d>* places, bool divideByStripes,
                           QvTArray<unsigned int>* regions) {
  return stWithScales(surface, record, [&](const FaceDomain& domain, const MeshScales& scales) {
    FaceMesh face = {surface, record, domain, scales, {}, {}, {}, {}, divideByStripes, {}};
    return stMeshFace(face, places, regions);
  });
}

enum_QvStatus Mesh(const QvgSurface& surface, QvSolidFaceTessData& record) {
  return record.IsShadeAble() ? DelaunayMesh(surface, record) : kStatusOk;
}
