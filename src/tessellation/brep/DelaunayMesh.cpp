#include "tessellation/brep/DelaunayMesh.h"

#include "tessellation/brep/FaceMesh.h"
#include "tessellation/delaunay/DlDelaunay.h"

static enum_QvStatus stMeshFace(const QvgSurface& surface, QvSolidFaceTessData& record,
                                const FaceDomain& domain, const MeshScales& scales) {
  FaceMesh face = {surface, record, domain, scales, {}, {}, {}};
  stAddVertices(face);
  stUntieOutline(face);
  stDelaunay(face.mesh);
  if (face.mesh.FirstTriangle().IsOuter()) return kStatusOk;
  stInsertLoopSegments(face);
  stCarveOutside(face);
  stRefine(face);
  return stOutputTriangles(face);
}

enum_QvStatus DelaunayMesh(const QvgSurface& surface, QvSolidFaceTessData& record) {
  const FaceDomain domain = stInitFaceDomain(surface, record.TopologyTol());
  MeshScales scales = stComputeParameterScales(surface, domain, record);
  for (;;) {
    try {
      return stMeshFace(surface, record, domain, scales);
    } catch (const QvDelaunayException& exception) {
      exception.Report();
    }
    // A plane stretched that far has few bits left for v.  Once more as it is.
    if (!(scales.u / scales.v > 1e6)) return kStatusSevere;
    scales = MeshScales();
  }
}

enum_QvStatus Mesh(const QvgSurface& surface, QvSolidFaceTessData& record) {
  return record.IsShadeAble() ? DelaunayMesh(surface, record) : kStatusOk;
}
