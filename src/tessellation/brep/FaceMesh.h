#pragma once

#include "tessellation/data/QvSolidFaceTessData.h"
#include "tessellation/delaunay/DlMeshState.h"

class QvgSurface;

/// The parameters of a face's surface, and the directions in which they run round.
struct FaceDomain {
  QvgDomain domain;
  bool closedU = false;
  bool closedV = false;
  bool isEndless = false;  // its bounds say nothing
};

/// The mesh takes a face's parameters times these, so that a step along u and one along v are
/// alike.
struct MeshScales {
  double u = 1.0;
  double v = 1.0;
};

/// One face while it is meshed; DelaunayMesh runs the steps below in their order.
struct FaceMesh {
  /// From a point in space to that of the surface at a place in the mesh.
  bool FindOffset(const QvgVector2d& uv, const QvgVector3d& point, QvgVector3d& offset) const;
  /// The surface's parameters at a place in the mesh.
  QvgVector2d ParametersAt(const QvgVector2d& uv) const {
    const QvgVector2d own = QvgVector2d(uv.x / scales.u, uv.y / scales.v) + record.UVOffset();
    return domain.isEndless ? own : domain.domain.ClosestPoint(own);
  }

  const QvgSurface& surface;
  QvSolidFaceTessData& record;
  FaceDomain domain;
  MeshScales scales;
  DlMeshState mesh;

  /// The loops as vertex numbers.  Each has an orientation in front, 1 when its segments are to run
  /// backwards, and its first vertex once more at its end; -1 stands between two loops:
  ///
  ///     0, 1, 2, 3, 1, -1, 1, 4, 5, 6, 4
  QvTArray<int> loopVertexNumbers;
  /// Sides of the parameter plane that are one point in space, such as the pole of a sphere.  Again
  /// with -1 between two.
  QvTArray<int> collapsedLoopVertexNumbers;
};

// MeshInput.cpp: the face's points become vertices.
FaceDomain stInitFaceDomain(const QvgSurface& surface, double tolerance);
MeshScales stComputeParameterScales(const QvgSurface& surface, const FaceDomain& domain,
                                    const QvSolidFaceTessData& record);
void stAddVertices(FaceMesh& face);

// MeshKnots.cpp: where edges overshoot their vertex, the outline no longer crosses itself.
void stUntieOutline(FaceMesh& face);

// MeshCarving.cpp: its loops become segments, and all triangles outside them are infected.
void stInsertLoopSegments(FaceMesh& face);
void stCarveOutside(FaceMesh& face);

// MeshRefining.cpp: the other triangles get vertices between them where they leave the surface.
void stRefine(FaceMesh& face);

// MeshOutput.cpp: what is left goes into the record.  Answers -1 when there are none.
enum_QvStatus stOutputTriangles(FaceMesh& face);
