#pragma once

#include <map>
#include <utility>
#include <vector>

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

/// One face while it is meshed; stFillOutline and DelaunayMesh run the steps below in their order.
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
  /// Lines inside the face that divide it, with -1 between two.
  QvTArray<int> stripeVertexNumbers;
  bool divideByStripes = false;

  /// Steps of the loops from one vertex to another that lead half round the surface, as over a
  /// pole: there both ways are equally long, and only the loop tells which one it takes.
  std::map<std::pair<int, int>, QvgVector2d> halfTurns;

  /// Places of vertices that an earlier mesh of the face has found; see stFindBetterPlaces.
  std::map<unsigned int, QvgVector2d> betterPlaces;
};

// DelaunayMesh.cpp: all triangles between the points that are given, and none outside.  False for a
// face without area.
bool stFillOutline(FaceMesh& face);

// MeshInput.cpp: the face's points become vertices.
FaceDomain stInitFaceDomain(const QvgSurface& surface, double tolerance);
MeshScales stComputeParameterScales(const QvgSurface& surface, const FaceDomain& domain,
                                    const QvSolidFaceTessData& record);
void stAddVertices(FaceMesh& face);

// MeshKnots.cpp: where edges overshoot their vertex, the outline no longer crosses itself.
void stUntieOutline(FaceMesh& face);
/// Where a face is narrower than chords are precise, its outline crosses itself far from any joint.
/// Once that has shown, this finds places for another mesh, in which it does not; false for none.
bool stFindBetterPlaces(FaceMesh& face);

// MeshCarving.cpp: its loops become segments, and all triangles outside them are infected.
void stInsertLoopSegments(FaceMesh& face);
/// False where they lead there and back, as between two equal arcs: nothing would be carved.
bool stHoldsArea(const FaceMesh& face);
void stCarveOutside(FaceMesh& face);
/// The outside is where a way out of the mesh crosses the segments an even number of times; they
/// count in the order in which they came.  Ways over edges shorter than the tolerance, in space,
/// tell nothing.
void stCarveByParity(DlMeshState& mesh, double tolerance);

/// After carving.  The lines run both ways, so that they have no outside.
void stInsertStripeSegments(FaceMesh& face);
/// For each triangle the number of the region in which it lies, from 1 on; 0 outside the face.
std::vector<unsigned int> stLabelStripeRegions(const DlMeshState& mesh);

// MeshRefining.cpp: the other triangles get vertices between them where they leave the surface.
void stRefine(FaceMesh& face);

// MeshOutput.cpp: each pole or tip becomes one point in space, its vertex.
void stJoinPoles(FaceMesh& face);
/// What is left goes into the record.  Answers -1 when there are none.
enum_QvStatus stOutputTriangles(FaceMesh& face, QvTArray<unsigned int>* regions = nullptr);
void stOutputPlaces(const FaceMesh& face, QvTStructArray<QvgVector2d>& places);

/// Meshes a face with `work`, which gets its domain and scales: once more with the parameters as
/// they are where it throws, and the plane was stretched so far that few bits are left for v.
template <class Work>
enum_QvStatus stWithScales(const QvgSurface& surface, const QvSolidFaceTessData& record,
                           Work work) {
  const FaceDomain domain = stInitFaceDomain(surface, record.MaxVertexTol());
  MeshScales scales = stComputeParameterScales(surface, domain, record);
  for (;;) {
    try {
      return work(domain, scales);
    } catch (const QvDelaunayException& exception) {
      exception.Report();
    }
    if (!(scales.u / scales.v > 1e6)) return kStatusSevere;
    scales = MeshScales();
  }
}
