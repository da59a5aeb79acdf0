#pragma once

#include "foundation/QvScopedValue.h"
#include "geometry/core/QvgBoundingBox.h"

class QvFaceTess;
class QvMapPtrToPtr;
class QvPoolOfPoints;
struct FaceMesh;

/// What a refined mesh tells while it fills one of its faces; all null at any other time.
struct RefinementSlots {
  QvFaceTess* face = nullptr;
  const QvMapPtrToPtr* edges = nullptr;  // from each QvEdge to its QvEdgeTess
  QvPoolOfPoints* pool = nullptr;        // of all outlines
  /// Gets the points that the mesher has put on the face's outline, for the faces beyond.
  void (*updateSharedEdges)(const FaceMesh& mesh) = nullptr;
};

/// What holds while a body is cut: how precisely, and how far its faces have reached.
///
/// Whoever starts to cut something sets it for the length of that work, also in the midst of other
/// work: that finds its own values again.
///
///     const QvScopedValue state(theTessState, TessState(thickness, granularity));
struct TessState {
  TessState() = default;
  /// At most 0.1 and 0.001: contexts may state more.
  TessState(double thickness, double smallestLength, bool isFromPrc = false)
      : precision3d(thickness > 0.1 ? 0.1 : thickness),
        granularity(smallestLength > 0.001 ? 0.001 : smallestLength),
        fromPrc(isFromPrc) {}

  /// Within it points count as the same, as far as the body itself does not state a tolerance.
  double precision3d = 0.0;
  /// Shorter lengths are none; 0 in many files.
  double granularity = 0.0;
  /// Points of an edge that are nearer are one.
  double nearest = QvgMath::ZeroTolSqrt();
  /// The body came through the compact encoding, whose tolerances are to be relied on.
  bool fromPrc = false;
  /// The points of the present face.
  QvgBoundingBox box;
  RefinementSlots refinement;
};

extern TessState theTessState;

inline bool TessFromPrc() { return theTessState.fromPrc; }
inline double TessCurrentPrecision3d() { return theTessState.precision3d; }
inline double TessCurrentGranularity() { return theTessState.granularity; }
inline double TessNearest() { return theTessState.nearest; }
inline QvFaceTess* GetQvRefinementMeshFaceTessellated() { return theTessState.refinement.face; }
inline const QvMapPtrToPtr* GetQvRefinementMeshEdgeTessMap() {
  return theTessState.refinement.edges;
}
inline QvPoolOfPoints* GetQvRefinementMeshOldPool() { return theTessState.refinement.pool; }
inline void TessBoundingBoxAddPoint(const QvgVector3d& point) {
  theTessState.box.Set(point, /*extend=*/true);
}

/// The box with every side moved out by half its longest edge, times `factor`.
inline QvgBoundingBox BoundingBoxMultiply(const QvgBoundingBox& box, double factor) {
  const QvgVector3d size = box.Diagonal();
  return QvgBoundingBox(box).Enlarge(factor * 0.5 * std::max({size.x, size.y, size.z}));
}
